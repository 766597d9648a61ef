#include "tests/plugin/live/view/live_window.h"
#include "tests/support/keys_and_clicks.h"

#include <QProgressBar>
#include <QPushButton>

#include <atomic>

namespace
{

class LiveWindowOfEachFamily : public LiveWindow, public testing::WithParamInterface<DeviceType>
{
protected:
    LiveWindowOfEachFamily() : LiveWindow(GetParam()) {}
};

INSTANTIATE_TEST_SUITE_P(All, LiveWindowOfEachFamily,
                         testing::Values(DeviceType::Auto2700, DeviceType::Bilevel2710,
                                         DeviceType::Bilevel2720, DeviceType::Auto2730));

TEST_P(LiveWindowOfEachFamily, TakesOverReadsThePanelAndDownloadsEverything)
{
    const QByteArray u = isBilevel(GetParam()) ? "" : "u";
    connectLink();
    EXPECT_TRUE(isReady());
    EXPECT_TRUE(letters().startsWith("gi%&Q+!Or" + u + "TdtmM")) << letters().toStdString();
    EXPECT_TRUE(QTest::qWaitFor([&] { return letters().endsWith("M!d+bKK&"); }, patience));

    device.forgetFrames();
    ASSERT_TRUE(download());
    EXPECT_TRUE(letters().contains("i%&Q+!Or" + u + "dwUwUYTwUwyxJU")) << letters().toStdString();

    const auto data = std::dynamic_pointer_cast<CKestoAutoData>(shell.downloads.front().data);
    ASSERT_TRUE(data);
    EXPECT_EQ(data->rawData(), device.memory().download());
    EXPECT_EQ(data->GetSessionCount(), 5);
    EXPECT_EQ(data->GetSerialNumber(), QString(description.serialNumber));
    EXPECT_EQ(data->GetTotalSessionsCount(), 5u);
    EXPECT_FALSE(shell.downloads.front().eraseSource)
        << "a device keeps its sessions unless the profile says so";
    EXPECT_TRUE(QTest::qWaitFor([&] { return letters().endsWith("M!d+bKK&"); }, patience))
        << "back on the panel";
    EXPECT_TRUE(device.writes().isEmpty());
}

TEST_F(LiveWindow, ErasesOnlyWhatHasBeenReadAndFiled)
{
    connectLink();
    const struct {
        const char *name;
        int action; // of the profile
        const char *answer;
        bool hasRecorded; // since the download
        QByteArray writes;
    } cases[] = {
        {"asks, Cancel", 0, "cancel", false, ""},
        {"asks, OK", 0, "ok", false, "@o0001"},
        {"does not ask", 1, nullptr, false, "@o0001"},
        {"another session", 1, nullptr, true, ""},
        {"keeps", 2, nullptr, false, ""},
    };
    for (const auto &expected : cases) {
        SCOPED_TRACE(expected.name);
        appProfile().setNumber("General", "ActionAfterDeviceDownload", expected.action);
        device.setMemory(description);
        shell.downloads.clear();
        notifier = RecordingNotifier::install();
        ASSERT_TRUE(download());
        const std::function<void()> erase = shell.downloads.front().eraseSource;
        EXPECT_EQ(static_cast<bool>(erase), expected.action != 2);
        device.forgetFrames();
        if (expected.hasRecorded)
            device.setMemory(describeNights(description.type, 6, {2024, 3, 10, 22, 30, 0}));
        if (expected.answer)
            onNextBox([&](QDialog &box) {
                EXPECT_TRUE(box.findChild<QPushButton *>("cancel")->isDefault());
                QMetaObject::invokeMethod(box.findChild<QWidget *>(expected.answer), "click",
                                          Qt::QueuedConnection);
            });
        if (erase)
            erase();
        EXPECT_EQ(device.writes().join(), expected.writes);
        EXPECT_EQ(notifier->messages(), expected.hasRecorded ? std::vector{text(Txt::NotErasedNewSession)}
                                                             : std::vector<QString>());
        EXPECT_EQ(shell.sessionsEnded, 0);
    }

    appProfile().setNumber("General", "ActionAfterDeviceDownload", 1);
    device.setMemory(description);
    shell.downloads.clear();
    ASSERT_TRUE(download());
    device.forgetFrames();
    view->setLinkWorker(nullptr);
    shell.downloads.front().eraseSource();
    EXPECT_TRUE(device.writes().isEmpty()) << "the connection has ended";
    delete view;
    shell.downloads.front().eraseSource();
}

TEST_F(LiveWindow, DoesNotEraseASessionInProgress)
{
    description.running = description.sessions.back();
    description.sessions.pop_back();
    device.setMemory(description);
    appProfile().setNumber("General", "ActionAfterDeviceDownload", 1);
    connectLink();
    ASSERT_TRUE(download());
    shell.downloads.front().eraseSource();
    EXPECT_TRUE(device.writes().isEmpty());
    EXPECT_EQ(notifier->messages(), std::vector{text(Txt::NotErasedSessionRunning)});
}

TEST_F(LiveWindow, NeitherFilesNorErasesWhenAnotherDeviceIsPluggedIn)
{
    appProfile().setNumber("General", "ActionAfterDeviceDownload", 1);
    description.ringWords = 0x10000;
    device.setMemory(description);
    connectLink();
    click("download");
    const auto *progress = control<QProgressBar>("progress");
    ASSERT_TRUE(QTest::qWaitFor([&] { return progress->value() > 0; }, patience));
    answerAs("OTHER");
    ASSERT_TRUE(QTest::qWaitFor([this] { return shell.sessionsEnded > 0; }, patience));
    EXPECT_TRUE(shell.downloads.empty());

    connectAgain();
    ASSERT_TRUE(download());
    answerAs("OTHER");
    shell.downloads.front().eraseSource();
    EXPECT_TRUE(device.writes().isEmpty());
    EXPECT_EQ(shell.sessionsEnded, 2);
    EXPECT_EQ(notifier->messages(), std::vector(2, text(Txt::NoConnectionPleaseVerifyTheCableConnection)));
}

TEST_F(LiveWindow, ShowsNoReadingOfADeviceThatHasTakenThePlaceOfTheFirst)
{
    connectLink();
    ASSERT_TRUE(QTest::qWaitFor([this] { return letters().endsWith("M!d+bKK&"); }, patience));
    answerAs("OTHER");
    EXPECT_TRUE(QTest::qWaitFor([this] { return shell.sessionsEnded == 1; }, patience));
    EXPECT_EQ(notifier->messages(), std::vector{text(Txt::NoConnectionPleaseVerifyTheCableConnection)});
}

TEST_F(LiveWindow, NoticesAnotherDeviceAlsoOnALineThatRepeatsByItself)
{
    SimulatedDevice serial(description, {.echo = true});
    appProfile().setText("CONNECTION", "Type", "RS232");
    appProfile().setText("CONNECTION", "RS232Port", serial.port());
    connectLink();
    serial.setAnswer('&', [](const QByteArray &) { return QByteArray("@&OTHER").leftJustified(22); });
    EXPECT_TRUE(QTest::qWaitFor([this] { return shell.sessionsEnded == 1; }, patience));
}

TEST_F(LiveWindow, DownloadsADeviceThatHasLostItsClock)
{
    device.setAnswer('b', [](const QByteArray &) { return QByteArray("@b01;00;00;00;00;00;00"); });
    connectLink();
    ASSERT_TRUE(QTest::qWaitFor([this] { return letters().contains("M!d+bKK"); }, patience));
    EXPECT_TRUE(download());
    EXPECT_TRUE(notifier->messages().empty());
}

TEST_F(LiveWindow, WritesSettingsWhileThePanelIsReadAndKeepsWhatTheDeviceHolds)
{
    connectLink();
    int before = 0, shown = 0;
    const auto raise = [&](CommandContext &context) {
        CKestoAutoSettings edited = context.data.currentSettings();
        edited.SetMaxPressure(before + 5);
        context.writeSettings(context.data.currentSettings(), edited);
        context.hold.resume();
        QTest::qWait(300);
    };
    const auto look = [&](CommandContext &context) {
        shown = context.data.currentSettings().GetMaxPressure();
    };
    view->run(look);
    before = shown;

    device.fail(Fault::WrongSum, SimulatedDevice::always, 'P');
    EXPECT_FALSE(view->run(raise));
    EXPECT_EQ(notifier->messages().size(), 1u);
    device.recover();
    device.forgetFrames();
    ASSERT_TRUE(QTest::qWaitFor([this] { return letters().contains("M!d+bKK"); }, patience)) << "it goes on";
    view->run(look);
    EXPECT_EQ(shown, before);

    EXPECT_TRUE(view->run(raise));
    EXPECT_TRUE(letters().contains("&!OrudPsv!#c")) << letters().toStdString();
    view->run([&](CommandContext &context) {
        EXPECT_EQ(context.data.currentSettings().GetMaxPressure(), before + 5);
        EXPECT_EQ(context.data.currentSettings().GetClientNumber(), QString(description.inventoryNumber));
    });
}

TEST_F(LiveWindow, HandsOverADownloadWithoutSessionsAndNeverErasesIt)
{
    description.sessions.clear();
    device.setMemory(description);
    appProfile().setNumber("General", "ActionAfterDeviceDownload", 1);
    connectLink();
    ASSERT_TRUE(download());
    EXPECT_EQ(notifier->messages(), std::vector{text(Txt::NoValidSession)});
    EXPECT_FALSE(shell.downloads.front().eraseSource);
}

TEST_F(LiveWindow, DropsADownloadThatIsCancelled)
{
    connectLink();
    const auto isOnPanel = [this] { return letters().endsWith("M!d+bKK&"); };

    // While the device is asked where its memory lies.
    device.fail(Fault::Silence, SimulatedDevice::always, 'Y');
    onNextBox([this](QDialog &box) {
        ASSERT_TRUE(QTest::qWaitFor([this] { return letters().endsWith('Y'); }, patience));
        QMetaObject::invokeMethod(box.findChild<QWidget *>("cancel"), "click", Qt::QueuedConnection);
    });
    click("download");
    EXPECT_FALSE(isDownloading());
    device.recover();
    EXPECT_TRUE(QTest::qWaitFor(isOnPanel, patience));

    // While the blocks are read: by the button, when the device has stopped answering, and by the way back to
    // the panel.
    description.ringWords = 0x10000;
    device.setMemory(description);
    for (const bool byButton : {true, false}) {
        click("download");
        ASSERT_TRUE(isDownloading());
        const auto *progress = control<QProgressBar>("progress");
        EXPECT_TRUE(QTest::qWaitFor([&] { return progress->value() > 0; }, patience));
        EXPECT_LT(progress->value(), progress->maximum());
        if (byButton) {
            device.fail(Fault::Silence, SimulatedDevice::always, 'U');
            QTest::keyClick(mainWindow.focusWidget(), Qt::Key_Return); // meant for something else
            EXPECT_TRUE(isDownloading());
            QTest::keyClick(mainWindow.focusWidget(), Qt::Key_Tab);
            QTest::keyClick(mainWindow.focusWidget(), Qt::Key_Return);
            EXPECT_EQ(mainWindow.focusWidget(), control<QWidget>("download"));
        } else {
            EXPECT_EQ(view->goBack(), Back::Stepped);
        }
        EXPECT_FALSE(isDownloading());
        EXPECT_EQ(view->goBack(), Back::DevicePanel);
        EXPECT_TRUE(QTest::qWaitFor(isOnPanel, patience));
        device.recover();
    }

    EXPECT_TRUE(shell.downloads.empty());
    EXPECT_TRUE(notifier->messages().empty());
    EXPECT_EQ(shell.sessionsEnded, 0);
}

TEST_F(LiveWindow, TheKeysOfTheDeviceAreBlankAndTheirTipsHaveTheCodes)
{
    connectLink();
    auto *panel = control<Page_MainView>("panel");
    for (const auto &[key, code] : {std::pair(QRect(65, 175, 60, 40), "800"), {{280, 230, 40, 40}, "004"}}) {
        const QImage face = panel->grab(key.adjusted(10, 10, -10, -10)).toImage();
        QImage blank = face;
        blank.fill(face.pixelColor(0, 0));
        EXPECT_EQ(face, blank) << code;
        QTest::mouseMove(panel, key.center());
        EXPECT_TRUE(panel->toolTip().contains(code));
    }
}

TEST_F(LiveWindow, ReleasesAKeyBeforeAnythingElse)
{
    connectLink();
    auto *panel = control<Page_MainView>("panel");
    ASSERT_TRUE(QTest::qWaitFor([this] { return letters().endsWith('&'); }, patience));
    const auto keyFrames = [this] {
        QByteArrayList frames = device.frames();
        frames.removeIf([](const QByteArray &frame) { return !frame.startsWith("@["); });
        return frames;
    };
    const auto press = [&](const QPoint &place, Qt::KeyboardModifiers modifiers = {}) {
        device.forgetFrames();
        QTest::mouseClick(panel, Qt::LeftButton, modifiers, place);
    };
    press({10, 10});
    press({228, 244}, Qt::ControlModifier);
    press({300, 200}); // dropped: the first one waits
    EXPECT_TRUE(QTest::qWaitFor([&] { return keyFrames().size() >= 2; }, patience));
    EXPECT_EQ(keyFrames(), (QByteArrayList{"@[048", "@[000"}));

    // A command that comes while the key is down.
    press({300, 250});
    ASSERT_TRUE(QTest::qWaitFor([&] { return keyFrames().size() == 1; }, patience));
    click("download");
    const QByteArrayList frames = device.frames();
    const qsizetype down = frames.indexOf("@[004");
    EXPECT_EQ(frames.mid(down, 3), (QByteArrayList{"@[004", "@[000", "@&"}));
    click("cancel");

    // A command comes between, while the panel is read: nobody expects the key any more.
    device.fail(Fault::Silence, SimulatedDevice::always, 'd');
    ASSERT_TRUE(QTest::qWaitFor([this] { return letters().endsWith('d'); }, patience));
    press({300, 200});
    QTimer::singleShot(0, view, [this] { device.recover(); });
    click("download");
    click("cancel");
    QTest::qWait(1500);
    EXPECT_TRUE(keyFrames().isEmpty());

    // The answer to the key gets lost: the device holds it down already.
    device.fail(Fault::Silence, 1, '[');
    press({300, 200});
    EXPECT_TRUE(QTest::qWaitFor([&] { return keyFrames().contains("@[000"); }, patience));
    EXPECT_EQ(keyFrames(), (QByteArrayList{"@[008", "@[000"}));

    // The answer to the release gets lost until the command is given up.
    int lost = 0;
    device.setAnswer('[', [&lost](const QByteArray &mask) {
        return mask == "000" && ++lost <= 3 ? QByteArray() : QByteArray("@[");
    });
    press({300, 200});
    EXPECT_TRUE(QTest::qWaitFor([this] { return shell.sessionsEnded == 1; }, patience));
    EXPECT_EQ(keyFrames(), (QByteArrayList{"@[008", "@[000", "@[000", "@[000", "@[000"}));
}

TEST_F(LiveWindow, LeavesNoKeyDownWhenTheCommandAfterItFails)
{
    appProfile().setNumber("General", "ActionAfterDeviceDownload", 1);
    connectLink();
    ASSERT_TRUE(download());
    ASSERT_TRUE(QTest::qWaitFor([this] { return letters().endsWith("bKK&"); }, patience));

    std::atomic<int> releases = 0;
    device.setAnswer('[', [&releases](const QByteArray &mask) {
        return mask == "000" && ++releases <= 4 ? QByteArray("@02") : QByteArray("@[");
    });
    QTest::mouseClick(control<Page_MainView>("panel"), Qt::LeftButton, {}, {300, 250});
    ASSERT_TRUE(QTest::qWaitFor([this] { return letters().endsWith('['); }, patience));
    shell.downloads.front().eraseSource();
    EXPECT_EQ(notifier->messages(), std::vector{text(Txt::AValueInTheCommandIsNot)});
    EXPECT_TRUE(device.writes().isEmpty());
    EXPECT_TRUE(QTest::qWaitFor([&] { return releases > 4; }, patience));
}

/// Where the line closes: at the next command of that letter.
struct ClosedLine {
    const char *name;
    char letter;
    enum { AtTakeOver, OnPanel, BeforeDownload, DuringDownload, BeforeErase } moment;
};

class LiveWindowOfAClosedLine : public LiveWindow, public testing::WithParamInterface<ClosedLine>
{
};

INSTANTIATE_TEST_SUITE_P(All, LiveWindowOfAClosedLine,
                         testing::Values(ClosedLine{"TakeOver", 't', ClosedLine::AtTakeOver},
                                         ClosedLine{"Panel", 'd', ClosedLine::OnPanel},
                                         ClosedLine{"Preparation", 'Y', ClosedLine::BeforeDownload},
                                         ClosedLine{"Block", 'U', ClosedLine::DuringDownload},
                                         ClosedLine{"Erase", 'o', ClosedLine::BeforeErase}),
                         [](const auto &test) { return std::string(test.param.name); });

TEST_P(LiveWindowOfAClosedLine, EndsTheConnectionWithOneBox)
{
    const ClosedLine line = GetParam();
    const auto closeLine = [&] { device.fail(Fault::Closed, 1, line.letter); };
    appProfile().setNumber("General", "ActionAfterDeviceDownload", 1);
    if (line.moment == ClosedLine::AtTakeOver)
        closeLine();
    connectLink();
    if (line.moment == ClosedLine::BeforeErase) {
        ASSERT_TRUE(download());
    }
    if (line.moment != ClosedLine::DuringDownload)
        closeLine();
    if (line.moment == ClosedLine::BeforeDownload || line.moment == ClosedLine::DuringDownload)
        click("download");
    if (line.moment == ClosedLine::DuringDownload)
        closeLine();
    if (line.moment == ClosedLine::BeforeErase)
        shell.downloads.front().eraseSource();

    EXPECT_TRUE(QTest::qWaitFor([this] { return shell.sessionsEnded > 0; }, patience));
    QTest::qWait(200);
    EXPECT_EQ(shell.sessionsEnded, 1);
    EXPECT_EQ(notifier->messages().size(), 1u);
    EXPECT_EQ(shell.downloads.size(), line.moment == ClosedLine::BeforeErase ? 1u : 0u);
    EXPECT_FALSE(isReady());
    EXPECT_FALSE(isDownloading());
    EXPECT_EQ(view->goBack(), Back::DevicePanel);
    view->setLinkWorker(nullptr);
}

TEST_F(LiveWindow, StaysOnItsPanelWithoutCommandsWhenTheDeviceRefusesAReading)
{
    device.setAnswer('O', [](const QByteArray &) { return QByteArray("@02"); });
    connectLink();
    EXPECT_FALSE(isReady());
    EXPECT_EQ(notifier->messages().size(), 1u);
    EXPECT_EQ(shell.sessionsEnded, 0);
    device.forgetFrames();
    QTest::qWait(300);
    EXPECT_TRUE(device.frames().isEmpty());
}

TEST_F(LiveWindow, TakesOverOnlyTheModelThatWasFound)
{
    lent.CreateDeviceThread();
    lent.FindDevice();
    device.setAnswer('g', [](const QByteArray &) { return QByteArray("@g\x37"); });
    view->setLinkWorker(&lent);
    EXPECT_FALSE(isReady());
    EXPECT_EQ(notifier->messages(), std::vector{text(Txt::NoConnectionPleaseVerifyTheCableConnection)});
    EXPECT_EQ(shell.sessionsEnded, 1);
}

TEST_F(LiveWindow, EndsTheConnectionWhenTheTakeOverIsCancelled)
{
    device.fail(Fault::Silence, SimulatedDevice::always, 't');
    pressInNextBox("cancel");
    connectLink();
    EXPECT_FALSE(isReady());
    EXPECT_TRUE(notifier->messages().empty());
    EXPECT_EQ(shell.sessionsEnded, 1);
}

TEST_F(LiveWindow, MayGoAtAnyMoment)
{
    description.ringWords = 0x10000;
    device.setMemory(description);
    for (const int delay : {0, 30, 120, 250, 400}) {
        connectLink();
        // Also in the middle of a wait, with its box open.
        QTimer::singleShot(delay, view, [this] { delete view; });
        click("download");
        ASSERT_TRUE(QTest::qWaitFor([this] { return !view; }, patience));
        lent.Kill();
        view = new CKestoAutoDevice(shell, &mainWindow);
        view->resize(1000, 700);
    }
    EXPECT_TRUE(shell.downloads.empty());
    EXPECT_EQ(shell.sessionsEnded, 0);
}

} // namespace
