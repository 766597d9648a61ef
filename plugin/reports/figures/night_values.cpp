#include "plugin/reports/figures/night_values.h"

#include "common/foundation/values/device_values.h"
#include "plugin/device/sessions/auto_session.h"
#include "plugin/device/sessions/bilevel_session.h"
#include "plugin/reports/figures/period_analysis.h"
#include "plugin/reports/figures/period_spreads.h"

#include <algorithm>

namespace
{

constexpr double cmH2OPerUnit = 0.1;

double levelBetween(const DeviceSession &session, const CMyOleDateTime &from, const CMyOleDateTime &to)
{
    if (const auto *bilevel = dynamic_cast<const CBrivoBilevelSession *>(&session))
        return bilevel->GetAverageRespRate(from, to);
    return dynamic_cast<const CKestoAutoSession &>(session).GetAveragePressure(from, to) * cmH2OPerUnit;
}

void addBlocks(std::vector<HourBlock> &blocks, const DeviceSession &session)
{
    const auto after = [&](int minutes) {
        return session.GetDateTime() + CMyOleDateTimeSpan(0, 0, minutes, 0);
    };
    const int length = wholeMinutes(session.GetGlobalDuration());
    for (int minute = 0; minute < length; minute += 60) {
        const CMyOleDateTime start = after(minute), end = after(std::min(minute + 60, length));
        blocks.push_back({start, end, levelBetween(session, start, end)});
    }
}

Spread scaled(Spread spread, double factor)
{
    for (Figure *figure : {&spread.percentile, &spread.mean, &spread.lowest, &spread.highest})
        if (*figure)
            **figure *= factor;
    return spread;
}

} // namespace

std::vector<HourBlock> hourBlocks(const PeriodAnalysis &analysis)
{
    std::vector<HourBlock> blocks;
    for (const PeriodAnalysis::Night &night : analysis.nights())
        for (int i = 0; i < night.figures->GetSessionCount(); ++i)
            addBlocks(blocks, *night.figures->GetSessionPtrAt(i));
    return blocks;
}

std::vector<NightValues> nightValues(const PeriodAnalysis &analysis)
{
    const AnalyzeParameters &parameters = analysis.parameters();
    std::vector<NightValues> values;
    for (const PeriodAnalysis::Night &night : analysis.nights()) {
        const DevicePeriod &figures = *night.figures;
        values.push_back(
            {.noon = figures.GetDateTime(),
             .hoursOfUse = wholeMinutes(figures.GetUsageDuration()) / 60.0,
             .level = analysis.isBilevel()
                          ? rateSpread(figures)
                          : scaled(pressureSpread(figures, parameters.getPercentOfTimeAtPr()), cmH2OPerUnit),
             .leak = scaled(leakSpread(figures, parameters.getPercentOfTimeAtLk()),
                            CDM::Convert100e_LSEC_LMIN(1)),
             .index = eventIndex(figures, AllApnoeasHypopnoeas)});
    }
    return values;
}
