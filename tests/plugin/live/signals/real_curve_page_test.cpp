#include "plugin/live/signals/real_curve_page.h"

#include "plugin/settings/pages/value_bar.h"
#include "tests/plugin/live/view/live_window.h"
#include "tests/support/box_script.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/pdf_reader.h"

#include <QLabel>
#include <QScrollBar>
#include <QTemporaryDir>

using namespace real_curve;

namespace
{

TEST(RealCurves, ConvertTheBytesOfARecord)
{
    const struct {
        std::array<int, 5> bytes; // frequency, pressure, flow, leak, volume
        int maskLeak;
        Values values;
    } cases[] = {{{15, 50, 100, 50, 25}, 0, {15, 10, 0, 30, 300}},
                 {{255, 130, 0, 255, 4}, 0, {255, 26, -180, 153, 0}},
                 {{0, 50, 255, 10, 255}, 40, {0, 10, 279, 0, 2600}}};
    for (const auto &[bytes, maskLeak, expected] : cases) {
        QByteArray record(20, '\x77');
        record[1] = static_cast<char>(bytes[0]);
        for (int i = 1; i < 5; ++i)
            record[15 + i] = static_cast<char>(bytes[i]);
        const Values values = decode(record, maskLeak).value();
        for (std::size_t i = 0; i < values.size(); ++i)
            EXPECT_NEAR(values[i], expected[i], 1e-9) << i;
    }
    EXPECT_FALSE(decode(QByteArray(19, '\0'), 0));
}

TEST(RealCurves, BeginAgainAtTheEdgeAndGatherColumnsByZoom)
{
    History history;
    history.restart(10, 4);
    for (int i = 1; i <= 23; ++i)
        history.add({double(i)});
    EXPECT_EQ(history.points().size(), 3u);
    EXPECT_EQ(history.extremes()->lowest[Frequency], 21);
    ASSERT_EQ(history.columns().size(), 2u);
    EXPECT_EQ(history.columns()[1].lowest[Frequency], 10);
    EXPECT_EQ(history.columns()[1].highest[Frequency], 18);

    for (int i = 0; i < 3; ++i)
        history.nextZoom();
    for (int i = 0; i < 3; ++i)
        history.add({});
    EXPECT_EQ(history.columns().size(), 1u);
    history.nextZoom();
    EXPECT_EQ(history.zoom(), 1);
}

class RealCurvePage : public LiveWindow
{
protected:
    using Step = BoxScript::Step;

    RealCurvePage() : LiveWindow(DeviceType::Bilevel2720)
    {
        connectLink();
        EXPECT_TRUE(QTest::qWaitFor([this] { return isReady(); }, patience));
    }

