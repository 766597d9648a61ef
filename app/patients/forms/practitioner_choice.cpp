#include "app/patients/forms/practitioner_choice.h"

#include "app/patients/registry/practitioner_files.h"
#include "common/controls/dialogs/practitioner_list_dialog.h"
#include "common/foundation/files/app_folders.h"

#include <QStringList>

std::optional<CSLDataPhysician> ChoosePractitioner(QWidget *parent)
{
    CPractitionerListDlg dialog(AppFolders::home(), parent);
    for (const CSLDataPhysician &practitioner : PractitionerFiles::listPhysicians()) {
        QStringList address{practitioner.Address, practitioner.More, practitioner.ZipCode, practitioner.City,
                            practitioner.Country};
        address.removeAll(QString());
        dialog.AddPractitioner(practitioner.id, practitioner.GetPhysicianTitleAndNameStr(),
                               practitioner.GetSpecialityStr(), address.join(' '));
    }
    if (dialog.exec() != QDialog::Accepted)
        return std::nullopt;
    return PractitionerFiles::ReadPhysicianFile(dialog.GetSelectedPractitioner());
}
