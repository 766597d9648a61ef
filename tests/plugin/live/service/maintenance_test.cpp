#include "common/foundation/values/clock.h"
#include "plugin/live/commands/settings_commands.h"
#include "tests/plugin/live/commands/device_command.h"

#include <QListWidget>
#include <QPlainTextEdit>

#include <atomic>

namespace
{

Step readListing(QString &listing)
{
    return {[&listing](QDialog &box) { listing = box.findChild<QPlainTextEdit *>("listing")->toPlainText(); },
            "ok"};
}

class Servicing : public DeviceCommand
{
protected:
    Servicing()
    {
        appProfile().setText("Access", "Maintenance", "oak");
        appProfile().setText("Access", "HiddenOptions", "elm");
    }
    ~Servicing() override { appProfile().removeSection("Access"); }

    /// The code, then the steps.
    QByteArray maintain(std::deque<Step> steps)
    {
        steps.insert(steps.begin(), {type("text", "Oak"), "ok"});
        return work([this] { view->runExpertKey(ExpertKey::Maintenance); }, steps);
    }
    QByteArray hidden(std::deque<Step> steps)
    {
        if (!std::exchange(m_isUnlocked, true))
            steps.push_front(type("text", "ELM"));
        return work([this] { view->runExpertKey(ExpertKey::HiddenOptions); }, steps);
    }
    QString lastMessage() const
    {
        return notifier->messages().empty() ? QString() : notifier->messages().back();
    }

