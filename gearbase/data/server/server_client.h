#pragma once

#include <QByteArray>
#include <QNetworkAccessManager>
#include <QString>
#include <QUrl>

#include <stop_token>

/// Talks to the data server. Every call waits for its answer, 30 seconds at most: make and use an object on
/// one thread, not on that of the user interface. Certificates are always checked.
class CHTTPWrap
{
public:
    /// server: such as "https://host". `stop` ends a wait in silence, like one without an answer.
    CHTTPWrap(const QString &userAgent, const QUrl &server, std::stop_token stop = {});
    /// The server named in the profile; empty when none is. Plain HTTP only on the loopback address.
    static QUrl configuredServer();

    QString getServerDateTime();
    /// What the server holds as the device's last session; false for an empty answer.
    bool getServerLastSession(const QString &deviceId, QByteArray &out);
    /// 0 when the server answers "OK", else -1. `object` is a path with its query.
    int SendSessionsToServeur(const QString &object, const QByteArray &json);
    static QString uploadObject(const QString &deviceId);

    /// Of the last exchange; 0 when no complete answer came.
    int statusCode() const { return m_statusCode; }
    /// The body of an answer that was an error, or no "OK" to an upload.
    const QString &errorAnswer() const { return m_errorAnswer; }

private:
    enum class Verb { Get, Post };
    QByteArray SendRequest(Verb verb, const QString &object, const QByteArray &json);
    QNetworkReply *start(Verb verb, const QString &object, const QByteArray &json);

    QNetworkAccessManager m_network;
    QString m_userAgent;
    QUrl m_server;
    std::stop_token m_stop;
    int m_statusCode = 0;
    QString m_errorAnswer;
};
