#pragma once

#include "plugin/reports/figures/report_texts.h"

class CKestoAutoData;

/// What the device says of itself and of its whole use since it was configured, with blank rows between the
/// subjects. Only the count of downloaded sessions depends on the analysis period.
ReportRows deviceFacts(const CKestoAutoData &data);
