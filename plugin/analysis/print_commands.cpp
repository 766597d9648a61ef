#include "plugin/analysis/print_commands.h"

#include "common/controls/dialogs/message_boxes.h"
#include "common/controls/dialogs/waiting_box.h"
#include "common/foundation/texts/held_messages.h"
#include "common/foundation/texts/notifier.h"
#include "common/pdf_report/dialogs/report_dialog.h"
#include "plugin/reports/figures/period_analysis.h"

#include <QCoreApplication>
#include <QDeadlineTimer>

namespace
{

QString modelFamily(DeviceType type)
{
    return isBilevel(type) ? "Bil_" : type == DeviceType::Auto2730 ? "Std_" : "Auto_";
}

void present(const Printed &printed)
{
    if (!printed.failures.isEmpty())
        Notifier::current().tell(printed.failures.join('\n'));
    if (!printed.path.isEmpty())
        Notifier::current().open(printed.path);
}

/// The pages are windows and print on this thread: the box comes, and Cancel is heard, between two pages.
Printed printPatiently(const ReportPrinter &printer, const DlgEditionReport &chosen, QWidget *window)
{
    const QDeadlineTimer moment(100);
    const HeldMessages messages;
    CWaitingDlg box(window);
    box.setMessage(text(Txt::PleaseWait));
    box.setWaitingTimeSec(0);
    box.setModal(true);
    bool cancelled = false;
    QObject::connect(&box, &QDialog::rejected, [&] {
        cancelled = true;
        box.showMessageOnly(); // until the step under way has ended
        box.show();
    });
    const auto goOn = [&] {
        if (box.isVisible())
            QCoreApplication::processEvents();
        else if (moment.hasExpired())
            box.showBeside();
        return !cancelled;
    };
    return printer.MakePDF(chosen.GetItemToPrint(), goOn, chosen.modelName(), !chosen.isStoredModel());
}

} // namespace

void printComposedReport(const ReportPrinter &printer, const PeriodAnalysis &analysis, QWidget *window)
{
    const Days &days = analysis.selectedDays();
    if (days.empty()) {
        Notifier::current().tell(text(Txt::PleaseSelectAPeriodToAnalyse));
        return;
    }
    DlgEditionReport dialog(modelFamily(analysis.data().GetDeviceType()), days.front(), days.back(), window);
    if (dialog.exec() == QDialog::Accepted)
        present(printPatiently(printer, dialog, window));
}

void printScreen(const ReportPrinter &printer, CKestoReportChildWnd &page, Txt name, Txt question,
                 QWidget *window)
{
    if (MsgDlg(window).DoModal(name, question, Buttons::OkCancel) == BoxResult::Ok)
        present(printer.GeneratePDFReport(page, name));
}
