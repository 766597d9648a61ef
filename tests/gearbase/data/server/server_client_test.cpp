#include "gearbase/data/server/server_client.h"

#include "common/foundation/files/profile_file.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/simulation/data_server.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

namespace
{

class ServerClient : public testing::Test
{
protected:
    ~ServerClient() override { RecordingNotifier::restore(); }

    TestHome m_home;
    std::shared_ptr<RecordingNotifier> m_notifier = RecordingNotifier::install();
    DataServer server;
    CHTTPWrap client{"KVO 1.0", server.url()};
};

/// The case of a header's name means nothing.
bool hasLine(const QByteArray &request, const QByteArray &line)
{
    return request.toLower().contains("\r\n" + line.toLower() + "\r\n");
}

} // namespace

TEST_F(ServerClient, AsksForDateAndLastSession)
{
    server.answer = DataServer::response("200 OK", "2024-03-05T22:30:00 é");
    EXPECT_EQ(client.getServerDateTime(), QStringLiteral("2024-03-05T22:30:00 é"));
    EXPECT_EQ(client.statusCode(), 200);
    QByteArray last;
    EXPECT_TRUE(client.getServerLastSession("K27 & 42", last));
    EXPECT_EQ(last, "2024-03-05T22:30:00 é");

    ASSERT_EQ(server.requests.size(), 2U);
    EXPECT_TRUE(server.requests[0].startsWith("GET /getDateTime.php HTTP/1.1\r\n"));
    for (const char *line : {"User-Agent: KVO 1.0", "Content-Type: text/plain;charset=utf-8",
                             "Connection: keep-alive", "Cache-Control: no-cache"})
        EXPECT_TRUE(hasLine(server.requests[0], line)) << line;
    EXPECT_TRUE(server.requests[1].startsWith("GET /json.php?id=K27%20%26%2042&last=true HTTP/1.1\r\n"));

    server.answer = DataServer::response("200 OK", "");
    EXPECT_FALSE(client.getServerLastSession("K2742", last));
}

TEST_F(ServerClient, GoesThroughNoProxyOnThisComputer)
{
    const QByteArray before = qgetenv("http_proxy");
    qputenv("http_proxy", "http://127.0.0.1:1");
    server.answer = DataServer::response("200 OK", "now");
    EXPECT_EQ(client.getServerDateTime(), "now");
    qputenv("http_proxy", before);
}

TEST_F(ServerClient, SendsSessionsAsAForm)
{
    const std::pair<const char *, int> answers[] = {
        {"OK", 0}, {"ok", 0}, {"OK\r\n", -1}, {"", -1}, {"error", -1}};
    for (const auto &[answer, result] : answers) {
        server.answer = DataServer::response("200 OK", answer);
        EXPECT_EQ(client.SendSessionsToServeur(CHTTPWrap::uploadObject("K2742"), "{\"é\":1}"), result)
            << answer;
    }
    const QByteArray body =
        "\r\n--xx_corvane_xx\r\nContent-Disposition: form-data; name=\"jsonPayload\"\r\n\r\n"
        "{\"é\":1}\r\n--xx_corvane_xx--\r\n\r\n";
    const QByteArray request = server.requests.front();
    EXPECT_TRUE(request.startsWith("POST /json.php?id=K2742 HTTP/1.1\r\n"));
    EXPECT_TRUE(hasLine(request, "Content-Type: multipart/form-data; boundary=xx_corvane_xx"));
    EXPECT_TRUE(hasLine(request, "Content-Length: " + QByteArray::number(body.size())));
    EXPECT_EQ(request.mid(request.indexOf("\r\n\r\n") + 4), body);

    client.SendSessionsToServeur("/json.php?id=K2742", {});
    EXPECT_TRUE(server.requests.back().endsWith("\r\n\r\n"));
    EXPECT_FALSE(server.requests.back().toLower().contains("content-"));
}

TEST_F(ServerClient, TellsErrorsOfTheServerApart)
{
    server.answer = DataServer::response("404 Not Found", "no such device: é");
    EXPECT_EQ(client.getServerDateTime(), "");
    EXPECT_EQ(client.statusCode(), 404);
    EXPECT_EQ(client.errorAnswer(), QStringLiteral("no such device: é"));

    server.answer = DataServer::response("302 Found", "moved", "Location: /elsewhere\r\n");
    EXPECT_EQ(client.getServerDateTime(), "");
    EXPECT_EQ(client.statusCode(), 302);
    EXPECT_EQ(server.requests.size(), 2U); // not followed
    EXPECT_TRUE(m_notifier->messages().empty());
}

TEST_F(ServerClient, TellsTheUserOnceWhenNoAnswerComes)
{
    server.hangsUp = true;
    // The connection ends before the answer begins, and in its middle.
    for (const char *answer : {"", "HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\n2024"}) {
        server.answer = answer;
        EXPECT_EQ(client.getServerDateTime(), "");
        EXPECT_EQ(client.statusCode(), 0);
    }
    EXPECT_EQ(m_notifier->messages().size(), 2U);

    server.close();
    EXPECT_EQ(client.SendSessionsToServeur("/json.php", "{}"), -1);
    EXPECT_EQ(client.statusCode(), 0);
    EXPECT_EQ(m_notifier->messages().size(), 3U);
}

TEST_F(ServerClient, IsNamedInTheProfile)
{
    ProfileFile(m_home.file("kvomain.ini")).setText("DataServer", "Host", "data.example.org:8443");
    appProfile().reload();
    EXPECT_EQ(CHTTPWrap::configuredServer(), QUrl("https://data.example.org:8443"));
    const std::pair<const char *, const char *> hosts[] = {
        {"http://127.0.0.1:8080", "http://127.0.0.1:8080"},
        {"https://example.org", "https://example.org"},
        {"http://example.org", "https://example.org"},
        {"http://127.0.0.1:1@example.org", "https://127.0.0.1:1@example.org"}};
    for (const auto &[host, server] : hosts) {
        appProfile().setText("DataServer", "Host", host);
        EXPECT_EQ(CHTTPWrap::configuredServer(), QUrl(server)) << host;
    }
    appProfile().setText("DataServer", "Host", "");
    EXPECT_TRUE(CHTTPWrap::configuredServer().isEmpty());
}
