#include "common/controls/dialogs/waiting_box.h"
#include "common/foundation/texts/left_message.h"
#include "common/foundation/threads/program_end.h"
#include "common/foundation/values/clock.h"
#include "plugin/live/pages/panel_drawing.h"
#include "plugin/live/service/accessory_setup.h"
#include "plugin/live/service/wifi_dialog.h"
#include "tests/plugin/live/commands/device_command.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/test_home.h"

#include <QComboBox>
#include <QLabel>
#include <QScopeGuard>
#include <QTreeWidget>

#include <atomic>

using namespace std::chrono_literals;

namespace
{

/// The clock runs five times as fast.
class Accessories : public DeviceCommand
{
protected:
    Accessories()
    {
        Clock::set({2024, 3, 10, 9, 0, 0});
        QObject::connect(&m_time, &QTimer::timeout, [] { Clock::sleep(1s); });
        m_time.start(200);
    }
    ~Accessories() override
    {
        Clock::reset();
        DlgWIFICFG::networksAround = m_realNetworks;
    }

    /// Until the panel has read all its sections.
    void plugIn(const Accessory &accessory)
    {
        description.accessory = accessory;
        device.setMemory(description);
        device.forgetFrames();
        ASSERT_TRUE(QTest::qWaitFor(
            [&] { return letters().count('M') > std::ssize(accessory.sectionsBefore) + 1; }, patience));
    }
    /// From the WiFi dialog, whose device flag is off at first, to its filled fields.
    std::deque<Step> toTheFields(bool isBox, const std::deque<Step> &then)
    {
        std::deque<Step> steps{"advanced", "ok"};
        if (!std::exchange(m_isWifiOn, true))
            steps.push_front("yes");
        if (isBox)
            steps.push_front("ok");
        steps.insert(steps.end(), then.begin(), then.end());
        return steps;
    }
    QByteArray setUp(const std::deque<Step> &steps)
    {
        return work([this] { view->run(OnAccessorySetup); }, steps);
    }

private:
    QTimer m_time;
    bool m_isWifiOn = false;
    const decltype(DlgWIFICFG::networksAround) m_realNetworks =
        std::exchange(DlgWIFICFG::networksAround, [](const auto &) { return std::vector<WifiNetwork>(); });
};

Step network(WifiChoice choice)
{
    return {[choice](QDialog &box) {
                box.findChild<QComboBox *>("security")->setCurrentIndex(choice.security);
                box.findChild<QLineEdit *>("networkName")->setText(choice.name);
                box.findChild<QLineEdit *>("key")->setText(choice.key);
            },
            "ok"};
}

Step reads(Txt sentence, const char *button)
{
    return {[sentence](QDialog &box) {
                const auto labels = box.findChildren<QLabel *>();
                EXPECT_TRUE(std::ranges::any_of(labels, [&](const QLabel *label) {
                    return label->text().remove(QChar(0x200B)) == text(sentence);
                })) << text(sentence).toStdString();
            },
            button};
}

/// The auto-CPAP device gets a WiFi module, the bilevel one a communication box.
INSTANTIATE_TEST_SUITE_P(Families, Accessories,
                         testing::Values(DeviceType::Auto2700, DeviceType::Bilevel2720));

TEST_P(Accessories, JoinANetworkThatConnectsLateWhileTheUserGoesOnPressingReturn)
{
    QTimer user;
    QObject::connect(&user, &QTimer::timeout, [] {
        if (auto *waiting = qobject_cast<CWaitingDlg *>(QApplication::activeModalWidget()))
            QTest::keyClick(waiting, Qt::Key_Return);
    });
    user.start(100);
    Accessory accessory = bilevel ? communicationBox() : wifiModule();
    accessory.answersUntilConnected = 3;
    plugIn(accessory);
    EXPECT_EQ(setUp(toTheFields(bilevel, {network({WifiChoice::Wpa2, "École", "k3yk3yk3"}), "yes",
                                          reads(Txt::WIFIConfigurationSucceeded, "ok")})),
              "Ho0100L");
    EXPECT_EQ(device.writes().back(), "@L34" + QByteArray("C389636F6C65").leftJustified(64, '0') +
                                          QByteArray("6B33796B33796B33").leftJustified(126, '0'));
}

TEST_P(Accessories, GetTheirNewNetworkAlsoWhenTheProgramEndsMeanwhile)
{
    plugIn(bilevel ? communicationBox() : wifiModule());
    device.setAnswer('o', [](const QByteArray &) {
        QThread::msleep(100);
        return QByteArray("@o");
    });
    for (const bool isErased : {true, false}) { // or the old network is just being erased
        std::optional<ProgramEnd> end;
        QTimer watch;
        QObject::connect(&watch, &QTimer::timeout, [&] {
            auto *waiting = qobject_cast<CWaitingDlg *>(QApplication::activeModalWidget());
            if (end || !letters().contains('o') || (isErased && (!waiting || isWorkingAside())))
                return;
            end.emplace();
            if (waiting && !isWorkingAside())
                waiting->done(QDialog::Rejected);
        });
        watch.start(5);
        EXPECT_EQ(setUp(toTheFields(bilevel, {network({WifiChoice::Wpa2, "Home", "password"}), "yes"})),
                  isErased ? "Ho0100L" : "o0100L");
    }
}

/// The box is ended while its network is being sent, the module before.
TEST_P(Accessories, WithoutTheirNewNetworkAreToldOfAtTheNextStart)
{
    plugIn(bilevel ? communicationBox() : wifiModule());
    device.fail(Fault::Silence, SimulatedDevice::always, 'L');
    {
        std::optional<ProgramEnd> end;
        QTimer watch;
        QObject::connect(&watch, &QTimer::timeout, [&] {
            auto *waiting = qobject_cast<CWaitingDlg *>(QApplication::activeModalWidget());
            if (end || !waiting || isWorkingAside() || !letters().contains(bilevel ? 'L' : 'o'))
                return;
            end.emplace();
            waiting->done(QDialog::Rejected);
        });
        watch.start(5);
        setUp(toTheFields(bilevel, {network({WifiChoice::Wpa2, "Home", "password"}), "yes"}));
    }
    tellLeftMessage();
    ASSERT_FALSE(notifier->messages().empty());
    EXPECT_TRUE(notifier->messages().back().startsWith("Device SIM0000123 was being changed"));
}

TEST_P(Accessories, AreSaidToHaveNoNetworkWhenTheUserCancelsBeforeTheNewOneIsSent)
{
    plugIn(bilevel ? communicationBox() : wifiModule());
    QTimer user;
    QObject::connect(&user, &QTimer::timeout, [&] {
        auto *waiting = qobject_cast<CWaitingDlg *>(QApplication::activeModalWidget());
        if (waiting && !isWorkingAside() && letters().contains('o'))
            waiting->reject();
    });
    user.start(5);
    EXPECT_EQ(setUp(toTheFields(bilevel, {network({WifiChoice::Wpa2, "Home", "password"}), "yes",
                                          reads(Txt::DeviceHasNoNetwork, "no")})),
              "Ho0100");
}

TEST_P(Accessories, ABoxKeepsItsNetworkWhenNoTimeIsLeftToSendAnother)
{
    plugIn(communicationBox());
    const auto tellsOfWifi = std::make_shared<std::atomic_bool>(false); // the device outlives this test
    const auto beSlow = [&](QDialog &) {
        device.setAnswer('M', [tellsOfWifi](const QByteArray &) {
            return "@MA1B2C3;0013431A2B3C;0013431A2B3D;" +
                   QByteArray(*tellsOfWifi ? "C;4;Home;secret99;001122334455;TVP_V_x2_05;1"
                                           : "B;2100;TM204816;356938035643809;TVP_V_x2_05");
        });
    };
    QTimer watch;
    QObject::connect(&watch, &QTimer::timeout, [&] {
        auto *waiting = qobject_cast<CWaitingDlg *>(QApplication::activeModalWidget());
        if (!waiting || isWorkingAside())
            return;
        *tellsOfWifi = waiting->getSecondsElapsed() > 20;
        if (!*tellsOfWifi)
            Clock::sleep(1s);
    });
    watch.start(20);
    const auto fill = network({WifiChoice::Wpa2, "Home", "password"});
    EXPECT_EQ(setUp(toTheFields(true, {{[&](QDialog &box) { fill.first(box), beSlow(box); }, "ok"},
                                       "yes",
                                       reads(Txt::WiFiConfigurationFailed, "no")})),
              "H");
}

TEST_P(Accessories, ABoxKeepsItsNameWhicheverSectionItReports)
{
    plugIn(bilevel ? communicationBox() : wifiModule());
    const qsizetype before = letters().count('M');
    QSet<QString> captions;
    EXPECT_TRUE(QTest::qWaitFor(
        [&] {
            view->run([&](CommandContext &context) { captions += accessoryName(context.data); });
            return letters().count('M') > before + 3;
        },
        patience));
    EXPECT_EQ(captions, QSet<QString>{bilevel ? "Accessory TELVA+" : "Accessory WIFI"});
}

TEST_P(Accessories, TheOldConnectionIsNoSuccessWhichIsToldLaterWhenNobodyReadsIt)
{
    Accessory accessory = bilevel ? communicationBox() : wifiModule();
    accessory.answersUntilConnected = -1;
    plugIn(accessory);
    device.setAnswer('o', [](const QByteArray &) { return QByteArray("@o"); }); // and stays connected
    std::optional<ProgramEnd> end;
    const auto endOver = [&end](QDialog &question) {
        reads(Txt::WiFiConfigurationFailed, "").first(question);
        end.emplace();
    };
    EXPECT_EQ(setUp(toTheFields(bilevel, {network({WifiChoice::Wep, "Old", "0123456789"}),
                                          "yes",
                                          reads(Txt::YourNetworkConfigurationDoesNotGuarantee, "yes"),
                                          {endOver, "no"}})),
              "Ho0100L");
    end.reset();
    tellLeftMessage();
    ASSERT_EQ(notifier->messages().size(), 1U);
    EXPECT_TRUE(notifier->messages()[0].startsWith("Device SIM0000123 was being changed"));
}

TEST_P(Accessories, OweNothingWhenTheProgramEndsOverTheWifiDialog)
{
    plugIn(wifiModule());
    std::optional<ProgramEnd> end;
    EXPECT_EQ(setUp({"yes", {[&](QDialog &) { end.emplace(); }, "cancel"}}), "H");
    end.reset();
    tellLeftMessage();
    EXPECT_TRUE(notifier->messages().empty());
}

TEST_P(Accessories, NothingIsErasedForANetworkThatCannotBeSent)
{
    plugIn(wifiModule());
    const std::pair<WifiChoice, Txt> refused[] = {
        {{WifiChoice::Open, "", ""}, Txt::NetworkNeedsName},
        {{WifiChoice::Wpa2, " ", "key"}, Txt::NetworkNeedsName},
        {{WifiChoice::Wpa, QString(33, 'n'), "key"}, Txt::NetworkDoesNotFit},
        {{WifiChoice::Wpa, QString(17, u'é'), "key"}, Txt::NetworkDoesNotFit},
        {{WifiChoice::Wpa, "Ho\rme", "key"}, Txt::NetworkDoesNotFit},
        {{WifiChoice::Wpa, QString::fromUtf8("Caf\xE9"), "key"}, Txt::NetworkDoesNotFit},
        {{WifiChoice::Wpa, "Home", QString(32, u'é')}, Txt::NetworkDoesNotFit},
        {{WifiChoice::Wpa2, "Home", ""}, Txt::WpaKeyForm},
        {{WifiChoice::Wpa2, "Home", "1234567"}, Txt::WpaKeyForm},
        {{WifiChoice::Wep, "Home", "0123456789AB"}, Txt::WepKeyForm},
        {{WifiChoice::Wep, "Home", "passphrase"}, Txt::WepKeyForm}};
    std::deque<Step> steps;
    for (const auto &[choice, message] : refused)
        steps.insert(steps.end(), {network(choice), "yes", reads(message, "ok")});
    steps.push_back("cancel");
    EXPECT_EQ(setUp(toTheFields(false, steps)), "H");
    EXPECT_EQ(setUp(toTheFields(false, {"erase", reads(Txt::NetworkWillBeErased, "yes"),
                                        reads(Txt::WiFiConfigurationErased, "no")})),
              "o0100");

    plugIn({});
    setUp({});
    EXPECT_EQ(notifier->messages(), std::vector{text(Txt::NoAccessory)});
}

TEST(WifiDialog, TheArrowKeysPassWpsWithoutEmptyingNameAndKey)
{
    const TestHome home;
    DlgWIFICFG dialog{AccessoryConfig()};
    network({WifiChoice::Open, "Home", "0123456789"}).first(dialog);
    for (const QStringList &sent : {QStringList{"Home", ""}, {"", ""}, {"Home", "0123456789"}}) {
        EXPECT_EQ((QStringList{dialog.choice().name, dialog.choice().key}), sent);
        QTest::keyClick(dialog.findChild<QComboBox *>("security"), Qt::Key_Down);
    }
}

TEST(WifiDialog, GoesOnBehindTheSearchWhereTheNextKeyBelongs)
{
    const TestHome home;
    const auto around = std::exchange(DlgWIFICFG::networksAround, [](const auto &) {
        return std::vector<WifiNetwork>{{"Guests", 40, "OPEN"}};
    });
    const auto end = qScopeGuard([&] { DlgWIFICFG::networksAround = around; });
    AccessoryConfig joinedByWps;
    joinedByWps.wifi.security = 1;
    for (const auto &[chosen, next] : {std::pair{true, "ok"}, {false, "networkName"}}) {
        DlgWIFICFG dialog{joinedByWps};
        dialog.show();
        onNextBox([isChosen = chosen](QDialog &box) {
            auto *list = box.findChild<QTreeWidget *>("list");
            list->setCurrentItem(isChosen ? list->topLevelItem(0) : nullptr);
            box.reject();
        });
        dialog.findChild<QPushButton *>("advanced")->click();
        EXPECT_EQ(dialog.focusWidget()->objectName(), next);
    }
}

TEST(WifiDialog, ACancelledSearchLeavesTheFieldsToTheUser)
{
    const TestHome home;
    const auto around = std::exchange(DlgWIFICFG::networksAround, [](const std::stop_token &stop) {
        while (!stop.stop_requested())
            std::this_thread::sleep_for(10ms);
        return std::vector<WifiNetwork>();
    });
    const auto end = qScopeGuard([&] { DlgWIFICFG::networksAround = around; });
    AccessoryConfig joined;
    joined.wifi.security = WifiChoice::Wpa2;
    joined.wifi.password = "0123456789";
    DlgWIFICFG dialog{joined};
    dialog.show();
    const auto cancelAfter = [&](const char *button) {
        pressInNextBox("cancel");
        dialog.findChild<QPushButton *>(button)->click();
    };
    cancelAfter("advanced");
    EXPECT_EQ(dialog.choice().key, "") << "the device's own is not shown";
    EXPECT_EQ(dialog.focusWidget()->objectName(), "networkName");
    network({WifiChoice::Wpa2, "Clinic", "k3yk3yk3"}).first(dialog);
    cancelAfter("search");
    EXPECT_EQ(dialog.choice().name, "Clinic");
}

} // namespace
