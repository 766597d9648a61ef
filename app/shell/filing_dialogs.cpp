#include "app/shell/filing_dialogs.h"

#include "app/patients/app_shell.h"
#include "app/patients/progress_box.h"
#include "common/controls/dialogs/message_boxes.h"
#include "gearbase/dialogs/card/patient_matching.h"

#include <utility>

bool FilingDialogs::belongsToHolder(const CPUIDIdentity &holder, bool probably)
{
    return addsData(QString("%1 : %2 (%3 = %4)")
                        .arg(text(Txt::IdentifierPUIDAlreadyAssigned), holder.GetDisplayName(),
                             text(Txt::Folder), holder.puid),
                    probably);
}

bool FilingDialogs::addsData(const QString &which, bool probably)
{
    CDlgConfirmation question(m_window);
    if (!probably)
        question.preferCancel();
    return question.ShowConfirmationDlg(which, text(Txt::DoYouWantToAddTheseData), "information", true,
                                        Txt::Yes_2073, Txt::No_2332) == BoxResult::Ok;
}

FilingQuestions::Answer FilingDialogs::choosePatient(const std::vector<CPUIDIdentity> &patients)
{
    CMgrComplianceDlg dialog(m_window);
    for (const CPUIDIdentity &patient : patients)
        dialog.AddPuid({patient.puid, patient.GetDisplayName()});
    if (dialog.exec() != QDialog::Accepted)
        return {};
    switch (dialog.GetMode()) {
    case CMgrComplianceDlg::Mode::NewPatient:
        return {Choice::NewPatient, {}};
    case CMgrComplianceDlg::Mode::ExistingPatient:
        return {Choice::ExistingPatient, dialog.GetExistingPuid()};
    default:
        return {};
    }
}

bool FilingDialogs::enterNewPatient(NewPatient &patient)
{
    CNewPatientFastDlg dialog(m_window);
    dialog.SetPatientID(patient.puid);
    dialog.SetLastName(patient.lastName);
    dialog.SetMaidenName(patient.maidenName);
    dialog.SetMiddleName(patient.middleName);
    dialog.SetFirstName(patient.firstName);
    if (patient.isRefused)
        dialog.goToPatientID();
    if (dialog.exec() != QDialog::Accepted)
        return false;
    patient = {dialog.GetPatientID(), dialog.GetLastName(), dialog.GetMaidenName(), dialog.GetMiddleName(),
               dialog.GetFirstName()};
    return true;
}

void FilingDialogs::tell(const QString &first, const QString &second, const QString &picture)
{
    CDlgConfirmation(m_window).ShowConfirmationDlg(first, second, picture, false);
}

void FilingDialogs::showPatient(const CPUIDIdentity &identity, std::shared_ptr<CSLDataPatient> patient)
{
    m_shell.showIdentity(identity, std::move(patient));
}

/// The box lives as long as what is answered.
Progress FilingDialogs::progress()
{
    const auto box = std::make_shared<ProgressBox>(m_window);
    const Progress shown = box->progress();
    return {[box, shown](std::size_t done, std::size_t total) { shown(done, total); }, shown.stop};
}
