#pragma once

#include "common/foundation/storage/archive.h"

#include <QString>

/// A patient's insurance company.
class CSLDataInsuranceInfo
{
public:
    QString name, address1, address2, postcode, town, state, country, phone, fax, email, web;

    void Clear() { *this = CSLDataInsuranceInfo(); }
    bool operator==(const CSLDataInsuranceInfo &other) const = default;
    void Serialize(Archive &archive);
};
