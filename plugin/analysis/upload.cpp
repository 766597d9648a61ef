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

/// False when the user has cancelled.
bool talkToServer(QWidget *window, const std::function<void(CHTTPWrap &)> &exchanges)
{
    const QString agent = text(Txt::KVO) + ' ' + QCoreApplication::applicationVersion();
    const QUrl server = CHTTPWrap::configuredServer();
    std::stop_source stop;
    workAside(
        window,
        [&] {
            CHTTPWrap client(agent, server, stop.get_token());
            exchanges(client);
        },
        [&] { stop.request_stop(); });
    return !stop.stop_requested();
}

/// Not set when the server holds no session of the device. None after a failure, which has been told.
std::optional<CMyOleDateTime> lastSessionOnServer(const QString &device, QWidget *window)
{
    int status = 0;
    QString refusal;
    QByteArray last;
    const bool isAnswered = talkToServer(window, [&](CHTTPWrap &client) {
        client.getServerDateTime();
        if (client.statusCode() == httpSuccess)
            client.getServerLastSession(device, last);
        status = client.statusCode();
        refusal = client.errorAnswer().trimmed();
    });
    if (!isAnswered || status == 0) // the client tells a network error itself
        return {};
    if (status == httpSuccess)
        return serverDateTime(last);
    constexpr qsizetype longestRefusal = 500; // it may be a whole web page
    Notifier::current().tell(refusal.isEmpty() ? text(Txt::OperationFailed) : refusal.left(longestRefusal));
    return {};
}

/// Whether a session was recorded after the server's last one, but dated before it: the device's clock has
/// been changed, and dates cannot tell what the server lacks.
bool hasOlderDates(const CKestoAutoData &data, const Sessions &sessions, const CMyOleDateTime &lastOnServer)
{
    const std::vector<const CKestoBaseSession *> recorded = data.recorded();
    const auto last = std::ranges::find(recorded, lastOnServer, &CKestoBaseSession::GetDateTime);
    return last != recorded.end() && std::ranges::any_of(sessions, [&](const DeviceSession *session) {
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

void uploadSessions(CKestoAutoData &data, QWidget *window)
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
    const bool isAnswered = talkToServer(window, [&](CHTTPWrap &client) {
        isTaken = client.SendSessionsToServeur(CHTTPWrap::uploadObject(device), document) == 0;
    });
    if (isTaken)
        MsgDlg(window->window()).DoModal(Txt::Successful, Txt::OperationDone);
    else if (isAnswered)
        MsgDlg(window->window()).DoModal(Txt::Warning, Txt::OperationFailed);
}
