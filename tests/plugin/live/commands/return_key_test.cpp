#include "common/foundation/values/clock.h"
#include "plugin/live/service/wifi_dialog.h"
#include "tests/plugin/live/commands/device_command.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/simulation/session_record.h"

#include <QKeyEvent>

using namespace std::chrono_literals;

namespace
{

/// A question that Return answers with this button.
Step question(const char *preferred, const char *answer)
{
    return {[preferred](QDialog &box) {
                for (const auto *button : box.findChildren<QPushButton *>())
                    EXPECT_EQ(button->isDefault(), button->objectName() == preferred);
            },
            answer};
}

/// Presses the buttons that he means to, one in each box. From then on he reads the first line and presses
/// Return, ten times, wherever the focus is; then he gives up.
class HastyUser
{
public:
    HastyUser(QWidget &mainWindow, std::deque<const char *> buttons)
        : m_mainWindow(mainWindow), m_buttons(std::move(buttons))
    {
        QObject::connect(&m_timer, &QTimer::timeout, [this] { act(); });
        m_timer.start(20ms);
    }

    bool hasGivenUp() const { return m_returns == 0 && !QApplication::activeModalWidget(); }

private:
    void act()
    {
        auto *box = qobject_cast<QDialog *>(QApplication::activeModalWidget());
        if (isWorkingAside() || (!box && !m_buttons.empty()))
            return;
        if (!m_buttons.empty()) {
            if (auto *button = box->findChild<QAbstractButton *>(m_buttons.front())) {
                m_buttons.pop_front();
                QMetaObject::invokeMethod(button, "click", Qt::QueuedConnection);
            }
        } else if (m_returns > 0) {
            --m_returns;
            QWidget *window = box ? box : &m_mainWindow;
            QWidget *focus = window->focusWidget() ? window->focusWidget() : window;
            for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease})
                QCoreApplication::postEvent(focus, new QKeyEvent(type, Qt::Key_Return, Qt::NoModifier));
        } else if (box) {
            box->done(QDialog::Rejected);
        }
    }

    QWidget &m_mainWindow;
    std::deque<const char *> m_buttons;
    int m_returns = 10;
    QTimer m_timer;
};

/// The auto-CPAP device has a WiFi module, the bilevel one a communication box and stands in CPAP mode. Both
/// have joined their network by the button of its router.
class ReturnKey : public DeviceCommand
{
protected:
    ReturnKey()
    {
        Clock::set({2024, 3, 10, 9, 0, 0});
        description.accessory = bilevel ? communicationBox() : wifiModule();
        description.accessory.fields.front() = "1";
        device.setMemory(description);
        if (bilevel) {
            DeviceSettings settings = device.settings();
            settings.flags = 0x10;
            device.operate("@#" + (configurationBlock(settings, true) + '\0').toHex().toUpper());
        }
        device.forgetFrames();
        EXPECT_TRUE(QTest::qWaitFor([this] { return letters().count('M') > 4; }, patience));
    }
    ~ReturnKey() override
    {
        Clock::reset();
        DlgWIFICFG::networksAround = m_realNetworks;
    }

    void expectNoChange(const char *panelButton, const std::deque<const char *> &buttons = {})
    {
        SCOPED_TRACE(panelButton);
        SCOPED_TRACE(buttons.empty() ? "" : buttons.back());
        const QByteArray before = held();
        const std::vector<int> erased = device.erased();
        {
            const HastyUser user(mainWindow, buttons);
            click(panelButton);
            EXPECT_TRUE(QTest::qWaitFor([&] { return user.hasGivenUp(); }, patience));
        }
        view->goBack();
        EXPECT_EQ(held().toStdString(), before.toStdString());
        EXPECT_EQ(device.erased(), erased) << "even if it were written again";
    }

private:
    /// Settings, names, the state of the radio, and the clock to the minute.
    QByteArray held()
    {
        QByteArray answers;
        for (const char *question : {"@!", "@d", "@%", "@Q", "@K"})
            answers += device.operate(question).toHex() + ' ';
        return answers + device.operate("@b").chopped(3);
    }

    const decltype(DlgWIFICFG::networksAround) m_realNetworks =
        std::exchange(DlgWIFICFG::networksAround, [](const auto &) { return std::vector<WifiNetwork>(); });
};

INSTANTIATE_TEST_SUITE_P(Families, ReturnKey, testing::Values(DeviceType::Auto2700, DeviceType::Bilevel2720));

TEST_P(ReturnKey, AgreesOnlyToWhatTheUserHasSeen)
{
    const Step typed{[](QDialog &box) { box.findChild<QLineEdit *>("networkName")->setText("Clinic"); },
                     "ok"};
    const Step never = question("no", "no");
    struct Way {
        const char *panelButton;
        std::deque<Step> steps;
    };
    std::vector<Way> ways{{"settings", {"ok", question("ok", "cancel"), "ok"}},
                          {"clock", {"ok", question("ok", "cancel")}},
                          {"inventoryNumber", {"ok", question("ok", "cancel")}},
                          {"erase", {choose("sessions"), question("cancel", "cancel")}},
                          {"erase", {choose("sessionsAndGlobalData"), question("cancel", "cancel")}},
                          {"erase", {choose("newPatient"), "ok", question("cancel", "cancel")}}};
    if (bilevel) {
        ways.push_back({"realCurves", {never}});
        ways.push_back({"realCurves", {"yes", question("ok", "cancel")}});
    }
    for (std::deque<Step> steps : {std::deque<Step>{never},
                                   {"yes", "quick", "wps", never, "cancel"},
                                   {"advanced", "ok", "erase", never, "cancel"},
                                   {"advanced", "ok", typed, never, "cancel"},
                                   {"advanced", "ok", typed, "yes", never}}) {
        if (bilevel)
            steps.push_front("ok");
        ways.push_back({"accessory", steps});
    }
    for (const auto &[panelButton, steps] : ways) {
        SCOPED_TRACE(panelButton);
        const QByteArray written = press(panelButton, steps);
        EXPECT_TRUE(written.isEmpty() || written == "H") << written.toStdString();
    }
}

TEST_P(ReturnKey, ChangesNothingInADevice)
{
    for (const auto *button : control<QWidget>("panel")->findChildren<MyButton *>())
        if (button->isVisible())
            expectNoChange(button->objectName().toLatin1());

    device.operate("@H0101");
    for (std::deque<const char *> buttons :
         {std::deque{"advanced"}, {"advanced", "ok", "erase"}, {"quick"}, {"quick", "wps"}}) {
        if (bilevel)
            buttons.push_front("ok");
        expectNoChange("accessory", buttons);
    }
}

} // namespace
