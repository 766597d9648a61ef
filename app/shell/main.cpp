#include "app/shell/application.h"
#include "app/shell/box_notifier.h"
#include "app/shell/end_requests.h"
#include "app/shell/main_window.h"
#include "common/controls/screen_reader/screen_reader.h"
#include "common/controls/style/look.h"
#include "common/controls/style/steady_hand.h"
#include "common/pdf_report/document/temporary_pdf.h"
#include "plugin/settings/editor/card_dialogs.h"

int main(int argc, char **argv)
{
    // Some desktops let Return press what was clicked last, bring a file dialog that asks less, or leave open
    // how long a double-click takes.
    QApplication::setDesktopSettingsAware(false);
    const QByteArray theme = qgetenv("QT_QPA_PLATFORMTHEME");
    qunsetenv("QT_QPA_PLATFORMTHEME");
    // At a log-out X11 asks the program to end; Wayland just ends it, also while it writes to a device.
    const QByteArray platform = qgetenv("QT_QPA_PLATFORM");
    if (platform.isEmpty() && !qEnvironmentVariableIsEmpty("DISPLAY"))
        qputenv("QT_QPA_PLATFORM", "xcb;wayland");
    GuardedApplication application(argc, argv);
    if (platform.isNull())
        qunsetenv("QT_QPA_PLATFORM");
    else
        qputenv("QT_QPA_PLATFORM", platform);
    if (!theme.isEmpty())
        qputenv("QT_QPA_PLATFORMTHEME", theme); // for the programs that show what is printed
    look::setUp(application);
    const SteadyHand hand;
    setUpScreenReader();
    Notifier::install(std::make_shared<BoxNotifier>());
    installDeviceHooks();
    removeFormerTemporaryPdfs();

    CKVOMainApp program;
    int exitCode = 0;
    if (const auto ended = program.start(QApplication::arguments())) {
        exitCode = *ended;
    } else {
        CMainFrame window(program);
        window.showAsBefore();
        const EndRequests requests(window);
        exitCode = QApplication::exec();
    }
    Notifier::install(nullptr);
    return exitCode;
}
