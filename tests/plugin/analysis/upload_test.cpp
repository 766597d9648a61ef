#include "common/controls/dates/date_fields.h"
#include "plugin/analysis/upload.h"

#include "common/foundation/files/profile_file.h"
#include "plugin/device/download/download_data.h"
#include "tests/support/analysis_shell.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/simulation/data_server.h"
#include "tests/support/small_week.h"
#include "tests/support/test_home.h"

#include <QAbstractButton>
#include <QApplication>
#include <QDialog>
#include <QJsonArray>
#include <QLabel>
#include <QTimer>
#include <gtest/gtest.h>

namespace
{

class Upload : public testing::Test
{
protected:
    Upload() { appProfile().setText("DataServer", "Host", server.url().toString()); }
    ~Upload() override { RecordingNotifier::restore(); }

    /// A night from 1 March 2024 on for each; the second begins after midnight.
    void download(int nights, const std::function<void(std::vector<TherapySession> &)> &change = {})
    {
        DeviceDescription device;
        for (int night = 0; night < nights; ++night) {
            TherapySession session{night == 1 ? Moment{2024, 3, 3, 0, 40, 7}
                                              : Moment{2024, 3, 1 + night, 22, 15, 31},
                                   std::vector<TherapyMinute>(90)};
            const auto mark = [&](auto TherapyMinute::*what, std::size_t from, std::size_t count,
                                  auto value) {
                for (std::size_t i = from; i < from + count; ++i)
                    session.minutes[i].*what = value;
            };
            mark(&TherapyMinute::inRamp, 0, 12, true);
            mark(&TherapyMinute::maskOn, 80, 9, false);
            mark(&TherapyMinute::obstructiveApnoeas, 11, 2, 1); // one of them in the ramp
            mark(&TherapyMinute::obstructiveHypopnoeas, 20, 3, 1);
            mark(&TherapyMinute::leak, 20, 3, 138); // over the limit
            mark(&TherapyMinute::centralApnoeas, 30, 4, 1);
            mark(&TherapyMinute::centralHypopnoeas, 40, 7, 1);
            mark(&TherapyMinute::snores, 50, 6, 1);
            mark(&TherapyMinute::runs, 60, 8, 1);
            device.sessions.push_back(session);
        }
        if (change)
            change(device.sessions);
        data = downloadOf(device);
    }

    /// Answers what the user was told, box by box.
    QStringList upload(const std::function<void(QDialog &)> &choose = {})
    {
        const auto notifier = RecordingNotifier::install();
        QStringList told;
        QTimer user;
        QObject::connect(&user, &QTimer::timeout, [&] {
            auto *box = qobject_cast<QDialog *>(QApplication::activeModalWidget());
            if (!box ||
                (box->inherits("CWaitingDlg") && !(cancelsAt > 0 && server.requests.size() == cancelsAt)))
                return;
            if (box->inherits("CDlgSendToServer") && choose)
                choose(*box);
            if (box->inherits("MsgDlg"))
                told += box->findChild<QLabel *>("line1")->text() + box->findChild<QLabel *>("line2")->text();
            box->findChild<QAbstractButton *>(box->inherits("CWaitingDlg") ? "cancel" : "ok")->click();
        });
        user.start(5);
        press();
        for (const QString &message : notifier->messages())
            told += message;
        return told;
    }

    QStringList startsSent() const
    {
        QStringList starts;
        for (const QJsonValue session : server.documents.back()["sessions"].toArray())
            starts += session["start"].toString().mid(8);
        return starts;
    }

