#include "gearbase/dialogs/card/card_writing.h"

#include "common/controls/dialogs/message_boxes.h"
#include "common/foundation/patient/patient_change.h"
#include "common/foundation/patient/patient_record.h"
#include "common/foundation/texts/held_messages.h"
#include "common/foundation/values/clock.h"
#include "gearbase/data/card/settings_card.h"
#include "gearbase/data/download/device_settings.h"
#include "gearbase/dialogs/card/settings_table.h"

namespace
{

constexpr std::uint16_t patientNamesGroup = 0x0001;

/// Why the card was not written: empty when the user has chosen none. Nothing when it was.
std::optional<QString> upload(CDeviceSDcard &card, CKestoBaseSettings &settings,
                              const CSLDataPatient *patient)
{
    QString lastName, firstName, physician, practitioner;
    if (patient && card.GetMask() & patientNamesGroup) {
        lastName = patient->info.lastName;
        firstName = patient->info.firstName;
        patient->Get_Physician_Pratician(physician, practitioner);
    }
    HeldMessages messages;
    if (card.UploadData(&settings, lastName, firstName, physician, practitioner) == 1)
        return {};
    return messages.takeTexts().join('\n');
}

QString technicalNote(const std::vector<QString> &lines)
{
    QString note = "-----" + text(Txt::PatientCard) + " / " + text(Txt::Settings) + " / " +
                   Clock::now().Format(" %Y-%m-%d %H:%M:%S -----");
    for (const QString &line : lines)
        note += "\r\n" + line;
    return note;
}

} // namespace

void writeMemoryCard(CDeviceSDcard &card, CKestoBaseSettings &settings, const CKestoBaseSettings *former,
                     CSLDataPatient *patient, QWidget *parent)
{
    if (card.GetMask() == 0)
        return;
    SettingsTable table = SettingsTable::of(settings, former, card.GetMask());
    table.add(settings.prescriptionChanges(former, card.GetMask()), former != nullptr);
    table.note = readingNote(settings);
    if (!table.isConfirmed(Txt::WarningYouAreAboutToWriteOn, "memory-card-warning", parent))
        return;
    if (const std::optional<QString> failure = upload(card, settings, patient)) {
        if (!failure->isEmpty())
            CDlgConfirmation(parent).ShowConfirmationDlg(text(Txt::OperationFailed), *failure, "error",
                                                         false);
        return;
    }
    CDlgConfirmation(parent).ShowConfirmationDlg(Txt::WriteDone, Txt::YouCanRemoveMemoryCardFromReader,
                                                 "memory-card-done", false);
    if (patient && card.GetCardType() == SDCARD_CARD_TYPE::Patient &&
        MsgDlg(parent).DoModal(Txt::Confirmation, Txt::DoYouWantToSaveTheseSettings, Buttons::YesNo) ==
            BoxResult::Yes)
        changePatient(*patient,
                      [&](CSLDataPatient &stored) { stored.AddTechNotes(technicalNote(table.lines)); });
}
