#include "tests/support/simulation/data_server.h"

#include "common/foundation/values/clock.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QTcpSocket>
#include <QUrlQuery>

#include <utility>

namespace
{

QByteArray between(const QByteArray &text, const QByteArray &before, const QByteArray &after)
{
    const qsizetype found = text.indexOf(before), start = found + before.size();
    return found < 0 ? QByteArray() : text.mid(start, text.indexOf(after, start) - start);
}

} // namespace

DataServer::DataServer()
{
    listen(QHostAddress::LocalHost);
    connect(this, &QTcpServer::newConnection, this, [this] {
        QTcpSocket *socket = nextPendingConnection();
        connect(socket, &QTcpSocket::readyRead, this,
                [this, socket, received = QByteArray()]() mutable { receive(*socket, received); });
    });
}

QUrl DataServer::url() const
{
    return QUrl(QStringLiteral("http://127.0.0.1:%1").arg(serverPort()));
}

QByteArray DataServer::response(const QByteArray &status, const QByteArray &body, const QByteArray &header)
{
    return "HTTP/1.1 " + status + "\r\n" + header + "Content-Length: " + QByteArray::number(body.size()) +
           "\r\n\r\n" + body;
}

void DataServer::receive(QTcpSocket &socket, QByteArray &received)
{
    received += socket.readAll();
    const qsizetype head = received.indexOf("\r\n\r\n");
    if (head < 0 ||
        received.size() <
            head + 4 + between(received.first(head + 2).toLower(), "content-length: ", "\r").toInt())
        return;
    const QByteArray &request = requests.emplace_back(std::exchange(received, {}));
    const bool isSpoiled = answer && request.contains(spoiled);
    socket.write(isSpoiled ? *answer : serve(request));
    if (isSpoiled && hangsUp)
        socket.close();
}

QByteArray DataServer::serve(const QByteArray &request)
{
    const QUrl object(QString::fromLatin1(between(request, " ", " ")));
    const QString device = QUrlQuery(object).queryItemValue("id", QUrl::FullyDecoded);
    if (object.path() == "/getDateTime.php")
        return response("200 OK", Clock::now().Format("%Y-%m-%dT%H:%M:%S").toUtf8());
    if (object.path() != "/json.php" || device.isEmpty())
        return response("404 Not Found", "No such object");
    return request.startsWith("POST") ? takeDocument(device, request)
                                      : response("200 OK", m_lastSessions[device].toUtf8());
}

QByteArray DataServer::takeDocument(const QString &device, const QByteArray &request)
{
    const QByteArray delimiter = "\r\n--" + between(request, "boundary=", "\r");
    const QJsonObject document =
        QJsonDocument::fromJson(between(request, "name=\"jsonPayload\"\r\n\r\n", delimiter)).object();
    if (document.isEmpty())
        return response("400 Bad Request", "No document");
    QString &last = m_lastSessions[device];
    for (const QJsonValue session : document["sessions"].toArray())
        last = std::max(last, session["start"].toString());
    documents.push_back(document);
    if (onDocument)
        onDocument(document);
    return response("200 OK", "OK");
}
