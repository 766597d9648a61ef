#include "plugin/live/pages/session_figures.h"

#include "common/foundation/files/shared_names.h"
#include "common/foundation/texts/texts.h"
#include "common/foundation/values/device_values.h"
#include "plugin/device/sessions/bilevel_session.h"

namespace
{

constexpr quint16 americanEnglish = 0x0409;

QString line(const QString &label, const QString &value)
{
    return label + " : " + value;
}

QString line(Txt label, const QString &value)
{
    return line(text(label), value);
}

QString line(Txt label, unsigned value)
{
    return line(label, QString::number(value));
}

QString inRampLine(Txt label, const QString &value)
{
    return line(text(label) + ' ' + text(Txt::SessionEnRampe), value);
}

QString title(Txt label)
{
    return line(label, QString());
}

QString minutes(unsigned count)
{
    return QString::number(count) + "min";
}

QString minutesAndSeconds(unsigned seconds)
{
    return QString("%1m %2s").arg(seconds / 60).arg(seconds % 60);
}

QString hoursAndMinutes(const char *format, const CMyOleDateTimeSpan &span)
{
    const int all = std::max(CDM::Round(span.days() * 86400), 0) / 60;
    return formatText(QString::fromLatin1(format), all / 60, all % 60);
}

QString presence(bool isPresent)
{
    return text(isPresent ? Txt::Present : Txt::Missing);
}

QString settingChanges(const DeviceSession &session)
{
    return QString::number(session.GetCompteurChangeReglage()) + ' ' + text(Txt::SettingChange);
}

FigureGroup dateTimeDuration(const DeviceSession &session, quint16 language)
{
    const CMyOleDateTime start = session.GetDateTime();
    const auto formatted = [&](const char *pattern) {
        return start.isValid() ? start.Format(pattern) : g_NoValueText;
    };
    return {{},
            {line(Txt::Date, formatted(language == americanEnglish ? "%m/%d/%Y" : "%d/%m/%Y")),
             line(Txt::Time, formatted("%H:%M:%S")),
             line(Txt::Duration, hoursAndMinutes("%02dh%02d", session.GetRealGlobalDuration()))}};
}

QString usageLine(const DeviceSession &session)
{
    return line(Txt::UsageTime, hoursAndMinutes("%d h %02d", session.GetUsageDuration()));
}

/// The families differ in what they call the seconds.
FigureGroup events(const DeviceSession &session, Txt apnoeaTime, Txt hypopnoeaTime)
{
    return {title(Txt::DetectedEventsIndex),
            {line(Txt::Apnoeas, session.GetNombrePauseSncObs() + session.GetNombrePauseSncCent()),
             line(Txt::Hypopnoeas, session.GetNombreHypopneeSncObs() + session.GetNombreHypopneeSncCent()),
             line(apnoeaTime, session.GetSecondInApneaCounter()),
             line(hypopnoeaTime, session.GetSecondInHypopneaCounter()),
             inRampLine(apnoeaTime, QString::number(session.GetSecondInApneaCounterJustInRampe())),
             inRampLine(hypopnoeaTime, QString::number(session.GetSecondInHypopneaCounterJustInRampe()))},
            true};
}

FigureGroup autoCompliance(const DeviceSession &session)
{
    const QString outsideRamp = ' ' + text(Txt::ExcludingRamp_2796);
    return {
        title(Txt::Compliance),
        {usageLine(session), line(Txt::MaskDisconnected, minutes(session.GetTempsEnInfo01())),
         line(Txt::TimeInRamp, minutes(session.GetTimeInRampe())),
         line(Txt::ApnoeaTime, minutesAndSeconds(session.GetSecondInApneaCounter()) + outsideRamp),
         line(Txt::HypopnoeaTime, minutesAndSeconds(session.GetSecondInHypopneaCounter()) + outsideRamp),
         inRampLine(Txt::ApnoeaTime, minutesAndSeconds(session.GetSecondInApneaCounterJustInRampe())),
         inRampLine(Txt::HypopnoeaTime, minutesAndSeconds(session.GetSecondInHypopneaCounterJustInRampe()))}};
}

FigureGroup autoPressures(const DeviceSession &session, const CKestoAutoSettings &settings)
{
    const int leak = session.GetFuitemoyenneSeance();
    return {title(Txt::Pressures),
            {line(Txt::AveragePressure, settings.FormatPressure(session.GetPressionmoyenneSeance(), false) +
                                            settings.GetPressureUnitString()),
             line(Txt::AverageLeaks,
                  formatText(QStringLiteral("%.0f %s  (%.02f %s)"), CDM::Convert100e_LSEC_LMIN(leak),
                             text(Txt::LMin), leak / 100.0, text(Txt::LS)))}};
}

FigureGroup autoSettings(const DeviceSession &session, const CKestoAutoSettings &settings)
{
    const auto pressure = [&](double raw) { return settings.FormatPressure(raw, true); };
    std::vector<QString> lines;
    if (!settings.IsNuvoInfo())
        lines.push_back(line(Txt::Mode, settings.GetPilotModeString()));
    if (settings.GetModeAutoCPAP() != 0) {
        lines.push_back(line(Txt::MaxPressure, pressure(settings.GetMaxPressure())));
        lines.push_back(line(Txt::MinPressure, pressure(settings.GetMinPressure())));
    } else {
        lines.push_back(line(Txt::PrescribedPressure, pressure(settings.GetConsPressure())));
    }
    lines.push_back(line(settings.GetRampTitleString(), settings.GetRampeString().trimmed()));
    if (settings.IsRampEnabled())
        lines.push_back(line(Txt::RampPressure, pressure(settings.GetComfortPressure())));
    lines.push_back(line(Txt::HalcyComfort, settings.GetHCPlusString()));
    lines.push_back(line(Txt::PatientCircuit, settings.GetCalibString()));
    lines.push_back(line(Txt::TheoriticalMaskLeak, settings.GetTheoreticalMaskLeakStringLPM()));
    lines.push_back(line(Txt::Humidifier, presence(settings.IsHumidifierPCB())));
    lines.push_back(line(Txt::HeatedTube, presence(settings.GetHeatedTubePlugged())));
    return {line(Txt::Settings, settingChanges(session)), lines};
}

FigureGroup bilevelCompliance(const CBrivoBilevelSession &session)
{
    return {title(Txt::Compliance),
            {usageLine(session),
             line(Txt::TimeWithNoRespiratoryCycle, minutes(session.GetTimeWithoutCycle())),
             line(Txt::MaskDisconnected, minutes(session.GetTempsEnInfo01())),
             line(Txt::AverageRespiratoryRate, session.Get_FrequencemoyenneSeanceString(true)),
             line(Txt::PercentOfSpontaneousCycles, session.Get_CycleSpontMoyenString()),
             line(Txt::IERatio, session.Get_RatioIEMoyenSeanceString()),
             line(Txt::AverageLeaks, session.Get_FuiteMoyenneSeanceLMString() + " (" +
                                         session.Get_FuiteMoyenneSeanceLSString() + ')'),
             line(Txt::TimeInRamp, minutes(session.GetTimeInRampe()))}};
}

FigureGroup bilevelSettings(const DeviceSession &session, const CKestoAutoSettings &settings)
{
    FigureGroup group{line(text(Txt::Settings) + " (" + settingChanges(session) + ')', {}), {}};
    for (const auto &[label, value] : settings.recordedBilevelSettingsStrings())
        group.lines.push_back(line(label, value.isEmpty() ? g_NoValueText : value));
    return group;
}

} // namespace

std::array<FigureColumn, 3> sessionFigures(const DeviceSession &session, quint16 language,
                                           CPAP_PRESSURE_UNIT unit)
{
    CKestoAutoSettings settings = session.GetSettings();
    settings.SetPressureUnit(unit);
    const FigureGroup when = dateTimeDuration(session, language);
    if (const auto *bilevel = dynamic_cast<const CBrivoBilevelSession *>(&session))
        return {FigureColumn{when, bilevelCompliance(*bilevel)},
                FigureColumn{bilevelSettings(session, settings)},
                FigureColumn{events(session, Txt::TotalDurationApnea, Txt::TotalDurationHypopnea)}};
    return {
        FigureColumn{when, autoCompliance(session)},
        FigureColumn{autoPressures(session, settings), events(session, Txt::ApnoeaTime, Txt::HypopnoeaTime)},
        FigureColumn{autoSettings(session, settings)}};
}
