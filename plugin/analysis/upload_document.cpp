#include "plugin/analysis/upload_document.h"

#include "plugin/device/download/download_data.h"
#include "plugin/device/sessions/device_session.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>

namespace
{

QString serverText(const CMyOleDateTime &time)
{
    return time.isSet() ? time.Format("%Y-%m-%dT%H:%M:%S") : QString();
}

QJsonObject sessionObject(const DeviceSession &session)
{
    CEventsTable table = session.Get_AllEvents();
    table.Get_EventCounters(false, false);
    std::vector<std::uint32_t> counts;
    std::vector<double> indices;
    table.Get_EventCountersAndIndex(counts, indices);
    QJsonArray events;
    for (const std::uint32_t count : counts)
        events.append(qint64{count});
    return {{"start", serverText(session.GetDateTime())},
            {"usageMinutes", 60 * session.GetDureeUtileHeure() + session.GetDureeUtileMinute()},
            {"rampMinutes", qint64{session.GetTimeInRampe()}},
            {"pressureAvg", session.GetPressionmoyenneSeance()},
            {"leakAvg", session.GetFuitemoyenneSeance()},
            {"events", events}};
}

} // namespace

std::vector<const DeviceSession *> sessionsToSend(const CKestoAutoData &data)
{
    std::vector<const DeviceSession *> sessions;
    for (const auto &element : data.sessions().elements())
        if (const auto *session = dynamic_cast<const DeviceSession *>(element.get()))
            sessions.push_back(session);
    return sessions;
}

QByteArray uploadDocument(const CKestoAutoData &data, const std::vector<const DeviceSession *> &sessions)
{
    QJsonArray list;
    for (const DeviceSession *session : sessions)
        list.append(sessionObject(*session));
    const CKestoAutoSettings &settings = data.currentSettings();
    QJsonObject document{{"serial", data.GetSerialNumber().trimmed()},
                         {"deviceType", static_cast<int>(DeviceTypeSWtoHW(data.GetDeviceType()))},
                         {"softwareVersion", data.GetSoftwareVersion()},
                         {"downloadDate", serverText(data.GetDownloadDateTime())},
                         {"settings", QString::fromLatin1(settings.GetSettingsStringFromProtocole())},
                         {"infos", QString::fromLatin1(data.GetInfosStackString())},
                         {"errors", QString::fromLatin1(data.GetErrorsStackString())},
                         {"hhErrors", QString::fromLatin1(data.GetErrorsHHStackString())},
                         {"sdErrors", QString::fromLatin1(data.GetErrorsSDStackString())},
                         {"sessions", list}};
    // A memory card does not tell them.
    if (!settings.holdsFactoryValues(CKestoAutoSettings::PressureUnitGroup))
        document["userParams"] = QString::fromLatin1(settings.GetUserParams());
    return QJsonDocument(document).toJson(QJsonDocument::Compact);
}

CMyOleDateTime serverDateTime(const QByteArray &answer)
{
    static const QRegularExpression form(R"(^(\d{4})-(\d\d)-(\d\d)T(\d\d):(\d\d):(\d\d)$)");
    const QRegularExpressionMatch match = form.match(QString::fromLatin1(answer.trimmed()));
    if (!match.hasMatch())
        return {};
    const auto field = [&match](int number) { return match.captured(number).toInt(); };
    return {field(1), field(2), field(3), field(4), field(5), field(6)};
}
