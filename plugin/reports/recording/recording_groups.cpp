#include "plugin/reports/recording/recording_groups.h"

#include "common/foundation/files/shared_names.h"
#include "gearbase/analysis/pages/report_page.h"
#include "gearbase/analysis/pages/report_writer.h"
#include "gearbase/analysis/recording/recording_analysis.h"
#include "gearbase/analysis/recording/recording_base_groups.h"
#include "plugin/device/download/download_data.h"
#include "plugin/reports/figures/settings_rows.h"
#include "plugin/reports/groups/anchored_graphs.h"
#include "plugin/reports/groups/report_styles.h"
#include "plugin/reports/recording/bilevel_groups.h"
#include "plugin/reports/recording/polygraphy_groups.h"
#include "plugin/reports/recording/recording_calculator.h"

#include <QStringList>

namespace
{

using Calculator = CKestoAutoOxyReportSrcCalculator;

RecordingReport styled(ReportWriter &writer)
{
    CTextBox highlighted = reportStyle::keyCaption();
    highlighted.SetFontStyle(CKestoReportChildWnd::emphasis());
    return {writer, reportStyle::item(), highlighted};
}

QString columns(const QStringList &values)
{
    return values.join('\t');
}

QString eventsTitle(const Calculator &figures, const CKestoBaseData &data)
{
    return text(Txt::RespiratoryEvents) + ' ' +
           text(figures.GetIgnoreRamp() ? Txt::ExcludingRamp_2796 : Txt::IncludingRamp) + ' ' +
           data.GetDeviceTypeLabel();
}

void AddReportMainEventGroup(const RecordingReport &report, const Calculator &figures,
                             const CKestoAutoSettings &settings)
{
    const int group = report.AddGroup(text(Txt::MainElements), RecordingReport::Border::Frame);
    const auto add = [&](const QString &caption, const QString &value) {
        report.addHighlightedRow(group, caption, value);
    };
    add(figures.HasEvents() ? totalIndexTitle(figures) : text(Txt::OBSAHI), figures.GetAHIString());
    add(text(Txt::AnalysisDuration), analysisDurationText(figures));
    if (figures.HasPressure()) {
        const ReportRow row =
            pressureRows(settings, figures.GetPercentOfTimeAtPr(), figures.pressureSpread()).front();
        add(row.caption, row.value);
    }
    if (figures.HasLeak()) {
        const ReportRow row = leakRows(figures.GetPercentOfTimeAtLk(), figures.leakSpread()).front();
        add(row.caption, row.value);
    }
    add(text(Txt::ODI),
        GetEvtsPerHourString(figures.hasDesaturationIndex() ? Figure(figures.GetDESATndexEvts()) : Figure()));
}

void AddReportRespiratoryEventGroup(const RecordingReport &report, const Calculator &figures,
                                    const RecordingAnalysis &recording)
{
    const int group =
        report.AddGroup(eventsTitle(figures, recording.data()), RecordingReport::Border::Underline, 5);
    if (!figures.hasIndexes())
        return report.addRow(group, text(Txt::AHI_2749), columns({g_NoValueText, g_NoValueText}));

    const auto counted = [&](int count) {
        return columns({numberText(figures.perHour(count), 1), QString::number(count)});
    };
    const auto addDurations = [&](Txt caption, const CFloatStatPres &events) {
        const auto seconds = [&](double value) {
            return numberText(events.count > 0 ? Figure(value) : Figure(), 1);
        };
        report.addRow(group, text(caption),
                      columns({counted(events.count), seconds(events.minimum), seconds(events.maximum),
                               seconds(events.sum / std::max(events.count, 1))}));
    };
    const bool withApnoeas = !figures.GetIgnoreCntApn(), withHypopnoeas = !figures.GetIgnoreCntHyp();
    report.addHighlightedRow(group, {}, columns({text(Txt::IndexEvtsH), text(Txt::Number)}));
    if (withApnoeas || withHypopnoeas)
        report.addRow(group, text(Txt::AHI_2749), columns({figures.GetAHIString(), {}}));
    report.addRow(group, text(Txt::OBSAH), counted(figures.GetAHObsCpt()));
    if (withApnoeas && withHypopnoeas)
        report.addRow(group, text(Txt::CNTAH), counted(figures.GetAHCntCpt()));
    report.addBlankRow(group);
    report.addHighlightedRow(group, {},
                             columns({{}, {}, text(Txt::MinDur), text(Txt::MaxDur), text(Txt::AverageDur)}));
    addDurations(Txt::OBSApnoeas, figures.GetApObsStat());
    addDurations(Txt::OBSHypopnoeas, figures.GetHypObsStat());
    if (withApnoeas)
        addDurations(Txt::CNTApnoeas, figures.GetApCntStat());
    if (withHypopnoeas)
        addDurations(Txt::CNTHypopnoeas, figures.GetHypCntStat());
    report.addRow(group, text(Txt::SNG), counted(figures.GetSnoringCpt()));
    report.addRow(group, text(Txt::FLRuns), counted(figures.GetFLRunsCpt()));
    if (figures.GetPressure().count > 0)
        UpdateAnchoredIndexGraph(report.writer, group, figures.GetDevEvtByPressure(),
                                 1 / figures.GetIndexCoef(), recording.thresholds());
}

void AddReportPressureGroup(const RecordingReport &report, const Calculator &figures,
                            const CKestoAutoSettings &settings)
{
    const int group = report.AddGroup(text(Txt::Pressure));
    const ReportRows rows = pressureRows(settings, figures.GetPercentOfTimeAtPr(), figures.pressureSpread());
    if (figures.HasPressure())
        report.addHighlightedRow(group, rows.front().caption, rows.front().value);
    for (const auto &[caption, value] : std::span(rows).subspan(1))
        report.addRow(group, caption, value);
    if (figures.HasEvents())
        UpdateAnchoredPressuresGraph(report.writer, group, figures.GetPressureDistribution());
}

void addLeakGroup(const RecordingReport &report, const Calculator &figures)
{
    const int group = AddReportLeakGroup(report, figures);
    if (!figures.HasLeak() || !figures.HasPressure())
        return;
    report.addBlankRow(group);
    report.addHighlightedRow(group, text(Txt::OfTimeOver), {});
    report.addHighlightedRow(group, text(Txt::TheLimitLeak),
                             numberText(figures.GetLeakOverLimitPercent(), 1, ' ' + text(Txt::PercentSign)));
    UpdateAnchoredLeaksGraph(report.writer, group, figures.GetLeakByPressure());
}

void AddReportSettingGroupPart(const RecordingReport &report, int group, const CKestoBaseSettings &settings,
                               const CKestoAutoSettings &present)
{
    if (const auto *record = dynamic_cast<const CKestoAutoSettings *>(&settings))
        for (const auto &[caption, value] : settingsRows(*record, SettingsVariant::Recording, present))
            report.addRow(group, caption, value);
}

void AddPeriodLastSettings(const RecordingReport &report, const CKestoAutoSettings &settings)
{
    const CMyOleDateTime inForce = settings.GetDate();
    const QString date = inForce.isSet() ? ' ' + inForce.Format(text(Txt::DatePattern)) : QString();
    AddReportSettingGroupPart(report, report.AddGroup(text(Txt::LastSettings) + date), settings, settings);
}

/// The groups of one recording, in their order for each family with and without the accessory.
class RecordingGroups
{
public:
    RecordingGroups(ReportWriter &device, ReportWriter &cordix, RecordingAnalysis &recording)
        : m_device(styled(device)), m_cordix(styled(cordix)), m_recording(recording),
          m_figures(dynamic_cast<const Calculator &>(recording.figures())),
          m_settings(dynamic_cast<const CKestoAutoData &>(recording.data()).currentSettings())
    {
    }

