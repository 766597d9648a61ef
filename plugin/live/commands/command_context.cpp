#include "plugin/live/commands/command_context.h"

#include "common/controls/dialogs/message_boxes.h"
#include "common/foundation/texts/left_message.h"
#include "common/foundation/texts/notifier.h"
#include "common/foundation/threads/program_end.h"
#include "common/foundation/values/clock.h"
#include "gearbase/dialogs/card/settings_table.h"
#include "plugin/live/link/device_identity.h"
#include "plugin/settings/rules/advanced_edit.h"

#include <QScopeGuard>

namespace
{

/// A value that does not fit is refused before anything is written.
void takeChanges(CKestoAutoSettings &held, const CKestoAutoSettings &before, const CKestoAutoSettings &after)
{
    if (!held.takeChanges(before, after))
        throw ProtocolException(ProtocolError::CommandFormat);
}

/// The end of the program always cancels: nobody waits for what could not be read.
void runReads(const CommandContext &context, const LiveWorker::Exchanges &exchanges, bool canCancel)
{
    try {
        context.hold.run(exchanges, canCancel ? LinkHold::EndedBy::Cancel : LinkHold::EndedBy::ProgramEnd);
    } catch (...) {
        context.requireWindow();
        throw;
    }
}

} // namespace

void CommandContext::requireWindow() const
{
    if (!window || ProgramEnd::isUnderWay())
        throw WindowGone();
}

void CommandContext::leaveWord() const
{
    if (!owed || !window || !ProgramEnd::isUnderWay())
        return;
    const QString now = Clock::now().Format(text(Txt::DateHourPattern));
    leaveMessage(formatText(owed->sentence, data.GetSerialNumber(), now, owed->detail).trimmed());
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

void CommandContext::read(const LiveWorker::Exchanges &exchanges, bool canCancel) const
{
    const auto checkAndRead = [&, serialNumber = data.GetSerialNumber()](CKestoAutoProtocol &protocol) {
        requireDevice(protocol, serialNumber);
        hold.checkCancelled();
        exchanges(protocol);
    };
    runReads(*this, checkAndRead, canCancel);
}

void CommandContext::requireSameDevice() const
{
    read([](CKestoAutoProtocol &) {}, false);
}

void CommandContext::readIdentity()
{
    DeviceIdentity identity;
    runReads(
        *this, [&](CKestoAutoProtocol &protocol) { identity = DeviceIdentity::read(protocol); }, false);
    identity.store(data);
}

void CommandContext::readSettings()
{
    CKestoAutoSettings settings = data.currentSettings();
    read([&](CKestoAutoProtocol &protocol) { readAllSettings(protocol, settings); }, false);
    data.currentSettings() = settings;
}

void CommandContext::change(const LiveWorker::Exchanges &exchanges)
{
    changeWithoutCheck(onSameDevice(exchanges));
}

void CommandContext::changeWithoutCheck(const LiveWorker::Exchanges &exchanges)
{
    owe();
    try {
        hold.run(exchanges);
    } catch (const ProtocolException &error) {
        noteFailure(error.message());
        requireWindow();
        throw;
    }
}

LiveWorker::Exchanges CommandContext::onSameDevice(LiveWorker::Exchanges exchanges) const
{
    return [&hold = hold, exchanges = std::move(exchanges),
            serialNumber = data.GetSerialNumber()](CKestoAutoProtocol &protocol) {
        const int before = protocol.changesSent();
        const auto note = qScopeGuard([&] {
            if (protocol.changesSent() > before)
                hold.noteChange();
        });
        withSameDevice(protocol, serialNumber, exchanges);
    };
}

void CommandContext::writeSettings(const CKestoAutoSettings &before, const CKestoAutoSettings &after)
{
    CKestoAutoSettings held = data.currentSettings();
    change([&](CKestoAutoProtocol &protocol) {
        readAllSettings(protocol, held);
        takeChanges(held, before, after);
        protocol.writeAllSettings(held);
    });
    data.currentSettings() = held;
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

bool CommandContext::confirmSettings(const CKestoAutoSettings &before, const CKestoAutoSettings &after,
                                     const CKestoAutoSettings &opening) const
{
    const CKestoAutoSettings held = data.currentSettings();
    CKestoAutoSettings written = held, former = held;
    takeChanges(written, before, after);
    takeChanges(former, before, opening);
    SettingsTable table = SettingsTable::of(written, &held, written.linkGroups());
    table.compareWith(former, written.linkGroups());
    for (const CKestoAutoSettings *other : {&held, &std::as_const(former)})
        table.add(changedParameters(*other, written, data.defaultSettings()), true);
    const bool isConfirmed =
        table.isConfirmed(Txt::WarningYouAreAboutToChangeDevice, "device-settings-warning", dialogParent());
    requireWindow();
    return isConfirmed;
}

void CommandContext::tell(const QString &message) const
{
    Notifier::current().tell(message);
    requireWindow();
}

void CommandContext::confirm(const QString &message) const
{
    Notifier::current().confirm(message);
    requireWindow();
}

QString CommandContext::noteFailure(Txt error)
{
    const QString cause = errorText(error);
    if (owed && owed->detail.isEmpty())
        owed->detail = cause;
    return hold.hasBegunChange() ? cause + '\n' + text(Txt::CheckWhatDeviceHolds) : cause;
}

void CommandContext::ShowOperationDone(Txt message)
{
    oweNothing();
    hold.resume();
    confirm(text(message));
}

bool isLinkFailure(const ProtocolException &error)
{
    return error.error == ProtocolError::Link && error.message() == protocolMessage(error.error, error.code);
}

QString errorText(Txt message)
{
    return text(message == Txt::ProtocolUnknownError ? Txt::NoConnectionPleaseVerifyTheCableConnection
                                                     : message);
}
