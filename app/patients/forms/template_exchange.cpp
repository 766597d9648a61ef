#include "app/patients/forms/template_exchange.h"

#include "common/controls/dialogs/message_boxes.h"
#include "common/pdf_report/reports/report_models.h"

#include <QFileDialog>

namespace
{

/// Both ways propose the same name, so that an import finds what was exported. Empty when the user cancels.
QString chooseFile(QWidget *parent, QFileDialog::AcceptMode mode)
{
    const bool opens = mode == QFileDialog::AcceptOpen;
    QFileDialog dialog(parent, text(opens ? Txt::Import : Txt::Export), {},
                       text(Txt::KvoDatFiles) + " (*.dat)");
    dialog.setAcceptMode(mode);
    dialog.setFileMode(opens ? QFileDialog::ExistingFile : QFileDialog::AnyFile);
    dialog.setDefaultSuffix("dat");
    dialog.selectFile("KVO_rep_template.dat");
    return dialog.exec() == QDialog::Accepted ? dialog.selectedFiles().value(0) : QString();
}

void importTemplates(QWidget *parent)
{
    const QString path = chooseFile(parent, QFileDialog::AcceptOpen);
    if (!path.isEmpty())
        CReportTemplateManager().ImportReportModelfromFile(path);
}

void exportTemplates(QWidget *parent)
{
    const CReportTemplateManager templates;
    const int count = templates.readLocalReport();
    const QString counted = formatText("%s : %d", text(Txt::NumberOfReportTemplatesToExport), count);
    if (count == 0) {
        MsgDlg(parent).DoModal(Txt::Successful, " ", counted, " ");
        return;
    }
    if (MsgDlg(parent).DoModal(Txt::Confirmation, counted, text(Txt::DoYouWantToContinue), {},
                               Buttons::OkCancel) != BoxResult::Ok)
        return;
    const QString path = chooseFile(parent, QFileDialog::AcceptSave);
    if (!path.isEmpty() && templates.ExportReportModelinFile(path))
        MsgDlg(parent).DoModal(Txt::Successful, Txt::OperationDone);
}

} // namespace

void exchangeReportTemplates(QWidget *parent)
{
    CDlgConfirmation question(parent);
    question.SetTextID(Txt::ImportExportReportTemplates, Txt{});
    question.SetBitmapID("report-templates");
    question.SetButton_YESNO_ID(Txt::Import, Txt::Export);
    const BoxResult choice = question.DoModal();
    if (choice == BoxResult::Yes)
        importTemplates(parent);
    else if (choice == BoxResult::No)
        exportTemplates(parent);
}
