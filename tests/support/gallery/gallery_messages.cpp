#include "common/controls/dialogs/message_boxes.h"
#include "common/controls/widgets/text_fields.h"
#include "tests/support/gallery/gallery.h"

#include <QFormLayout>

namespace gallery
{

namespace
{

Box message(const char *name, Txt title, Buttons buttons)
{
    return {name, [=](QWidget *parent) { MsgDlg(parent).DoModal(title, Txt::DoYouWantToContinue, buttons); },
            buttons != Buttons::YesNo};
}

void longMessage(QWidget *parent)
{
    MsgDlg(parent).DoModal(
        Txt::Warning, sample("The record of this patient could not be written."),
        sample("Can't copy file /media/clinic/patients/Wolfeschlegelsteinhausenbergerdorff_Hubert/downloads/"
               "2023-03-31/night-of-31-march-2023.dat to /media/memory-card"),
        sample("Free some room and try again."), Buttons::OkCancel);
}

void createdFiles(QWidget *parent)
{
    MsgDlg(parent).DoModal(Txt::Information, sample("Martin_2023-03-31.pdf"), sample("Martin_2023-03-31.txt"),
                           {});
}

void deviceSettings(QWidget *parent)
{
    CDlgConfirmation box(parent);
    box.ShowTableDlg(Txt::WarningYouAreAboutToChangeDevice, Txt::DoYouWantToContinue,
                     {sample("Minimum pressure: 6 cmH2O"), sample("Maximum pressure: 14 cmH2O"),
                      sample("Ramp: 20 min"),
                      sample("Data server: "
                             "https://sleep-therapy.regional-hospital.example/receive/compliance/records")},
                     "device-settings-warning", true);
}

void choice(QWidget *parent)
{
    CDlgConfirmation box(parent);
    box.SetTextStr(sample("Import / export report templates"), {});
    box.SetBitmapID("report-templates");
    box.SetButton_YESNO_ID(Txt::Import, Txt::Export);
    box.DoModal();
}

void notice(QWidget *parent)
{
    CDlgConfirmation box(parent);
    box.CenterS1();
    box.setQDVDlgBKGDcolor();
    box.ShowConfirmationDlg(Txt::NoDataAvailable, {}, {}, false);
}

void collectedMessages(QWidget *parent)
{
    CMultiMsgListDlg box(sample("Import of the memory card"), parent);
    box.AddMessage(QString("Recording 1%1not complete").arg(CMultiMsgListDlg::SPLITCHAR), true);
    box.AddError(CError(CError::EErrorType::Warning, Txt::NoDataAvailable));
    box.DoModal();
}

void settingsPages(QWidget *parent)
{
    CQDVPropSheet sheet(sample("Settings"), parent);
    for (const char *caption : {"Parameters", "Circuit & mask", "Clock"}) {
        auto *page = new CQDVPropPage(sample(caption));
        auto *form = new QFormLayout(page);
        form->addRow(sample("Minimum pressure"), new CMyEdit);
        form->addRow(sample("Maximum pressure"), new CMyEdit);
        sheet.AddPage(page);
    }
    sheet.exec();
}

} // namespace

std::vector<Box> messageBoxes()
{
    return {
        message("message-success", Txt::Successful, Buttons::Ok),
        message("message-question", Txt::Confirmation, Buttons::YesNoCancel),
        message("message-yes-no", Txt::Warning, Buttons::YesNo),
        {"message-long", longMessage},
        {"message-files", createdFiles},
        {"confirm-settings", deviceSettings},
        {"confirm-choice", choice},
        {"confirm-notice", notice},
        {"collected-messages", collectedMessages},
        {"settings-pages", settingsPages},
    };
}

} // namespace gallery
