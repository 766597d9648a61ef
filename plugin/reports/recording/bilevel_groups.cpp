#include "plugin/reports/recording/bilevel_groups.h"

#include "common/foundation/files/shared_names.h"
#include "common/foundation/values/device_values.h"
#include "common/graphs/charts/graph.h"
#include "gearbase/analysis/pages/report_writer.h"
#include "gearbase/analysis/recording/recording_base_groups.h"
#include "plugin/reports/groups/anchored_graphs.h"
#include "plugin/reports/recording/polygraphy_groups.h"
#include "plugin/reports/recording/recording_calculator.h"

#include <algorithm>
#include <cmath>

namespace
{

/// The analysed time, and how much of it the leak stayed within its limit.
QString usageText(const CKestoAutoOxyReportSrcCalculator &figures)
{
    const CMyOleDateTimeSpan analysed = figures.GetAnalysisDuration();
    const QString pattern = text(analysed.GetDays() > 0 ? Txt::DaysTimePattern : Txt::TimePattern);
    const std::optional<int> underLimit = figures.GetTimeUnderLeakLimit();
    return analysed.Format(pattern) + " / " +
           (underLimit ? CMyOleDateTimeSpan::fromSeconds(*underLimit).Format(pattern)
                       : QString(g_NoValueText));
}

QString limitedRateText(Figure rate)
{
    constexpr int highest = 30;
    return rate && CDM::Round(*rate) > highest ? '>' + rateText(highest) : rateText(rate);
}

void addAsynchronyGraph(ReportWriter &writer, int group, const std::vector<double> &indexByLeak)
{
    if (indexByLeak.empty())
        return;
    constexpr double leakStep = 10; // l/min
    CCurve bars;
    for (double leak = 0; const double index : indexByLeak) {
        bars.AddItem(leak, index);
        leak += leakStep;
    }
    bars.SetChart(CURVE_CHART::Histogram);
    bars.SetColor({0, 0, 255});

    CGraph &graph = writer.addGraph(group);
    graph.AddCurve(std::move(bars));
    graph.SetXAxisRange(text(Txt::UnintentionalLeaks) + " (" + text(Txt::LMin) + ')', 0,
                        leakStep * static_cast<double>(indexByLeak.size() - 1), leakStep, "%.f");
    graph.SetXAxisLimited(true);
    graph.SetXCaptionUnderAxis();
    const double largest = std::ranges::max(indexByLeak), step = largest < 5 ? 0.5 : 10;
    graph.SetYAxisRange(text(Txt::Index), 0, std::max(std::ceil(largest / step), 1.0) * step, step,
                        step < 1 ? "%.1f" : "%.f");
}

} // namespace

void CBrivoBilevelOxyReportPart::AddMainElementsTable(const RecordingReport &report) const
{
    const ReportRows rows{
        {text(Txt::UsageDurationHD) + " / " + text(Txt::UsageDurationLimitLeakHD), usageText(m_figures)},
        {text(Txt::AverageEstimatedTidalVolume), m_figures.GetVTIAvgString()},
        {text(Txt::AverageRespiratoryRate), m_figures.GetRespRateAvgString()},
        {text(Txt::PercentOfSpontaneousCycles), m_figures.GetSpontCyclesString()},
        leakRows(m_figures.GetPercentOfTimeAtLk(), m_figures.leakSpread()).front(),
        {text(Txt::OfTimeOverTheLimitLeak),
         numberText(m_figures.GetLeakOverLimitPercent(), 1, text(Txt::PercentSign))},
        {text(Txt::AHITotal), m_figures.GetAHIString()}};
    Table &table =
        report.writer.addTable(report.AddGroup(text(Txt::MainElements), RecordingReport::Border::Frame));
    table.SetTableDimension(2, static_cast<int>(rows.size()));
    table.SetTableRect(0, 0, 390, 91);
    table.SetCellNoBorder();
    table.SetFromCELLTextProperties(0, 0, report.highlighted);
    for (int row = 0; const auto &[caption, value] : rows)
        table.FillRow(row++, {caption, value});
}

