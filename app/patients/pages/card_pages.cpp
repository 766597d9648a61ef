#include "app/patients/pages/card_pages.h"

#include "app/patients/app_shell.h"
#include "app/patients/filing/patient_document.h"
#include "app/patients/forms/card_form.h"
#include "app/patients/pages/patient_manager.h"
#include "app/patients/progress_box.h"
#include "common/controls/dialogs/message_boxes.h"
#include "common/controls/style/look.h"
#include "common/foundation/patient/patient_change.h"
#include "common/foundation/texts/notifier.h"
#include "gearbase/data/card/settings_card.h"
#include "gearbase/data/download/device_settings.h"
#include "gearbase/dialogs/card/card_check_list.h"
#include "gearbase/dialogs/card/card_writing.h"
#include "gearbase/dialogs/preferences/preference_dialogs.h"
#include "plugin/device/settings/settings_record.h"
#include "plugin/settings/editor/factory_notice.h"

#include <QLabel>
#include <QVBoxLayout>

namespace
{

/// The current patient, if there is one, stays in sight.
void showPatient(AppShell &shell, PatientMgrView &manager)
{
    const bool hasPatient = shell.document().patient() != nullptr;
    shell.showIdentityBand(hasPatient, false);
    if (hasPatient)
        manager.UpdateIdentityPanel();
}

} // namespace

CardUtilitiesPage::CardUtilitiesPage(AppShell &shell, PatientMgrView &manager, QWidget *parent)
    : PatientPage(parent), m_shell(shell), m_manager(manager)
{
    showPatient(shell, manager);
    auto *form = new CMgrFormSDCard;
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(look::margin, look::margin, look::margin, look::margin);
    layout->addWidget(form, 0, Qt::AlignCenter);
    connect(form, &CMgrFormSDCard::importRequested, this, &CardUtilitiesPage::OnCardImport);
    connect(form, &CMgrFormSDCard::patientCardRequested, this, &CardUtilitiesPage::OnPatientCard);
    connect(form, &CMgrFormSDCard::maintenanceCardRequested, this, &CardUtilitiesPage::OnMaintenanceCard);
}

void CardUtilitiesPage::OnCardImport()
{
    m_manager.ClearCurrentPatient();
    m_shell.showIdentityBand(false, false);
    m_shell.importMemoryCard();
}

void CardUtilitiesPage::OnPatientCard()
{
    CKVOMainDoc &document = m_shell.document();
    const auto refuse = [this](Txt reason, const char *picture) {
        CDlgConfirmation(window()).ShowConfirmationDlg(reason, Txt{}, picture, false);
    };
    if (!document.patient())
        return refuse(Txt::NoPatientSelected, "patient-warning");
    // Another computer may have read a new device for him.
    const ReadingResult reloaded = document.ReloadDownloads(ProgressBox(this).progress());
    if (reloaded == ReadingResult::Stopped || reloaded == ReadingResult::FolderUnreadable)
        return;
    if (reloaded == ReadingResult::PatientGone)
        return Notifier::current().tell(patientHasGone(*document.patient()));
    DeviceType type = DeviceType::None;
    QString serialNumber;
    if (document.patient()->GetCurrentDevice(type, serialNumber) != 0 || serialNumber.isEmpty())
        return refuse(Txt::NoDeviceDefinedForThisPatient, "device-unknown");
    if (!m_manager.PrepareCardObjects(type, SDCARD_CARD_TYPE::Patient))
        return;
    auto &settings = dynamic_cast<CKestoAutoSettings &>(*document.settings());
    ProgressBox box(this);
    const Progress progress = box.progress();
    if (!document.GetLastDownloadSettings(settings, progress))
        settings.markAllAsFactoryValues();
    if (progress.stop.stop_requested())
        return;
    settings.SetSerialNumber(serialNumber);
    m_manager.goToPage(Page::CardProgramming);
}

void CardUtilitiesPage::OnMaintenanceCard()
{
    m_manager.ClearCurrentPatient();
    m_shell.showIdentityBand(false, false);
    CTargetDlg dialog(DeviceType::None, window());
    if (dialog.exec() == QDialog::Accepted &&
        m_manager.PrepareCardObjects(dialog.GetDeviceType(), SDCARD_CARD_TYPE::Maintenance))
        m_manager.goToPage(Page::CardProgramming);
}

CardProgrammingPage::CardProgrammingPage(AppShell &shell, PatientMgrView &manager, QWidget *parent)
    : PatientPage(parent)
{
    showPatient(shell, manager);
    const auto card = shell.document().cardSettings();
    const auto settings = shell.document().settings();
    if (!card || !settings)
        return;
    auto *list = new CMgrFormUpldCheckList(card, settings);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(look::margin, look::margin, look::margin, look::margin);
    layout->addStretch();
    if (QLabel *notice = makeFactoryValuesNotice(*settings))
        layout->addWidget(notice);
    layout->addWidget(list, 0, Qt::AlignHCenter);
    layout->addStretch();
    connect(list, &CMgrFormUpldCheckList::writeRequested, this, [this, &shell, card, settings] {
        const auto patient = shell.document().patient();
        CKestoAutoSettings former;
        const bool isKnown = shell.document().GetLastDownloadSettings(former);
        writeMemoryCard(*card, *settings, isKnown ? &former : nullptr, patient.get(), window());
    });
}
