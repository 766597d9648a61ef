#include "gearbase/analysis/recording/recording_base_groups.h"

#include "common/foundation/files/profile_settings.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/patient/patient_record.h"
#include "gearbase/analysis/pages/report_writer.h"
#include "gearbase/analysis/recording/recording_analysis.h"
#include "gearbase/data/download/device_data.h"
#include "gearbase/data/download/leak_tools.h"
#include "gearbase/data/download/oximetry_calculator.h"

#include <QStringList>

namespace
{

QString valueIf(bool isKnown, const QString &value)
{
    return isKnown ? value : QString(g_NoValueText);
}

QString withUnit(int value, Txt unit)
{
    return QString::number(value) + ' ' + text(unit);
}

QString durationText(const CMyOleDateTimeSpan &span)
{
    return span.Format(text(span.GetDays() > 0 ? Txt::DaysTimePattern : Txt::TimePattern));
}

} // namespace

int RecordingReport::AddGroup(const QString &title, Border border, int valueColumns) const
{
    ReportContent &content = writer.content();
    const int group = content.AddGroup(title);
    if (border == Border::Frame)
        content.DrawSurroundingRect(group);
    else
        content.SetTitleUnderline(group, true);
    content.SetGroupAlignmentProperties(group, valueColumns, 1);
    writer.addSummaryLine(title);
    return group;
}

void RecordingReport::addRow(int group, const QString &caption, const QString &value) const
{
    writer.addRow(group, caption, value, item);
}

void RecordingReport::addHighlightedRow(int group, const QString &caption, const QString &value) const
{
    writer.addRow(group, caption, value, highlighted);
}

void RecordingReport::addBlankRow(int group) const
{
    writer.content().AddBlankItemToGroup(group, {{}, {}, item, item});
}

void RecordingReport::addNotes(const QString &title, const QString &notes) const
{
    const int group = AddGroup(title);
    for (const QString &line : QString(notes).replace("\r\n", "\n").split('\n'))
        addRow(group, line);
}

void AddReportPatientGroup(const RecordingReport &report, const CSLDataPatient &patient)
{
    const CSLDataPatientInfo &info = patient.info;
    const bool isUs = !usesMetricUnits();
    const QString name = (info.lastName + ' ' + info.firstName).trimmed();
    int age = 0;
    const bool hasAge = info.GetAge(age);

    const int group = report.AddGroup(text(Txt::Patient));
    report.addRow(group, text(Txt::Name), valueIf(!name.isEmpty(), name));
    report.addRow(group, text(Txt::Age), valueIf(hasAge, withUnit(age, Txt::Years)));
    report.addRow(group, text(Txt::PatientID), patient.GetPUID());
    report.addRow(group, text(Txt::Weight),
                  valueIf(info.weight > 0, isUs ? CDM::ConvertKilogramsTolb(info.weight) + ' ' + text(Txt::Lb)
                                                : withUnit(info.weight, Txt::Kg)));
    report.addRow(
        group, text(Txt::Height),
        valueIf(info.height > 0, isUs ? CDM::ConvertCentimetersToInches(info.height) + ' ' + text(Txt::In)
                                      : withUnit(info.height, Txt::Cm)));
}

void AddReportNotesGroup(const RecordingReport &report, const CSLDataPatient &patient)
{
    report.addNotes(text(Txt::Notes), patient.info.GetHDNotes());
}

void AddReportRecordGroup(const RecordingReport &report, const CKestoOxyReportSrcCalculator &figures)
{
    const CMyOleDateTimeSpan whole = figures.GetRecordEnd() - figures.GetRecordStart();
    const CMyOleDateTimeSpan excluded = // the zones, and the time with the mask off
        CMyOleDateTimeSpan::fromSeconds(
            CDM::Round((whole - figures.GetAnalysisDuration()).GetTotalSeconds()));
    const int group = report.AddGroup(text(Txt::RecordingGroup));
    report.addRow(group, text(Txt::Start), figures.GetRecordStart().FormatDateTime(true));
    report.addRow(group, text(Txt::End), figures.GetRecordEnd().FormatDateTime(true));
    report.addRow(group, text(Txt::Duration), durationText(whole));
    report.addRow(group, text(Txt::ExcludedTimeOfRecording), durationText(excluded));
    report.addRow(group, text(Txt::AnalysisDuration), durationText(figures.GetAnalysisDuration()));
}

QString desaturationIndexText(RecordingAnalysis &recording)
{
    return valueIf(recording.wereDesaturationsSought(), recording.figures().GetDESATIndexString(true));
}

