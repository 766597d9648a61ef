#include "plugin/reports/groups/anchored_graphs.h"

#include "common/foundation/patient/analysis_thresholds.h"
#include "common/foundation/values/device_values.h"
#include "common/graphs/charts/graph.h"
#include "gearbase/analysis/pages/report_writer.h"
#include "plugin/reports/groups/report_styles.h"

#include <algorithm>

namespace
{

struct Classes {
    int first, last;
    Txt caption;
};
constexpr Classes pressures{3, 21, Txt::PressureCmH2O};
constexpr Classes rates{4, 31, Txt::RespiratoryRateBpm};
constexpr Classes recordedRates{2, 29, Txt::RespiratoryRateBpm};

template <typename Values>
CCurve curveOf(const Classes &classes, const Values &values, double factor)
{
    CCurve curve;
    for (int k = 0; k < std::ssize(values) && classes.first + k <= classes.last; ++k)
        curve.AddItem(classes.first + k, values[static_cast<std::size_t>(k)] * factor);
    return curve;
}

CCurve barsOf(const Classes &classes, std::span<const double> values, double factor = 1)
{
    CCurve bars = curveOf(classes, values, factor);
    bars.SetChart(CURVE_CHART::Histogram);
    bars.SetColor(reportStyle::accent);
    return bars;
}

void addGraph(ReportWriter &writer, int group, const Classes &classes, const QString &valueCaption,
              std::vector<CCurve> curves)
{
    if (curves.front().items().empty())
        return;
    CGraph &graph = writer.addGraph(group);
    double largest = 0;
    for (CCurve &curve : curves) {
        for (const CCurveItem &item : curve.items())
            largest = std::max(largest, item.GetY());
        graph.AddCurve(std::move(curve));
    }
    graph.SetXAxisRange(text(classes.caption), classes.first, classes.last, 1, "%.f");
    graph.SetXAxisLimited(true);
    graph.SetXCaptionUnderAxis();
    setValueAxis(graph, valueCaption, largest);
}

} // namespace

void UpdateAnchoredPressuresGraph(ReportWriter &writer, int group, std::span<const double> percentOfTime)
{
    addGraph(writer, group, pressures, text(Txt::PercentOfTime), {barsOf(pressures, percentOfTime)});
}

void UpdateAnchoredLeaksGraph(ReportWriter &writer, int group, std::span<const double> leaks,
                              std::span<const double> limitLeaks)
{
    const double toLitresAMinute = CDM::Convert100e_LSEC_LMIN(1);
    std::vector<CCurve> curves{barsOf(pressures, leaks, toLitresAMinute)};
    std::vector<CCurveItem> reached = curveOf(pressures, limitLeaks, toLitresAMinute).items();
    std::erase_if(reached, [](const CCurveItem &item) { return item.GetY() <= 0; });
    if (!reached.empty()) {
        curves.front().SetLegend(text(Txt::AverageLeaks));
        CCurve &limit = curves.emplace_back(std::move(reached));
        limit.SetColor(reportStyle::limitLeak);
        limit.SetLegend(text(Txt::LimitLeak));
    }
    addGraph(writer, group, pressures, text(Txt::LMin), std::move(curves));
}

void UpdateAnchoredIndexGraph(ReportWriter &writer, int group,
                              const CKestoAutoAvSession::EventsByLevel &events, double hours,
                              const AnalyzeParameters &parameters)
{
    if (!(hours > 0))
        return;
    std::vector<CCurve> curves;
    const auto addLine = [&](SESSION_EVT_TYPE type, Txt name, const CColor &color) {
        CCurve &line = curves.emplace_back(curveOf(pressures, events[type], 1 / hours));
        line.SetChart(CURVE_CHART::Line, color, 1.25);
        line.SetLegend(text(name));
    };
    addLine(ObstructiveApnoeas, Txt::OBSApnoeas, reportStyle::obstructiveApnoeas);
    addLine(ObstructiveHypopnoeas, Txt::OBSHypopnoeas, reportStyle::obstructiveHypopnoeas);
    if (parameters.getDispWO_ApneaCNT() != 1)
        addLine(CentralApnoeas, Txt::CNTApnoeas, reportStyle::centralApnoeas);
    if (parameters.getDispWO_HypnoneaCNT() != 1)
        addLine(CentralHypopnoeas, Txt::CNTHypopnoeas, reportStyle::centralHypopnoeas);
    if (parameters.getDispAllEvents() == 1) {
        addLine(SnoreEvents, Txt::Snorings, reportStyle::snores);
        addLine(RunEvents, Txt::FLRuns, reportStyle::runs);
    }
    addGraph(writer, group, pressures, text(Txt::IndexEvtsH), std::move(curves));
}

void UpdateAnchoredFreqRespGraph(ReportWriter &writer, int group, std::span<const double> percentOfTime)
{
    addGraph(writer, group, rates, text(Txt::PercentOfTime), {barsOf(rates, percentOfTime)});
}

void UpdateAnchoredVolumFreqRespGraph(ReportWriter &writer, int group, std::span<const double> volumes)
{
    constexpr double toMillilitres = 10;
    addGraph(writer, group, rates, text(Txt::EstimatedVtMl), {barsOf(rates, volumes, toMillilitres)});
}

void UpdateAnchoredRespiRateGraph(ReportWriter &writer, int group, std::span<const double> percentOfSamples)
{
    addGraph(writer, group, recordedRates, text(Txt::PercentOfTime),
             {barsOf(recordedRates, percentOfSamples)});
}
