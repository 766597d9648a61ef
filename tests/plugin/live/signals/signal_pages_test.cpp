#include "tests/plugin/live/view/live_window.h"
#include "tests/support/keys_and_clicks.h"

#include "common/foundation/files/app_folders.h"
#include "common/foundation/files/stored_file.h"

#include <QCheckBox>
#include <QDir>
#include <QLabel>
#include <QLineEdit>

using namespace std::chrono_literals;

namespace
{

/// Passes over the box that asks for patience.
void endSettingsDialog(QDialog::DialogCode code)
{
    onNextBox(
        [code](QDialog &box) { box.inherits("CKestoDlgSet") ? box.done(code) : endSettingsDialog(code); });
}

/// With the sleeper breathing.
class SignalPages : public LiveWindow
{
protected:
    explicit SignalPages(DeviceType type = DeviceType::Auto2700) : LiveWindow(type)
    {
        putToSleep(description);
        device.setMemory(description);
    }
    void SetUp() override { connectLink(); }
    void TearDown() override
    {
        delete view;
        QDir(AppFolders::inHome("DATA")).removeRecursively();
        QFile::remove(AppFolders::inHome("ACQ_AUTO.INI"));
    }

    void press(const char *name) { control<QAbstractButton>(name)->click(); }
    bool isRecording() const { return control<QWidget>("stopRecording")->isEnabled(); }
    bool showsPanel() const { return control<QWidget>("panel")->isVisible(); }
    static bool soon(const std::function<bool()> &condition) { return QTest::qWaitFor(condition, patience); }

    void openStream(const char *rate)
    {
        onNextBox([=](QDialog &box) {
            box.findChild<QCheckBox *>("streaming")->setChecked(true);
            box.findChild<QAbstractButton *>(rate)->click();
            box.accept();
        });
        press("sampling");
        ASSERT_TRUE(soon([this] { return device.isStreaming(); }));
        QTest::qWait(300); // the first frame comes at once
    }
    /// Under the patient's reference.
    void recordThreeSeconds(const char *rate, const char *channel, int bytes)
    {
        device.holdTime();
        openStream(rate);
        startRecording();
        device.advance(3s);
        ASSERT_TRUE(reaches(channel, bytes));
    }
    /// By the device's clock; its first block has come.
    void beginRecordingAt(const QByteArray &time)
    {
        device.holdTime();
        device.setAnswer('b', [time](const QByteArray &) { return "@b01;" + time; });
        press("polygraph");
        startRecording();
        ASSERT_TRUE(reaches("FLW", 250));
    }
    void startRecording()
    {
        onNextBox([](QDialog &box) { box.accept(); });
        press("startRecording");
    }

    static QString path(const char *extension)
    {
        return AppFolders::inHome("DATA") + "/REF00007." + extension;
    }
    static bool reaches(const char *extension, qint64 size)
    {
        return soon([=] { return QFileInfo(path(extension)).size() >= size; });
    }
    static int started(const char *key) { return ProfileFile(path("INI")).number("Start Record", key, -1); }
    static int duration() { return started("Real Record Duration"); }

    QByteArray flowOfBlock(int number) const
    {
        const QByteArray block = device.sleeper().block(0, number * 10s);
        QByteArray flow;
        for (qsizetype at = 2; at < block.size(); at += 6)
            flow += block.at(at);
        return flow;
    }
};

class SignalPagesOfAFamily : public SignalPages, public testing::WithParamInterface<DeviceType>
{
protected:
    SignalPagesOfAFamily() : SignalPages(GetParam()) {}
};

enum class Ending { Back, CablePulled, OtherView, ViewDeleted };

class EndOfAStream : public SignalPages, public testing::WithParamInterface<Ending>
{
};

} // namespace

