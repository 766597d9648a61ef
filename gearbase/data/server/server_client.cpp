#include "gearbase/data/server/server_client.h"

#include "common/foundation/files/profile_file.h"
#include "common/foundation/texts/notifier.h"
#include "common/foundation/texts/texts.h"

#include <QEventLoop>
#include <QNetworkProxyFactory>
#include <QNetworkReply>
#include <QTimer>

#include <chrono>
#include <memory>

namespace
{

constexpr char boundary[] = "xx_corvane_xx";

/// Takes the proxy that the system names for each request, but none on the way to this computer.
class SystemProxy : public QNetworkProxyFactory
{
    QList<QNetworkProxy> queryProxy(const QNetworkProxyQuery &query) override
    {
        if (query.peerHostName() == "127.0.0.1")
            return {QNetworkProxy::NoProxy};
        return systemProxyForQuery(query);
    }
};

/// One form field with the document.
QByteArray formWith(const QByteArray &json)
{
    const QByteArray delimiter = QByteArray("\r\n--") + boundary;
    return delimiter + "\r\nContent-Disposition: form-data; name=\"jsonPayload\"\r\n\r\n" + json + delimiter +
           "--\r\n\r\n";
}

} // namespace

CHTTPWrap::CHTTPWrap(const QString &userAgent, const QUrl &server, std::stop_token stop)
    : m_userAgent(userAgent), m_server(server), m_stop(std::move(stop))
{
    m_network.setProxyFactory(new SystemProxy);
}

QUrl CHTTPWrap::configuredServer()
{
    const QString host = appProfile().text("DataServer", "Host").trimmed();
    if (host.isEmpty())
        return {};
    QUrl server(host.contains("://") ? host : "https://" + host);
    if (server.scheme() != "http" || server.host() != "127.0.0.1")
        server.setScheme("https");
    return server;
}

QString CHTTPWrap::getServerDateTime()
{
    return QString::fromUtf8(SendRequest(Verb::Get, "/getDateTime.php", {}));
}

bool CHTTPWrap::getServerLastSession(const QString &deviceId, QByteArray &out)
{
    out = SendRequest(Verb::Get, uploadObject(deviceId) + "&last=true", {});
    return !out.isEmpty();
}

int CHTTPWrap::SendSessionsToServeur(const QString &object, const QByteArray &json)
{
    const QByteArray answer = SendRequest(Verb::Post, object, json);
    if (answer.toUpper() == "OK")
        return 0;
    if (!answer.isEmpty()) // a refusal can come with status 200
        m_errorAnswer = QString::fromUtf8(answer);
    return -1;
}

QString CHTTPWrap::uploadObject(const QString &deviceId)
{
    return "/json.php?id=" + QString::fromLatin1(QUrl::toPercentEncoding(deviceId));
}

QNetworkReply *CHTTPWrap::start(Verb verb, const QString &object, const QByteArray &json)
{
    QNetworkRequest request(m_server.resolved(QUrl(object)));
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::ManualRedirectPolicy);
    request.setAttribute(QNetworkRequest::Http2AllowedAttribute, false);
    request.setHeader(QNetworkRequest::UserAgentHeader, m_userAgent);
    if (verb == Verb::Get) {
        request.setHeader(QNetworkRequest::ContentTypeHeader, "text/plain;charset=utf-8");
        request.setRawHeader("Connection", "keep-alive");
        request.setRawHeader("Cache-Control", "no-cache");
        return m_network.get(request);
    }
    if (json.isEmpty())
        return m_network.sendCustomRequest(request, "POST");
    request.setHeader(QNetworkRequest::ContentTypeHeader,
                      QByteArray("multipart/form-data; boundary=") + boundary);
    return m_network.post(request, formWith(json));
}

/// The body of an answer with status 200, else nothing.
QByteArray CHTTPWrap::SendRequest(Verb verb, const QString &object, const QByteArray &json)
{
    constexpr int mostTries = 3, success = 200;
    constexpr std::chrono::seconds longestWait(30);
    m_errorAnswer.clear();
    m_statusCode = 0;
    for (int i = 0; i < mostTries && m_statusCode == 0; ++i) {
        const std::unique_ptr<QNetworkReply> reply(start(verb, object, json));
        bool isLate = false;
        QEventLoop waiting;
        QObject::connect(reply.get(), &QNetworkReply::finished, &waiting, &QEventLoop::quit);
        QTimer::singleShot(longestWait, reply.get(), [&] {
            isLate = true;
            reply->abort();
        });
        const std::stop_callback endsWait(
            m_stop, [&waiting] { QMetaObject::invokeMethod(&waiting, "quit", Qt::QueuedConnection); });
        if (!reply->isFinished())
            waiting.exec(QEventLoop::ExcludeUserInputEvents);
        if (m_stop.stop_requested())
            return {};

        const int status = reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
        const bool failed = reply->error() != QNetworkReply::NoError;
        if (isLate || (failed && (status == 0 || status == success))) {
            Notifier::current().tell(isLate ? text(Txt::TimeoutError) : reply->errorString());
            return {};
        }
        m_statusCode = status;
        const QByteArray body = reply->readAll();
        if (status == success)
            return body;
        m_errorAnswer = QString::fromUtf8(body);
    }
    return {};
}
