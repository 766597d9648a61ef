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
    // Some desktops let Return press what was clicked last, or bring a file dialog that asks less.
    QApplication::setDesktopSettingsAware(false);
    QApplication::setAttribute(Qt::AA_DontUseNativeDialogs);
    GuardedApplication application(argc, argv);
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
