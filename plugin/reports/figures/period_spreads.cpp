#include "plugin/reports/figures/period_spreads.h"

#include "plugin/device/sessions/auto_period.h"
#include "plugin/device/sessions/bilevel_period.h"

namespace
{

/// Null for another family, and without a minute.
template <typename Family>
const Family *measured(const DevicePeriod &period)
{
    return period.Get_Current_Index_Denominator() > 0 ? dynamic_cast<const Family *>(&period) : nullptr;
}

struct Percentiles {
    double pressure = 0, leak = 0;
};

Percentiles percentiles(const DevicePeriod &period, unsigned percent)
{
    Percentiles found;
    period.ProcessPercentiles(percent, percent, found.pressure, found.leak);
    return found;
}

} // namespace

Spread pressureSpread(const DevicePeriod &period, unsigned percent)
{
    if (const auto *p = measured<CKestoAutoAvSession>(period))
        return {percentiles(period, percent).pressure, p->GetPressureAvg(), p->GetMinPressure(),
                p->GetMaxPressure()};
    return {};
}

Spread leakSpread(const DevicePeriod &period, unsigned percent)
{
    if (const auto *p = measured<CKestoAutoAvSession>(period))
        return {percentiles(period, percent).leak, p->GetLeakAvg(), p->GetMinLeak(), p->GetMaxLeak()};
    if (const auto *p = measured<CBrivoBilevelAvSession>(period))
        return {percentiles(period, percent).leak, p->GetLeak(), p->GetMinLeak(), p->GetMaxLeak()};
    return {};
}

Spread rateSpread(const DevicePeriod &period)
{
    if (const auto *p = measured<CBrivoBilevelAvSession>(period))
        return {{}, p->GetAvgRespRate(), p->GetMinRespRate(), p->GetMaxRespRate()};
    return {};
}

Spread spontaneousSpread(const DevicePeriod &period)
{
    if (const auto *p = measured<CBrivoBilevelAvSession>(period))
        return {{}, p->GetPercentageCycle(), p->GetMinPercentageCycle(), p->GetMaxPercentageCycle()};
    return {};
}

Spread volumeSpread(const DevicePeriod &period)
{
    if (const auto *p = measured<CBrivoBilevelAvSession>(period))
        return {{}, p->GetAvgVolum(), p->GetMinVolum(), p->GetMaxVolum()};
    return {};
}

Figure eventIndex(const DevicePeriod &period, SESSION_EVT_TYPE type)
{
    if (!measured<DevicePeriod>(period))
        return {};
    std::vector<std::uint32_t> counts;
    std::vector<double> indices;
    period.Get_EventCountersAndIndex(counts, indices);
    return entryAt(indices, type);
}

Figure shareOverLimitLeak(const DevicePeriod &period)
{
    return measured<DevicePeriod>(period) ? Figure(period.GetLeakOverflowPct()) : std::nullopt;
}
