#include "app/shell/end_requests.h"
#include "common/controls/dialogs/background_work.h"
#include "common/foundation/files/app_folders.h"
#include "common/foundation/files/profile_file.h"
#include "common/foundation/texts/left_message.h"
#include "common/foundation/values/clock.h"
#include "gearbase/dialogs/card/patient_matching.h"
#include "gearbase/dialogs/device/clock_dialog.h"
#include "plugin/live/commands/real_curve_settings.h"
#include "plugin/live/service/calibration_dialog.h"
#include "plugin/live/service/motor_dialog.h"
#include "plugin/live/service/preparation.h"
#include "plugin/live/view/device_view.h"
#include "plugin/settings/pages/value_bar.h"
#include "tests/end_to_end/running_program.h"
#include "tests/support/box_script.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/simulation/simulated_device.h"

#include <QDoubleSpinBox>
#include <QFileInfo>
#include <QLineEdit>

#include <csignal>

// The system ends the program, which a person is working with.

using namespace std::chrono_literals;

namespace
{

class EndedBySystem : public RunningProgram
{
protected:
    explicit EndedBySystem(DeviceType type = DeviceType::Auto2700)
        : device(describeNights(type, 3, {2024, 3, 9, 22, 30, 0}))
    {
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
    CKestoAutoDevice &view() { return dynamic_cast<CKestoAutoDevice &>(window->activeView()); }

    SimulatedDevice device;
};

/// What a device is given, and how the program ends meanwhile.
template <typename Work>
using Interruption = std::tuple<Work, DeviceType, std::string>;

template <typename Work>
std::string nameOf(const testing::TestParamInfo<Interruption<Work>> &test)
{
    const auto &[work, type, ending] = test.param;
    return work.name + std::to_string(static_cast<int>(type)) + ending;
}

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
        tellLeftMessage();
        ASSERT_EQ(told->messages().size(), starts == 1 ? 1U : 0U);
        EXPECT_TRUE(starts > 1 || told->messages()[0].startsWith("Device SIM0000123 was being changed"));
    }
}

