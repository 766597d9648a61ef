#include "plugin/live/commands/settings_commands.h"

#include "common/controls/dialogs/message_boxes.h"
#include "common/foundation/files/program_settings.h"
#include "common/foundation/values/clock.h"
#include "gearbase/dialogs/device/clock_dialog.h"
#include "gearbase/dialogs/device/maintenance_dialogs.h"
#include "plugin/live/commands/command_context.h"
#include "plugin/live/commands/device_records.h"
#include "plugin/live/commands/settings_sheet.h"
#include "plugin/live/link/device_identity.h"
#include "plugin/settings/editor/advanced_dialogs.h"
#include "plugin/settings/editor/settings_dialog.h"

namespace
{

void changeConfiguration(CommandContext &context, const std::function<void(CKestoAutoSettings &)> &change)
{
    CKestoAutoSettings settings = context.data.currentSettings();
    context.change([&](CKestoAutoProtocol &protocol) {
        protocol.ReadDeviceCurrentConfiguration(settings);
        change(settings);
        protocol.WriteConfiguration(settings);
    });
    context.data.currentSettings() = settings;
}

void showBothClocks(CommandContext &context, const CMyOleDateTime &device)
{
    const auto line = [](Txt label, const CMyOleDateTime &time) {
        return text(label) + " : " + time.Format(text(Txt::DateHourPattern));
    };
    MsgDlg(context.dialogParent())
        .DoModal(Txt::Warning, text(Txt::DateTime), line(Txt::PCDateHour, Clock::now()),
                 device.isSet() ? line(Txt::DateHourDevice, device) : text(Txt::DateHourDevice) + " : --");
}

bool eraseSessions(CommandContext &context, bool withGlobalData)
{
    const Txt question =
        withGlobalData ? Txt::WARNINGGlobalDataWillBeErased : Txt::DoYouWantToEraseAllSessions;
    if (!context.ConfirmDeviceChange(text(question), " ", CommandContext::Change::Erases))
        return false;
    context.change([&](CKestoAutoProtocol &protocol) {
        protocol.EraseSession();
        if (withGlobalData)
            protocol.EraseGlobalCompliance();
    });
    return true;
}

bool enterNewPatient(CommandContext &context)
{
    const std::optional<QString> reference = askPatientReference(context);
    if (!reference || !context.ConfirmDeviceChange(text(Txt::WarningYouAreAboutToChangeDevice),
                                                   text(Txt::EnteringAPatientReferenceImpliesThatYou),
                                                   CommandContext::Change::Erases))
        return false;
    prepareForNewPatient(context, *reference);
    return true;
}

} // namespace

void OnProgramSettings(CommandContext &context, bool hiddenOptions)
{
    context.readSettings();
    const CKestoAutoSettings before = context.data.currentSettings();
    CKestoDlgSet dialog(before, context.data.defaultSettings(), nullptr, context.dialogParent());
    dialog.ActivateHiddenOptions(hiddenOptions);
    if (!context.accepts(dialog))
        return;
    const CKestoAutoSettings edited = dialog.GetNewSettings();
    if (!context.confirmSettings(before, edited, before)) {
        MsgDlg(context.dialogParent()).DoModal(Txt::Warning, Txt::OperationAborted);
        return;
    }
    context.writeSettings(before, edited);
    context.oweNothing();
    context.hold.resume();
    const bool offersPrint = setting::offersPrinting.stored() != 0;
    const BoxResult answer = MsgDlg(context.dialogParent())
                                 .DoModal(Txt::Successful, text(Txt::OperationDone), {},
                                          offersPrint ? text(Txt::DoYouWantToPrintTheseSettings) : QString(),
                                          offersPrint ? Buttons::OkCancel : Buttons::Ok);
    context.requireWindow();
    if (offersPrint && answer == BoxResult::Ok)
        OnPrintSettings(context);
}

bool EditAdvancedSettings(CommandContext &context)
{
    context.readSettings();
    const CKestoAutoSettings before = context.data.currentSettings();
    CDlgAdvancedSettings dialog(before, context.data.defaultSettings(), context.dialogParent());
    if (!context.accepts(dialog))
        return false;
    try {
        context.writeSettings(before, dialog.GetNewSettings());
    } catch (const ProtocolException &error) {
        if (isLinkFailure(error))
            throw;
        context.tellFailure(error.message());
        return false;
    }
    return true;
}

void OnToggleOnline(CommandContext &context)
{
    changeConfiguration(context,
                        [](CKestoAutoSettings &settings) { settings.SetOnline(!settings.IsOnline()); });
}

void OnToggleRampActivated(CommandContext &context)
{
    changeConfiguration(context, [](CKestoAutoSettings &settings) {
        settings.SetRampActivated(!settings.IsRampActivated());
    });
}

void OnDeviceClock(CommandContext &context)
{
    CKestoAutoSettings settings = context.data.currentSettings();
    DeviceClock clock;
    const auto readState = [&](CKestoAutoProtocol &protocol) {
        protocol.ReadDeviceCurrentConfiguration(settings);
        clock = readClock(protocol);
    };
    context.read(readState);
    context.data.currentSettings() = settings;
    context.hold.resume();
    if (settings.IsOnline())
        return showBothClocks(context, clock.time);

    SetHourDlg dialog(clock.time, clock.twelveHours, context.dialogParent());
    if (!context.accepts(dialog))
        return;
    const RunningTime chosen = dialog.runningTime();
    const bool twelveHours = dialog.getAMPM();
    if (!context.ConfirmDeviceChange(text(Txt::WarningYouAreAboutToChangeDevice),
                                     chosen.now().FormatDateTime(true)))
        return;
    context.change([&](CKestoAutoProtocol &protocol) {
        readState(protocol); // the patient may have begun his therapy
        if (!settings.IsOnline())
            protocol.WriteDeviceDateTime(chosen.now(), twelveHours);
    });
    if (!settings.IsOnline())
        return;
    context.hold.resume();
    showBothClocks(context, clock.time);
}

void OnDataConfiguration(CommandContext &context)
{
    using Erase = CDeviceDataConfigurationDlg::Erase;
    CDeviceDataConfigurationDlg dialog(context.dialogParent());
    if (!context.accepts(dialog))
        return;
    const Erase choice = dialog.eraseMode();
    const bool isErased = choice == Erase::NewPatient
                              ? enterNewPatient(context)
                              : eraseSessions(context, choice == Erase::SessionsAndGlobalData);
    if (!isErased)
        return;
    context.oweNothing();
    context.data.DestroySessions();
    context.readSettings();
    context.ShowOperationDone();
}
