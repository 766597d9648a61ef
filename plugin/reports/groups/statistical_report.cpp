#include "plugin/reports/groups/statistical_report.h"

#include "common/foundation/files/shared_names.h"
#include "gearbase/analysis/pages/report_writer.h"
#include "plugin/device/sessions/bilevel_period.h"
#include "plugin/reports/figures/compliance_rows.h"
#include "plugin/reports/figures/period_analysis.h"
#include "plugin/reports/figures/period_spreads.h"
#include "plugin/reports/figures/settings_rows.h"
#include "plugin/reports/groups/anchored_graphs.h"
#include "plugin/reports/groups/report_styles.h"

#include <algorithm>

namespace
{

constexpr QLatin1StringView blank(" ");
const ReportRow blankRow{blank, blank};

/// A row of a table of four columns.
struct RowPair {
    ReportRow left, right;
};

/// In pixels, and the factor of the width on paper.
struct TableSize {
    double width, height, paperFactor = 1;
};

/// The figures by pressure; null for a bilevel device, and when the exclusions leave no minute.
const CKestoAutoAvSession *byPressure(const PeriodAnalysis &analysis)
{
    return analysis.hasMinutes() ? dynamic_cast<const CKestoAutoAvSession *>(&analysis.period()) : nullptr;
}

const CBrivoBilevelAvSession *byRate(const PeriodAnalysis &analysis)
{
    return analysis.hasMinutes() ? dynamic_cast<const CBrivoBilevelAvSession *>(&analysis.period()) : nullptr;
}

bool hasBackupRate(const PeriodAnalysis &analysis)
{
    return analysis.data().GetDeviceType() == DeviceType::Bilevel2720;
}

QString exclusionsNote(const PeriodAnalysis &analysis)
{
    return ::exclusionsNote(analysis.excludesRamp(), analysis.excludesOverLimitLeak());
}

QString indexText(const PeriodAnalysis &analysis, SESSION_EVT_TYPE type)
{
    return GetEvtsPerHourString(eventIndex(analysis.period(), type));
}

ReportRows pressureRows(const PeriodAnalysis &analysis)
{
    const unsigned percent = analysis.parameters().getPercentOfTimeAtPr();
    return ::pressureRows(analysis.data().currentSettings(), percent,
                          pressureSpread(analysis.period(), percent));
}

ReportRows leakRows(const PeriodAnalysis &analysis)
{
    const unsigned percent = analysis.parameters().getPercentOfTimeAtLk();
    return ::leakRows(percent, leakSpread(analysis.period(), percent));
}

void addMessage(ReportWriter &writer, Txt message)
{
    writer.content().AddGroup(text(message));
    writer.addSummaryLine(text(message));
}

int startGroup(ReportWriter &writer, const QString &title, bool graphBeside = false)
{
    const int group = writer.content().AddGroup(title);
    writer.content().SetTitleUnderline(group, true);
    writer.content().SetGroupAlignmentProperties(group, 1, graphBeside);
    writer.addSummaryLine(title);
    return group;
}

Table &addTable(ReportWriter &writer, int group, int columns, int rows, const TableSize &size)
{
    Table &table = writer.addTable(group);
    table.SetTableDimension(columns, rows);
    table.SetTableRect(0, 0, size.width, size.height);
    table.SetPDFRationW(size.paperFactor);
    table.SetCellNoBorder();
    table.SetFromCELLTextProperties(0, 0, reportStyle::item());
    table.SetOneColumnTextProperties(0, reportStyle::keyCaption(), BASIC_COLOR::White);
    table.SetCELLTextProperties(1, 0, reportStyle::keyValue());
    return table;
}

Table &addTable(ReportWriter &writer, int group, const std::vector<RowPair> &rows, const TableSize &size)
{
    Table &table = addTable(writer, group, 4, static_cast<int>(rows.size()), size);
    for (int row = 0; const auto &[left, right] : rows)
        table.FillRow(row++, {left.caption, left.value, right.caption, right.value});
    return table;
}

void addSummaryLine(ReportWriter &writer, const ReportRow &row)
{
    writer.addSummaryLine(row.caption, row.value);
}

void AddAnalysisPeriodGroup(ReportWriter &writer, const PeriodAnalysis &analysis)
{
    const auto [caption, value] = analysisPeriod(analysis);
    const int group = writer.content().AddGroup({});
    writer.content().SetGroupAlignmentProperties(group, 1, 0);
    writer.content().AddItemToGroup(group, {caption, value, reportStyle::item(), reportStyle::item()});
    writer.addSummaryLine(caption + ' ' + value);
    writer.addSummaryLine(blank);
}

void AddLastSettingsGroup(ReportWriter &writer, const PeriodAnalysis &analysis)
{
    const int group = startGroup(writer, text(Txt::LatestSettingsForThePeriod));
    const CKestoAutoSettings &latest = *analysis.latestSettings();
    const ReportRows rows =
        settingsRows(latest, SettingsVariant::Statistics, analysis.data().currentSettings());
    const CTextBox lead = reportStyle::lead(), item = reportStyle::item();
    // The last session can name the settings with which it began, though they were changed in it.
    const std::vector<const CKestoAutoSettings *> records = settingsOfSelectedNights(analysis);
    const auto own = std::ranges::find_if(
        records, [&](const CKestoAutoSettings *record) { return record->isSamePrescription(latest); });
    if (records.size() > 1 && own != records.end())
        writer.addRow(group, text(Txt::StartDate), (*own)->GetDate().FormatDateTime(false), item);
    for (const auto &[caption, value] : rows)
        writer.addRow(group, caption, value, caption == text(Txt::Mode) ? lead : item);
    writer.addSummaryLine(blank);
}

ReportRows mainElements(const PeriodAnalysis &analysis)
{
    const ReportRow index{text(Txt::AHITotal) + "= " + analysis.GetIAHTypeString(),
                          indexText(analysis, AllApnoeasHypopnoeas)};
    const ReportRow usage = GetUsageDuration_vs_UsageUnderLimitLeak(analysis);
    const ReportRow leak = leakRows(analysis).front();
    if (!analysis.isBilevel())
        return {index, usage, pressureRows(analysis).front(), leak, timeOverLimitLeak(analysis)};

    const DevicePeriod &period = analysis.period();
    ReportRows rows{usage,
                    {text(Txt::AverageEstimatedTidalVolume), volumeText(volumeSpread(period).mean)},
                    rateRows(rateSpread(period)).front()};
    if (hasBackupRate(analysis))
        rows.push_back({text(Txt::PercentOfSpontaneousCycles), percentText(spontaneousSpread(period).mean)});
    rows.insert(rows.end(), {leak, timeOverLimitLeak(analysis), index});
    return rows;
}

void AddMainElementsGroup(ReportWriter &writer, const PeriodAnalysis &analysis)
{
    const int group = writer.content().AddGroup(text(Txt::MainElements) + ' ' + exclusionsNote(analysis));
    writer.content().DrawSurroundingRect(group);
    const ReportRows rows = mainElements(analysis);
    Table &table =
        addTable(writer, group, 2, static_cast<int>(rows.size()), {470, analysis.isBilevel() ? 91.0 : 85.0});
    table.SetOneColumnTextProperties(1, reportStyle::keyValue(), BASIC_COLOR::White);
    for (int row = 0; const auto &[caption, value] : rows)
        table.FillRow(row++, {caption, value});
}

void AddComplianceInformationGroup(ReportWriter &writer, const PeriodAnalysis &analysis)
{
    const std::vector<RowPair> rows{
        {usagePerSelectedDay(analysis), totalUsage(analysis)},
        {GetUsageUnderLimitLeak(analysis), GetDaysWithUtilisation(analysis)},
        {GetDurationInRamp(analysis), GetDurationByDaysWithUtilisation(analysis)},
        {GetDurationInf01(analysis), GetDaysNoUtilisation(analysis)},
        {GetON_OFF_Sessions(analysis), GetPercentageOfDaysWithUtilisationIsGTH(analysis)},
        {GetMaxUtilisationDuration(analysis), GetPercentageOfDaysWithUtilisationIsLTH(analysis)}};
    addTable(writer, startGroup(writer, text(Txt::ComplianceInformation)), rows, {470, 66, 1.25});
    for (const auto &[left, right] : rows) {
        addSummaryLine(writer, left);
        addSummaryLine(writer, right);
    }
    writer.addSummaryLine(blank);
}

void AddUnintentionalLeaksGroup(ReportWriter &writer, const PeriodAnalysis &analysis)
{
    const int group = startGroup(writer, text(Txt::UnintentionalLeaks), true);
    addLedRows(writer, group, leakRows(analysis));
    if (!analysis.isBilevel()) {
        // One caption in two rows, so that the graph has room beside them.
        const CTextBox item = reportStyle::item();
        const QString share = numberText(percentOverLimitLeak(analysis), 1, "%");
        writer.content().AddItemToGroup(group, {text(Txt::OfTimeOver), blank, item, item});
        writer.content().AddItemToGroup(group, {text(Txt::TheLimitLeak), share, item, item});
        writer.addSummaryLine(text(Txt::OfTimeOverTheLimitLeak), share);
    }
    if (const auto *period = byPressure(analysis))
        UpdateAnchoredLeaksGraph(writer, group, period->GetAvLeakPressPerPressArray(),
                                 period->GetAvgLimitLeakPerPressArray());
    writer.addSummaryLine(blank);
}

void AddRespiratoryRateGroup(ReportWriter &writer, const PeriodAnalysis &analysis)
{
    const int group = startGroup(writer, text(Txt::Frequency), true);
    addLedRows(writer, group, rateRows(rateSpread(analysis.period())));
    if (const auto *period = byRate(analysis))
        UpdateAnchoredFreqRespGraph(writer, group, period->GetRespRatesPercentageArray());
    writer.addSummaryLine(blank);
}

void AddTidalVolumeGroup(ReportWriter &writer, const PeriodAnalysis &analysis)
{
    const int group = startGroup(writer, text(Txt::Volume), true);
    addLedRows(writer, group, volumeRows(volumeSpread(analysis.period())));
    if (const auto *period = byRate(analysis))
        UpdateAnchoredVolumFreqRespGraph(writer, group, period->GetAvgVolumPerRespRate());
    writer.addSummaryLine(blank);
}

void addBilevelEvents(ReportWriter &writer, int group, const PeriodAnalysis &analysis)
{
    const auto duration = [](Txt caption, const EventTime &time) {
        return ReportRow{
            text(caption) + g_LabelSeparator,
            numberText(time.meanSeconds, time.meanSeconds == 0 ? 0 : 2, ' ' + text(Txt::SecondsUnit))};
    };
    const auto share = [](Txt caption, const EventTime &time) {
        return ReportRow{text(caption) + g_LabelSeparator,
                         numberText(time.percentOfUsage, 2, ' ' + text(Txt::PercentSign))};
    };
    const EventTime apnoeas = apnoeaTime(analysis), hypopnoeas = hypopnoeaTime(analysis);
    const ReportRow index{text(Txt::AHI_2749) + " (" + text(Txt::EvtsH) + ')' + g_LabelSeparator,
                          indexText(analysis, AllApnoeasHypopnoeas)};
    const std::vector<RowPair> rows{
        {index, blankRow},
        {duration(Txt::AverageDurationOfApnoea, apnoeas),
         duration(Txt::AverageDurationOfHypopnoea, hypopnoeas)},
        {share(Txt::PercentageTimeInApnea, apnoeas), share(Txt::PercentageTimeInHypopnea, hypopnoeas)}};
    addTable(writer, group, rows, {580, 33, 1.1});
    for (const auto &[left, right] : rows) {
        writer.addSummaryLine(left.caption + left.value);
        if (right != blankRow)
            writer.addSummaryLine(right.caption + right.value);
    }
}

void addAutoEvents(ReportWriter &writer, int group, const PeriodAnalysis &analysis)
{
    const auto index = [&](Txt caption, SESSION_EVT_TYPE type) {
        return ReportRow{text(caption), indexText(analysis, type)};
    };
    const auto duration = [](Txt caption, Figure seconds) {
        return ReportRow{text(caption),
                         seconds == 0 ? QString() : numberText(seconds, 0, ' ' + text(Txt::SecondsUnit))};
    };
    const bool apnoeas = !analysis.excludesCentralApnoeas(),
               hypopnoeas = !analysis.excludesCentralHypopnoeas();
    const std::vector<RowPair> rows{
        {{text(Txt::AHITotal) + " (" + analysis.GetIAHTypeString() + ')',
          indexText(analysis, AllApnoeasHypopnoeas)},
         GetIAHDuringOverTimeOverLimitLeak(analysis)},
        {index(Txt::OBSAH, ObstructiveEvents),
         apnoeas && hypopnoeas ? index(Txt::CNTAH, CentralEvents) : blankRow},
        {index(Txt::OBSApnoeas, ObstructiveApnoeas),
         apnoeas ? index(Txt::CNTApnoeas, CentralApnoeas) : blankRow},
        {index(Txt::OBSHypopnoeas, ObstructiveHypopnoeas),
         hypopnoeas ? index(Txt::CNTHypopnoeas, CentralHypopnoeas) : blankRow},
        {index(Txt::Snorings, SnoreEvents),
         apnoeas ? duration(Txt::AverageDurationOfApnoea, apnoeaTime(analysis).meanSeconds) : blankRow},
        {index(Txt::FLRuns, RunEvents),
         hypopnoeas ? duration(Txt::AverageDurationOfHypopnoea, hypopnoeaTime(analysis).meanSeconds)
                    : blankRow}};
    addTable(writer, group, rows, {470, 78, 1.25}).SetCELLTextProperties(3, 0, reportStyle::keyValue());

    // In the text a blank cell keeps its line, except for the two kinds of central events.
    constexpr std::size_t centralApnoeaRow = 2, centralHypopnoeaRow = 3;
    for (std::size_t row = 0; row < rows.size(); ++row) {
        addSummaryLine(writer, rows[row].left);
        if (rows[row].right != blankRow || (row != centralApnoeaRow && row != centralHypopnoeaRow))
            addSummaryLine(writer, rows[row].right);
    }
}

void AddEventsGroup(ReportWriter &writer, const PeriodAnalysis &analysis)
{
    const int group = startGroup(writer, text(Txt::DetectedEventsIndex) + exclusionsNote(analysis));
    if (analysis.isBilevel())
        addBilevelEvents(writer, group, analysis);
    else
        addAutoEvents(writer, group, analysis);
    writer.addSummaryLine(blank);
}

void AddPressuresGroup(ReportWriter &writer, const PeriodAnalysis &analysis)
{
    const int group = startGroup(writer, text(Txt::Pressure));
    addLedRows(writer, group, pressureRows(analysis));
    if (const auto *period = byPressure(analysis)) {
        UpdateAnchoredPressuresGraph(writer, group, period->GetPressuresPercentageArray());
        UpdateAnchoredIndexGraph(writer, group, period->GetIndexEvtByPressureArray(),
                                 wholeMinutes(period->GetGlobalDuration()) / 60.0, analysis.parameters());
    }
}

/// Only with a session in the selection.
void addFigures(ReportWriter &writer, const PeriodAnalysis &analysis)
{
    AddLastSettingsGroup(writer, analysis);
    AddMainElementsGroup(writer, analysis);
    AddComplianceInformationGroup(writer, analysis);
    if (!analysis.isBilevel()) {
        AddUnintentionalLeaksGroup(writer, analysis);
        AddEventsGroup(writer, analysis);
        AddPressuresGroup(writer, analysis);
        return;
    }
    AddRespiratoryRateGroup(writer, analysis);
    AddUnintentionalLeaksGroup(writer, analysis);
    if (hasBackupRate(analysis))
        AddSpontaneousCyclesGroup(writer, spontaneousSpread(analysis.period()));
    AddTidalVolumeGroup(writer, analysis);
    AddEventsGroup(writer, analysis);
}

} // namespace

void AddSpontaneousCyclesGroup(ReportWriter &writer, const Spread &share)
{
    const int group = startGroup(writer, text(Txt::SpontaneousCycles));
    for (const auto &[caption, value] : spontaneousRows(share))
        writer.addRow(group, caption, value, reportStyle::lead());
    writer.addSummaryLine(blank);
}

void UpdateStatisticalReport(ReportWriter &writer, const PeriodAnalysis &analysis)
{
    writer.restart(text(Txt::StatisticalReport));
    if (analysis.nights().empty()) {
        writer.content().AddGroup(text(Txt::NoDataAvailable));
        return;
    }
    if (analysis.selectedDays().empty()) {
        addMessage(writer, Txt::PleaseSelectAPeriodToAnalyse);
    } else {
        AddAnalysisPeriodGroup(writer, analysis);
        if (analysis.latestSettings())
            addFigures(writer, analysis);
        else
            addMessage(writer, Txt::NoDataAvailable);
    }
    writer.addSummaryLine(blank);
}
