#include "plugin/device/settings/card_file.h"

#include "common/foundation/files/shared_names.h"
#include "common/foundation/storage/file_tools.h"
#include "common/foundation/texts/notifier.h"
#include "gearbase/data/card/card_folder.h"
#include "plugin/device/settings/device_dialogs.h"
#include "plugin/device/settings/settings_record.h"

#include <QDir>
#include <QStringEncoder>

#include <algorithm>
#include <numeric>

namespace
{

/// What devices expect; the value is that of this program's own files, but does not depend on it.
constexpr char scramblingByte = '\xA7';

constexpr qsizetype serialNumberAt = 4, groupsAt = 24, sumAt = 26, referenceAt = 29, settingsAt = 549;

struct TextField {
    qsizetype at;
    qsizetype length; ///< characters of two bytes
};
constexpr std::array<TextField, 4> textFields{{{37, 30}, {97, 20}, {137, 30}, {197, 176}}};

QByteArray narrowField(const QString &text, qsizetype length)
{
    QStringEncoder encoder("windows-1252");
    QByteArray bytes = encoder(text);
    bytes.replace('\x1A', '?'); // what has no place in the character set
    return bytes.leftJustified(length, ' ', true);
}

QByteArray wideField(const QString &text, qsizetype length)
{
    QString shown = text.left(length);
    if (!shown.isEmpty() && shown.back().isHighSurrogate())
        shown.chop(1);
    QByteArray bytes;
    for (const QChar character : shown)
        bytes.append(static_cast<char>(character.row())).append(static_cast<char>(character.cell()));
    return bytes;
}

} // namespace

std::optional<QByteArray> buildCardFile(CKestoAutoSettings &settings, SDCARD_CARD_TYPE type,
                                        std::uint16_t groups, const CardTexts &texts)
{
    QByteArray block;
    if (!settings.GetCardSettings(groups, block))
        return {};

    QByteArray file(settingsAt, '\0');
    file[0] = 0x19;
    file[1] = type == SDCARD_CARD_TYPE::Patient ? 1 : 9;
    file[3] = static_cast<char>(DeviceTypeSWtoHW(settings.GetDeviceType()));
    file.replace(serialNumberAt, 20, narrowField(settings.GetSerialNumber(), 20));
    file[groupsAt] = static_cast<char>(groups >> 8);
    file[groupsAt + 1] = static_cast<char>(groups);
    file[27] = 2;
    file[28] = settings.IsBilevel() ? 30 : 27;
    file.replace(referenceAt, 8, narrowField(settings.GetPatientReference(), 8));
    if (!settings.IsBilevel()) {
        for (std::size_t i = 0; i < texts.size(); ++i) {
            const QByteArray text = wideField(texts[i], textFields[i].length);
            file.replace(textFields[i].at, text.size(), text);
        }
    }
    file += block;
    file[sumAt] = static_cast<char>(std::accumulate(file.begin(), file.end(), 0));
    return file;
}

CKestoAutoSDCard::CKestoAutoSDCard(SDCARD_CARD_TYPE type, bool editsInDialog)
    : CDeviceSDcard(type), m_editsInDialog(editsInDialog)
{
    for (const Item item : {TargetDevice, NewPatient, Settings, Bluetooth, Modem, TimeShift})
        if (item != NewPatient || type == SDCARD_CARD_TYPE::Maintenance)
            m_items.push_back(static_cast<UPLOAD_ITEM>(item));
}

int CKestoAutoSDCard::SaveUploadFile(const QByteArray &content)
{
    const auto folder = DeviceDialogs::current().chooseFolder(text(Txt::PleaseSelectSDCardOrDataSource),
                                                              whereCardsAreWritten());
    if (!folder)
        return -1;
    QByteArray scrambled = content;
    for (char &byte : scrambled)
        byte = static_cast<char>(byte ^ scramblingByte);
    return CToolsFiles::saveByteArray(QDir(*folder).filePath(g_SettingsCardFile), scrambled) ? 0 : -1;
}

int CKestoAutoSDCard::getItemPosition(int item) const
{
    return static_cast<int>(std::ranges::find(m_items, static_cast<UPLOAD_ITEM>(item)) - m_items.begin());
}

std::optional<CKestoAutoSDCard::Item> CKestoAutoSDCard::itemAt(int position) const
{
    if (position < 0 || position >= getNBItems())
        return {};
    return static_cast<Item>(getItem(position));
}

