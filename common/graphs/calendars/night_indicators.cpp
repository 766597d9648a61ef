#include "common/graphs/calendars/night_indicators.h"

#include "common/foundation/patient/analysis_thresholds.h"
#include "common/foundation/texts/texts.h"

namespace
{

constexpr double lowLeak = AnalyzeParameters::GetLeakTH1(), middleLeak = AnalyzeParameters::GetLeakTH2(),
                 highLeak = AnalyzeParameters::GetLeakTH3();
constexpr double goodUse = 90;

} // namespace

NightIndicators::NightIndicators() : m_indexTitle(text(Txt::AHI_2056)) {}

void NightIndicators::setLimits(const AnalyzeParameters &parameters, const QString &indexTitle)
{
    m_indexTitle = indexTitle;
    m_indexLow = parameters.getAHIDisplayLowTH();
    m_indexHigh = parameters.getAHIDisplayHighTH();
    m_overLeakLow = parameters.getPCTOVLLLowTH();
    m_overLeakHigh = parameters.getPCTOVLLHighTH();
    m_leakAsFlow = AnalyzeParameters::DisplayF90_F95(parameters.getLeakDisplay());
    m_leakPercentile = parameters.getPercentOfTimeAtLk();
}

const NightIndicators::Figures *NightIndicators::of(int night) const
{
    const auto found = m_nights.find(night);
    return found == m_nights.end() ? nullptr : &found->second;
}

double NightIndicators::shownLeak(const Figures &figures) const
{
    return m_leakAsFlow ? figures.leakFlow : figures.overLeakTime;
}

COLORREF NightIndicators::GetIAHColor(double index) const
{
    if (index >= 0 && index <= m_indexLow)
        return green;
    return index > m_indexHigh ? red : orange;
}

COLORREF NightIndicators::GetDisplayLeakColor(double shownLeak) const
{
    return m_leakAsFlow ? GetF95Color(shownLeak) : GetPCTOVLLColor(shownLeak);
}

COLORREF NightIndicators::GetF95Color(double leakFlow)
{
    const double litresPerMinute = leakFlow * 60 / 100;
    if (litresPerMinute < lowLeak)
        return green;
    if (litresPerMinute <= middleLeak)
        return blue;
    return litresPerMinute <= highLeak ? orange : red;
}

COLORREF NightIndicators::GetPCTOVLLColor(double overLeakTime) const
{
    if (overLeakTime <= m_overLeakLow)
        return green;
    return overLeakTime > m_overLeakHigh ? red : orange;
}

COLORREF NightIndicators::useColor(double use)
{
    return use >= goodUse ? green : red;
}

std::array<QString, 3> NightIndicators::columnHeads() const
{
    const QString leak = m_leakAsFlow ? formatText(Txt::LeakPercent, m_leakPercentile).remove('%').remove('.')
                                      : text(Txt::PercentLeakShort);
    return {text(Txt::AHI_2056), leak, text(Txt::PercentUseShort)};
}

std::array<NightIndicators::Legend, 3> NightIndicators::legends() const
{
    const Legend index{{{green, formatText(Txt::IndexBelow, m_indexLow)},
                        {orange, formatText(Txt::IndexBetween, m_indexLow, m_indexHigh)},
                        {red, formatText(Txt::IndexAbove, m_indexHigh)}},
                       m_indexTitle};
    const Legend use{{{green, text(Txt::AtLeast90Percent)}, {red, text(Txt::Below90Percent)}},
                     formatText("%s : %s / %s", text(Txt::PercentUseShort), text(Txt::UsageTime),
                                text(Txt::DeviceONDuration))};
    return {index, leakLegend(), use};
}

NightIndicators::Legend NightIndicators::leakLegend() const
{
    if (!m_leakAsFlow)
        return {{{green, formatText("<=%.f%%", m_overLeakLow)},
                 {orange, formatText("%.f - %.f%%", m_overLeakLow, m_overLeakHigh)},
                 {red, formatText(">%.f%%", m_overLeakHigh)}},
                formatText("%s (%s)", text(Txt::OfTimeOverTheLimitLeak), text(Txt::PercentLeakShort))};
    const QString unit = text(Txt::LMin);
    return {{{green, formatText("<%.f %s", lowLeak, unit)},
             {blue, formatText("%.f - %.f %s", lowLeak, middleLeak, unit)},
             {orange, formatText("%.f - %.f %s", middleLeak, highLeak, unit)},
             {red, formatText(">%.f%s", highLeak, unit)}},
            formatText(Txt::LeakPercent, m_leakPercentile)};
}
