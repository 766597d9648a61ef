#include "common/controls/dialogs/about_box.h"
#include "common/controls/dialogs/mask_chooser.h"
#include "common/controls/dialogs/notes_editor.h"
#include "common/controls/dialogs/practitioner_list_dialog.h"
#include "common/controls/dialogs/text_dialogs.h"
#include "common/controls/dialogs/upload_choice.h"
#include "common/controls/dialogs/waiting_box.h"
#include "common/controls/dialogs/wifi_chooser.h"
#include "common/foundation/files/app_folders.h"
#include "tests/support/gallery/gallery.h"

namespace gallery
{

namespace
{

void about(QWidget *parent)
{
    CAboutDlg({sample("1.0.0"), sample("(01)00000000000000(10)1.0.0"), sample("Debian GNU/Linux 12")}, parent)
        .exec();
}

void oneText(QWidget *parent)
{
    CDlgEdit(sample("Name of the recording"), "Night of 31 March", {30, "/"}, parent).exec();
}

void password(QWidget *parent)
{
    CEditPassWord(text(Txt::Configuration_2030), parent).exec();
}

void notes(QWidget *parent)
{
    CDlgComments({"Sleeps well since the pressure was raised.\r\nNext visit in March.",
                  "Filter changed on 12 March.", "Quiet night.$*$No apnoea left.$*$Dr. Martin"},
                 true, parent)
        .exec();
}

void waiting(QWidget *parent)
{
    CWaitingDlg box(parent);
    box.setMessage(sample("The device prepares its memory."));
    box.exec();
}

void waitingOnly(QWidget *parent)
{
    CWaitingDlg box(parent);
    box.setMessage(sample("The memory card is being written. Please leave it in its reader until the end."));
    box.showMessageOnly();
    box.exec();
}

void masks(QWidget *parent)
{
    CDlgMask(parent).exec();
}

void upload(QWidget *parent, SVR_SENDING_MODE mode)
{
    const CMyOleDateTime first(2023, 1, 1, 0, 0, 0), last(2023, 3, 31, 0, 0, 0);
    CDlgSendToServer({sample("12/03/2023"), first, last, last}, mode, parent).exec();
}

void wifi(QWidget *parent)
{
    DlgWLANDiscover(
        {{"Clinic, ward 3", 82, "WPA2"}, {"Clinic, guests", 75, "OPEN"}, {"Old printer", 31, "WEP"}}, parent)
        .exec();
}

void practitioners(QWidget *parent)
{
    CPractitionerListDlg dialog(AppFolders::home(), parent);
    dialog.AddPractitioner("a", "Dr. Sophie Martin", "Pneumologist", "12 rue des Lilas, 38000 Grenoble");
    dialog.AddPractitioner("b", "Dr. Wolfeschlegelsteinhausenbergerdorff", "General practitioner",
                           "Am Alten Markt 3, 50667 Köln");
    dialog.exec();
}

} // namespace

std::vector<Box> commonDialogs()
{
    const auto uploadFrom = [](SVR_SENDING_MODE mode) {
        return [mode](QWidget *parent) { upload(parent, mode); };
    };
    return {
        {"about", about},
        {"text", oneText},
        {"password", password},
        {"notes", notes},
        {"waiting", waiting},
        {"waiting-only", waitingOnly, false},
        {"masks", masks},
        {"upload-since-last", uploadFrom(SVR_SENDING_MODE::SinceLastOnServer)},
        {"upload-all", uploadFrom(SVR_SENDING_MODE::All)},
        {"wifi", wifi},
        {"practitioners", practitioners},
    };
}

} // namespace gallery
