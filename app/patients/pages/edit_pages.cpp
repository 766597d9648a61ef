#include "app/patients/pages/edit_pages.h"

#include "app/patients/app_shell.h"
#include "app/patients/filing/patient_document.h"
#include "app/patients/forms/contact_editor.h"
#include "app/patients/pages/patient_manager.h"
#include "app/patients/progress_box.h"
#include "app/patients/registry/patient_folder.h"
#include "app/patients/registry/patient_registry.h"
#include "common/controls/dialogs/message_boxes.h"
#include "common/controls/style/look.h"
#include "common/controls/widgets/picture_buttons.h"
#include "common/foundation/files/profile_settings.h"
#include "common/foundation/patient/patient_record.h"
#include "common/foundation/texts/notifier.h"

#include <QVBoxLayout>

namespace
{

PatientContact contactOf(const CSLDataPatient &patient)
{
    return {patient.GetPUID(), patient.info, patient.insurance, patient.physicians};
}

void store(const PatientContact &contact, CSLDataPatient &patient)
{
    patient.SetPUID(contact.puid);
    patient.info = contact.info;
    patient.insurance = contact.insurance;
    patient.physicians = contact.physicians;
}

} // namespace

ContactPage::ContactPage(AppShell &shell, PatientMgrView &manager, QWidget *parent)
    : PatientPage(parent), m_shell(shell), m_manager(manager)
{
    m_shell.showIdentityBand(false, false);
}

void ContactPage::setEditor(PatientContact contact, const QString &photo)
{
    const bool isMetric = usesMetricUnits();
    m_editor = new CPatientContactInfoEdit(std::move(contact), photo, isMetric);
    auto *save = new MyButton(BUTTON_WIDTH::W204, text(Txt::SaveData), "save");
    save->setObjectName("save");
    connect(save, &QAbstractButton::clicked, this, [this] { this->save(); });
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, look::gap);
    layout->setSpacing(look::gap);
    layout->addWidget(m_editor, 1);
    layout->addWidget(save, 0, Qt::AlignHCenter);
    setFocusProxy(m_editor->findChild<QWidget *>("lastName"));
}

bool ContactPage::confirm(Txt first, Txt second)
{
    return CDlgConfirmation(this).ShowConfirmationDlg(first, second, "edit-warning", true) == BoxResult::Ok;
}

bool ContactPage::checkIdentifier(const QString &puid)
{
    CPUIDFinder registry(m_shell.patientRoot());
    registry.Load();
    const auto reason = registry.whyNotUsable(puid);
    if (reason) {
        CDlgConfirmation(this).ShowConfirmationDlg(reason->first, reason->second, "error", false);
        m_editor->goToField("puid");
    }
    return !reason;
}

bool ContactPage::checkBirthDate()
{
    if (m_editor->isBirthDateValid())
        return true;
    CDlgConfirmation(this).ShowConfirmationDlg(Txt::DateOfBirth, Txt::PleaseEnterAValidValue, "error", false);
    m_editor->goToField("birthDate");
    return false;
}

bool ContactPage::checkMeasures()
{
    const std::optional<BodyMeasure> wrong = m_editor->wrongMeasure();
    if (!wrong)
        return true;
    const QString range = QString(" [%1 ... %2] %3")
                              .arg(wrong->text(wrong->limits.lowest), wrong->text(wrong->limits.highest),
                                   text(wrong->unit.name));
    CDlgConfirmation(this).ShowConfirmationDlg(text(wrong->label), text(Txt::PleaseEnterAValidValue) + range,
                                               "error", false);
    m_editor->goToField(wrong->name);
    return false;
}

bool ContactPage::checkLengths()
{
    const auto field = m_editor->overfilledField();
    if (!field)
        return true;
    m_editor->goToField(field->name);
    CDlgConfirmation(this).ShowConfirmationDlg(formatText(Txt::TextTooLong, field->limit), {}, "error",
                                               false);
    return false;
}

PatientSaving ContactPage::runSaving(const std::function<PatientSaving(const Progress &)> &save)
{
    PatientSaving saving = [&] {
        ProgressBox box(&m_manager);
        return save(box.progress());
    }();
    if (!saving.message.isEmpty())
        Notifier::current().tell(saving.message);
    return saving;
}

void ContactPage::storePhoto(const CSLDataPatient &patient)
{
    const QString &picture = m_editor->chosenPicture();
    if (picture.isEmpty())
        return;
    QString problem;
    if (const PatientLock lock(patient); !lock)
        problem = lock.refusal();
    else if (!CopyPatientPhoto(picture, patient.patientRoot(), patient.GetPUID()))
        problem = formatText(Txt::AccessToFileIsDenied, picture);
    if (!problem.isEmpty())
        Notifier::current().tell(problem);
}

void ContactPage::finish(const CSLDataPatient &patient)
{
    storePhoto(patient);
    m_shell.document().setPatient(std::make_shared<CSLDataPatient>(patient));
    m_manager.goToPage(Page::PatientList); // which shows him in the identity band, too
}

// A new patient

