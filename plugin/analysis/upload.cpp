#include "plugin/analysis/upload.h"

#include "common/controls/dialogs/background_work.h"
#include "common/controls/dialogs/message_boxes.h"
#include "common/controls/dialogs/upload_choice.h"
#include "common/foundation/texts/notifier.h"
#include "gearbase/data/server/server_client.h"
#include "plugin/analysis/upload_document.h"
#include "plugin/device/download/download_data.h"
#include "plugin/device/sessions/device_session.h"

#include <QCoreApplication>
#include <QPointer>

#include <algorithm>
#include <optional>

namespace
{

constexpr int httpSuccess = 200;
using Sessions = std::vector<const DeviceSession *>;

/// How the last exchange ended.
struct Outcome {
    int status = 0;  ///< 0 after Cancel and after a network error, which the client tells itself
    QString refusal; ///< the server's own words
};

Outcome talkToServer(QWidget *window, const std::function<void(CHTTPWrap &)> &exchanges)
{
    constexpr qsizetype longestRefusal = 500; // it may be a whole web page
    const QString agent = text(Txt::KVO) + ' ' + QCoreApplication::applicationVersion();
    const QUrl server = CHTTPWrap::configuredServer();
    std::stop_source stop;
    Outcome outcome;
    workAside(
        window,
        [&] {
            CHTTPWrap client(agent, server, stop.get_token());
            exchanges(client);
            outcome = {client.statusCode(), client.errorAnswer().trimmed().left(longestRefusal)};
        },
        [&] { stop.request_stop(); });
    return stop.stop_requested() ? Outcome() : outcome;
}

/// Not set when the server holds no session of the device. None after a failure, which has been told.
std::optional<CMyOleDateTime> lastSessionOnServer(const QString &device, QWidget *window)
{
    QByteArray last;
    const auto [status, refusal] = talkToServer(window, [&](CHTTPWrap &client) {
        client.getServerDateTime();
        if (client.statusCode() == httpSuccess)
            client.getServerLastSession(device, last);
    });
    if (status == httpSuccess)
        return serverDateTime(last);
    if (status != 0)
        Notifier::current().tell(refusal.isEmpty() ? text(Txt::OperationFailed) : refusal);
    return {};
}

/// Whether dates do not tell which sessions the server lacks. The device's clock has been changed: one was
/// recorded after the server's last one and is dated before it. Or there are older ones than that, which is
/// not among them: the device was erased since, or has passed on to the next patient. Numbers that come twice
/// do not tell either: it has counted anew.
bool hasOlderDates(const CKestoAutoData &data, const Sessions &sessions, const CMyOleDateTime &lastOnServer)
{
    const std::vector<const CKestoBaseSession *> recorded = data.recorded();
    if (std::ranges::adjacent_find(recorded, {}, &CKestoBaseSession::GetNumber) != recorded.end())
        return true;
    const auto last = std::ranges::find(recorded, lastOnServer, &CKestoBaseSession::GetDateTime);
    if (last == recorded.end())
        return sessions.front()->GetDateTime() < lastOnServer;
    return std::ranges::any_of(sessions, [&](const DeviceSession *session) {
        return session->GetNumber() > (*last)->GetNumber() && session->GetDateTime() < lastOnServer;
    });
}

/// None after Cancel.
std::optional<Sessions> chooseSessions(const CKestoAutoData &data, Sessions sessions,
                                       const CMyOleDateTime &lastOnServer, QWidget *window)
{
    using Mode = SVR_SENDING_MODE;
    const QPointer<QWidget> alive(window);
    const bool isKnown = lastOnServer.isSet() && !hasOlderDates(data, sessions, lastOnServer);
    const CMyOleDateTime firstNight = sessions.front()->GetNCDate();
    CDlgSendToServer dialog({isKnown ? lastOnServer.Format(text(Txt::DateHourPattern)) : QString(),
                             firstNight, sessions.back()->GetNCDate(), firstNight},
                            isKnown ? Mode::SinceLastOnServer : Mode::All, window->window());
    const bool isAccepted = dialog.exec() == QDialog::Accepted;
    if (!alive)
        throw WindowGone();
    if (!isAccepted)
        return {};
    const Mode mode = dialog.GetServerSendingMode();
    std::erase_if(sessions, [&](const DeviceSession *session) {
        return (mode == Mode::SinceLastOnServer && !(session->GetDateTime() > lastOnServer)) ||
               (mode == Mode::SinceDate && session->GetNCDate() < dialog.chosenDate());
    });
    return sessions;
}

} // namespace

void uploadSessions(const CKestoAutoData &data, QWidget *window)
{
    const Sessions all = sessionsToSend(data);
    if (all.empty())
        return Notifier::current().tell(text(Txt::NoDataAvailable));
    const QString device = data.GetSerialNumber().trimmed();
    const std::optional<CMyOleDateTime> last = lastSessionOnServer(device, window);
    const std::optional<Sessions> chosen = last ? chooseSessions(data, all, *last, window) : std::nullopt;
    if (!chosen)
        return;
    if (chosen->empty())
        return Notifier::current().tell(text(Txt::NoDataAvailable));

    const QByteArray document = uploadDocument(data, *chosen);
    bool isTaken = false;
    const auto [status, refusal] = talkToServer(window, [&](CHTTPWrap &client) {
        isTaken = client.SendSessionsToServeur(CHTTPWrap::uploadObject(device), document) == 0;
    });
    if (isTaken)
        MsgDlg(window->window()).DoModal(Txt::Successful, Txt::OperationDone);
    else if (status != 0)
        MsgDlg(window->window()).DoModal(Txt::Warning, text(Txt::OperationFailed), refusal, {});
}
