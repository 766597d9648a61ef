#include "plugin/live/service/calibration_dialog.h"
#include "plugin/live/service/motor_dialog.h"
#include "plugin/live/service/programme_dialog.h"
#include "plugin/settings/pages/value_bar.h"
#include "tests/plugin/live/commands/device_command.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/worked_dialog.h"

#include <QComboBox>
#include <QDoubleSpinBox>

using namespace std::chrono_literals;

namespace
{

class Blower : public DeviceCommand
{
protected:
    /// Works in the dialog, which `use` must close.
    bool open(void (*command)(CommandContext &), const std::function<void()> &use)
    {
        QTimer look;
        QObject::connect(&look, &QTimer::timeout, [&] {
            dialog = qobject_cast<TickingDialog *>(QApplication::activeModalWidget());
            if (!dialog)
                return;
            look.stop();
            device.forgetFrames();
            use();
            EXPECT_FALSE(dialog->isVisible());
            dialog->done(dialog->result());
        });
        look.start(5);
        return view->run(command);
    }
    template <typename Control>
    Control &the(const char *name) const
    {
        return *dialog->findChild<Control *>(name);
    }
    /// With the answers to the boxes that it opens.
    void push(const char *button, std::deque<Step> steps = {})
    {
        const BoxScript user(std::move(steps), dialog);
        the<QAbstractButton>(button).click();
    }
    void awaitTicks(int count)
    {
        const qsizetype before = letters().count('?');
        EXPECT_TRUE(QTest::qWaitFor([&] { return letters().count('?') > before + count; }, patience));
    }
    /// Gain and offset of the pressure sensor in each write of the parameters.
    std::string sensorWrites() const
    {
        QStringList writes;
        for (const QByteArray &frame : device.frames())
            if (frame.startsWith("@{"))
                writes += QString("%1/%2")
                              .arg(frame.mid(46, 4).toInt(nullptr, 16))
                              .arg(frame.mid(42, 4).toInt(nullptr, 16));
        return writes.join(' ').toStdString();
    }
    std::vector<int> pressuresSent() const
    {
        std::vector<int> pressures;
        for (const QByteArray &frame : device.frames())
            if (frame.startsWith("@#"))
                pressures.push_back(frame.mid(2, 2).toInt(nullptr, 16));
        return pressures;
    }
    void expectTold(const std::vector<Txt> &messages, const QString &behindEach = {})
    {
        std::vector<QString> texts;
        std::ranges::transform(messages, std::back_inserter(texts),
                               [&](Txt id) { return text(id) + behindEach; });
        EXPECT_EQ(notifier->messages(), texts);
        notifier = RecordingNotifier::install();
    }
    /// The same of errors after a change.
    void expectDoubt(const std::vector<Txt> &errors)
    {
        expectTold(errors, '\n' + text(Txt::CheckWhatDeviceHolds));
    }
    void refuse(char letter)
    {
        device.setAnswer(letter, [](const QByteArray &) { return QByteArray("@02"); });
    }

