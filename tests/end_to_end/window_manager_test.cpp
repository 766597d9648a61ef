#include "tests/end_to_end/running_program.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/patience.h"

#include "tests/support/repeated_test.h"
#include "tests/support/simulation/simulated_device.h"

#include <QApplication>
#include <QProcess>
#include <QStandardPaths>
#include <QWindow>

namespace
{

/// A screen in memory with a small window manager. Without them some faults of the focus do not show.
class ManagedScreen
{
public:
    static bool canBeMade()
    {
        return !QStandardPaths::findExecutable("Xvfb").isEmpty() &&
               !QStandardPaths::findExecutable("openbox").isEmpty();
    }

    ManagedScreen()
    {
        m_server.start("Xvfb", {"-displayfd", "1", "-screen", "0", "1366x768x24"});
        m_server.waitForReadyRead(patience);
        environment.insert("DISPLAY", ":" + QString::fromLatin1(m_server.readLine()).trimmed());
        environment.insert("QT_QPA_PLATFORM", "xcb");
        m_manager.setProcessEnvironment(environment);
        // A window shown before the screen is managed never becomes the active one; the first start takes
        // seconds.
        m_manager.start("openbox", {"--startup", "echo managed"});
        while (!m_manager.readAllStandardOutput().contains("managed") &&
               m_manager.waitForReadyRead(patience)) {
        }
    }

    ~ManagedScreen()
    {
        for (QProcess *process : {&m_manager, &m_server}) {
            process->terminate();
            process->waitForFinished(patience);
        }
    }

    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();

private:
    QProcess m_server, m_manager;
};

/// Runs the present test once more, on such a screen.
void repeatOnManagedScreen()
{
    if (!ManagedScreen::canBeMade())
        GTEST_SKIP() << "Left out: Xvfb or openbox is not installed";
    const ManagedScreen screen;
    repeatTest(screen.environment);
}

class ManagedWindow : public RunningProgram
{
protected:
    /// As a key of the keyboard would: through the window that is active.
    void expectTabMovesTheFocus() const
    {
        ASSERT_TRUE(QTest::qWaitFor([&] { return QApplication::activeWindow() == window.get(); }, patience));
        const QWidget *const before = QApplication::focusWidget();
        QTest::keyClick(window->windowHandle(), Qt::Key_Tab);
        EXPECT_NE(QApplication::focusWidget(), before);
        EXPECT_NE(QApplication::focusWidget(), nullptr);
    }
};

TEST_F(ManagedWindow, TakesKeysAfterADeviceCommandAndADownload)
{
    if (QGuiApplication::platformName() != "xcb")
        return repeatOnManagedScreen();
    const SimulatedDevice device(describeNights(DeviceType::Auto2700, 3, {2024, 3, 9, 22, 30, 0}));
    plugIn(device.port());
    press("connection");
    ASSERT_TRUE(restsAt(Place::DevicePanel));
    press("allSessions");
    QTest::qWait(1000);
    expectTabMovesTheFocus();
    press("back");
    ASSERT_TRUE(restsAt(Place::DevicePanel));
    press("download");
    ASSERT_TRUE(restsAt(Place::Analysis));
    expectTabMovesTheFocus();
}

} // namespace
