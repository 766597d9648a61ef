#include "plugin/reports/waveforms/window_report.h"

#include "common/foundation/files/shared_names.h"
#include "common/foundation/values/device_values.h"
#include "gearbase/analysis/pages/report_page.h"
#include "gearbase/analysis/pages/report_writer.h"
#include "plugin/device/download/session_export.h"
#include "plugin/reports/figures/period_analysis.h"
#include "plugin/reports/groups/anchored_graphs.h"
#include "plugin/reports/groups/report_styles.h"
#include "plugin/reports/groups/statistical_report.h"
#include "plugin/reports/waveforms/window_statistics.h"

namespace
{

CTextBox figureStyle()
{
    CTextBox box = reportStyle::item();
    box.SetFontColor(BASIC_COLOR::Black);
    box.SetFontStyle(CKestoReportChildWnd::emphasis());
    return box;
}

int startGroup(ReportWriter &writer, const QString &title, int valueColumns = 1)
{
    const int group = writer.content().AddGroup(title);
    writer.content().SetTitleUnderline(group, true);
    writer.content().SetGroupAlignmentProperties(group, valueColumns, 1);
    return group;
}

void addRows(ReportWriter &writer, int group, const ReportRows &rows, const CTextBox &style = figureStyle())
{
    for (const ReportRow &row : rows) {
        const CReportWndItem item{row.caption, row.value, style, style};
        if (row == ReportRow())
            writer.content().AddBlankItemToGroup(group, item);
        else
            writer.content().AddItemToGroup(group, item);
    }
}

void addColumnTitles(ReportWriter &writer, int group, Txt left, Txt right)
{
    addRows(writer, group, {{{}, text(left) + '\t' + text(right)}}, reportStyle::item());
}

void addDeviceAndPeriod(ReportWriter &writer, const PeriodAnalysis &analysis, const MinuteWindow &window,
                        int minutes)
{
    const CKestoAutoSettings &settings = analysis.data().currentSettings();
    addRows(writer, startGroup(writer, text(Txt::GlobalInformation)),
            {{text(Txt::Device_2485),
              settings.GetDeviceTypeLabel() + " (" + analysis.data().GetSoftwareVersion() + ')'},
             {text(Txt::PatientReference), settings.GetPatientReference()}});

    const auto timeOf = [&window](int sample) {
        return window.series.times.at(sample).GetDt().Format(text(Txt::DateHourPattern));
    };
    addRows(writer, startGroup(writer, text(Txt::AnalysisPeriod)),
            {{text(Txt::StartDate), timeOf(window.samples.first)},
             {text(Txt::EndDate), timeOf(window.samples.end - 1)},
             {text(Txt::AnalysisDuration), hoursText(minutes)}});
}

/// One caption in two rows, so that the graph has room beside them.
ReportRows overLimitRows(const MinuteWindow &window, Figure percent, const QString &unit)
{
    return {
        {text(Txt::OfTimeOver), {}},
        {text(Txt::TheLimitLeak), numberText(window.excludesOverLimitLeak ? Figure() : percent, 1, unit)}};
}

// Auto-CPAP

ReportRows indexRows(const PeriodAnalysis &analysis, const AutoWindowStatistics &figures)
{
    ReportRows rows;
    const auto add = [&](const QString &caption, SESSION_EVT_TYPE type) {
        const Figure index = figures.indexes[type];
        rows.push_back({caption, numberText(index, 1) + '\t' +
                                     numberText(index ? Figure(figures.events[type]) : Figure(), 0)});
    };
    const bool apnoeas = !analysis.excludesCentralApnoeas(),
               hypopnoeas = !analysis.excludesCentralHypopnoeas();
    add(text(Txt::AHITotal) + " (" + analysis.GetIAHTypeString() + ')', AllApnoeasHypopnoeas);
    add(text(Txt::OBSAH), ObstructiveEvents);
    if (apnoeas && hypopnoeas)
        add(text(Txt::CNTAH), CentralEvents);
    rows.emplace_back();
    add(text(Txt::OBSApnoeas), ObstructiveApnoeas);
    add(text(Txt::OBSHypopnoeas), ObstructiveHypopnoeas);
    if (apnoeas)
        add(text(Txt::CNTApnoeas), CentralApnoeas);
    if (hypopnoeas)
        add(text(Txt::CNTHypopnoeas), CentralHypopnoeas);
    add(text(Txt::SNG), SnoreEvents);
    add(text(Txt::FLRuns), RunEvents);
    return rows;
}

ReportRows leakRowsInBothUnits(unsigned percent, const Spread &leak)
{
    const auto both = [](Figure raw) {
        return numberText(raw ? Figure(CDM::Convert100e_LSEC_LMIN(*raw)) : raw, 0) + '\t' +
               numberText(raw ? Figure(*raw / 100) : raw, 2);
    };
    return {{formatText(Txt::LeakPercent, percent), both(leak.percentile)},
            {text(Txt::Aver), both(leak.mean)},
            {text(Txt::Min_2509), both(leak.lowest)},
            {text(Txt::Max), both(leak.highest)},
            {}};
}

void addAutoGroups(ReportWriter &writer, const PeriodAnalysis &analysis, const MinuteWindow &window)
{
    const AnalyzeParameters &parameters = analysis.parameters();
    const AutoWindowStatistics figures = ComputeAutoCPAPStatistics(window, parameters);
    addDeviceAndPeriod(writer, analysis, window, figures.minutes);

    const int pressure = startGroup(writer, text(Txt::Pressure));
    addRows(
        writer, pressure,
        pressureRows(analysis.data().currentSettings(), parameters.getPercentOfTimeAtPr(), figures.pressure));

    const int events = startGroup(writer, text(Txt::DetectedEventsIndex), 2);
    if (const QString note = exclusionsNote(analysis.excludesRamp(), window.excludesOverLimitLeak);
        !note.isEmpty())
        addRows(writer, events, {{note.trimmed(), {}}}, reportStyle::item());
    addColumnTitles(writer, events, Txt::IndexEvtsH, Txt::Number);
    addRows(writer, events, indexRows(analysis, figures));
    addRows(writer, events,
            {{text(Txt::AHIOverLimitLeak),
              GetEvtsPerHourString(window.excludesOverLimitLeak ? Figure() : figures.indexOverLimitLeak)}});

    const int leaks = startGroup(writer, text(Txt::UnintentionalLeaks), 2);
    addColumnTitles(writer, leaks, Txt::LMin, Txt::LS);
    addRows(writer, leaks, leakRowsInBothUnits(parameters.getPercentOfTimeAtLk(), figures.leak));
    addRows(writer, leaks, overLimitRows(window, figures.percentOverLimitLeak, " %"));

    if (figures.minutes == 0)
        return;
    UpdateAnchoredPressuresGraph(writer, pressure, figures.percentByPressure);
    UpdateAnchoredIndexGraph(writer, events, figures.eventsByPressure, figures.minutes / 60.0, parameters);
    UpdateAnchoredLeaksGraph(writer, leaks, figures.leakByPressure, figures.limitLeakByPressure);
}

// Bilevel

QString indexText(const BilevelWindowStatistics &figures)
{
    if (!figures.index)
        return g_NoValueText;
    return GetIndexString(true, true, figures.events, static_cast<float>(CDM::Round(*figures.index, 1u)));
}

void addBilevelGroups(ReportWriter &writer, const PeriodAnalysis &analysis, const MinuteWindow &window)
{
    const BilevelWindowStatistics figures = ComputeBilevelStatistics(window, analysis.parameters());
    addDeviceAndPeriod(writer, analysis, window, figures.duration);

    const QString note = exclusionsNote(analysis.excludesRamp(), window.excludesOverLimitLeak);
    addLedRows(writer, startGroup(writer, text(Txt::DetectedEventsIndex) + note),
               {{text(Txt::AHI_2749), indexText(figures)}});

    const int rates = startGroup(writer, text(Txt::Frequency));
    addLedRows(writer, rates, rateRows(figures.rate));

    const int leaks = startGroup(writer, text(Txt::UnintentionalLeaks));
    addLedRows(writer, leaks, leakRows(analysis.parameters().getPercentOfTimeAtLk(), figures.leak));
    addRows(writer, leaks, overLimitRows(window, figures.percentOverLimitLeak, "%"), reportStyle::item());

    AddSpontaneousCyclesGroup(writer, figures.spontaneous);

    const int volumes = startGroup(writer, text(Txt::EstimatedTidalVolume));
    addLedRows(writer, volumes,
               {{text(Txt::Aver), volumeText(figures.volume.mean)},
                {text(Txt::Min_2509), volumeText(figures.volume.lowest)},
                {text(Txt::Max), volumeText(figures.volume.highest)}});

    if (figures.minutes == 0)
        return;
    UpdateAnchoredFreqRespGraph(writer, rates, figures.percentByRate);
    UpdateAnchoredVolumFreqRespGraph(writer, volumes, figures.volumeByRate);
}

} // namespace

void UpdateWindowReport(ReportWriter &writer, const PeriodAnalysis &analysis, const MinuteWindow &window)
{
    writer.restart(text(Txt::WaveFormReport));
    if (analysis.selectedDays().empty() && !analysis.nights().empty())
        writer.content().AddGroup(text(Txt::PleaseSelectAPeriodToAnalyse));
    else if (window.samples.count() == 0)
        writer.content().AddGroup(text(Txt::NoDataAvailable));
    else if (analysis.isBilevel())
        addBilevelGroups(writer, analysis, window);
    else
        addAutoGroups(writer, analysis, window);
}