    TickingDialog *dialog = nullptr;
};

INSTANTIATE_TEST_SUITE_P(Families, Blower, testing::Values(DeviceType::Auto2700, DeviceType::Bilevel2720));

TEST_P(Blower, ACalibrationGoesOutWhenFinishedAndExitCanTakeItBack)
{
    EXPECT_TRUE(open(OnCalibration, [this] {
        auto &gain = the<QDoubleSpinBox>("pressureGain");
        gain.selectAll();
        QTest::keyClicks(&gain, "52");
        awaitTicks(1);
        QTest::keyClicks(&gain, "7,4\r");
        awaitTicks(2);
        EXPECT_TRUE(letters().contains("Z}{N?BZ?")) << letters().toStdString();
        gain.selectAll();
        QTest::keyClicks(&gain, "5000");
        const auto seeSentValue = [&](QDialog &) { EXPECT_EQ(gain.text(), "1000"); };
        push("ok", {{seeSentValue, "cancel"}});
        EXPECT_EQ(sensorWrites(), "527/2000 1000/2000 513/2000");
    }));
    expectTold({});
}

TEST_P(Blower, AFaultyOffsetIsNeverClampedAndAFailedWriteKeepsTheDialog)
{
    description.hasFaultyPressureSensor = true;
    device.setMemory(description);
    open(OnCalibration, [this] {
        push("automaticOffsets", {"ok"});
        EXPECT_EQ(the<QDoubleSpinBox>("pressureOffset").value(), 3000);
        the<QDoubleSpinBox>("pressureGain").stepUp();
        awaitTicks(2);
        the<QDoubleSpinBox>("pressureGain").stepUp();
        push("ok");
        expectTold({Txt::ValueNotAccepted, Txt::ValueNotAccepted});
        push("default");
        EXPECT_EQ(sensorWrites(), "513/2000");

        refuse('{');
        the<QDoubleSpinBox>("pressureGain").stepUp();
        auto &typed = the<QDoubleSpinBox>("flowGain");
        typed.selectAll();
        QTest::keyClicks(&typed, "9");
        awaitTicks(2);
        EXPECT_EQ(the<QDoubleSpinBox>("pressureGain").value(), 513) << "what the device holds";
        EXPECT_EQ(typed.text(), "9") << "is still being typed";
        the<QDoubleSpinBox>("pressureGain").stepUp();
        push("ok");
        expectDoubt({Txt::AValueInTheCommandIsNot, Txt::AValueInTheCommandIsNot});
        EXPECT_TRUE(dialog->isVisible());
        refuse('?'); // mere polling
        awaitTicks(3);
        expectTold({});
        EXPECT_EQ(the<QLineEdit>("flow").text(), "--") << "no former value as a present one";

        device.forgetFrames();
        the<QDoubleSpinBox>("pressureGain").stepUp();
        EXPECT_TRUE(QTest::qWaitFor([this] { return letters().contains('{'); }, patience));
        dialog->close();
    });
    expectDoubt({Txt::AValueInTheCommandIsNot});
}

TEST_P(Blower, NothingOutOfRangeReachesTheMotor)
{
    open(OnMotorParameters, [this] {
        const auto typeAndPush = [this](const char *field, const char *typed, const char *button) {
            the<QLineEdit>(field).setText(typed);
            push(button);
        };
        for (const char *typed : {"99.9", bilevel ? "25.1" : "20.1", bilevel ? "2.9" : "3.9", "", "x"})
            typeAndPush("setPoint", typed, "sendSetPoint");
        for (const char *typed : {"9", "100", ""})
            typeAndPush("motorMaxFreq", typed, "write");
        the<QLineEdit>("motorMaxFreq").setText("50");
        typeAndPush("isrMotorFrequency", "17", "write");
        typeAndPush("isrMotorFrequency", "20.5", "write");
        std::vector told(9, Txt::ValueNotAccepted);
        told.push_back(Txt::PleaseEnterAWholeNumber);
        expectTold(told);
        push("speed");
        push("sendSetPoint");
        expectTold({Txt::ApplyParametersFirst});
        EXPECT_TRUE(device.writes().isEmpty());

        typeAndPush("isrMotorFrequency", "20", "write");
        typeAndPush("setPoint", "300", "sendSetPoint"); // of 500 at the highest pressure
        for (const char *typed : {"", "10", "100", "429496790"})
            typeAndPush("motorMaxFreq", typed, "sendSetPoint");
        told.assign(5, Txt::ValueNotAccepted);
        told.front() = Txt::BlowerWritten;
        expectTold(told);
        EXPECT_EQ(pressuresSent(), std::vector{bilevel ? 150 : 120});

        push("default");
        EXPECT_EQ(the<QLineEdit>("pidSmin").text(), bilevel ? "44" : "40");
        device.forgetFrames();
        push("ok");
        EXPECT_TRUE(letters().contains("!#&{N}?")) << letters().toStdString();
    });
}

TEST_P(Blower, AnotherDeviceOnTheCableGetsNoCalibrationAndNoSetPoint)
{
    open(OnCalibration, [this] {
        answerAs("OTHER");
        the<QDoubleSpinBox>("pressureGain").stepUp();
        awaitTicks(2);
        push("default");
        EXPECT_TRUE(device.writes().isEmpty());
        dialog->close();
    });
    answerAs(description.serialNumber);
    open(OnMotorParameters, [this] {
        answerAs("OTHER");
        for (const char *button : {"sendSetPoint", "start", "write"})
            push(button);
        EXPECT_TRUE(device.writes().isEmpty());
        dialog->close();
    });
}

TEST_P(Blower, NoSetPointGoesOutWhileItsKindIsUnknown)
{
    refuse('}');
    open(OnMotorParameters, [this] {
        for (const char *button : {"default", "speed", "sendSetPoint"})
            push(button);
        EXPECT_TRUE(device.writes().isEmpty());
        dialog->close();
    });
    expectTold({Txt::AValueInTheCommandIsNot, Txt::ApplyParametersFirst});
}

TEST_P(Blower, SetPointsFollowTheBarAndTheProgrammeUntilTheDeviceFails)
{
    const bool isDone = open(OnMotorParameters, [this] {
        auto &mode = the<QComboBox>("mode");
        const auto chooseMode = [&](int index) {
            mode.setCurrentIndex(index);
            emit mode.activated(index);
        };
        chooseMode(1);
        emit the<ValueBar>("bar").dragged(103);
        awaitTicks(1);
        {
            const BoxScript user(
                {type("series", "60;100;251;100"), "ok", type("series", "60;100;75;200;50;100")}, dialog);
            chooseMode(2);
        }
        EXPECT_TRUE(QTest::qWaitFor([&] { return mode.currentIndex() == 0; }, patience));
        awaitTicks(1);
        EXPECT_EQ(pressuresSent(), (std::vector{105, 60, 75, 50}));
        refuse('?');
        EXPECT_TRUE(QTest::qWaitFor([this] { return !dialog->isVisible(); }, patience));
    });
    EXPECT_FALSE(isDone);
    expectDoubt({Txt::AValueInTheCommandIsNot});
    EXPECT_EQ(shell.sessionsEnded, 1);
}

TEST_P(Blower, AnErrorUnderTheProgrammeDialogIsToldAtOnce)
{
    open(OnMotorParameters, [this] {
        onNextBox([this](QDialog &programme) {
            refuse('?');
            EXPECT_TRUE(QTest::qWaitFor([&] { return !programme.isVisible(); }, patience));
            programme.reject();
        });
        emit the<QComboBox>("mode").activated(2);
    });
    expectTold({Txt::AValueInTheCommandIsNot});
    EXPECT_TRUE(device.writes().isEmpty());
}

TEST(SetPointProgramme, RefusesARampThatWouldNotRunAsTyped)
{
    const struct {
        const char *field, *typed;
        QString refusal;
    } cases[] = {{"start", "60.5", text(Txt::PleaseEnterAWholeNumber)},
                 {"arrival", "2000", formatText(Txt::ArrivalRefused, 40, 200)},
                 {"step", "161", text(Txt::StepRefused)},
                 {"hold", "", text(Txt::HoldTimeRefused)},
                 {"hold", "10", "[1 ... 9]"},
                 {"hold", " 9 ", ""}};
    for (const auto &[field, typed, refusal] : cases) {
        CDlgSpeedProg dialog;
        dialog.SetParameters(true, 40, 200, 5);
        dialog.show();
        type(dialog, field, typed);
        EXPECT_EQ(refusalOf(dialog), refusal) << field << ": " << typed;
    }
}

TEST(SetPointProgramme, FollowsItsPlanHoweverLateItIsAsked)
{
    using enum SetPointProgramme::VALUE_POSITION;
    const SetPointProgramme::Time start;
    for (const bool cycles : {false, true}) {
        SetPointProgramme programme(SetPointProgramme::ramp(400, 150, 100, 2s), cycles, start);
        EXPECT_FALSE(programme.GetNextValue(start + 999ms));
        for (const auto &[at, value, position] : {std::tuple{2900ms, 400, First},
                                                  {3000ms, 300, Following},
                                                  {5000ms, 200, cycles ? Following : Last}}) {
            const auto due = programme.GetNextValue(start + at);
            ASSERT_TRUE(due);
            EXPECT_EQ(std::pair(due->value, due->position), std::pair(value, position));
            EXPECT_FALSE(programme.GetNextValue(start + at));
        }
        const auto again = programme.GetNextValue(start + 7s);
        EXPECT_EQ(again && again->value == 400 && again->position == Following, cycles);
    }
    for (const char *series : {"500;1000;600;150", "500;1000;600", "500;2100", "x;100", "99;100"})
        EXPECT_FALSE(SetPointProgramme::series(series, 100, 700)) << series;
    EXPECT_EQ(SetPointProgramme::series("500;1000;;700;2000;", 100, 700)->size(), 2u);
}

} // namespace
