#include "plugin/live/commands/settings_commands.h"

#include "common/controls/dates/date_fields.h"
#include "common/foundation/texts/left_message.h"
#include "common/foundation/threads/program_end.h"
#include "common/foundation/values/clock.h"
#include "gearbase/dialogs/fields/month_calendar.h"
#include "plugin/live/commands/device_records.h"
#include "plugin/settings/pages/value_bar.h"
#include "plugin/settings/sets/set_dialogs.h"
#include "tests/plugin/live/commands/device_command.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/simulation/session_record.h"

#include <QAbstractSpinBox>
#include <QLabel>
#include <QLineEdit>
#include <QRegularExpression>

#include <atomic>
#include <random>

using namespace std::chrono_literals;

namespace
{

Step raise(const char *bar)
{
    return {[bar](QDialog &box) { emit box.findChild<ValueBar *>(bar)->stepped(1); }, "ok"};
}

/// Presses the button of a box that must say this.
Step reading(const QString &words, const char *button)
{
    const auto read = [words](QDialog &box) {
        QString said;
        for (const QLabel *label : box.findChildren<QLabel *>())
            said += label->text() + '\n';
        EXPECT_TRUE(said.contains(words)) << said.toStdString();
    };
    return {read, button};
}

/// Of the clock dialog: two weeks on.
Step later()
{
    return {[](QDialog &box) {
                for (int week = 0; week < 2; ++week)
                    QTest::keyClick(box.findChild<QWidget *>("calendar"), Qt::Key_Down);
            },
            "ok"};
}

INSTANTIATE_TEST_SUITE_P(Families, DeviceCommand,
                         testing::Values(DeviceType::Auto2700, DeviceType::Bilevel2720));

TEST_P(DeviceCommand, WritesOnlyWhatIsConfirmed)
{
    Clock::set({2024, 3, 9, 12, 0, 0});
    const struct {
        const char *button;
        std::deque<Step> steps;
        QByteArray written;
    } cases[] = {
        {"settings", {"cancel"}, ""},
        {"settings", {raise(bilevel ? "ipap" : "maximum"), "cancel", "ok"}, ""},
        {"settings", {raise(bilevel ? "ipap" : "maximum"), "ok", "ok"}, bilevel ? "Ps#c" : "Psv#c"},
        {"clock", {"cancel"}, ""},
        {"clock", {"ok", "cancel"}, ""},
        {"clock", {"ok", "ok"}, "a"},
        {"inventoryNumber", {type("text", "A-17"), "cancel"}, ""},
        {"inventoryNumber", {type("text", "A-17"), "ok"}, "R"},
        {"serialPort", {"ok"}, ""}, // not a USB link: only the stored speed changes
        {"programmedSettings", {"modify", "cancel", "cancel"}, ""},
        {"programmedSettings", {"modify", "ok"}, ""},
        {"erase", {choose("sessions"), reading(text(Txt::DoYouWantToEraseAllSessions), "cancel")}, ""},
        {"erase", {choose("sessions"), cancelWhichReturnPresses()}, ""},
        {"erase", {choose("sessions"), "ok"}, "o0001"},
        {"erase",
         {choose("sessionsAndGlobalData"), reading(text(Txt::WARNINGGlobalDataWillBeErased), "ok")},
         "o0001o0002"},
        {"erase", {choose("newPatient"), proposal("R090324", "cancel")}, ""},
        {"erase", {choose("newPatient"), proposal("R090324", "ok"), "ok"}, "So0080"},
        {"erase", {choose("newPatient"), proposal("R1200", "cancel")}, ""}, // the second one of that day
        {"erase", {choose("newPatient"), type("text", "NEW1"), cancelWhichReturnPresses()}, ""},
        {"erase", {choose("newPatient"), type("text", "NEW1"), "ok"}, "So0080"}};
    for (const auto &expected : cases)
        EXPECT_EQ(press(expected.button, expected.steps).toStdString(), expected.written.toStdString())
            << expected.button << ", case " << &expected - cases;
    Clock::reset();
    EXPECT_EQ(notifier->messages(), std::vector(4, text(Txt::OperationDone)));
    EXPECT_EQ(appProfile().text("CONNECTION", "Type"), "EXT");

    device.forgetFrames();
    ASSERT_TRUE(QTest::qWaitFor([this] { return letters().contains("M!d+bKK&M"); }, patience));
    EXPECT_EQ(shown().GetClientNumber().trimmed(), "A-17");
    EXPECT_EQ(shown().GetPatientReference().trimmed(), "NEW1");
}

TEST_P(DeviceCommand, NoNightThatWasLookedAtOutlivesItsErasure)
{
    std::size_t nights = 0;
    const auto count = [&](CommandContext &context) { nights = context.data.recorded().size(); };
    click("allSessions");
    ASSERT_TRUE(QTest::qWaitFor([&] { return view->run(count) && nights == 1; }, patience));
    click("leaveSession");
    device.setAnswer('o', [](const QByteArray &) { return QByteArray("@03"); }); // the last step is refused
    press("erase", {choose("newPatient"), type("text", "NEW1"), "ok"});
    view->run(count);
    EXPECT_EQ(nights, 0u) << "the next patient's text file would hold it";
}

TEST_P(DeviceCommand, TheDeviceGetsThePressureThatWasEditedAndConfirmed)
{
    DeviceSettings expected = device.settings();
    const int raised = (bilevel ? expected.inspiratory : expected.maximum) += 5;
    const auto readTable = [&](QDialog &box) {
        QStringList labels;
        for (int row = 0; const auto *line = box.findChild<QLabel *>(QString("row%1").arg(row)); ++row) {
            EXPECT_EQ(line->font().bold(), row == 0) << line->text().toStdString();
            EXPECT_EQ(line->text().endsWith(QString::number(raised / 10.0) + " cmH2O"), row == 0);
            labels += line->text().section(" : ", 0, 0);
        }
        EXPECT_GT(labels.size(), 10);
        EXPECT_EQ(labels.removeDuplicates(), 0) << labels.join('|').toStdString();
        EXPECT_TRUE(labels.filter(QRegularExpression("shift|Bluetooth|Modem")).isEmpty());
    };
    press("settings", {raise(bilevel ? "ipap" : "maximum"), {readTable, "ok"}, "ok"});
    EXPECT_EQ(configurationBlock(device.settings(), bilevel), configurationBlock(expected, bilevel));

    const auto readUnit = [](QDialog &box) { // the pressures read otherwise, but are the same
        EXPECT_EQ(box.findChild<QLabel *>("row0")->text(), "Pressure unit : hPa");
        EXPECT_FALSE(box.findChild<QLabel *>("row1")->font().bold());
    };
    press("settings", {choose("hPa"), {readUnit, "cancel"}, "ok"});
}

TEST_P(DeviceCommand, TheDetectorsThatComeOnWithTheAutomaticModeAreConfirmed)
{
    if (bilevel)
        return;
    const auto begin = [this] {
        QStringList detectors;
        const auto readTable = [&](QDialog &box) {
            const QRegularExpression detector("^(Pause|Hypop|Vibrations).* : ");
            for (int row = 0; const auto *line = box.findChild<QLabel *>(QString("row%1").arg(row)); ++row)
                if (line->text().contains(detector)) {
                    EXPECT_TRUE(line->font().bold());
                    detectors += line->text();
                }
        };
        press("settings", {choose("cpap"), "ok", "ok"});
        EXPECT_EQ(device.settings().mode, 0);
        press("settings", {choose("apap"), {readTable, "ok"}, "ok"});
        return detectors;
    };
    const int remembered = device.settings().mode;
    EXPECT_EQ(begin(), QStringList()) << "they are those that it ran with";
    const auto exchangeDetectors = [](QDialog &box) {
        for (const char *detector : {"snoring", "hypopnoea"})
            box.findChild<QAbstractButton *>(detector)->click();
    };
    work([this] { view->run([](CommandContext &context) { EditAdvancedSettings(context); }); },
         {{exchangeDetectors, "ok"}});
    EXPECT_NE(device.settings().mode, remembered);
    EXPECT_EQ(begin(), QStringList({"Hypopnée : enabled", "Vibrations acoustiques : disabled"}));
    EXPECT_EQ(device.settings().mode, remembered);

    press("settings", {choose("cpap"), "ok", "ok"});
    connectAgain();
    EXPECT_EQ(begin().size(), 4) << "nobody has seen it run";
}

TEST_P(DeviceCommand, TheDeviceGetsATypedMaskLeakInWholeLitres)
{
    for (const auto &[typed, litres] : {std::pair("24.5", 25), {"31,4", 31}}) {
        const auto enter = [typed](QDialog &box) {
            auto *leak = box.findChild<QAbstractSpinBox *>("leak");
            leak->selectAll();
            QTest::keyClicks(leak, typed);
        };
        press("settings", {{enter, "ok"}, reading(QString("Type --: %1 lpm").arg(litres), "ok"), "ok"});
        EXPECT_EQ(device.settings().maskLeak, litres);
    }
}

TEST_P(DeviceCommand, ChangesGoOverWhatTheDeviceHoldsByThen)
{
    const auto configure = [this](const DeviceSettings &settings) {
        const QByteArray block = configurationBlock(settings, bilevel);
        device.operate("@#" + (bilevel ? block + '\0' : block.first(11)).toHex().toUpper());
    };
    const char *bar = bilevel ? "ipap" : "maximum";
    int DeviceSettings::*const edited = bilevel ? &DeviceSettings::inspiratory : &DeviceSettings::maximum;
    int DeviceSettings::*const other = bilevel ? &DeviceSettings::expiratory : &DeviceSettings::minimum;

    DeviceSettings expected = device.settings();
    const auto patientTurnsUp = [&](QDialog &box) {
        expected.ramp = 25;
        configure(expected);
        device.operate("@c0007060500");
        raise(bar).first(box);
    };
    press("settings", {{patientTurnsUp, "ok"}, "ok", "ok"});
    expected.*edited += 5;
    EXPECT_EQ(configurationBlock(device.settings(), bilevel), configurationBlock(expected, bilevel));
    EXPECT_EQ(device.operate("@d"), QByteArray("@d\0\7\6\5\0", 7));
    EXPECT_EQ(shown().GetHumidifierLevel(), 7);

    const QByteArray rules =
        QByteArray::fromHex(bilevel ? "0000505A32000000000014002811" : "4142434445464748494A4B4C4D4E");
    const auto programmedSetComesIntoForce = [&](QDialog &box) {
        DeviceSettings programmed = expected;
        programmed.*other += 10;
        configure(programmed);
        device.operate("@P" + rules.toHex().toUpper());
        raise(bar).first(box);
    };
    press("settings", {{programmedSetComesIntoForce, "ok"}, "ok", "ok"});
    expected.*edited += 5;
    EXPECT_EQ(configurationBlock(device.settings(), bilevel), configurationBlock(expected, bilevel))
        << "all pressures are those that were confirmed";
    EXPECT_EQ(device.operate("@O"), "@O" + rules);
    if (bilevel)
        return;

    const auto programmedSetComesBeforeADetector = [&](QDialog &box) {
        expected.maximum -= 20;
        configure(expected);
        box.findChild<QAbstractButton *>("snoring")->click();
    };
    const auto edit = [this] { view->run([](CommandContext &context) { EditAdvancedSettings(context); }); };
    work(edit, {{programmedSetComesBeforeADetector, "ok"}});
    EXPECT_EQ(device.settings().maximum, expected.maximum) << "nobody was shown another one";
    EXPECT_NE(device.settings().mode, expected.mode);

    const auto fixedPressureComesBeforeADetector = [&](QDialog &box) {
        expected.mode = 0;
        configure(expected);
        box.findChild<QAbstractButton *>("snoring")->click();
    };
    work(edit, {{fixedPressureComesBeforeADetector, "ok"}});
    EXPECT_EQ(device.settings().mode, 0) << "a detector begins no automatic mode";
}

TEST_P(DeviceCommand, NothingReachesAnotherDeviceOnTheSameCable)
{
    const auto exchange = [this](QDialog &) { answerAs("OTHER"); };
    const auto choose = [this](const char *choice) {
        return Step{[this, choice](QDialog &box) {
                        box.findChild<QAbstractButton *>(choice)->click();
                        answerAs("OTHER");
                    },
                    "ok"};
    };
    const struct {
        const char *button;
        std::deque<Step> steps;
    } cases[] = {{"settings", {{exchange, "ok"}, "ok"}},
                 {"settings", {"ok", {exchange, "ok"}}},
                 {"programmedSettings", {{exchange, "modify"}, "newSet", later(), "ok", "ok"}},
                 {"clock", {{exchange, "ok"}, "ok"}},
                 {"inventoryNumber", {{exchange, "ok"}, "ok"}},
                 {"erase", {choose("sessions"), "ok"}},
                 {"erase", {choose("newPatient"), type("text", "NEW1"), "ok"}}};
    for (const auto &[button, steps] : cases) {
        SCOPED_TRACE(button);
        notifier = RecordingNotifier::install();
        const int ended = shell.sessionsEnded;
        EXPECT_EQ(press(button, steps), "");
        EXPECT_EQ(notifier->messages(), std::vector{text(Txt::NoConnectionPleaseVerifyTheCableConnection)});
        EXPECT_EQ(shell.sessionsEnded, ended + 1);
        connectAgain();
    }

    answerAs("OTHER");
    const int ended = shell.sessionsEnded;
    QTest::mouseClick(control<QWidget>("panel"), Qt::LeftButton, {}, {300, 200}); // a key of the device
    EXPECT_TRUE(QTest::qWaitFor([&] { return shell.sessionsEnded > ended; }, patience));
    EXPECT_FALSE(letters().contains('['));
    connectAgain();

    // The cable is changed while the settings are written.
    std::atomic_bool isExchanged = false;
    device.setAnswer('&', [&, own = description.serialNumber](const QByteArray &) {
        return "@&" + (isExchanged ? QByteArray("OTHER") : own).leftJustified(20);
    });
    device.setAnswer('P', [&](const QByteArray &) {
        isExchanged = true;
        return QByteArray();
    });
    EXPECT_EQ(press("settings", {"ok", "ok"}), "P");
}

TEST_P(DeviceCommand, NothingOfAnotherDeviceIsShownAsThisOnes)
{
    for (const char *button :
         {"download", "allSessions", "programmedSettings", "clock", "realCurves", "polygraph"}) {
        SCOPED_TRACE(button);
        const int ended = shell.sessionsEnded;
        answerAs("OTHER");
        EXPECT_EQ(work([&] { control<QAbstractButton>(button)->click(); }, {}), "");
        EXPECT_EQ(shell.sessionsEnded, ended + 1);
        EXPECT_TRUE(control<QWidget>("panel")->isVisible());
        connectAgain();
    }
}

/// The program ends over the first box.
class EndingNotifier : public RecordingNotifier
{
public:
    void tell(const QString &message) override
    {
        RecordingNotifier::tell(message);
        end.emplace();
    }
    std::optional<ProgramEnd> end;
};

TEST_P(DeviceCommand, AFailureTellsWhetherTheDeviceMayLackAChange)
{
    const struct {
        char letter; // whose answer is lost, after so many that arrive; none that the panel asks, too
        int after;
        const char *button;
        std::deque<Step> steps;
        bool hasBegun, isLacking;
    } cases[] = {{'O', 0, "settings", {}, false, false},
                 {'a', 0, "clock", {"ok", "ok"}, true, true},
                 {'#', 0, "settings", {"ok", "ok"}, true, true},
                 {'O', 1, "settings", {"ok", "ok"}, false, true}, // read once more before the write
                 {'o', 0, "erase", {choose("sessions"), "ok"}, true, true},
                 {'O', 0, "erase", {choose("sessions"), "ok"}, true, false}}; // read behind the erase
    for (const auto &expected : cases) {
        const auto ending = std::make_shared<EndingNotifier>();
        Notifier::install(ending);
        device.fail(Fault::WrongSum, SimulatedDevice::always, expected.letter, expected.after);
        press(expected.button, expected.steps);
        device.recover();
        const QString error = text(Txt::ChecksumErrorCPAPPC);
        EXPECT_EQ(ending->messages(),
                  std::vector{expected.hasBegun ? error + "\nPlease check what the device holds." : error})
            << expected.letter;
        ending->end.reset();
        notifier = RecordingNotifier::install();
        tellLeftMessage();
        EXPECT_EQ(notifier->messages().size(), expected.isLacking ? 1U : 0U) << expected.letter;
    }
}

TEST_P(DeviceCommand, TheEndOfTheProgramDoesNotWaitForASilentDevice)
{
    device.fail(Fault::Silence, SimulatedDevice::always, 'O');
    std::optional<ProgramEnd> end;
    QTimer watch;
    QObject::connect(&watch, &QTimer::timeout, [&] {
        if (!end && letters().contains('O'))
            end.emplace();
    });
    watch.start(5);
    press("settings", {});
    EXPECT_EQ(letters().count('O'), 1) << "not asked again";
    EXPECT_TRUE(notifier->messages().empty());
}

TEST_P(DeviceCommand, ADeviceThatKeepsItsNumberToItselfCanBeSet)
{
    device.setAnswer('&', [](const QByteArray &) { return QByteArray("@03"); });
    EXPECT_EQ(press("settings", {"ok", "ok", "ok"}), bilevel ? "Ps#c" : "Psv#c");
    EXPECT_TRUE(notifier->messages().empty());
}

TEST_P(DeviceCommand, TheDeviceGetsTheAdvancedParameterThatWasMoved)
{
    const auto edit = [this] { view->run([](CommandContext &context) { EditAdvancedSettings(context); }); };
    work(edit, {"ok"});
    const QByteArray untouched = device.writes().join();
    work(edit, {raise("TpsPause")});
    const QByteArray moved = device.writes().join();
    ASSERT_EQ(moved.size(), untouched.size());
    const auto [was, is] = std::ranges::mismatch(untouched, moved);
    ASSERT_NE(was, untouched.end());
    EXPECT_EQ(QByteArray(is - 1, 2).toInt(nullptr, 16), QByteArray(was - 1, 2).toInt(nullptr, 16) + 1);
}

/// Each box stays open for two minutes.
TEST_P(DeviceCommand, TheClockGetsTheChosenTimeAndItsStyleAndGoesOnMeanwhile)
{
    Clock::set({2024, 3, 9, 12, 7, 8});
    const auto nothing = [](QDialog &) {};
    const auto putPcClockRight = [](QDialog &) { Clock::set({2024, 6, 9, 12, 0, 0}); };
    const auto chooseSunday = [](QDialog &box) {
        static_cast<Calendar *>(box.findChild<QWidget *>("calendar"))->SetDateProg({2024, 3, 10});
    };
    const auto choose = [&](const char *style) {
        return [=](QDialog &box) {
            chooseSunday(box);
            box.findChild<TimeField *>("time")->setTime({21, 45});
            box.findChild<QAbstractButton *>(style)->click();
        };
    };
    const struct {
        std::function<void(QDialog &)> work;
        const char *asked, *frame;
    } cases[] = {{nothing, "09/03/2024 12:09:08", "@a06;09;03;24;12;11;08"},
                 {chooseSunday, "10/03/2024 12:13:08", "@a07;10;03;24;12;15;08"},
                 {choose("twelveHours"), "10/03/2024 21:45:00", "@a17;10;03;24;21;47;00"},
                 {choose("twentyFourHours"), "10/03/2024 21:45:00", "@a07;10;03;24;21;47;00"},
                 {putPcClockRight, "10/03/2024 21:49:00", "@a07;10;03;24;21;51;00"}};
    for (const auto &[work, asked, frame] : cases) {
        const auto workAndWait = [&](QDialog &box) {
            work(box);
            Clock::sleep(2min);
        };
        const auto readAndWait = [&](QDialog &box) {
            reading(asked, "ok").first(box);
            Clock::sleep(2min);
        };
        press("clock", {{workAndWait, "ok"}, {readAndWait, "ok"}});
        EXPECT_EQ(device.writes().join().toStdString(), frame);
    }
    Clock::reset();
}

TEST_P(DeviceCommand, KeepsTheTherapyRunningThatWasStartedUnderTheDialog)
{
    const DeviceSettings before = device.settings();
    const CKestoAutoSettings standingBy = shown();
    EXPECT_EQ(work([&] { view->run(OnToggleOnline); }, {}), "#");
    view->run(OnToggleRampActivated);
    view->run([&](CommandContext &context) { context.writeSettings(standingBy, standingBy); });
    view->run([](CommandContext &context) { context.readSettings(); });
    EXPECT_TRUE(shown().IsOnline());
    EXPECT_NE(shown().IsRampActivated(), standingBy.IsRampActivated());
    EXPECT_EQ(configurationBlock(device.settings(), bilevel), configurationBlock(before, bilevel));
    EXPECT_EQ(press("clock", {"ok"}), "") << "it only shows the clocks";

    view->run(OnToggleOnline);
    const auto beginTherapy = [this] {
        const QByteArray block = configurationBlock(device.settings(), bilevel);
        const QByteArray states = bilevel ? QByteArray("\1") : QByteArray(1, char(block[10] | 1));
        device.operate("@#" + (block.first(bilevel ? 14 : 10) + states).toHex().toUpper());
    };
    EXPECT_EQ(press("clock", {"ok", {[&](QDialog &) { beginTherapy(); }, "ok"}, "ok"}), "")
        << "nor does it set a clock by which a session is recorded";

    for (const char repeated : {'P', '#'}) {
        view->run(OnToggleOnline);
        device.fail(Fault::WrongSum, 1, repeated);
        QTimer patient;
        QObject::connect(&patient, &QTimer::timeout, [&] {
            if (!letters().contains(repeated))
                return;
            patient.stop();
            beginTherapy();
        });
        patient.start(1);
        press("settings", {"ok", "ok", "ok"});
        view->run([](CommandContext &context) { context.readSettings(); });
        EXPECT_TRUE(shown().IsOnline()) << "begun while the settings are written: " << repeated;
    }
}

TEST_P(DeviceCommand, SetsAClockThatIsLost)
{
    device.setAnswer('b', [](const QByteArray &) { return QByteArray("@b01;00;00;00;00;00;00"); });
    EXPECT_EQ(press("clock", {"ok", "ok"}), "a");
    EXPECT_TRUE(notifier->messages().empty());
}

TEST_P(DeviceCommand, PatientBlockGoesThereAndBack)
{
    const auto edit = [this] { view->run(OnPatientInformation); };
    const QString name = QStringLiteral("Παπαδοπούλου-Lefèvre"); // fills its field
    work(edit, {type("firstName", name), "ok"});
    EXPECT_EQ(work(edit, {type("lastName", "Other"), "cancel"}), "");
    const auto expect = [&](QDialog &box) {
        for (const auto &[field, text] : std::map<QString, QString>{{"lastName", "Martin"},
                                                                    {"firstName", name},
                                                                    {"generalPractitioner", "Dr Roux"},
                                                                    {"specialist", "Dr Blanc"}})
            EXPECT_EQ(box.findChild<QLineEdit *>(field)->text(), text);
    };
    EXPECT_EQ(work(edit, {{expect, "cancel"}}), "");

    device.setAnswer('w', [](const QByteArray &) { return "@w0000" + QByteArray("00DB020000").repeated(6); });
    EXPECT_EQ(work(edit, {}), "") << "one word too small";
    EXPECT_EQ(notifier->messages(), (std::vector{text(Txt::OperationDone), text(Txt::OperationFailed)}));
}

TEST_P(DeviceCommand, ProgrammedSetsCountFromTheDevicesClockAndOnlyAnEmptyTableIsErased)
{
    device.setAnswer('b', [](const QByteArray &) { return QByteArray("@b01;05;02;01;03;04;00"); });
    const auto startsAtTheClock = [](QDialog &box) {
        EXPECT_EQ(static_cast<ConfigSettingsDlg &>(box).sets().at(0).settings.GetConfigDateTime(),
                  CMyOleDateTime(2001, 2, 5, 3, 4, 0));
    };
    press("programmedSettings", {"modify", {startsAtTheClock, "cancel"}, "cancel"});

    for (const auto &[places, written] : {std::pair("06", ""), {"00", "o0080"}}) {
        device.setAnswer('/',
                         [places](const QByteArray &) { return QByteArray("@/0040020000") + places + "00"; });
        EXPECT_EQ(press("programmedSettings", {}), written) << places;
    }
    EXPECT_EQ(notifier->messages(),
              (std::vector{text(Txt::OperationFailed), text(Txt::ProblemWithConfigSettingsMemoryAreaYou)}));
}

TEST_P(DeviceCommand, ProgrammedSetsGoThereAndBackAlsoAfterAFailedWrite)
{
    std::vector<ConfigSet> listed;
    const auto list = [&](QDialog &box) { listed = static_cast<ConfigSetVisuDlg &>(box).sets(); };
    const auto listAndRecover = [&](QDialog &box) {
        listed = static_cast<ConfigSettingsDlg &>(box).sets();
        device.recover();
    };
    device.fail(Fault::WrongSum, SimulatedDevice::always, ']', 1);
    const QByteArray written = press("programmedSettings", {"modify",
                                                            "newSet",
                                                            later(),
                                                            raise(bilevel ? "ipap" : "maximum"),
                                                            "newSet",
                                                            later(),
                                                            raise(bilevel ? "ipap" : "maximum"),
                                                            "ok",
                                                            "cancel",
                                                            reading("OK writes them again", "ok"),
                                                            {listAndRecover, "ok"}});
    EXPECT_TRUE(written.startsWith("o0080]]") && written.endsWith("o0080]]]]")) << written.toStdString();
    ASSERT_EQ(notifier->messages().size(), 3u);
    EXPECT_TRUE(notifier->messages().front().endsWith(text(Txt::ProgrammedSettingsIncomplete)));
    EXPECT_EQ(notifier->messages().back(), text(Txt::ProgrammingChangeOfSettingsDone));

    const std::vector<ConfigSet> sent = listed;
    ASSERT_EQ(sent.size(), 3u);
    press("programmedSettings", {{list, "cancel"}});
    ASSERT_EQ(listed.size(), 3u);
    const auto pressure = [this](const CKestoAutoSettings &s) {
        return bilevel ? s.GetIPAP() : s.GetMaxPressure();
    };
    for (const int i : {1, 2}) {
        EXPECT_EQ(pressure(listed[i].settings), pressure(shown()) + 5 * i);
        EXPECT_EQ(listed[i].settings.GetModeAutoCPAP(), shown().GetModeAutoCPAP());
        EXPECT_EQ(listed[i].settings.GetConfigDateTime(), sent[i].settings.GetConfigDateTime());
    }

    MemoryImage memory = device.memory();
    memory.writeLowBytes(memory.programmedSettings.address + memory.programmedWords + 1,
                         QByteArray(1, toBcd(13)));
    device.setAnswer('U',
                     [memory](const QByteArray &) { return "@U" + memory.read(memory.programmedSettings); });
    press("programmedSettings", {{list, "cancel"}});
    ASSERT_EQ(listed.size(), 2u) << "a thirteenth month";
    EXPECT_EQ(pressure(listed[1].settings), pressure(sent[2].settings));
}

} // namespace
