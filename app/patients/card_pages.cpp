#include "app/patients/card_pages.h"

#include "app/patients/patient_manager.h"
#include "app/shell/app_shell.h"
#include "app/shell/card_form.h"
#include "app/shell/patient_document.h"
#include "app/shell/titled_panel.h"
#include "common/controls/look.h"
#include "common/controls/message_boxes.h"
#include "common/controls/picture_buttons.h"
#include "common/foundation/patient_record.h"
#include "gearbase/data/device_settings.h"
#include "gearbase/data/settings_card.h"
#include "gearbase/dialogs/preference_dialogs.h"

#include <QGridLayout>
#include <QLabel>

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

/// The items of a card, each with the value that it will bring.
QWidget *buildCheckList(CDeviceSDcard &card, CKestoBaseSettings &settings)
{
    const bool isMaintenance = card.GetCardType() == SDCARD_CARD_TYPE::Maintenance;
    auto *panel = new TitledPanel(text(isMaintenance ? Txt::MaintenanceCard : Txt::PatientCard));
    panel->setMinimumWidth(560);
    auto *rows = new QGridLayout(panel);
    rows->setContentsMargins(look::margin, panel->GetBarHeight() + look::margin, look::margin, look::margin);
    rows->setHorizontalSpacing(3 * look::margin);
    rows->setVerticalSpacing(look::margin);
    rows->setColumnStretch(1, 1);
    for (int i = 0; i < card.getNBItems(); ++i) {
        QString label, value = text(Txt::UnchangedOnDevice);
        card.UpdateDisplayItem(i, &settings, label, value);
        auto *shown = new QLabel(value);
        shown->setObjectName("item" + QString::number(i));
        shown->setTextFormat(Qt::PlainText);
        rows->addWidget(new QLabel(label), i, 0);
        rows->addWidget(shown, i, 1);
    }
    return panel;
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
    DeviceType type = DeviceType::None;
    QString serialNumber;
    if (document.patient()->GetCurrentDevice(type, serialNumber) != 0 || serialNumber.isEmpty())
        return refuse(Txt::NoDeviceDefinedForThisPatient, "device-unknown");
    if (!m_manager.PrepareCardObjects(type, SDCARD_CARD_TYPE::Patient))
        return;
    document.GetLastDownloadSettings(*document.settings());
    document.settings()->SetSerialNumber(serialNumber);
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
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(look::margin, 3 * look::margin, look::margin, look::margin);
    layout->setSpacing(look::margin);
    const CKVOMainDoc &document = shell.document();
    if (document.cardSettings() && document.settings())
        layout->addWidget(buildCheckList(*document.cardSettings(), *document.settings()), 0,
                          Qt::AlignHCenter);
    // Nothing can be written as long as there is no editor for the settings.
    auto *write = new MyButton(BUTTON_WIDTH::W256, text(Txt::WriteOnMemoryCard), "write-card");
    write->setObjectName("write");
    write->setEnabled(false);
    layout->addWidget(write, 0, Qt::AlignHCenter);
    layout->addStretch(1);
}