TEST_P(SignalPagesOfAFamily, RecordTheBlocksThatWereSentAndFillTheGap)
{
    beginRecordingAt("05;02;01;03;04;00");
    device.leaveOutBlocks(1);
    device.advance(20s);
    ASSERT_TRUE(soon([this] { return control<QLabel>("status")->text().endsWith(text(Txt::LossOfData)); }));

    pressInNextBox("no");
    press("leave");
    EXPECT_FALSE(showsPanel());
    pressInNextBox("no");
    EXPECT_FALSE(view->mayCloseWindow());
    const QByteArray expected =
        flowOfBlock(0) + QByteArray("\xFA\x05").repeated(125) + flowOfBlock(2) + flowOfBlock(3);
    device.advance(10s);
    ASSERT_TRUE(reaches("FLW", expected.size()));
    pressInNextBox("yes");
    view->goBack();

    EXPECT_TRUE(showsPanel());
    EXPECT_EQ(readWholeFile(path("FLW")), expected);
    EXPECT_EQ(duration(), expected.size() / 25);
    EXPECT_EQ((std::vector{started("Year"), started("Month"), started("Hour")}), (std::vector{2001, 2, 3}));
    EXPECT_TRUE(notifier->messages().empty());
    EXPECT_TRUE(device.writes().isEmpty());
}

TEST_P(SignalPagesOfAFamily, RecordNoBlockOfAnotherDevice)
{
    beginRecordingAt("05;02;01;03;04;00");
    device.fail(Fault::WrongSum, 4, 'p'); // for the second that it takes to move the cable
    answerAs("OTHER");
    device.advance(10s);
    EXPECT_TRUE(soon([this] { return shell.sessionsEnded == 1; }));
    EXPECT_EQ(readWholeFile(path("FLW")), flowOfBlock(0));
}

TEST_P(SignalPagesOfAFamily, RecordTheFramesThatWereSentAndMarkTheGap)
{
    recordThreeSeconds("tenHertz", "FLW", 50);
    device.leaveOutFrames(2);
    device.advance(7s);
    ASSERT_TRUE(reaches("FLW", 200));
    pressInNextBox("yes");
    press("stopRecording");

    QByteArray expected;
    for (int frame = 1; expected.size() < 200; ++frame) {
        const int flow = 300 + device.sleeper().at(frame * 100ms).flow;
        if (frame == 31)
            expected += QByteArray::fromHex("0000 FF00");
        else if (frame != 32)
            expected.append(static_cast<char>(flow)).append(static_cast<char>(flow >> 8));
    }
    EXPECT_EQ(readWholeFile(path("FLW")), expected);
    EXPECT_EQ(duration(), 10);
    EXPECT_TRUE(device.isStreaming());
    EXPECT_TRUE(notifier->messages().empty());
}

INSTANTIATE_TEST_SUITE_P(Both, SignalPagesOfAFamily,
                         testing::Values(DeviceType::Auto2700, DeviceType::Bilevel2720));

TEST_P(EndOfAStream, ClosesTheRecordingAndLeavesTheLineQuiet)
{
    recordThreeSeconds("twentyFiveHertz", "PR", 75);
    switch (GetParam()) {
    case Ending::Back:
        pressInNextBox("yes");
        view->goBack();
        device.advance(40ms); // the frame that the worker waits for
        ASSERT_TRUE(soon([this] { return letters().contains(":ZM!"); }));
        break;
    case Ending::CablePulled: // no frame comes any more, and the line closes when it is used
        device.fail(Fault::Closed);
        ASSERT_TRUE(soon([this] { return !notifier->messages().empty(); }));
        break;
    case Ending::OtherView:
        view->aboutToBeReplaced();
        break;
    case Ending::ViewDeleted:
        delete view;
        break;
    }
    EXPECT_FALSE(device.isStreaming());
    EXPECT_EQ(duration(), 3);
    EXPECT_EQ(notifier->messages().size(), GetParam() == Ending::CablePulled ? 1U : 0U);
}

INSTANTIATE_TEST_SUITE_P(All, EndOfAStream,
                         testing::Values(Ending::Back, Ending::CablePulled, Ending::OtherView,
                                         Ending::ViewDeleted));

TEST_F(SignalPages, AStreamGivesWayToACommandAndGoesOn)
{
    openStream("tenHertz");
    device.forgetFrames();
    EXPECT_TRUE(view->run([](CommandContext &context) { context.readSettings(); }));
    EXPECT_TRUE(soon([this] { return letters() == "Z&!Orud:"; })) << letters().toStdString();
    EXPECT_EQ(device.frames().back(), "@:10");
}

