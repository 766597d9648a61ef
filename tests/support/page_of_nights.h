#pragma once

#include "plugin/reports/figures/period_analysis.h"
#include "tests/support/simulation/sample_therapy.h"
#include "tests/support/small_week.h"

namespace gallery
{

/// A page with the analysis that it shows, which is made first and goes last.
struct Analysed {
    PeriodAnalysis nights;
};

template <typename Kind>
struct PageOfNights : Analysed, Kind {
    explicit PageOfNights(DeviceType type)
        : Analysed{{downloadOf(sampleTherapy(type, {2024, 3, 17})), nullptr}}, Kind(nights)
    {
        this->UpdateReport();
        this->setFixedSize(1200, 640);
    }
};

} // namespace gallery