NewPatientPage::NewPatientPage(AppShell &shell, PatientMgrView &manager, QWidget *parent)
    : ContactPage(shell, manager, parent)
{
    PatientContact contact;
    CPUIDFinder registry(m_shell.patientRoot());
    if (registry.Load() == 0)
        contact.puid = m_proposal = registry.GetNewPUID().value_or(QString());
    setEditor(std::move(contact), {});
}

/// By the next free identifier. One that the user has typed stays: he knows what he wants.
void NewPatientPage::replaceProposal(const QString &refused)
{
    CPUIDFinder registry(m_shell.patientRoot());
    if (refused != m_proposal || registry.Load() != 0)
        return;
    m_proposal = registry.GetNewPUID(refused).value_or(refused);
    m_editor->setIdentifier(m_proposal);
}

bool NewPatientPage::mayLeave()
{
    return mayLoseChanges(this);
}

void NewPatientPage::save()
{
    PatientContact contact = m_editor->GetData();
    if (!checkIdentifier(contact.puid))
        return replaceProposal(contact.puid);
    if (!checkEntries())
        return;
    if (contact.info.lastName.isEmpty()) {
        const QString used = text(Txt::FollowingStringWillBeUsedAsName) + ' ' + contact.puid + " (" +
                             text(Txt::PatientID) + ')';
        if (CDlgConfirmation(this).ShowConfirmationDlg(text(Txt::CautionPatientNameNotEntered), used,
                                                       "information", true) != BoxResult::Ok)
            return m_editor->goToField("lastName");
        contact.info.lastName = contact.puid;
    }
    CSLDataPatient patient(contact.puid, m_shell.patientRoot());
    store(contact, patient);
    const PatientSaving saving =
        runSaving([&](const Progress &progress) { return saveNewPatient(patient, progress); });
    if (saving.isSaved)
        finish(patient);
    else if (saving.isTaken)
        replaceProposal(contact.puid);
}

// The current patient

EditPage::EditPage(AppShell &shell, PatientMgrView &manager, QWidget *parent)
    : ContactPage(shell, manager, parent)
{
    const QString puid = m_shell.document().patientId();
    if (puid.isEmpty()) {
        setEditor({}, {});
        return;
    }
    m_patient = std::make_shared<CSLDataPatient>(puid, m_shell.patientRoot());
    m_patient->Load(true);
    if (m_shell.document().hasPatientGone()) // saving will tell it
        *m_patient = *m_shell.document().patient();
    if (m_patient->isUnreadable() || m_patient->isMissing()) {
        // The registry still knows whom a damaged file belongs to.
        CPUIDFinder registry(m_shell.patientRoot());
        registry.Load();
        if (const auto identity = registry.FindByPUID(puid); identity && !identity->isUnknown()) {
            m_patient->info.lastName = identity->lastName;
            m_patient->info.firstName = identity->firstName;
            m_patient->info.home.town = identity->town;
            m_patient->info.birthDate = identity->birthDate;
            m_patient->setDevice(identity->deviceOfDamaged(*m_patient));
        }
    }
    setEditor(contactOf(*m_patient), m_patient->GetPatientPhotoFileName());
}

bool EditPage::mayLeave()
{
    return !m_patient || !m_editor->hasChanges() || mayLoseChanges(this);
}

void EditPage::save()
{
    if (!m_patient)
        return m_manager.goToPage(Page::PatientList);
    const PatientContact contact = m_editor->GetData();
    const bool isRenamed = contact.puid != m_patient->GetPUID();
    if (!checkEntries() ||
        (contact.info.lastName.isEmpty() &&
         !confirm(Txt::WarningPatientShouldBeGivenALast, Txt::DoYouWantToContinue)) ||
        (isRenamed && !checkIdentifier(contact.puid)))
        return;
    const bool isConfirmed = m_editor->hasChanges()
                                 ? confirm(Txt::DoYouConfirmTheseChangesForThis, Txt{})
                                 : confirm(Txt::WarningNoModificationsFound, Txt::DoYouWantToContinue);
    const auto edit = [this](CSLDataPatient &stored) {
        store(m_editor->appliedTo(contactOf(stored)), stored);
    };
    const auto save = [&](const Progress &progress) {
        return saveChangedPatient(*m_patient, edit, progress);
    };
    if (!isConfirmed || !replaceDamagedFile() || !runSaving(save).isSaved)
        return;
    finish(*m_patient);
    if (isRenamed) { // so are his data files, by which his record lists the downloads
        ProgressBox box(&m_manager);
        m_shell.document().ReloadDownloads(box.progress());
    }
}

/// By what is still known of the patient. True when there is nothing to replace, or no more.
bool EditPage::replaceDamagedFile()
{
    CSLDataPatient now(m_patient->GetPUID(), m_patient->patientRoot());
    if (!m_patient->isUnreadable() || now.Load(true) == 0 || !now.isUnreadable())
        return true;
    if (!confirm(Txt::DamagedPatientFile, Txt::DamagedPatientFileIsKept))
        return false;
    const auto replace = [this](const Progress &progress) {
        const auto refusal = replaceDamagedRecord(
            *m_patient, [this] { m_patient->store(); }, progress);
        return PatientSaving{!refusal, refusal.value_or(Refusal())};
    };
    return runSaving(replace).isSaved;
}