TEST_F(SignalPages, AskBeforeARecordingIsReplacedAndAfterALongGap)
{
    beginRecordingAt("00;00;00;00;00;00");
    EXPECT_GE(started("Year"), 2024) << "by the computer's clock, as the device has lost its own";
    pressInNextBox("no");
    device.advance(181 * 10s);
    ASSERT_TRUE(reaches("FLW", 500));
    pressInNextBox("yes");
    device.advance(181 * 10s);
    ASSERT_TRUE(soon([this] { return !isRecording(); }));

    const auto enterFormer = [](QDialog &name) {
        auto *field = name.findChild<QLineEdit *>("text");
        EXPECT_EQ(field->text(), "M0000123") << "the device's, as others can have that reference, too";
        field->setText("REF00007");
        name.accept();
    };
    onNextBox([=](QDialog &name) {
        onNextBox([](QDialog &question) { QTest::keyClick(&question, Qt::Key_Return); }); // one too many
        enterFormer(name);
    });
    press("startRecording");
    EXPECT_FALSE(isRecording());
    EXPECT_EQ(readWholeFile(path("FLW")), flowOfBlock(0) + flowOfBlock(181));
    EXPECT_EQ(duration(), 20);

    onNextBox([=](QDialog &name) {
        pressInNextBox("yes");
        enterFormer(name);
    });
    press("startRecording");
    ASSERT_TRUE(isRecording());
    ASSERT_TRUE(reaches("FLW", 250));
    EXPECT_EQ(readWholeFile(path("FLW")), flowOfBlock(362));
}

TEST_F(SignalPages, AFileThatCannotBeWrittenIsToldOnce)
{
    device.holdTime();
    press("polygraph");
    ASSERT_TRUE(QDir().mkpath(path("SPO")));
    startRecording();
    EXPECT_FALSE(isRecording());
    ASSERT_TRUE(QDir().rmdir(path("SPO")));

    startRecording();
    ASSERT_TRUE(reaches("LK", 10));
    QFile::remove(path("SPO"));
    device.advance(30s);
    ASSERT_TRUE(soon([this] { return !isRecording(); }));
    QTest::qWait(50);
    EXPECT_EQ(notifier->messages(), std::vector(2, formatText(Txt::AccessToFileIsDenied, path("SPO"))));
    EXPECT_EQ(readWholeFile(path("FLW")), flowOfBlock(0));
    EXPECT_EQ(duration(), 10);
}

TEST_F(SignalPages, NoRecordingBeginsWhenTheLinkFailsUnderTheQuestion)
{
    press("polygraph");
    onNextBox([this](QDialog &name) {
        device.fail(Fault::Closed);
        EXPECT_TRUE(soon([this] { return showsPanel(); }));
        name.accept();
    });
    press("startRecording");
    EXPECT_FALSE(QFile::exists(path("INI")));
    EXPECT_EQ(notifier->messages().size(), 1U);
}

TEST_F(SignalPages, ThePolygraphProgramsTheDeviceAndItsCodeOpensNothing)
{
    press("polygraph");
    bool hasAsked = false;
    onNextBox([&](QDialog &code) {
        hasAsked = true;
        code.accept();
    });
    view->runExpertKey(ExpertKey::ExpertSettings);
    EXPECT_TRUE(hasAsked);

    control<QWidget>("startRecording")->setFocus();
    startRecording();
    EXPECT_EQ(mainWindow.focusWidget(), control<QWidget>("polygraphPage"))
        << "Return would press \"Settings\"";
    endSettingsDialog(QDialog::Rejected);
    press("polygraphSettings");
    EXPECT_TRUE(device.writes().isEmpty());
    endSettingsDialog(QDialog::Accepted);
    press("polygraphSettings");
    EXPECT_TRUE(soon([this] { return letters().contains("Psv!#cp"); }));
    EXPECT_TRUE(device.sleeper().online);
}

TEST_F(SignalPages, PolledSamplesShowTheChosenChannels)
{
    onNextBox([](QDialog &box) { box.accept(); });
    press("sampling");
    EXPECT_FALSE(control<QWidget>("startRecording")->isVisible());
    const auto showsLeak = [this] {
        const QImage image = view->grab().toImage();
        for (int y = 0; y < image.height(); ++y)
            if (const QColor colour = image.pixelColor(22, y); colour.red() > 200 && colour.blue() < 100)
                return true;
        return false;
    };
    ASSERT_TRUE(soon(showsLeak));

    onNextBox([](QDialog &box) {
        box.findChild<QCheckBox *>("channel8")->setChecked(false);
        box.accept();
    });
    press("displayChannels");
    EXPECT_FALSE(showsLeak());
    delete view;
    EXPECT_EQ(appProfile().number("Display channel", "display"), 127);
}