void CKestoAutoSDCard::UpdateDisplayItem(int position, CPPCSettings *record, QString &label, QString &value)
{
    const auto *settings = dynamic_cast<const CKestoAutoSettings *>(record);
    const auto item = itemAt(position);
    if (!item)
        label = text(Txt::ToBeDefined);
    if (!settings || !item)
        return;
    const bool isPatientCard = GetCardType() == SDCARD_CARD_TYPE::Patient;
    switch (*item) {
    case TargetDevice:
        label = text(Txt::TargetDevice);
        value = isPatientCard ? formatText(Txt::TargetSerialNumber, settings->GetSerialNumber(),
                                           settings->GetDeviceTypeLabel())
                              : text(Txt::MaintenanceCard) + " (" + settings->GetDeviceTypeLabel() + ')';
        break;
    case NewPatient:
        label = text(Txt::NewPatient);
        if (programs(CKestoAutoSettings::NewPatient))
            value = text(Txt::PatientReference) + " = \"" + settings->GetPatientReference() + '"';
        else if (isPatientCard)
            value = text(Txt::Unauthorised);
        break;
    case Settings:
        label = text(Txt::Settings);
        break;
    case Bluetooth:
        label = text(Txt::Bluetooth);
        if (programs(CKestoAutoSettings::BluetoothGroup))
            value = text(settings->GetBluetooth() ? Txt::BluetoothEnabled : Txt::BluetoothDisabled);
        break;
    case Modem:
        label = text(Txt::Modem);
        if (programs(CKestoAutoSettings::ModemGroup))
            value = text(settings->IsModemON() ? Txt::ModemON : Txt::ModemOFF);
        break;
    case TimeShift:
        label = text(Txt::TimeShift);
        if (programs(CKestoAutoSettings::TimeShiftGroup))
            value = settings->GetTimeShiftString();
        break;
    }
}

void CKestoAutoSDCard::ModifyItem(int position, CPPCSettings *record)
{
    auto *settings = dynamic_cast<CKestoAutoSettings *>(record);
    const auto item = itemAt(position);
    if (!settings || settings->GetDeviceType() == DeviceType::None || !item)
        return;
    DeviceDialogs &dialogs = DeviceDialogs::current();
    switch (*item) {
    case TargetDevice:
        break;
    case NewPatient:
        if (const QString present = settings->GetPatientReference();
            const auto reference =
                dialogs.editReference(present.isEmpty() ? settings->nextPatientReference() : present)) {
            settings->SetPatientReference(*reference);
            SetMask(CKestoAutoSettings::NewPatient);
        }
        break;
    case Settings:
        editSettings(*settings);
        break;
    case Bluetooth:
        settings->SetBluetooth(askSwitch(text(Txt::Bluetooth), text(Txt::BluetoothActivation),
                                         CKestoAutoSettings::BluetoothGroup));
        break;
    case Modem:
        if (askSwitch(text(Txt::ModemSettings), text(Txt::ModemON), CKestoAutoSettings::ModemGroup))
            settings->setModem();
        else
            settings->clearModem();
        break;
    case TimeShift:
        if (const auto shift = dialogs.editTimeShift(settings->GetTimeShift())) {
            settings->SetTimeShift(*shift);
            SetMask(CKestoAutoSettings::TimeShiftGroup);
        }
        break;
    }
}

void CKestoAutoSDCard::editSettings(CKestoAutoSettings &settings)
{
    if (!m_editsInDialog) {
        if (m_openSettingsView)
            m_openSettingsView();
        return;
    }
    // The dialog sets the groups: with the humidifier ticked alone, no pressure may be programmed.
    CKestoAutoSettings edited = settings;
    if (DeviceDialogs::current().editSettings(edited, *this))
        settings = edited;
    else
        ClearMask(CKestoAutoSettings::Pressures);
}

bool CKestoAutoSDCard::askSwitch(const QString &title, const QString &question, std::uint16_t group)
{
    const auto answer = DeviceDialogs::current().ask(title, question);
    if (answer == DeviceDialogs::Answer::Cancel)
        ClearMask(group);
    else
        SetMask(group);
    return answer == DeviceDialogs::Answer::Yes;
}

int CKestoAutoSDCard::UploadData(CPPCSettings *record, const QString &lastName, const QString &firstName,
                                 const QString &physician, const QString &practitioner)
{
    auto *settings = dynamic_cast<CKestoAutoSettings *>(record);
    if (!settings)
        return 0;
    const auto file =
        buildCardFile(*settings, GetCardType(), GetMask(), {lastName, firstName, physician, practitioner});
    if (!file) {
        Notifier::current().tell(text(Txt::BadDeviceSettings));
        return 0;
    }
    return SaveUploadFile(*file) == 0 ? 1 : 0;
}
