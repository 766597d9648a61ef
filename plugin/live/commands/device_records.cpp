#include "plugin/live/commands/device_records.h"

#include "common/controls/dialogs/text_dialogs.h"
#include "common/foundation/files/app_folders.h"
#include "gearbase/dialogs/device/patient_block_dialog.h"
#include "gearbase/dialogs/preferences/link_setup_dialog.h"
#include "plugin/live/commands/command_context.h"
#include "plugin/live/link/device_identity.h"

namespace
{

constexpr std::uint32_t nameWords = PatientBlockNames::size, mostBlockWords = 512;

/// Each data byte is a word with high byte 0.
QByteArray wordsOf(const PatientBlockNames &names, std::uint32_t words)
{
    QByteArray block;
    for (const char byte : names.toBlock())
        block.append('\0').append(byte);
    return block.leftJustified(2 * qsizetype{words}, '\0');
}

std::optional<QString> askText(CommandContext &context, Txt label, const QString &present, int longest)
{
    CDlgEdit dialog(text(label), present.trimmed(), {longest, "_[]#~&", true}, context.dialogParent());
    return context.accepts(dialog) ? std::optional(dialog.text().trimmed()) : std::nullopt;
}

bool confirmsChange(CommandContext &context, const QString &subject = " ")
{
    return context.ConfirmDeviceChange(text(Txt::WarningYouAreAboutToChangeDevice), subject);
}

} // namespace

std::optional<QString> askPatientReference(CommandContext &context)
{
    return askText(context, Txt::PatientReference, context.data.currentSettings().nextPatientReference(), 8);
}

std::optional<QString> askInventoryNumber(CommandContext &context, const QString &proposed)
{
    return askText(context, Txt::InventoryNumber, proposed, 10);
}

void prepareForNewPatient(CommandContext &context, const QString &reference)
{
    context.change([&](CKestoAutoProtocol &protocol) { protocol.WritePatientReference(reference); });
    context.data.DestroySessions(); // also when the rest fails
    context.data.currentSettings().SetPatientReference(reference);
    context.change([](CKestoAutoProtocol &protocol) { protocol.EraseSettingsConfig(); });
}

void OnInventoryNumber(CommandContext &context)
{
    const std::optional<QString> number =
        askInventoryNumber(context, context.data.currentSettings().GetClientNumber());
    if (!number || !confirmsChange(context))
        return;
    context.change([&](CKestoAutoProtocol &protocol) { protocol.WriteInventoryNumber(*number); });
    context.data.currentSettings().SetClientNumber(*number);
    context.data.SetInventoryNumber(*number);
}

/// The dialog offers the speed of USB links: no other open link is changed.
void OnSerialPortSetup(CommandContext &context)
{
    CDlgRSLinkSetup dialog(context.dialogParent());
    dialog.ChangeSpeedOnly();
    if (!context.accepts(dialog))
        return;
    bool isUsb = false;
    std::uint32_t former = 0;
    context.hold.run([&](CKestoAutoProtocol &protocol) {
        isUsb = protocol.GetPortType() == CSerialLink::USB;
        former = protocol.GetSpeed();
    });
    context.hold.resume();
    if (isUsb && !confirmsChange(context))
        return;
    const auto changeSpeed = [&](std::uint32_t speed) {
        if (isUsb)
            context.change([=](CKestoAutoProtocol &protocol) { protocol.SetLinkSpeed(speed); });
    };
    changeSpeed(static_cast<std::uint32_t>(dialog.GetSpeed()));
    if (dialog.SaveInConfigurationFile())
        return;
    changeSpeed(former);
    context.tell(formatText(Txt::AccessToFileIsDenied, AppFolders::profile()));
}

void OnPatientInformation(CommandContext &context)
{
    DeviceArea area;
    QByteArray bytes;
    context.read([&](CKestoAutoProtocol &protocol) {
        area = protocol.ReadSizeAdrInfosPatient();
        if (area.words >= nameWords)
            bytes = readDataBytes(protocol, {nameWords, area.address});
    });
    if (bytes.isEmpty())
        return context.tell(text(Txt::OperationFailed));

    PatientInformationsDlg dialog(PatientBlockNames::fromBlock(bytes), context.dialogParent());
    if (!context.accepts(dialog) || !confirmsChange(context, text(Txt::PatientInformation)))
        return;
    const QByteArray block = wordsOf(dialog.names(), std::min(area.words, mostBlockWords));
    context.change(
        [&](CKestoAutoProtocol &protocol) { protocol.WriteDataInDeviceMemory(0, area.address, block); });
    context.ShowOperationDone();
}