TEST_F(EndedBySystem, AnErasedDeviceThatOnlyCannotBeReadAgainIsNotToldOf)
{
    person.answers["sessions"] = [](QDialog &box) {
        box.findChild<QAbstractButton *>("sessions")->click();
        return "ok";
    };
    device.fail(SimulatedDevice::Fault::WrongSum, SimulatedDevice::always, 'O');
    const auto isReadAgain = [this] { return device.frames().contains("@O"); };
    run([this] { click("erase"); }, [] { ::raise(SIGTERM); }, isReadAgain);
    EXPECT_EQ(device.erased().size(), 1U);
    const auto told = RecordingNotifier::install();
    tellLeftMessage();
    EXPECT_TRUE(told->messages().empty());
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

TEST_F(EndedBySystem, ASilentDeviceIsNotAskedAgainForReadingsThatNobodySees)
{
    person.leave();
    device.fail(SimulatedDevice::Fault::Silence, SimulatedDevice::always, '?', 1);
    const auto changeAndOpen = [](CommandContext &context) {
        context.change([](CKestoAutoProtocol &protocol) { protocol.WriteWIFIStatus(true); });
        OnMotorParameters(context);
    };
    const auto isPolled = [this] { return device.frames().count("@?") == 2; };
    run([&] { view().run(changeAndOpen); }, [] { ::raise(SIGTERM); }, isPolled);
    EXPECT_EQ(device.frames().count("@?"), 2);
    const auto told = RecordingNotifier::install();
    tellLeftMessage();
    EXPECT_TRUE(told->messages().empty());
}

/// A dialog that changes the device while it is open. Behind some of them a question follows, whose Cancel
/// takes the change back.
struct Trial {
    const char *name;
    void (*command)(CommandContext &);
    const char *control; ///< of this dialog alone
    void (*apply)(QDialog &);
    const char *close; ///< the button that leads to the question; none: the dialog stays open
    bool isToldLater = false;
};

void openCurveSettings(CommandContext &context)
{
    OnRealCurveSettings(context, {500, 0});
}

void raiseInspiration(QDialog &dialog)
{
    emit dialog.findChild<ValueBar *>("ipap")->stepped(1);
    dialog.findChild<QAbstractButton *>("apply")->click();
}

void raiseGain(QDialog &dialog)
{
    dialog.findChild<QDoubleSpinBox *>("pressureGain")->stepUp();
}

void sendSetPoint(QDialog &dialog)
{
    dialog.findChild<QLineEdit *>("setPoint")->setText("7.5");
    dialog.findChild<QAbstractButton *>("sendSetPoint")->click();
}

constexpr Trial curveTrials[] = {{"Dialog", openCurveSettings, "apply", raiseInspiration, ""},
                                 {"Question", openCurveSettings, "apply", raiseInspiration, "cancel"}};
constexpr Trial serviceTrials[] = {{"Calibration", OnCalibration, "pressureGain", raiseGain, ""},
                                   {"CalibrationQuestion", OnCalibration, "pressureGain", raiseGain, "ok"},
                                   {"Blower", OnMotorParameters, "sendSetPoint", sendSetPoint, "", true}};

class TrialEndedBySystem : public EndedBySystem, public testing::WithParamInterface<Interruption<Trial>>
{
protected:
    TrialEndedBySystem() : EndedBySystem(std::get<DeviceType>(GetParam())) {}
};

INSTANTIATE_TEST_SUITE_P(Curves, TrialEndedBySystem,
                         testing::Combine(testing::ValuesIn(curveTrials),
                                          testing::Values(DeviceType::Bilevel2710, DeviceType::Bilevel2720),
                                          testing::Values("BySignal", "ByLogOut")),
                         nameOf<Trial>);
INSTANTIATE_TEST_SUITE_P(Service, TrialEndedBySystem,
                         testing::Combine(testing::ValuesIn(serviceTrials),
                                          testing::Values(DeviceType::Auto2700, DeviceType::Bilevel2720),
                                          testing::Values("BySignal", "ByLogOut")),
                         nameOf<Trial>);

TEST_P(TrialEndedBySystem, LeavesTheDeviceAsItWasLastSet)
{
    const auto &[trial, type, ending] = GetParam();
    bool isApplied = false;
    const auto hasApplied = [&] { // the device has already been asked for something else
        return !device.writes().isEmpty() && device.writes().back() != device.frames().back();
    };
    person.answers = {{trial.control, [&](QDialog &dialog) {
                           if (!std::exchange(isApplied, true))
                               trial.apply(dialog);
                           return hasApplied() ? trial.close : "";
                       }}};
    qsizetype written = 0;
    const auto isDue = [&] {
        const QWidget *box = QApplication::activeModalWidget();
        if (!box || isWorkingAside() || !hasApplied() ||
            (*trial.close && box->findChild<QWidget *>(trial.control)))
            return false;
        person.leave();
        written = device.writes().size();
        return true;
    };
    run([&] { view().run(trial.command); },
        ending == "ByLogOut" ? &QCoreApplication::quit : [] { ::raise(SIGTERM); }, isDue);
    EXPECT_GT(written, 0);
    EXPECT_EQ(device.writes().size(), written);
    const auto told = RecordingNotifier::install();
    tellLeftMessage();
    EXPECT_EQ(told->messages().size(), trial.isToldLater ? 1U : 0U);
}

class BilevelEndedBySystem : public EndedBySystem
{
protected:
    BilevelEndedBySystem() : EndedBySystem(DeviceType::Bilevel2720) {}
};

TEST_F(BilevelEndedBySystem, StillGetsBackWhatCancelHasPromised)
{
    const int before = device.settings().inspiratory;
    int applied = before;
    person.answers = {{"apply",
                       [&](QDialog &dialog) {
                           if (applied == before)
                               raiseInspiration(dialog);
                           applied = device.settings().inspiratory;
                           return "cancel";
                       }},
                      {"row0", [](QDialog &) { return "cancel"; }}};
    const auto isTakenBack = [this] { return device.writes().join().count("@P") == 2; }; // the first of four
    run([this] { view().run(openCurveSettings); }, [] { ::raise(SIGTERM); }, isTakenBack);
    EXPECT_GT(applied, before);
    EXPECT_EQ(device.settings().inspiratory, before);
}

/// It erases the device first.
struct Preparation {
    const char *name;
    bool (*command)(CommandContext &);
};

/// Two changes with a dialog between them, and not a thought of the program's end.
bool eraseAndSetClock(CommandContext &context)
{
    context.change([](CKestoAutoProtocol &protocol) { protocol.EraseSession(); });
    SetHourDlg dialog(Clock::now(), false, context.dialogParent());
    if (!context.accepts(dialog))
        return false;
    const RunningTime chosen = dialog.runningTime();
    context.change([&](CKestoAutoProtocol &protocol) { protocol.WriteDeviceDateTime(chosen.now(), false); });
    return true;
}

constexpr Preparation preparations[] = {
    {"Setup", DeviceSetup}, {"Shipping", PrepareForShipping}, {"Plain", eraseAndSetClock}};

/// Under the first dialog, or while the write behind it fails.
class PreparationEndedBySystem : public EndedBySystem,
                                 public testing::WithParamInterface<Interruption<Preparation>>
{
protected:
    PreparationEndedBySystem() : EndedBySystem(std::get<DeviceType>(GetParam())) {}
};

INSTANTIATE_TEST_SUITE_P(, PreparationEndedBySystem,
                         testing::Combine(testing::ValuesIn(preparations),
                                          testing::Values(DeviceType::Auto2700, DeviceType::Bilevel2720),
                                          testing::Values("UnderItsDialog", "UnderItsWrite")),
                         nameOf<Preparation>);

TEST_P(PreparationEndedBySystem, IsToldOnceAtTheNextStart)
{
    const auto &[preparation, type, ending] = GetParam();
    const bool fails = ending == "UnderItsWrite";
    person.answers["calendar"] = [fails](QDialog &) { return fails ? "ok" : ""; };
    device.fail(SimulatedDevice::Fault::WrongSum, SimulatedDevice::always, 'a');
    const auto isDue = [&] {
        const QWidget *box = QApplication::activeModalWidget();
        return fails ? device.writes().join().contains("@a") : box && box->findChild<QWidget *>("calendar");
    };
    run([&] { view().run(preparation.command); }, [] { ::raise(SIGTERM); }, isDue);
    EXPECT_EQ(device.erased().size(), 1U);

    const auto told = RecordingNotifier::install();
    tellLeftMessage();
    ASSERT_EQ(told->messages().size(), 1U);
    EXPECT_EQ(told->messages()[0].count("was being changed"), 1);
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