void CBrivoBilevelOxyReportPart::AddRespiratoryRateGroup(const RecordingReport &report) const
{
    const Spread rate = m_figures.rateSpread();
    const int group = report.AddGroup(text(Txt::RespiratoryRate));
    report.addRow(group, text(Txt::AverageRespiratoryRate), limitedRateText(rate.mean));
    report.addRow(group, text(Txt::MinRespiratoryRate), limitedRateText(rate.lowest));
    report.addRow(group, text(Txt::MaxRespiratoryRate), limitedRateText(rate.highest));
    UpdateAnchoredRespiRateGraph(report.writer, group, m_figures.GetRespRateDistribution());
}

void CBrivoBilevelOxyReportPart::AddSpontaneousCyclesGroup(const RecordingReport &report) const
{
    report.addRow(report.AddGroup(text(Txt::SpontaneousCycles)), text(Txt::Aver),
                  m_figures.GetSpontCyclesString());
}

void CBrivoBilevelOxyReportPart::AddTidalVolumeGroup(const RecordingReport &report) const
{
    const Spread volume = m_figures.volumeSpread();
    const int group = report.AddGroup(text(Txt::EstimatedTidalVolume));
    report.addRow(group, text(Txt::Aver), volumeText(volume.mean));
    report.addRow(group, text(Txt::Min_2509), volumeText(volume.lowest));
    report.addRow(group, text(Txt::Max), volumeText(volume.highest));
    UpdateAnchoredVolumFreqRespGraph(report.writer, group, m_figures.GetVTIByRespRate());
}

void CBrivoBilevelOxyReportPart::AddRespiratoryEventsGroup(const RecordingReport &report,
                                                           const QString &title) const
{
    const int group = report.AddGroup(title);
    if (m_figures.HasEvents())
        report.addRow(group, text(Txt::AHI_2749), m_figures.wholeIndexString());
}

void CBrivoBilevelOxyReportPart::AddCDXRespiratoryEventsTable(const RecordingReport &report) const
{
    using enum EventSubClass;
    addEventTable(report, m_figures,
                  {{Obstructive, m_figures.GetApObsString(AllPositions), {}, {}},
                   {Central, m_figures.GetApCntString(AllPositions), {}, {}},
                   {None, m_figures.GetApNotQString(), m_figures.GetHypNotQString(),
                    m_figures.GetNotQAHByPositionString(AllPositions)},
                   {All, m_figures.GetApTotString(), m_figures.GetHypTotString(),
                    m_figures.GetAHByPositionString(AllPositions)}});
}

void CBrivoBilevelOxyReportPart::AddCDXBodyPositionTable(const RecordingReport &report) const
{
    addPositionTable(report, m_figures,
                     {Txt::OBSApnoeas, [&](POSITION_FILTER key) { return m_figures.GetApObsString(key); }},
                     {Txt::CNTApnoeas, [&](POSITION_FILTER key) { return m_figures.GetApCntString(key); }});
}

void CBrivoBilevelOxyReportPart::AddAsynchronyGroup(const RecordingReport &report) const
{
    const Figure index = m_figures.GetAsynchronyIndex();
    const int longest = CDM::Round(m_figures.GetLongestAsynchrony().GetTotalSeconds());
    const int group = report.AddGroup(text(Txt::AsynchronyEvents));
    report.addRow(group, text(Txt::AsynchronyIndex), GetEvtsPerHourString(index));
    report.addRow(group, text(Txt::LongestAsynchrony),
                  index ? formatText("%d%s %d%s", longest / 60, text(Txt::Min_2284), longest % 60,
                                     text(Txt::SecondsUnit))
                        : QString(g_NoValueText));
    addAsynchronyGraph(report.writer, group, m_figures.GetAsynchronyByLeak());
}
