#include "plugin/live/commands/command_context.h"

#include "common/controls/dialogs/message_boxes.h"
#include "common/foundation/texts/notifier.h"
#include "plugin/live/link/device_identity.h"

void CommandContext::requireWindow() const
{
    if (!window)
        throw WindowGone();
}

QWidget *CommandContext::dialogParent() const
{
    requireWindow();
    return window->window();
}

bool CommandContext::accepts(QDialog &dialog) const
{
    hold.resume();
    const bool isAccepted = dialog.exec() == QDialog::Accepted;
    requireWindow();
    return isAccepted;
}

void CommandContext::readIdentity()
{
    DeviceIdentity identity;
    hold.run([&](CKestoAutoProtocol &protocol) { identity = DeviceIdentity::read(protocol); });
    identity.store(data);
}

void CommandContext::readSettings()
{
    CKestoAutoSettings settings = data.currentSettings();
    hold.run([&](CKestoAutoProtocol &protocol) { readPrescription(protocol, settings); });
    data.currentSettings() = settings;
}

void CommandContext::writeSettings(CKestoAutoSettings edited)
{
    hold.run([&](CKestoAutoProtocol &protocol) {
        CKestoAutoSettings held;
        readPrescription(protocol, held);
        edited.SetOnline(held.IsOnline());
        edited.SetRampActivated(held.IsRampActivated());
        protocol.writeAllSettings(edited);
    });
    data.currentSettings() = edited;
}

bool CommandContext::ConfirmDeviceChange(const QString &first, const QString &second, Change change) const
{
    MsgDlg question(dialogParent());
    if (change == Change::Erases)
        question.preferCancel();
    const BoxResult answer =
        question.DoModal(Txt::Warning, first, second, text(Txt::DoYouWantToContinue), Buttons::OkCancel);
    requireWindow();
    return answer == BoxResult::Ok;
}

bool CommandContext::confirmSettings(const CKestoAutoSettings &edited) const
{
    constexpr std::uint32_t allGroups = 0xFFFC;
    std::vector<QString> lines;
    edited.GetStrSettings(lines, allGroups);
    const BoxResult answer =
        CDlgConfirmation(dialogParent())
            .ShowTableDlg(Txt::WarningYouAreAboutToChangeDevice, Txt::DoYouWantToContinue, lines,
                          "device-settings-warning", true);
    requireWindow();
    return answer == BoxResult::Ok;
}

void CommandContext::tell(const QString &message) const
{
    Notifier::current().tell(message);
    requireWindow();
}

bool isLinkFailure(const ProtocolException &error)
{
    return error.error == ProtocolError::Link && error.message() == protocolMessage(error.error, error.code);
}
