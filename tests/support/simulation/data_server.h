#pragma once

#include <QJsonObject>
#include <QTcpServer>
#include <QUrl>

#include <functional>
#include <map>
#include <optional>
#include <vector>

/// A data server on the loopback address, run by the event loop of its thread. It tells its date, takes
/// documents and remembers the last session of each device.
class DataServer : public QTcpServer
{
public:
    DataServer();

    QUrl url() const;
    static QByteArray response(const QByteArray &status, const QByteArray &body,
                               const QByteArray &header = {});

    /// Sent in place of its own answer to every request that contains `spoiled`; an empty one is silence.
    std::optional<QByteArray> answer;
    QByteArray spoiled;
    bool hangsUp = false; ///< after such an answer

    std::vector<QByteArray> requests;
    std::vector<QJsonObject> documents;
    std::function<void(const QJsonObject &)> onDocument;

private:
    void receive(QTcpSocket &socket, QByteArray &received);
    QByteArray serve(const QByteArray &request);
    QByteArray takeDocument(const QString &device, const QByteArray &request);

    std::map<QString, QString> m_lastSessions;
};