QString excludedSaturationText(RecordingAnalysis &recording)
{
    const std::uint32_t limit = recording.thresholds().GetOxyAnalyzeParameters().GetIZSatVal();
    return limit == 0 || !recording.figures().HasSat()
               ? QString()
               : formatText("%s: %s < %u %%", text(Txt::AutomaticInvalidZones), text(Txt::SpO2_2978), limit);
}

QString timeBelow90Text(const CKestoOxyReportSrcCalculator &figures)
{
    const double percent = figures.GetDESATTpsInf90();
    const double minutes = figures.GetSat().count * percent / 100 / 60; // one sample a second
    return valueIf(figures.GetSat().count > 0,
                   formatText(Txt::ShareWithMinutes, CDM::Round(percent, 1), CDM::Round(minutes, 1)));
}

void AddReportSatGroup(const RecordingReport &report, RecordingAnalysis &recording)
{
    const CKestoOxyReportSrcCalculator &figures = recording.figures();
    const bool hasLongest =
        recording.wereDesaturationsSought() && figures.hasDesaturationIndex() && figures.GetNbDesat() > 0;
    const int longest = CDM::Round(figures.GetLongestDesat().GetTotalSeconds());

    const int group = report.AddGroup(text(Txt::SpO2_2978));
    report.addRow(group, text(Txt::Aver), figures.GetAvgSatString());
    report.addRow(group, text(Txt::Min_2509), figures.GetMinSatString());
    report.addRow(group, text(Txt::TimeBelow90), timeBelow90Text(figures));
    report.addRow(group, figures.GetIDOstring(), desaturationIndexText(recording));
    report.addRow(group, text(Txt::LongestDesaturationOfRecording),
                  valueIf(hasLongest, withUnit(longest, Txt::SecondsUnit)));
    if (const QString excluded = excludedSaturationText(recording); !excluded.isEmpty())
        report.addRow(group, excluded);
}

void AddReportPulseGroup(const RecordingReport &report, const CKestoOxyReportSrcCalculator &figures)
{
    const CIntStatPres &pulse = figures.GetHrt();
    const bool isKnown = pulse.count > 0;
    const int group = report.AddGroup(text(Txt::HeartRate));
    report.addRow(group, text(Txt::Aver), valueIf(isKnown, pulse.GetAvgString("%d ") + text(Txt::Bpm)));
    report.addRow(group, text(Txt::Min_2509), valueIf(isKnown, withUnit(pulse.minimum, Txt::Bpm)));
    report.addRow(group, text(Txt::Max), valueIf(isKnown, withUnit(pulse.maximum, Txt::Bpm)));
}

int AddReportLeakGroup(const RecordingReport &report, const CKestoOxyReportSrcCalculator &figures)
{
    const CFloatStatPres &leak = figures.GetLeak();
    const auto leakText = [&](double raw) {
        return valueIf(leak.count > 0, CDeviceDataManipulation::FormatLeakinMin(raw, true));
    };
    const int group = report.AddGroup(text(Txt::UnintentionalLeaks));
    report.addHighlightedRow(group, formatText(Txt::LeakPercent, figures.GetPercentOfTimeAtLk()),
                             leakText(figures.GetLeakPercentile()));
    report.addRow(group, text(Txt::Aver), leakText(leak.sum / std::max(leak.count, 1)));
    report.addRow(group, text(Txt::Min_2509), leakText(leak.minimum));
    report.addRow(group, text(Txt::Max), leakText(leak.maximum));
    return group;
}

void AddReportSettingGroup(const RecordingReport &report, const CKestoBaseData &data,
                           const std::function<void(int, const CKestoBaseSettings &)> &addRows)
{
    // A record is dated at the end of the minute in which it took effect.
    const auto inForceFrom = [&](int i) {
        return data.GetSettings(i)->GetDateTime() - CMyOleDateTimeSpan(0, 0, 1, 0);
    };
    const CMyOleDateTime firstMinuteEnd = data.GetStartRecordTime() + CMyOleDateTimeSpan(0, 0, 1, 0);
    const int group = report.AddGroup(text(Txt::Settings));
    bool isEmpty = true;
    for (int i = 0, count = data.GetSettingsCount(); i < count && inForceFrom(i) < data.GetEndRecordTime();
         ++i) {
        if (i + 1 < count && inForceFrom(i + 1) < firstMinuteEnd)
            continue;
        if (!std::exchange(isEmpty, false))
            report.addBlankRow(group);
        report.addHighlightedRow(group, data.GetSettings(i)->GetDateTime().FormatDateTime(false), {});
        addRows(group, *data.GetSettings(i));
    }
    if (isEmpty)
        report.addRow(group, text(Txt::NoDataAvailable));
}