    void write()
    {
        m_device.writer.restart(text(m_figures.HasCORDIX() ? Txt::NuvoResults : Txt::RecordingReportTitle));
        m_cordix.writer.restart(text(Txt::CORDIXReport));
        AddReportPatientGroup(m_device, m_recording.patient());
        if (m_figures.HasCORDIX())
            addPolygraphy();
        else
            addOximetry();
        AddReportSettingGroup(m_device, m_recording.data(), [&](int group, const CKestoBaseSettings &record) {
            AddReportSettingGroupPart(m_device, group, record, m_settings);
        });
    }

private:
    bool hasSaturation() const { return m_figures.GetSat().count > 0; }

    void addOximetry()
    {
        AddReportNotesGroup(m_device, m_recording.patient());
        AddReportRecordGroup(m_device, m_figures);
        AddPeriodLastSettings(m_device, m_settings);
        if (m_settings.IsBilevel())
            CBrivoBilevelOxyReportPart(m_figures).AddMainElementsTable(m_device);
        else
            AddReportMainEventGroup(m_device, m_figures, m_settings);
        if (hasSaturation())
            AddReportSatGroup(m_device, m_recording);
        addDeviceResults();
    }

    void addPolygraphy()
    {
        AddReportCDXSynthesisGroup(m_cordix, m_recording, m_figures, m_settings);
        AddReportCDXConclusionGroup(m_cordix, m_recording.patient());
        AddReportCDXDoctorGroup(m_cordix, m_recording.patient());
        addPolygraphyHeading(m_cordix);
        AddReportRecordGroup(m_cordix, m_figures);
        if (m_settings.IsBilevel()) {
            AddPeriodLastSettings(m_device, m_settings);
            const CBrivoBilevelOxyReportPart bilevel(m_figures);
            bilevel.AddCDXRespiratoryEventsTable(m_cordix);
            bilevel.AddCDXBodyPositionTable(m_cordix);
            bilevel.AddAsynchronyGroup(m_cordix);
        } else {
            AddCORDIXEventTables(m_cordix, m_figures);
        }
        if (hasSaturation()) {
            AddReportSatGroup(m_cordix, m_recording);
            AddReportPulseGroup(m_cordix, m_figures);
        }
        addDeviceResults();
    }

    void addDeviceResults()
    {
        if (m_settings.IsBilevel()) {
            const CBrivoBilevelOxyReportPart bilevel(m_figures);
            bilevel.AddRespiratoryRateGroup(m_device);
            addLeakGroup(m_device, m_figures);
            bilevel.AddSpontaneousCyclesGroup(m_device);
            bilevel.AddTidalVolumeGroup(m_device);
            bilevel.AddRespiratoryEventsGroup(m_device, eventsTitle(m_figures, m_recording.data()));
            return;
        }
        AddReportRespiratoryEventGroup(m_device, m_figures, m_recording);
        if (m_figures.HasSat() && !m_figures.HasCORDIX())
            AddReportPulseGroup(m_device, m_figures);
        AddReportPressureGroup(m_device, m_figures, m_settings);
        addLeakGroup(m_device, m_figures);
    }

    const RecordingReport m_device, m_cordix;
    RecordingAnalysis &m_recording;
    const Calculator &m_figures;
    const CKestoAutoSettings &m_settings;
};

} // namespace

void UpdateReportContent(ReportWriter &device, ReportWriter &cordix, RecordingAnalysis &recording)
{
    RecordingGroups(device, cordix, recording).write();
}