    const QString refusedChange =
        text(Txt::InapropriateContextOfCommand) + '\n' + text(Txt::CheckWhatDeviceHolds);

private:
    bool m_isUnlocked = false;
};

INSTANTIATE_TEST_SUITE_P(Families, Servicing, testing::Values(DeviceType::Auto2700, DeviceType::Bilevel2720));

TEST_P(Servicing, AWrongCodeOpensNothing)
{
    for (const ExpertKey key : {ExpertKey::Maintenance, ExpertKey::HiddenOptions, ExpertKey::HiddenOptions})
        EXPECT_EQ(work([&] { view->runExpertKey(key); }, {type("text", "ash")}), "");
    EXPECT_TRUE(notifier->messages().empty());
}

TEST_P(Servicing, SequencesEndWhereTheyAreCancelledAndTheDeviceIsReadAgain)
{
    const Step setup = choose("setup"), shipping = choose("shipping"),
               number = type("serialNumber", "AB123456789"), next = type("text", "NEXT");
    Clock::set({2024, 3, 9, 12, 0, 0});
    const struct {
        bool isHidden;
        std::deque<Step> steps; // without the Cancel that closes the menu
        QByteArray written;
        bool isFinished = false;
    } cases[] = {{false, {"ok"}, ""},
                 {false, {setup, cancelWhichReturnPresses()}, ""},
                 {false, {setup, "ok", "cancel"}, "#coFFFF"},
                 {false, {setup, "ok", "ok", "cancel"}, "#coFFFFaR"},
                 {false, {setup, "ok", "ok", proposal("R090324", "ok")}, "#coFFFFaRSo0080c", true},
                 {false, {setup, "ok", "ok", proposal("R1200", "ok")}, "#coFFFFaRSo0080c", true},
                 {false, {choose("serialNumber"), "ok"}, ""}, // it is as it was
                 {false, {choose("serialNumber"), type("hours", "77"), "cancel"}, ""},
                 {false, {choose("serialNumber"), type("hours", "77"), "ok"}, "*-"},
                 {true, {shipping, cancelWhichReturnPresses()}, ""},
                 {true, {shipping, "ok", "cancel"}, "#co0008"},
                 {true, {shipping, "ok", "ok", "cancel", "cancel"}, "#co0008a"},
                 {true, {shipping, "ok", "ok", "cancel", "ok", "cancel"}, "#co0008aR"},
                 {true, {shipping, "ok", "ok", number, "ok", "ok", next}, "#co0008a*-RSo0080c", true}};
    for (auto expected : cases) {
        SCOPED_TRACE(expected.written.toStdString());
        notifier = RecordingNotifier::install();
        expected.steps.push_back("cancel");
        if (!device.sleeper().online)
            view->run(OnToggleOnline);
        EXPECT_EQ(expected.isHidden ? hidden(expected.steps) : maintain(expected.steps), expected.written);
        EXPECT_EQ(letters().contains("i%&Q+&!Or"), !expected.written.isEmpty());
        EXPECT_EQ(lastMessage() == text(Txt::TheSetupIsFinished), expected.isFinished);
        EXPECT_EQ(device.sleeper().online, !expected.written.startsWith('#')) << "nobody breathes with it";
    }
    Clock::reset();
    EXPECT_EQ(shown().GetSerialNumber().trimmed(), "AB123456789");
    EXPECT_EQ(shown().GetPatientReference().trimmed(), "NEXT");
    EXPECT_EQ(shown().GetClientNumber(), "0000000000");

    device.setAnswer('a', [](const QByteArray &) { return QByteArray("@03"); });
    notifier = RecordingNotifier::install();
    maintain({setup, "ok", "ok"});
    EXPECT_EQ(notifier->messages(), std::vector{refusedChange});
    EXPECT_TRUE(letters().contains("i%&Q+&!Or"));
}

TEST_P(Servicing, APreparationKeepsToItsDeviceAlsoWhenThatHasANewNumber)
{
    device.operate("@-03E82A");          // 1000 hours, 42 minutes
    device.fail(Fault::Silence, 1, '*'); // it takes the number, but the answer is lost
    const auto timesAsked = std::make_shared<std::atomic_int>(-1); // since it has that number
    device.setAnswer('*', [timesAsked](const QByteArray &) {
        *timesAsked = 0;
        return QByteArray("@*");
    });
    device.setAnswer('&', [this, timesAsked](const QByteArray &) {
        const bool isNew = *timesAsked >= 0;
        if (isNew && ++*timesAsked == 1)
            return QByteArray("@00"); // and the question for it is damaged
        return "@&" + QByteArray(isNew ? "AB123456789" : description.serialNumber).leftJustified(20);
    });
    EXPECT_EQ(maintain({choose("serialNumber"), type("serialNumber", "AB123456789"), "ok", "cancel"}), "*-");
    EXPECT_EQ(device.operate("@+").toHex().toStdString(), "402b03e82a");
    EXPECT_EQ(shown().GetSerialNumber(), "AB123456789");
    EXPECT_TRUE(notifier->messages().empty());

    const auto exchange = [this](QDialog &) { answerAs("OTHER"); };
    EXPECT_EQ(maintain({choose("setup"), "ok", "ok", {exchange, "ok"}}), "#coFFFFaR")
        << "a new patient would erase it";
    EXPECT_EQ(shell.sessionsEnded, 1);

    // Or as soon as the first one has its new number: the hour meter is not for the other one.
    connectAgain();
    const auto isExchanged = std::make_shared<std::atomic_bool>(false);
    device.setAnswer('*', [isExchanged](const QByteArray &) {
        *isExchanged = true;
        return QByteArray("@*");
    });
    device.setAnswer('&', [this, isExchanged](const QByteArray &) {
        return "@&" + QByteArray(*isExchanged ? "OTHER" : description.serialNumber).leftJustified(20);
    });
    EXPECT_EQ(maintain({choose("serialNumber"), type("serialNumber", "EF123456789"), "ok"}), "*");
    EXPECT_EQ(shell.sessionsEnded, 2);
}

TEST_P(Servicing, ASetupGoesOnBehindADamagedAnswerButErasesNoOtherDevice)
{
    const struct {
        QByteArray numberBehindErase;
        bool isDamaged; // the answer to it
        std::deque<Step> steps;
        QByteArray written;
    } cases[] = {{"", false, {"ok", "ok", "ok", "cancel"}, "#coFFFFaRSo0080c"},
                 {"SIM0000123", true, {"ok", "ok", "ok", "cancel"}, "#coFFFFoFFFFaRSo0080c"},
                 {"OTHER", true, {"ok"}, "#coFFFF"}};
    for (auto [number, isDamaged, steps, written] : cases) {
        SCOPED_TRACE(number.toStdString());
        connectAgain();
        const auto isErased = std::make_shared<std::atomic_bool>(false);
        device.setAnswer('o', [=](const QByteArray &) {
            *isErased = true;
            return QByteArray("@o");
        });
        device.setAnswer('&', [=, own = description.serialNumber](const QByteArray &) {
            return "@&" + (*isErased ? number : own).leftJustified(20);
        });
        if (isDamaged)
            device.fail(Fault::WrongSum, 1, 'o');
        steps.push_front(choose("setup"));
        EXPECT_EQ(maintain(steps), written);
    }
    EXPECT_EQ(shell.sessionsEnded, 1);
}

TEST_P(Servicing, ADamagedAnswerBehindTheNewNumberOfAPreparationEndsNothing)
{
    const auto damage = [this](QDialog &) {
        device.fail(Fault::WrongSum, 1, '!');
        device.forgetFrames();
        EXPECT_TRUE(QTest::qWaitFor([this] { return letters().contains("bKK&M"); }, patience));
    };
    const Step number = type("serialNumber", "AB123456789"), next = type("text", "NEXT");
    hidden({choose("shipping"), "ok", "ok", number, "ok", {damage, "ok"}, next, "cancel"});
    EXPECT_EQ(lastMessage(), text(Txt::TheSetupIsFinished));
    EXPECT_EQ(shell.sessionsEnded, 0);
}

TEST_P(Servicing, ADeviceThatKeepsItsNumberToItselfGetsItsHoursWithANewOne)
{
    device.setAnswer('&', [](const QByteArray &) { return QByteArray("@03"); });
    EXPECT_EQ(maintain({choose("serialNumber"), type("serialNumber", "AB123456789"), "ok"}), "*-");
}

TEST_P(Servicing, ListsTheLastSettingsAndWritesAdvancedOnes)
{
    QString listing;
    hidden({choose("stacks"), "ok", choose("lastSettings"), readListing(listing), "cancel"});
    const QStringList lines = listing.split('\n', Qt::SkipEmptyParts);
    ASSERT_EQ(lines.size(), 10);
    EXPECT_EQ(lines[0].toStdString(), bilevel ? "1\t5A\t00\t28\t0D\t2D\t18\t32\t96\t64\t78\t05"
                                              : "1\t5A\t00\t28\t0D\t2D\t18\tA0\t28\t10\t10\t64");
    EXPECT_TRUE(lines[1].startsWith("2\t50\t00\t28"));
    EXPECT_TRUE(lines[2].startsWith("3\t5A")) << "round the ring";

    EXPECT_EQ(hidden({choose("advanced"), "cancel", choose("advanced"), "ok"}), bilevel ? "Ps#c" : "Psv#c");

    device.setAnswer('P', [](const QByteArray &) { return QByteArray("@03"); });
    hidden({choose("advanced"), "ok", choose("lastSettings"), readListing(listing = {}), "cancel"});
    EXPECT_EQ(lastMessage(), refusedChange);
    EXPECT_FALSE(listing.isEmpty()) << "the menu has come back";
}

TEST_P(Servicing, SaysNothingOfStacksThatCannotBeReadNorOfFormerChanges)
{
    device.setAnswer('n', [](const QByteArray &) { return QByteArray("@03"); });
    int lines = -1;
    const auto count = [&](QDialog &box) {
        lines = 0;
        for (const QListWidget *list : box.findChildren<QListWidget *>())
            lines += list->count();
    };
    for (const bool isHidden : {true, false}) {
        lines = -1;
        std::deque<Step> steps{choose("stacks"), {count, "ok"}, "cancel"};
        if (isHidden) {
            steps.insert(steps.begin(), {choose("shipping"), "ok", "cancel"});
            EXPECT_EQ(hidden(steps), "#co0008");
        } else {
            steps.insert(steps.begin(), {choose("serialNumber"), type("hours", "77"), "ok"});
            EXPECT_EQ(maintain(steps), "*-");
        }
        EXPECT_EQ(lastMessage(), text(Txt::InapropriateContextOfCommand));
        EXPECT_EQ(lines, 0);
    }
}

TEST_P(Servicing, TheConsoleShowsAnswersButNoKey)
{
    device.setAnswer('M', [](const QByteArray &) {
        return QByteArray("@MA1B2C3;0011;0022;C;3;Home;secret;99;0033;W1;1");
    });
    const std::pair<const char *, QString> cases[] = {
        {"@Z", " 40 5A  @Z"}, {"@M", "@M\nA1B2C3\n0011\n0022\nC\n3\nHome\n********\n0033\nW1\n1"}};
    for (const auto &[command, answer] : cases) {
        QString listing;
        hidden({choose("console"), type("text", command), readListing(listing), "cancel"});
        EXPECT_EQ(listing.toStdString(), answer.toStdString());
    }
    hidden({choose("console"), type("text", "Z"), "cancel"});
    EXPECT_EQ(lastMessage(), text(Txt::IncorrectFormat));
}

TEST_P(Servicing, ADownloadIsDroppedBeforeTheDeviceIsErased)
{
    description.ringWords = 0x40000;
    device.setMemory(description);
    hidden({choose("download")});
    ASSERT_TRUE(isDownloading());
    hidden({choose("stacks"), "ok", "cancel"});
    EXPECT_FALSE(isDownloading());
    hidden({choose("download")});
    hidden({choose("download")});
    ASSERT_TRUE(isDownloading());
    maintain({choose("setup"), "ok", "cancel", "cancel"});
    EXPECT_FALSE(isDownloading());
    EXPECT_TRUE(shell.downloads.empty());
}

} // namespace
