#include "plugin/reports/figures/settings_rows.h"

#include "plugin/reports/figures/period_analysis.h"

#include <algorithm>

namespace
{

void addPressures(ReportRows &rows, const CKestoAutoSettings &settings, SettingsVariant variant)
{
    if (settings.GetModeAutoCPAP() == 0) {
        if (settings.IsNuvoAuto() || variant == SettingsVariant::Recording)
            rows.push_back({text(Txt::Mode), text(Txt::CPAP)});
        rows.push_back({text(Txt::PrescribedPressure), pressureText(settings, settings.GetConsPressure())});
        return;
    }
    const ReportRow mode{text(Txt::Mode), settings.GetPilotModeString()};
    const ReportRow minimum{text(Txt::MinPressure), pressureText(settings, settings.GetMinPressure())};
    const ReportRow maximum{text(Txt::MaxPressure), settings.GetMaxPressureWithPMaxCmdOnAPnea()};
    if (variant == SettingsVariant::Statistics)
        rows.insert(rows.end(), {mode, maximum, minimum});
    else
        rows.insert(rows.end(), {mode, minimum, maximum});
}

/// Sessions and former settings record no level: the one that their record holds is the factory's.
ReportRow accessoryRow(Txt name, bool isPresent)
{
    return {text(name), text(isPresent ? Txt::Present : Txt::Missing)};
}

ReportRows autoRows(const CKestoAutoSettings &settings, SettingsVariant variant)
{
    const ReportRow rampPressure{text(Txt::RampPressure),
                                 pressureText(settings, settings.GetComfortPressure())};
    const ReportRow circuit{text(Txt::PatientCircuit), settings.GetCalibString()};
    const ReportRow comfort{text(Txt::HalcyComfort), settings.GetHCPlusString()};
    const ReportRow maskLeak{text(Txt::TheoriticalMaskLeak), settings.GetTheoreticalMaskLeakStringLPM()};

    ReportRows rows;
    addPressures(rows, settings, variant);
    if (variant != SettingsVariant::Statistics) {
        rows.insert(
            rows.end(),
            {{text(Txt::Ramp), rampWithItsTimes(settings)}, rampPressure, circuit, comfort, maskLeak});
        return rows;
    }
    rows.push_back({settings.GetRampTitleString(), settings.GetRampeString()});
    if (settings.IsRampEnabled())
        rows.push_back(rampPressure);
    rows.insert(rows.end(), {comfort, circuit, maskLeak});
    rows.push_back(accessoryRow(Txt::Humidifier, settings.IsHumidifierPCB()));
    rows.push_back(accessoryRow(Txt::HeatedTube, settings.GetHeatedTubePlugged()));
    return rows;
}

/// Both ends included.
struct Stretch {
    CMyOleDateTime start, end;
};

const CMyOleDateTimeSpan oneMinute(0, 0, 1, 0);

/// A record is dated at the end of the minute in which it took effect: it holds from a minute before its
/// date, and the one before it up to a minute before that.
std::vector<const CKestoAutoSettings *> inForce(const PeriodAnalysis &analysis,
                                                const std::vector<Stretch> &stretches)
{
    std::vector<const CKestoAutoSettings *> found;
    std::optional<CMyOleDateTime> until;
    CMyOleDateTime first, last; // a chosen period holds the record from before it, too
    const bool takesAll = analysis.isAllSelected() && !analysis.data().GetFilterBounds(first, last);
    for (int i = analysis.data().GetSettingsCount(); i-- > 0;) {
        const auto &record = dynamic_cast<const CKestoAutoSettings &>(*analysis.data().GetSettings(i));
        const CMyOleDateTime from = record.GetDateTime() - oneMinute;
        const auto meets = [&](const Stretch &s) { return from <= s.end && (!until || *until >= s.start); };
        if (takesAll || std::ranges::any_of(stretches, meets))
            found.push_back(&record);
        until = from - oneMinute;
    }
    return found;
}

} // namespace

ReportRows settingsRows(const CKestoAutoSettings &record, SettingsVariant variant,
                        const CKestoAutoSettings &present)
{
    CKestoAutoSettings settings(record);
    settings.SetPressureUnit(present.GetPressureUnit());
    if (!settings.IsBilevel())
        return autoRows(settings, variant);
    ReportRows rows;
    for (const auto &[caption, value] : settings.recordedBilevelSettingsStrings())
        rows.push_back({caption, value});
    return rows;
}

std::vector<const CKestoAutoSettings *> settingsOfSelectedNights(const PeriodAnalysis &analysis)
{
    std::vector<Stretch> nights;
    for (const PeriodAnalysis::Night *night : analysis.selectedNights()) {
        const DeviceSession &first = *night->figures->GetSessionPtrAt(0);
        const DeviceSession &last = *night->figures->GetSessionPtrAt(night->figures->GetSessionCount() - 1);
        nights.push_back({first.GetDateTime(), last.GetDateTime() + last.GetGlobalDuration()});
    }
    return inForce(analysis, nights);
}

std::vector<const CKestoAutoSettings *> settingsOfSelectedPeriod(const PeriodAnalysis &analysis)
{
    const Days &days = analysis.selectedDays();
    if (days.empty())
        return {};
    // Here the records' own dates count, so the stretch is moved by their minute.
    const CMyOleDateTime endOfLastNight = days.back() + CMyOleDateTimeSpan(1, 11, 59, 59);
    return inForce(analysis, {{days.front() - oneMinute, endOfLastNight - oneMinute}});
}

QString rampWithItsTimes(const CKestoAutoSettings &settings)
{
    if (settings.IsAutoRampActivated())
        return formatText(Txt::RampWithLongestTime, text(Txt::AutoRamp), settings.GetMaxRampTime());
    return formatText(Txt::RampWithBothTimes, text(Txt::TimedRamp), settings.GetRampTime(),
                      settings.GetMaxRampTime());
}
