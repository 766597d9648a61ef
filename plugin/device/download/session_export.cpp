#include "plugin/device/download/session_export.h"

#include "common/foundation/files/shared_names.h"
#include "plugin/device/download/download_data.h"
#include "plugin/device/sessions/auto_session.h"
#include "plugin/device/sessions/bilevel_session.h"

#include <QDate>
#include <QLocale>
#include <QRegularExpression>

#include <algorithm>
#include <vector>

namespace
{

constexpr QLatin1StringView separator(";"), lineEnd("\r\n");

/// One column of a table with a line for each session.
template <typename Session>
struct Column {
    Txt title;
    QString (*value)(const Session &);
};

// So that a spreadsheet on the same computer takes each cell for what it is, dates and decimal marks have the
// computer's form. Times read alike everywhere.

/// Always with the whole year.
QString date(const CKestoBaseSession &session)
{
    static const QRegularExpression year("y+");
    const CMyOleDateTime::Fields f = session.GetDateTime().fields();
    const QLocale locale;
    return f.year < 0 ? text(Txt::InvalidDateTime)
                      : locale.toString(QDate(f.year, f.month, f.day),
                                        locale.dateFormat(QLocale::ShortFormat).replace(year, "yyyy"));
}

QString timeOfDay(const CKestoBaseSession &session)
{
    return session.GetDateTime().Format("%H:%M:%S");
}

/// Of a number written with a point.
QString withOwnDecimalMark(QString number)
{
    return number.replace('.', QLocale().decimalPoint());
}

QString decimal(double value, int decimals)
{
    return withOwnDecimalMark(QString::number(value, 'f', decimals));
}

QString usage(const CKestoBaseSession &session)
{
    const CMyOleDateTimeSpan time = session.GetUsageDuration();
    return formatText(QStringLiteral("%d h %02d"), static_cast<int>(time.GetTotalHours()), time.GetMinutes());
}

QString minutesAsTime(unsigned minutes)
{
    return formatText(QStringLiteral("%02d:%02d"), minutes / 60 % 24, minutes % 60);
}

QString number(unsigned value)
{
    return QString::number(value);
}

/// Prescribed, lowest and highest pressure: the columns that the mode does not use hold a dash.
QString pressure(const CKestoAutoSession &session, bool ofAutoMode, int value)
{
    const bool isAuto = session.GetSettings().GetModeAutoCPAP() != 0;
    if (isAuto != ofAutoMode)
        return isAuto ? QStringLiteral("- ") : QStringLiteral("-");
    return withOwnDecimalMark(session.GetSettings().FormatPressure(value, false)) + ' ';
}

constexpr Column<CKestoAutoSession> autoColumns[] = {
    {Txt::Session, [](const auto &s) { return number(s.GetNumber()); }},
    {Txt::Date, [](const auto &s) { return date(s); }},
    {Txt::Time, [](const auto &s) { return timeOfDay(s); }},
    {Txt::TotalUsageTime, [](const auto &s) { return usage(s); }},
    {Txt::MaskDisconnected, [](const auto &s) { return number(s.GetTempsEnInfo01()); }},
    {Txt::TimeInRamp, [](const auto &s) { return minutesAsTime(s.GetTimeInRampe()); }},
    {Txt::AveragePressure, [](const auto &s) { return decimal(s.GetPressionmoyenneSeance() / 10.0, 1); }},
    {Txt::AverageLeaks, [](const auto &s) { return decimal(s.GetFuitemoyenneSeance() / 100.0, 2); }},
    {Txt::OBSAPN, [](const auto &s) { return number(s.GetNombrePauseSncObs()); }},
    {Txt::CNTAPN, [](const auto &s) { return number(s.GetNombrePauseSncCent()); }},
    {Txt::OBSHYP, [](const auto &s) { return number(s.GetNombreHypopneeSncObs()); }},
    {Txt::CNTHYP, [](const auto &s) { return number(s.GetNombreHypopneeSncCent()); }},
    {Txt::Snorings, [](const auto &s) { return number(s.GetNombreRonflementSnc()); }},
    {Txt::FLRuns, [](const auto &s) { return number(s.GetNombreRunSnc()); }},
    {Txt::SettingChange, [](const auto &s) { return QString::number(s.GetCompteurChangeReglage()); }},
    {Txt::Mode, [](const auto &s) { return s.GetSettings().GetPilotModeString(); }},
    {Txt::PrescribedPressure, [](const auto &s) { return pressure(s, false, s.GetPressionCPAP()); }},
    {Txt::MinPressure, [](const auto &s) { return pressure(s, true, s.GetPressionMini()); }},
    {Txt::MaxPressure, [](const auto &s) { return pressure(s, true, s.GetPressionMaxi()); }},
    {Txt::Ramp, [](const auto &s) { return s.GetSettings().GetRampTitleString(); }},
    {Txt::RampTime,
     [](const auto &s) {
         return s.GetSettings().IsAutoRampActivated()
                    ? QString()
                    : formatText(QStringLiteral("%dmin"), s.GetRampDuration());
     }},
    {Txt::MaxRampTime, [](const auto &s) { return formatText(QStringLiteral("%dmin"), s.GetMaxRampTime()); }},
    {Txt::RampPressure, [](const auto &s) { return decimal(s.GetConfortPressure() / 10.0, 1); }},
    {Txt::HcPlus, [](const auto &s) { return s.GetSettings().GetHCPlusString(); }},
};

constexpr Column<CBrivoBilevelSession> bilevelColumns[] = {
    {Txt::Session, [](const auto &s) { return number(s.GetNumber()); }},
    {Txt::State, [](const auto &s) { return s.SessionStateToString(); }},
    {Txt::Date, [](const auto &s) { return date(s); }},
    {Txt::Time, [](const auto &s) { return timeOfDay(s); }},
    {Txt::Duration,
     [](const auto &s) {
         return formatText(QStringLiteral("%02d:%02d"), s.GetDurationHour(), s.GetDurationMin());
     }},
    {Txt::TotalUsageTime, [](const auto &s) { return usage(s); }},
    {Txt::MaskDisconnected, [](const auto &s) { return number(s.GetTempsEnInfo01()); }},
    {Txt::TimeInRamp, [](const auto &s) { return number(s.GetTimeInRampe()); }},
    {Txt::AveragePressure, [](const auto &s) { return QString::number(s.GetPressionmoyenneSeance()); }},
    {Txt::AverageLeaks, [](const auto &s) { return QString::number(s.GetFuitemoyenneSeance()); }},
    {Txt::AverageRespiratoryRate, [](const auto &s) { return QString::number(s.GetFrequenceMoyenne()); }},
    {Txt::AverageIeRatio, [](const auto &s) { return QString::number(s.GetISurERatioMoyenSeance()); }},
    {Txt::PercentOfSpontaneousCycles,
     [](const auto &s) { return QString::number(s.GetPourcentCycleSponSeance()); }},
    {Txt::OBSAH,
     [](const auto &s) { return number(s.GetNombrePauseSncObs() + s.GetNombreHypopneeSncObs()); }},
    {Txt::CNTAH,
     [](const auto &s) { return number(s.GetNombrePauseSncCent() + s.GetNombreHypopneeSncCent()); }},
    {Txt::Snorings, [](const auto &s) { return number(s.GetNombreRonflementSnc()); }},
    {Txt::ApnoeaSeconds, [](const auto &s) { return number(s.GetSecondInApneaCounter()); }},
    {Txt::ApnoeaSecondsInRamp, [](const auto &s) { return number(s.GetSecondInApneaCounterJustInRampe()); }},
    {Txt::HypopnoeaSeconds, [](const auto &s) { return number(s.GetSecondInHypopneaCounter()); }},
    {Txt::HypopnoeaSecondsInRamp,
     [](const auto &s) { return number(s.GetSecondInHypopneaCounterJustInRampe()); }},
    {Txt::Mode, [](const auto &s) { return s.Get_PilotModeString(); }},
    {Txt::EPAP, [](const auto &s) { return QString::number(s.GetSettings().GetEPAP()); }},
    {Txt::IPAP, [](const auto &s) { return QString::number(s.GetSettings().GetIPAP()); }},
    {Txt::BackupFrequency,
     [](const auto &s) { return QString::number(s.GetSettings().GetBackupFrequency()); }},
    {Txt::IERatio, [](const auto &s) { return QString::number(s.GetSettings().GetIERatio()); }},
    {Txt::PressureRiseTime, [](const auto &s) { return QString::number(s.GetSettings().GetRiseTime()); }},
    {Txt::InspiratorySensitivity,
     [](const auto &s) { return QString::number(s.GetSettings().GetPairoSensibiliteInspi()); }},
    {Txt::ExpiratorySensitivity,
     [](const auto &s) { return QString::number(s.GetSettings().GetPairoSensibiliteExpi()); }},
    {Txt::RampTime, [](const auto &s) { return QString::number(s.GetSettings().GetPairoRampTime()); }},
    {Txt::RampPressure,
     [](const auto &s) { return QString::number(s.GetSettings().GetPairoComfortPressure()); }},
    {Txt::PatientCircuit, [](const auto &s) { return s.GetSettings().GetCalibString(); }},
    // The record of a session does not tell them.
    {Txt::Humidifier, [](const auto &) { return QString(g_NoValueText); }},
    {Txt::HeatedTube, [](const auto &) { return QString(g_NoValueText); }},
};

template <typename Session, std::size_t count>
void appendTable(QString &out, const Column<Session> (&columns)[count],
                 const std::vector<const CKestoBaseSession *> &sessions)
{
    for (const auto &column : columns)
        out += text(column.title) + separator;
    out += lineEnd;
    for (const CKestoBaseSession *any : sessions) {
        const auto *session = dynamic_cast<const Session *>(any);
        if (!session)
            continue;
        for (const auto &column : columns)
            out += column.value(*session) + separator;
        out += lineEnd;
    }
    out += lineEnd;
}

using Sessions = std::vector<const CKestoBaseSession *>;

/// The accepted ones whatever the period shown, then those set aside for an overlap.
Sessions datedSessions(const CKestoAutoData &data)
{
    Sessions all;
    for (const auto *list : {&data.sessions().elements(), &data.sessions().rejected()})
        for (const auto &session : *list)
            all.push_back(session.get());
    return all;
}

void appendTable(QString &out, const CKestoAutoData &data, const Sessions &sessions)
{
    if (isBilevel(data.GetDeviceType()))
        appendTable(out, bilevelColumns, sessions);
    else
        appendTable(out, autoColumns, sessions);
}

} // namespace

void CKestoAutoData::ASCIIExport(QString &out) const
{
    Sessions all = datedSessions(*this);
    for (int i = 0; i < GetNotOKSessionCount(); ++i)
        all.push_back(GetNotOKSession(i));
    appendTable(out, *this, all);
}

QString sessionTable(const CKestoAutoData &data, const std::vector<CMyOleDateTime> &nights)
{
    Sessions sessions = datedSessions(data);
    std::erase_if(sessions, [&](const CKestoBaseSession *session) {
        return !std::ranges::binary_search(nights, session->GetNCDate());
    });
    QString table;
    appendTable(table, data, sessions);
    return table;
}

QString GetIndexString(bool perHour, bool withCount, int count, float value)
{
    if (count < 0)
        return g_NoValueText;
    QString index = QString::number(value, 'f', 1) + ' ' + (perHour ? text(Txt::EvtsH) : QString());
    if (withCount)
        index += formatText(QStringLiteral(" (%d) "), count);
    return index;
}