    void open() { click("realCurves"); }
    void press(const char *button, std::deque<Step> steps)
    {
        device.forgetFrames();
        const BoxScript user(std::move(steps));
        click(button);
    }
    bool curvesRun()
    {
        const auto &points = control<Page_RealCurveView>("realCurvePage")->history().points();
        const std::size_t before = points.size();
        return QTest::qWaitFor([&] { return points.size() != before; }, patience);
    }
    static void drag(QDialog &box, const char *bar, int value)
    {
        auto *moved = box.findChild<ValueBar *>(bar);
        emit moved->taken();
        emit moved->dragged(value);
    }
    static void apply(QDialog &box) { box.findChild<QAbstractButton *>("apply")->click(); }
};

TEST_F(RealCurvePage, OpensOnlyInBpapModeAndSetsItWhenAsked)
{
    view->run([](CommandContext &context) {
        CKestoAutoSettings settings = context.data.currentSettings();
        settings.SetPairoModeCPAP();
        settings.SetPairoComfortPressure(80);
        context.writeSettings(context.data.currentSettings(), settings);
    });
    const auto readTable = [](QDialog &box) {
        QStringList changed;
        for (int row = 0; const auto *line = box.findChild<QLabel *>(QString("row%1").arg(row)); ++row)
            if (line->font().bold())
                changed += line->text();
        for (const char *line : {"EPAP [EXP] : 5.0 cmH2O", "IPAP [INSP] : 15.0 cmH2O"})
            EXPECT_TRUE(changed.contains(line)) << changed.join('|').toStdString();
    };
    for (const std::deque<Step> &steps : {std::deque<Step>{"no"}, {"yes", {readTable, "cancel"}}}) {
        press("realCurves", steps);
        EXPECT_TRUE(control<QWidget>("panel")->isVisible());
        EXPECT_TRUE(device.writes().isEmpty());
    }
    view->resize(600, 400);
    view->verticalScrollBar()->setValue(100);
    press("realCurves", {"yes", "ok"});
    EXPECT_EQ(view->verticalScrollBar()->value(), 0);
    EXPECT_EQ(device.settings().flags, 0x18);
    EXPECT_EQ(device.settings().rampStart, device.settings().expiratory) << "a ramp only rises";
    EXPECT_TRUE(curvesRun());
    EXPECT_EQ(view->goBack(), Back::Stepped);
    EXPECT_TRUE(control<QWidget>("panel")->isVisible());
}

TEST_F(LiveWindow, WritesNoBpapModeToAnAutoDevice)
{
    connectLink();
    const BoxScript user({"yes"});
    control<QAbstractButton>("realCurves")->click();
    EXPECT_TRUE(control<QWidget>("realCurvePage")->isVisible());
    EXPECT_TRUE(device.writes().isEmpty());
}

TEST_F(RealCurvePage, ProgramsWhatTheBarsShow)
{
    DeviceSettings held = device.settings();
    held.maskLeak = 0x40 | 35; // the dialog would settle it to that of its type
    device.operate("@#" + (configurationBlock(held, true) + '\0').toHex().toUpper());
    open();
    const auto standsAside = [this](QDialog &box) {
        const QPoint corner = control<Page_RealCurveView>("realCurvePage")->dialogCorner();
        EXPECT_LT((box.frameGeometry().topRight() - corner).manhattanLength(), 10);
    };
    press("curveSettings", {{standsAside, "cancel"}});
    EXPECT_TRUE(device.writes().isEmpty());

    const auto applyAndMoveBack = [this](QDialog &box) {
        drag(box, "ipap", 180);
        apply(box);
        EXPECT_EQ(device.settings().inspiratory, 180);
        EXPECT_TRUE(curvesRun());
        drag(box, "ipap", 150);
    };
    const auto readTable = [](QDialog &box) {
        const auto *changed = box.findChild<QLabel *>("row0");
        EXPECT_TRUE(changed->font().bold() && changed->text().endsWith(" 15.0 cmH2O"))
            << changed->text().toStdString();
    };
    press("curveSettings", {{applyAndMoveBack, "cancel"}, {readTable, "ok"}});
    EXPECT_EQ(device.settings().inspiratory, 150);

    const auto tryOut = [this](QDialog &box) {
        drag(box, "inspiratoryTrigger", 9);
        drag(box, "expiratoryTrigger", 7);
        drag(box, "riseTime", 2);
        drag(box, "ratio", 130);
        drag(box, "epap", 60);
        emit box.findChild<ValueBar *>("ratio")->dragged(130); // the hand is still on it
        apply(box);
        const DeviceSettings held = device.settings();
        EXPECT_EQ((std::array{held.inspiratoryTrigger, held.expiratoryTrigger, held.riseTime, held.ratio,
                              held.expiratory}),
                  (std::array{9, 7, 2, 130, 60}));
    };
    press("curveSettings", {{tryOut, "cancel"}, "cancel"});
    EXPECT_EQ(device.settings().inspiratoryTrigger, 5);

    const auto lowerWithoutBackup = [](QDialog &box) {
        EXPECT_TRUE(box.findChild<QWidget *>("ratio")->isEnabled());
        box.findChild<QAbstractButton *>("backup")->click();
        EXPECT_FALSE(box.findChild<QWidget *>("ratio")->isEnabled());
        drag(box, "frequency", 200);
        drag(box, "ipap", 45);
    };
    press("curveSettings", {{lowerWithoutBackup, "cancel"}, "ok"});
    EXPECT_EQ(device.settings().backupRate, 0);
    EXPECT_EQ(device.settings().expiratory, 45);
    EXPECT_TRUE(notifier->messages().empty());
}

TEST_F(RealCurvePage, SaysWhenTheDeviceMayKeepWhatWasTriedOut)
{
    open();
    const auto tryOut = [](QDialog &box) {
        drag(box, "ipap", 180);
        apply(box);
    };
    const auto fallSilent = [this](QDialog &) { device.fail(Fault::Silence, SimulatedDevice::always); };
    press("curveSettings", {{tryOut, "cancel"}, {fallSilent, "cancel"}});
    EXPECT_EQ(device.settings().inspiratory, 180);
    EXPECT_EQ(notifier->messages(),
              std::vector{text(Txt::TimeoutError) + '\n' + text(Txt::CheckWhatDeviceHolds)});
}

TEST_F(RealCurvePage, TellsOnceWhenTheLineClosesUnderApply)
{
    open();
    device.fail(Fault::Closed, 1, '#');
    press("curveSettings", {{[](QDialog &box) { drag(box, "ipap", 180); }, "apply"}});
    EXPECT_EQ(notifier->messages().size(), 1u);
    EXPECT_EQ(shell.sessionsEnded, 1);
}

TEST_F(RealCurvePage, SettingsDoNotStayOpenOverCurvesThatStandStill)
{
    open();
    const auto pullCable = [this](QDialog &box) {
        device.fail(Fault::Closed);
        EXPECT_TRUE(QTest::qWaitFor([&] { return !box.isVisible(); }, patience));
    };
    press("curveSettings", {{pullCable, "cancel"}});
    EXPECT_EQ(notifier->messages(), std::vector{text(Txt::NoConnectionPleaseVerifyTheCableConnection)});
    EXPECT_EQ(shell.sessionsEnded, 1);
}

TEST_F(RealCurvePage, RunsOnlyWithTheDeviceThatItWasOpenedFor)
{
    open();
    ASSERT_TRUE(curvesRun());
    answerAs("OTHER");
    EXPECT_TRUE(QTest::qWaitFor([this] { return shell.sessionsEnded == 1; }, patience));
}

TEST_F(RealCurvePage, CapturesIntoThePatientsRootWhateverTheSerialNumber)
{
    const QTemporaryDir root;
    shell.root = root.path();
    open();
    ASSERT_TRUE(curvesRun());
    view->run([this](CommandContext &context) {
        context.requireSameDevice(); // nobody asks for the number meanwhile
        context.data.SetSerialNumber("../A:0|123");
        answerAs("../A:0|123");
    });
    click("curveCapture");
    ASSERT_EQ(notifier->opened().size(), 1u);
    const QFileInfo file(notifier->opened().front());
    EXPECT_EQ(file.absoluteFilePath(), root.filePath("..A0123_Yarro_screen.pdf"));
    EXPECT_TRUE(PdfReader(file.filePath()).text().contains("15.0 cmH2O"));

    shell.root = "/proc";
    click("curveCapture");
    EXPECT_EQ(notifier->opened().size(), 1u);
    EXPECT_EQ(notifier->messages().size(), 1u);

    shell.root = root.path();
    answerAs("OTHER");
    click("curveCapture");
    EXPECT_EQ(notifier->opened().size(), 1u) << "the curves are somebody else's";
    EXPECT_EQ(shell.sessionsEnded, 1);
}

} // namespace
