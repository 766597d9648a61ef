#pragma once

#include "common/foundation/values/date_time.h"

#include <QString>

#include <vector>

class CKestoAutoData;

/// The table of CKestoAutoData::ASCIIExport() with the sessions of these nights alone, also those set aside
/// for an overlap. The nights stand at midnight, ascending.
QString sessionTable(const CKestoAutoData &data, const std::vector<CMyOleDateTime> &nights);

/// An index with its unit and count, "--" for a negative count.
QString GetIndexString(bool perHour, bool withCount, int count, float value);