    TestHome home;
    DataServer server;
    std::shared_ptr<CKestoAutoData> data;
    QWidget window;
    std::function<void()> press = [this] { uploadSessions(*data, &window); };
    std::size_t cancelsAt = 0; ///< the request during which the user presses Cancel
};

TEST_F(Upload, SendsWhatIsChosenAndNoName)
{
    const QStringList done{text(Txt::OperationDone)}, nothing{text(Txt::NoDataAvailable)};
    download(0);
    EXPECT_EQ(upload(), nothing);
    EXPECT_TRUE(server.requests.empty());

    download(2);
    ASSERT_EQ(upload(), done);
    EXPECT_EQ(server.documents.back()["serial"], "SIM0000123");
    EXPECT_EQ(server.documents.back()["deviceType"], 51);
    EXPECT_EQ(server.documents.back()["sessions"].toArray().first().toObject(),
              (QJsonObject{{"start", "2024-03-01T22:15:31"},
                           {"usageMinutes", 81},
                           {"rampMinutes", 12},
                           {"pressureAvg", 80},
                           {"leakAvg", 34},
                           {"events", QJsonArray{5, 11, 6, 8, 2, 3, 4, 7, 16}}}));
    for (const char *name : {"Martin", "Anne", "REF00007", "Roux"})
        EXPECT_FALSE(server.requests.back().contains(name)) << name;
    EXPECT_EQ(upload(), nothing);

    download(3);
    EXPECT_EQ(upload(), done);
    EXPECT_EQ(startsSent(), QStringList{"03T22:15:31"});
    upload([](QDialog &box) { box.findChild<DateField *>()->enter({2024, 3, 3}); });
    EXPECT_EQ(startsSent(), QStringList{"03T22:15:31"});
    upload([](QDialog &box) { box.findChild<DateField *>()->enter({2024, 3, 2}); });
    EXPECT_EQ(startsSent(), (QStringList{"03T00:40:07", "03T22:15:31"}));
    upload([](QDialog &box) { box.findChild<QAbstractButton *>("mode2")->click(); });
    EXPECT_EQ(startsSent().size(), 3);
    EXPECT_EQ(server.documents.size(), 5u);
    EXPECT_TRUE(server.documents.back().contains("userParams"));

    // Dates do not tell which are new: the clock was put back before the last one, or when the device was
    // erased.
    download(4, [](auto &sessions) { sessions.back().start.month = 2; });
    data->currentSettings().markAllAsFactoryValues();
    EXPECT_EQ(upload(), done);
    EXPECT_EQ(startsSent().size(), 4);
    EXPECT_FALSE(server.documents.back().contains("userParams")) << "a card does not tell them";
    download(7, [](auto &sessions) {
        for (TherapySession &session : sessions)
            session.start.second = 5;
    });
    EXPECT_EQ(upload(), done);
    EXPECT_EQ(startsSent().size(), 7);

    // All of them, whatever period is analysed.
    data->SetFilterBounds({2024, 3, 4, 0, 0, 0}, {2024, 3, 5, 0, 0, 0});
    upload([](QDialog &box) { box.findChild<QAbstractButton *>("mode2")->click(); });
    EXPECT_EQ(startsSent().size(), 7);

    // The clock was put back when all counters were erased, too: numbers come again.
    const auto former = data;
    download(10, [](auto &sessions) {
        sessions.erase(sessions.begin(), sessions.begin() + 3);
        for (TherapySession &session : sessions)
            session.start.second = 9;
    });
    former->ConcatenateWith(*data, 1, 2);
    data = former;
    EXPECT_EQ(upload(), done);
    EXPECT_EQ(startsSent().size(), 10);

    // The device has passed on, and the server's last session is its next patient's.
    download(5);
    EXPECT_EQ(upload(), done);
    EXPECT_EQ(startsSent().size(), 5);
}

TEST_F(Upload, SendsAllThatWasReadOfTheDeviceWhicheverDownloadIsOpen)
{
    AnalysisShell shell;
    download(1);
    shell.view.showData(data, nullptr);
    download(3);
    shell.allReadings = data;
    press = [&] { shell.view.runReport(ReportCommand::Upload); };
    EXPECT_EQ(upload(), QStringList{text(Txt::OperationDone)});
    EXPECT_EQ(startsSent().size(), 3);
}

TEST_F(Upload, NeverCallsAFailureDone)
{
    const QString failed = text(Txt::OperationFailed);
    const QByteArray half = DataServer::response("200 OK", "OK and more").chopped(9);
    const struct {
        QByteArray request, answer;
        std::size_t cancelsAt, requests;
        std::optional<QString> first; // none: the network's own words
    } cases[] = {
        {"getDateTime", DataServer::response("404 Not Found", "Unknown clinic"), 0, 1, "Unknown clinic"},
        {"last=true", DataServer::response("500 Error", ""), 0, 2, failed},
        {"last=true", half, 0, 2, {}},
        {"POST", DataServer::response("500 Error", ""), 0, 3, failed},
        {"POST", DataServer::response("500 Error", "OK"), 0, 3, failed + "OK"},
        {"POST", DataServer::response("500 Error", "Disk <b>full</b>"), 0, 3, failed + "Disk <b>full</b>"},
        {"POST", DataServer::response("200 OK", "Later"), 0, 3, failed + "Later"},
        {"POST", half, 0, 3, {}},
        {"getDateTime", "", 1, 1, ""},
        {"POST", "", 3, 3, ""}};
    download(2);
    for (const auto &failure : cases) {
        SCOPED_TRACE((failure.request + ' ' + failure.answer).toStdString());
        server.requests.clear();
        server.spoiled = failure.request;
        server.answer = failure.answer;
        server.hangsUp = failure.answer == half;
        cancelsAt = failure.cancelsAt;
        const QStringList told = upload();
        EXPECT_FALSE(told.contains(text(Txt::OperationDone)));
        EXPECT_EQ(told.size(), cancelsAt > 0 ? 0 : 1);
        EXPECT_EQ(told.value(0), failure.first.value_or(told.value(0)));
        EXPECT_EQ(server.requests.size(), failure.requests);
    }
}

} // namespace
