#include "gearbase/dialogs/device/access_code.h"

#include "common/controls/dialogs/text_dialogs.h"
#include "common/foundation/files/app_folders.h"
#include "common/foundation/files/profile_file.h"

namespace
{

QString storedCode(AccessCode code)
{
    const QString section = "Access";
    const QString key = code == AccessCode::Maintenance ? "Maintenance" : "HiddenOptions";
    const ProfileFile delivered(AppFolders::besideProgram("access_codes.ini"));
    return appProfile().text(section, key, delivered.text(section, key));
}

} // namespace

bool askAccessCode(AccessCode code, QWidget *parent)
{
    CEditPassWord prompt(text(Txt::KVO), parent);
    const bool accepted = prompt.exec() == QDialog::Accepted;
    const QString typed = prompt.takeText();
    return accepted && !typed.isEmpty() && typed.compare(storedCode(code), Qt::CaseInsensitive) == 0;
}
