#include "plugin/live/pages/session_page.h"

#include "common/foundation/files/stored_file.h"
#include "plugin/device/sessions/device_session.h"
#include "plugin/live/commands/session_text_file.h"
#include "plugin/live/pages/session_curves.h"
#include "plugin/live/pages/session_figures.h"
#include "plugin/live/pages/session_panels.h"
#include "tests/plugin/live/view/live_window.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/recording_canvas.h"
#include "tests/support/stored_night.h"

#include <QFileDialog>
#include <QScrollBar>
#include <QTemporaryDir>
#include <QTimer>

#include <atomic>

using namespace std::chrono_literals;

namespace
{

TherapySession night(int day, int minutes)
{
    TherapySession session{{2024, 3, day, 22, 30, 0}, std::vector<TherapyMinute>(minutes)};
    session.minutes.back().obstructiveApnoeas = 2;
    return session;
}

class SessionPage : public LiveWindow, public testing::WithParamInterface<DeviceType>
{
protected:
    SessionPage() : LiveWindow(GetParam())
    {
        // The second night lies across the end of the ring.
        description.sessions = {night(3, 70), night(4, 130), night(5, 45)};
        description.ringWords = 2000;
        description.ringStart = 1500;
    }

    void open(const char *button)
    {
        device.holdTime();
        device.setMemory(description);
        connectLink();
        ASSERT_TRUE(QTest::qWaitFor([this] { return isReady(); }, patience));
        device.forgetFrames();
        view->ensureWidgetVisible(control<QWidget>(button));
        click(button);
    }
    CDisplaySessionView *page() const { return control<CDisplaySessionView>("sessionPage"); }
    /// Number and minutes of the stored session, once it has been read.
    std::pair<unsigned, unsigned> shown()
    {
        if (!QTest::qWaitFor([this] { return page() && control<QWidget>("olderSession")->isVisible(); },
                             patience))
            return {};
        return {page()->session()->GetNumber(), page()->session()->Get1mnBlocNumber()};
    }
    std::pair<unsigned, unsigned> turn(const char *button)
    {
        click(button);
        return shown();
    }
    bool offers(const char *button) const { return control<QWidget>(button)->isEnabled(); }
    void expectReadsInsideRingOrHeader()
    {
        const MemoryImage memory = device.memory();
        for (const QByteArray &frame : device.frames()) {
            if (!frame.startsWith("@U"))
                continue;
            const unsigned address = frame.mid(3, 6).toUInt(nullptr, 16),
                           words = frame.mid(9, 4).toUInt(nullptr, 16);
            EXPECT_GT(words, 0u);
            EXPECT_TRUE(address == memory.currentSession.address ||
                        (address >= memory.ring.address &&
                         address + words <= memory.ring.address + memory.ring.words))
                << frame.constData();
        }
    }
    void spoilMemory(std::uint32_t address, const QByteArray &bytes)
    {
        view->run([&](CommandContext &context) {
            context.hold.run(
                [&](CKestoAutoProtocol &protocol) { protocol.WriteDataInDeviceMemory(0, address, bytes); });
        });
    }
};

using Shown = std::pair<unsigned, unsigned>;

TEST_P(SessionPage, BrowsesToBothEndsOfAWrappedRingAndExportsEachSessionOnce)
{
    open("allSessions");
    EXPECT_EQ(shown(), Shown(3, 45));
    EXPECT_FALSE(offers("newerSession"));
    EXPECT_EQ(turn("olderSession"), Shown(2, 130));
    EXPECT_EQ(page()->session()->GetState(), SESSION_STATE::Ok);
    EXPECT_EQ(turn("olderSession"), Shown(1, 70));
    EXPECT_FALSE(offers("olderSession"));
    EXPECT_EQ(turn("newerSession"), Shown(2, 130));
    EXPECT_EQ(turn("newerSession"), Shown(3, 45));
    EXPECT_FALSE(offers("newerSession"));
    EXPECT_TRUE(page()->title().endsWith(" Session3"));
    expectReadsInsideRingOrHeader();

    const QTemporaryDir folder;
    const auto exportTo = [&](const QString &path) {
        QTimer::singleShot(0, [&] {
            auto *dialog = qobject_cast<QFileDialog *>(QApplication::activeModalWidget());
            EXPECT_TRUE(dialog->selectedFiles().value(0).endsWith("/SIM0000123.txt"));
            dialog->findChild<QWidget *>("fileNameEdit")->setProperty("text", path);
            static_cast<QDialog *>(dialog)->accept();
        });
        click("exportSessions");
    };
    exportTo(folder.filePath("nights"));
    const QByteArray file = readWholeFile(folder.filePath("nights.txt"));
    EXPECT_TRUE(file.startsWith("\xFF\xFE"));
    EXPECT_EQ(file.count(QByteArray("\n\0", 2)), 1 + 3 + 1); // titles, sessions, an empty line
    exportTo("/proc/nights.txt");
    ASSERT_EQ(notifier->messages().size(), 2u);
    EXPECT_TRUE(notifier->messages()[0].startsWith("3 session(s)"));
    EXPECT_TRUE(notifier->messages()[1].contains("/proc/nights.txt"));

    click("leaveSession");
    ASSERT_TRUE(download());
    const CKestoBaseData &downloaded = *shell.downloads.front().data;
    EXPECT_EQ(downloaded.GetSessionCount(), 3);
    EXPECT_EQ(downloaded.GetNotOKSessionCount(), 0) << "what was looked at is no part of a download";
}

TEST_P(SessionPage, KeepsItsButtonsOnALowScreen)
{
    view->resize(870, 400);
    open("allSessions");
    ASSERT_EQ(shown(), Shown(3, 45));
    const auto isOnScreen = [this] { return !control<QWidget>("leaveSession")->visibleRegion().isEmpty(); };
    EXPECT_TRUE(QTest::qWaitFor(isOnScreen, patience));
}

TEST_P(SessionPage, ShowsDamageAsInvalidDataAndGoesNoFurther)
{
    open("allSessions");
    ASSERT_EQ(shown(), Shown(3, 45));
    const MemoryImage memory = device.memory();
    const std::uint32_t pointer = memory.currentSession.address + (memory.isBilevel() ? 24 : 18);
    const std::uint32_t count = memory.newestSession + 1 + (memory.isBilevel() ? 28 : 23);
    const struct {
        const char *what;
        std::uint32_t address;
        QByteArray bytes;
    } cases[] = {{"start mark", memory.newestSession, "\x12\x34"},
                 {"end mark", memory.newestSession + 1 + memory.sessionWords, "\x12\x34"},
                 {"count of minutes", count, "\xFF\xFF"},
                 {"pointer above the ring", pointer, "\xFF\xFF\xFF\xFF"},
                 {"pointer below the ring", pointer, QByteArray(4, '\0')}};
    for (const auto &[what, address, bytes] : cases) {
        SCOPED_TRACE(what);
        click("leaveSession");
        device.setMemory(description);
        spoilMemory(address, bytes);
        device.forgetFrames();
        click("allSessions");
        EXPECT_EQ(shown().first, 3u);
        EXPECT_TRUE(page()->title().endsWith(" !* Invalid data *!"));
        EXPECT_FALSE(offers("olderSession"));
        page()->grab();
        expectReadsInsideRingOrHeader();
    }
    EXPECT_TRUE(notifier->messages().empty());
}

TEST_P(SessionPage, EndsAtASessionThatNewerOnesHaveOverwritten)
{
    // Nights of one length in a ring of two: the mark that the oldest pointer finds is a newer night's.
    description.sessions = {night(3, 60), night(4, 60), night(5, 60)};
    const MemoryImage layout(description);
    description.ringWords = 2 * (layout.sessionWords + 2 + 60 * (layout.isBilevel() ? 4 : 3));
    description.ringStart = 7;
    open("allSessions");
    EXPECT_EQ(shown(), Shown(3, 60));
    EXPECT_EQ(turn("olderSession"), Shown(2, 60));
    EXPECT_EQ(turn("olderSession"), Shown(1, 0));
    EXPECT_EQ(turn("newerSession"), Shown(2, 60));
}

TEST_P(SessionPage, FindsASessionThatEndsWithTheLastWordOfTheRing)
{
    const MemoryImage layout(description);
    description.ringStart = description.ringWords - 3 * (layout.sessionWords + 2) -
                            (70 + 130 + 45) * (layout.isBilevel() ? 4 : 3);
    open("allSessions");
    ASSERT_EQ(device.memory().writePosition, layout.ring.address);
    EXPECT_EQ(shown(), Shown(3, 45));
    EXPECT_EQ(turn("olderSession"), Shown(2, 130));

    click("leaveSession");
    ASSERT_TRUE(download());
    EXPECT_EQ(shell.downloads.front().data->GetSessionCount(), 3);
}

TEST_P(SessionPage, FollowsTheSessionInProgressRoundTheEndOfTheRing)
{
    description.sessions = {};
    description.ringStart = 1900;
    description.running = night(6, 5);
    view->resize(600, 700);
    open("currentSession");
    EXPECT_EQ(view->horizontalScrollBar()->value(), 0);
    const auto reaches = [this](unsigned minutes) {
        return QTest::qWaitFor(
            [&] { return page()->session() && page()->session()->Get1mnBlocNumber() == minutes; }, patience);
    };
    ASSERT_TRUE(reaches(5));
    EXPECT_TRUE(page()->title().endsWith(" Session1 - Compliance ON"));
    EXPECT_FALSE(control<QWidget>("exportSessions")->isVisible());
    device.advance(40min);
    ASSERT_TRUE(reaches(45));
    EXPECT_EQ(page()->session()->GetState(), SESSION_STATE::Empty);
    EXPECT_GT(page()->session()->GetCurveData(0, 44), 0);
    expectReadsInsideRingOrHeader();

    view->run([](CommandContext &context) {
        context.hold.run([](CKestoAutoProtocol &protocol) {
            CKestoAutoSettings settings;
            protocol.ReadDeviceCurrentConfiguration(settings);
            settings.SetOnline(false);
            protocol.WriteConfiguration(settings);
        });
    });
    EXPECT_TRUE(QTest::qWaitFor([this] { return page()->title().endsWith("OFF"); }, patience));
    EXPECT_TRUE(page()->title().endsWith(" Session1 - Compliance OFF"));
    EXPECT_TRUE(reaches(45));

    device.fail(Fault::Closed);
    ASSERT_TRUE(QTest::qWaitFor([this] { return shell.sessionsEnded == 1; }, patience));
    EXPECT_EQ(notifier->messages().size(), 1u);
}

TEST_P(SessionPage, ReadsASessionThatEndsMeanwhileAsItWasOrAsEnded)
{
    description.running = night(6, 5);
    open("allSessions");
    ASSERT_EQ(shown(), Shown(3, 45));
    click("leaveSession");
    const auto read = [this] {
        QByteArray record;
        view->run([&](CommandContext &context) {
            context.hold.run([&](CKestoAutoProtocol &protocol) {
                record = readSessionInProgress(protocol, GetParam(), protocol.ReadSizeAdrCurrentSession(),
                                               protocol.ReadSessionSize());
            });
        });
        return record;
    };
    struct State {
        MemoryImage memory;
        QByteArray map, record;
    };
    const State running{device.memory(), device.operate("@Y"), read()};
    view->run([](CommandContext &context) {
        context.change([](CKestoAutoProtocol &protocol) { protocol.WriteDeviceOnline(false); });
    });
    const State ended{device.memory(), device.operate("@Y"), read()};
    ASSERT_NE(running.record, ended.record);

    // By value: the device still answers when this test has ended.
    const auto answersBefore = std::make_shared<std::atomic<int>>(0);
    const auto present = [running, ended, answersBefore]() -> const State & {
        return (*answersBefore)-- > 0 ? running : ended;
    };
    device.setAnswer('Y', [present](const QByteArray &) { return present().map; });
    device.setAnswer('U', [present](const QByteArray &place) {
        return "@U" + present().memory.read(
                          {place.mid(1, 6).toUInt(nullptr, 16), place.mid(7, 4).toUInt(nullptr, 16)});
    });
    for (const int answers : {0, 1, 2, 3}) {
        *answersBefore = answers;
        const QByteArray record = read();
        EXPECT_TRUE(record == running.record || record == ended.record) << answers;
    }
}

TEST_P(SessionPage, ShowsNoNightOfAnotherDevice)
{
    open("allSessions");
    ASSERT_EQ(shown(), Shown(3, 45));
    answerAs("OTHER");
    click("olderSession");
    EXPECT_TRUE(QTest::qWaitFor([this] { return shell.sessionsEnded == 1; }, patience));
    EXPECT_EQ(page()->session()->GetNumber(), 3u);
}

TEST_P(SessionPage, SaysWhenThereIsNothingToShow)
{
    description.sessions = {};
    description.ringStart = 0;
    open("allSessions");
    click("currentSession");
    EXPECT_EQ(notifier->messages(), std::vector({text(Txt::WARNINGNoSessionRecorded),
                                                 text(Txt::TheSessionRecordingHasNotStarted)}));

    view->run([](CommandContext &context) { context.data.currentSettings().SetOnline(true); });
    click("currentSession");
    EXPECT_EQ(notifier->messages().back(),
              text(Txt::TheSessionRecordingHasNotStarted) + '\n' + text(Txt::PleaseWait));
    EXPECT_TRUE(control<QWidget>("panel")->isVisible());
}

INSTANTIATE_TEST_SUITE_P(Families, SessionPage,
                         testing::Values(DeviceType::Auto2700, DeviceType::Bilevel2720));

std::unique_ptr<DeviceSession> decoded(DeviceType type, const TherapySession &session)
{
    DeviceDescription device;
    device.type = type;
    const StoredNight stored(device, session);
    return decodeSession(stored.dataSet, 1, stored.record, stored.headerWords, 0);
}

TEST(SessionFigures, TellWhatTheDeviceCounted)
{
    TherapySession session = night(4, 130);
    for (int minute = 0; minute < 78; ++minute)
        session.minutes[minute].apnoeaSeconds = 50;
    session.minutes[3].centralApnoeas = 1;
    session.minutes[5].obstructiveHypopnoeas = 1;
    const struct {
        DeviceType type;
        quint16 language;
        CPAP_PRESSURE_UNIT unit;
        QStringList lines;
        const char *absent;
    } cases[] = {{DeviceType::Auto2700,
                  0x0809,
                  CPAP_PRESSURE_UNIT::CmH2O,
                  {"Date : 04/03/2024", "Time : 22:30:00", "Duration : 02h10", "Usage time : 2 h 10",
                   "Apnoeas : 3", "Hypopnoeas : 1", "Apnoea time : 65m 0s (excluding ramp)",
                   "Apnoea time en rampe : 0m 0s", "Average pressure : 8.0cmH2O",
                   "Average leaks : 18 l/min  (0.30 l/s)", "Max. pressure : 15.0 cmH2O"},
                  "Prescribed"},
                 {DeviceType::Auto2730,
                  0x0409,
                  CPAP_PRESSURE_UNIT::HPa,
                  {"Date : 03/04/2024", "Average pressure : 7.8hPA", "Max. pressure : 14.7 hPA"},
                  "Mode"},
                 {DeviceType::Bilevel2720,
                  0x040C,
                  CPAP_PRESSURE_UNIT::HPa,
                  {"Date : 04/03/2024", "Average respiratory rate : 15 bpm", "Total duration apnea : 3900",
                   "Apnoeas : 3", "IPAP [INSP] : 14.7 hPA", "Humidifier : --", "Heated tube : --"},
                  "Average pressure"}};
    for (const auto &[type, language, unit, expected, absent] : cases) {
        QStringList lines;
        for (const FigureColumn &column : sessionFigures(*decoded(type, session), language, unit))
            for (const FigureGroup &group : column)
                lines += QStringList(group.lines.begin(), group.lines.end());
        for (const QString &line : expected)
            EXPECT_TRUE(lines.contains(line)) << qPrintable(line + " in\n" + lines.join('\n'));
        EXPECT_TRUE(lines.filter(absent).isEmpty()) << absent;
    }
}

TEST(SessionCurves, DrawALeakAtItsLimitOnTheLineOfTheLimit)
{
    TherapySession session = night(4, 3);
    session.minutes[1].leak = decoded(DeviceType::Auto2700, session)->GetCurveData(6, 1);
    RecordingCanvas canvas;
    DrawAutoCurves(canvas, {0, 0, 600, 250}, *decoded(DeviceType::Auto2700, session));
    const auto curves = canvas.of(RecordingCanvas::Kind::Polyline); // pressure, leak, limit, upper airway
    ASSERT_EQ(curves.size(), 4u);
    EXPECT_EQ(curves[1].points[1], curves[2].points[1]);
    EXPECT_GT(curves[1].points[0].y(), curves[2].points[0].y());
}

using Kind = RecordingCanvas::Kind;
constexpr DeviceType automatic = DeviceType::Auto2700, bilevel = DeviceType::Bilevel2720;
const CColor blue(0, 0, 255), orange(255, 128, 0), red(255, 0, 0), purple(200, 13, 134), green(0, 128, 0);

/// The curves of three minutes, of which the second is `middle`.
struct DrawnCurves : RecordingCanvas {
    DrawnCurves(DeviceType type, const TherapyMinute &middle)
    {
        const auto session = decoded(type, {{2024, 3, 4, 22, 30, 0}, {{}, middle, {}}});
        (isBilevel(type) ? DrawBilevelCurves : DrawAutoCurves)(*this, {0, 0, 600, 1200}, *session);
    }
    /// What is written beside the frame that holds `y`: at that very height, or anywhere.
    QStringList beside(double y, double within = 1200) const
    {
        QStringList found;
        for (const Call &frame : of(Kind::Rectangle))
            for (const Call &text : of(Kind::Text)) {
                const auto holds = [&](double at) { return at >= frame.area.top && at <= frame.area.bottom; };
                const double middle = (text.area.top + text.area.bottom) / 2;
                if (holds(y) && holds(middle) && std::abs(middle - y) < within)
                    found << text.text;
            }
        return found;
    }
};

TEST(SessionCurves, ReadAtTheirAxesInTheUnitsOfTheirLegends)
{
    const struct {
        DeviceType type;
        CColor colour;
        const char *legend, *number;
    } cases[] = {{automatic, blue, "Pr(cmH2O)", "12"},  {automatic, purple, "Lk(l/min)", "150"},
                 {bilevel, blue, "Frq(bpm)", "20"},     {bilevel, orange, "C. Sp.(%)", "40"},
                 {bilevel, purple, "Lk(l/min)", "150"}, {bilevel, green, "V(ml)", "1000"}};
    for (const auto &[type, colour, legend, number] : cases) {
        const DrawnCurves drawn(
            type, {.pressure = 120, .leak = 250, .breaths = 20, .spontaneous = 40, .volume = 100});
        const auto curves = drawn.of(Kind::Polyline);
        const auto curve = std::ranges::find(curves, colour, [](const auto &call) { return call.ink.pen; });
        ASSERT_NE(curve, curves.end()) << legend;
        EXPECT_TRUE(drawn.beside(curve->points[1].y()).contains(legend)) << legend;
        EXPECT_TRUE(drawn.beside(curve->points[1].y(), 1).contains(number)) << legend;
    }
}

TEST(SessionCurves, MarkEachKindOfEventInItsOwnStrip)
{
    const struct {
        DeviceType type;
        TherapyMinute minute;
        const char *legend; ///< of the strip in which the mark ends
        CColor colour;
    } cases[] = {{automatic, {.obstructiveApnoeas = 1}, "OBS AHI", blue},
                 {automatic, {.obstructiveHypopnoeas = 2}, "OBS AHI", blue},
                 {automatic, {.centralApnoeas = 2}, "CNT AHI", orange},
                 {automatic, {.centralHypopnoeas = 1}, "CNT AHI", orange},
                 {automatic, {.snores = 100}, "Snorings", {255, 0, 255}},
                 {automatic, {.runs = 2}, "FL Runs", {0, 230, 0}},
                 {automatic, {.inRamp = true, .settingsChanged = true}, "OBS AHI", {128, 128, 128}},
                 {bilevel, {.centralHypopnoeas = 2}, "AHI", blue},
                 {bilevel, {.maskOn = false}, "In01", blue},
                 {bilevel, {.runs = 3, .settingsChanged = true}, "AHI", red}};
    for (const auto &[type, minute, legend, colour] : cases) {
        SCOPED_TRACE(legend);
        const DrawnCurves drawn(type, minute);
        const double x = drawn.of(Kind::Polyline).front().points[1].x();
        auto marks = drawn.of(Kind::Lines);
        std::erase_if(marks,
                      [x](const auto &call) { return call.points.size() != 2 || call.points[0].x() != x; });
        ASSERT_EQ(marks.size(), 1u);
        EXPECT_EQ(marks[0].ink.pen, colour);
        EXPECT_TRUE(drawn.beside(marks[0].points[1].y()).contains(legend));
    }
}

TEST(SessionHistograms, ShowTheirValuesOverTheirClassesAndHours)
{
    TherapySession session = night(4, 80);
    std::fill(session.minutes.begin() + 60, session.minutes.end(),
              TherapyMinute{.pressure = 120, .leak = 100, .breaths = 22, .spontaneous = 40, .volume = 35});
    const struct {
        DeviceType type;
        CColor colour;
        const char *bars; ///< the value, and behind "@" the class
    } cases[] = {{automatic, blue, "75@8 25@12"},      {automatic, red, "18 60"},
                 {bilevel, blue, "75@15 25@22 15 22"}, {bilevel, orange, "80 40"},
                 {bilevel, purple, "18 60"},           {bilevel, green, "500@15 350@22"}};
    for (const auto &[type, colour, expected] : cases) {
        RecordingCanvas canvas;
        drawSession(canvas, {0, 0, 2400, 900}, *decoded(type, session), {});
        QStringList bars;
        for (const auto &bar : canvas.of(Kind::Rectangle)) {
            if (bar.ink.fill != colour || bar.area.top == bar.area.bottom)
                continue;
            QString above, below;
            for (const auto &text : canvas.of(Kind::Text)) {
                if (std::abs(text.area.toRectF().center().x() - bar.area.toRectF().center().x()) > 1)
                    continue;
                if (std::abs(text.area.bottom - bar.area.top) < 3)
                    above = text.text;
                if (std::abs(text.area.top - bar.area.bottom) < 3)
                    below = '@' + text.text;
            }
            bars << above + below;
        }
        EXPECT_EQ(bars.join(' ').toStdString(), expected);
    }
}

} // namespace
