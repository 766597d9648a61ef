#pragma once

#include "common/foundation/patient/device_data_bases.h"
#include "common/foundation/storage/archive.h"
#include "common/foundation/therapy/device_type.h"
#include "common/foundation/values/date_time.h"

#include <QString>

/// What a patient's record keeps of one download; `label` names the data file that holds all of it.
class CSLDataObservance
{
public:
    CMyOleDateTime firstSession = CMyOleDateTime::invalid();
    CMyOleDateTime lastSession = CMyOleDateTime::invalid();
    CMyOleDateTime downloadDate;
    DeviceType deviceType = DeviceType::None;
    std::int32_t apparentSettingsCount = 0;
    std::int32_t sessionCount = 0;
    CMyOleDateTimeSpan totalUsage;
    COMPLIANCE_ORIGIN dataOrigin = COMPLIANCE_ORIGIN::None;
    QString label;
    bool hasOximetry = false;

    /// Download date, label and the oximetry flag do not count.
    bool operator==(const CSLDataObservance &other) const;
    void Serialize(Archive &archive);
};
