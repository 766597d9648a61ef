#include "app/shell/end_requests.h"
#include "common/foundation/files/app_folders.h"
#include "common/foundation/files/profile_file.h"
#include "common/foundation/texts/program_end.h"
#include "gearbase/dialogs/card/patient_matching.h"
#include "tests/end_to_end/running_program.h"
#include "tests/support/box_script.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/simulation/simulated_device.h"

#include <QFileInfo>
#include <QTest>

#include <csignal>

// The system ends the program, which a person is working with.

using namespace std::chrono_literals;

namespace
{

class EndedBySystem : public RunningProgram
{
protected:
    EndedBySystem()
    {
        appProfile().setNumber("CONNECTION", "TimeoutInSec", 1);
        plugIn(device.port());
        press("connection");
        EXPECT_TRUE(restsAt(Place::DevicePanel));
        device.forgetFrames();
    }

    /// Runs the program until it has ended, which the system asks for when the condition holds.
    void run(const std::function<void()> &work, const std::function<void()> &ask,
             const std::function<bool()> &condition)
    {
        const EndRequests requests(*window);
        QTimer watch;
        QObject::connect(&watch, &QTimer::timeout, [&] {
            if (condition()) {
                watch.stop();
                ask();
            }
        });
        watch.start(5);
        QTimer::singleShot(0, window.get(), work);
        QApplication::exec();
        window.reset();
    }
    void click(const char *button)
    {
        window->activeView().pane()->findChild<QAbstractButton *>(button)->click();
    }

    SimulatedDevice device{describeNights(DeviceType::Auto2700, 3, {2024, 3, 9, 22, 30, 0})};
};

TEST_F(EndedBySystem, AllProgrammedSetsAreWritten)
{
    const BoxScript::Step later{
        [](QDialog &box) { QTest::keyClick(box.findChild<QWidget *>("calendar"), Qt::Key_Down); }, "ok"};
    person.leave();
    BoxScript user({"modify", "newSet", later, "ok", "newSet", later, "ok", "newSet", later, "ok", "newSet",
                    later, "ok", "ok"});
    device.fail(SimulatedDevice::Fault::Silence, 1, ']', 2); // the second set has to be repeated
    const auto isAtSecondSet = [this] { return device.writes().size() == 4; };
    run([this] { click("programmedSettings"); }, [] { ::raise(SIGTERM); }, isAtSecondSet);

    const MemoryImage memory = device.memory();
    for (std::uint32_t set = 1; set < MemoryImage::programmedCount; ++set) {
        const std::uint32_t month = memory.programmedSettings.address + memory.programmedWords * set + 1;
        EXPECT_NE(memory.readLowBytes({month, 1}), QByteArray(1, '\0')) << set;
    }
}

TEST_F(EndedBySystem, AWriteThatFailsIsToldAtTheNextStart)
{
    const BoxScript::Step later{
        [](QDialog &box) { QTest::keyClick(box.findChild<QWidget *>("calendar"), Qt::Key_Down); }, "ok"};
    person.leave();
    const BoxScript user({"modify", "newSet", later, "ok", "ok"});
    device.fail(SimulatedDevice::Fault::Silence, SimulatedDevice::always, ']');
    const auto isErased = [this] { return !device.erased().empty(); };
    run([this] { click("programmedSettings"); }, [] { ::raise(SIGTERM); }, isErased);

    for (const int starts : {1, 2}) {
        const auto told = RecordingNotifier::install();
        ProgramEnd::tellMessage();
        ASSERT_EQ(told->messages().size(), starts == 1 ? 1U : 0U);
        EXPECT_TRUE(starts > 1 || told->messages()[0].startsWith("Device SIM0000123 was being changed"));
    }
}

TEST_F(EndedBySystem, NothingIsWrittenWithoutAnAnswer)
{
    person.answers["row0"] = [](QDialog &) { return ""; };
    const auto isAsked = [] {
        const QWidget *box = QApplication::activeModalWidget();
        return box && box->findChild<QWidget *>("row0");
    };
    run([this] { click("settings"); }, [] { ::raise(SIGHUP); }, isAsked);
    EXPECT_TRUE(device.writes().isEmpty());
}

TEST_F(EndedBySystem, NothingIsFiledWithoutAnAnswer)
{
    person.leave();
    const auto isAsked = [] {
        return qobject_cast<CMgrComplianceDlg *>(QApplication::activeModalWidget()) != nullptr;
    };
    const auto askTwice = [] {
        ::raise(SIGTERM);
        ::raise(SIGINT);
    };
    run([this] { click("download"); }, askTwice, isAsked);
    EXPECT_EQ(sessionsOnDisk(), 0);
    EXPECT_TRUE(device.writes().isEmpty());
}

/// Also while the program asks whether the recording may end.
class RecordingEndedBySystem : public EndedBySystem, public testing::WithParamInterface<bool>
{
};

INSTANTIATE_TEST_SUITE_P(UnderTheQuestion, RecordingEndedBySystem, testing::Bool());

TEST_P(RecordingEndedBySystem, GetsItsDurations)
{
    device.holdTime();
    const auto record = [this] {
        click("polygraph");
        click("startRecording");
        device.advance(10s);
    };
    bool isLeaving = false, isAsked = false;
    person.answers["yes"] = [&](QDialog &) {
        isAsked = true;
        return "";
    };
    const QString folder = AppFolders::inHome("DATA");
    const auto isDue = [&] {
        if (QFileInfo(folder + "/REF00007.FLW").size() < 250)
            return false;
        if (GetParam() && !std::exchange(isLeaving, true))
            QTimer::singleShot(0, window.get(), [this] { press("patients"); });
        return isAsked == GetParam();
    };
    run(record, &QCoreApplication::quit, isDue); // as the log-out does
    EXPECT_GE(ProfileFile(folder + "/REF00007.INI").number("Start Record", "Real Record Duration", -1), 10);
}

} // namespace
