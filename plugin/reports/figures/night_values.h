#pragma once

#include "plugin/reports/figures/report_texts.h"

#include <vector>

class PeriodAnalysis;

// What the charts show night by night, for the whole analysis period, oldest first. The ramp and the time
// over the limit leak always count.

/// An hour of a session, counted from its start; the last one is shorter.
struct HourBlock {
    CMyOleDateTime start, end;
    double level = 0; ///< mean pressure in cmH2O; of a bilevel device the mean respiratory rate
};
std::vector<HourBlock> hourBlocks(const PeriodAnalysis &analysis);

/// A night with sessions. When the mask was never on, it has only its hours.
struct NightValues {
    CMyOleDateTime noon;
    double hoursOfUse = 0;
    Spread level; ///< pressure in cmH2O; of a bilevel device the respiratory rate
    Spread leak;  ///< l/min
    Figure index;
};
std::vector<NightValues> nightValues(const PeriodAnalysis &analysis);
