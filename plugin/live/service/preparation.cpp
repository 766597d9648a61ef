#include "plugin/live/service/preparation.h"

#include "gearbase/dialogs/device/clock_dialog.h"
#include "gearbase/dialogs/device/maintenance_dialogs.h"
#include "plugin/live/commands/command_context.h"
#include "plugin/live/commands/device_records.h"
#include "plugin/live/link/device_identity.h"

namespace
{

using Erasure = CKestoAutoProtocol::Erasure;
constexpr char noInventoryNumber[] = "0000000000";

/// Reads the device again however `sequence` ends: the next write must not bring back what it has erased.
bool changeDevice(CommandContext &context, const std::function<bool()> &sequence)
{
    const auto readAgain = [&context] {
        context.readIdentity();
        context.readSettings();
    };
    bool isFinished = false;
    try {
        isFinished = sequence();
        context.oweNothing();
    } catch (const ProtocolException &error) {
        if (!isLinkFailure(error))
            readAgain();
        throw;
    } catch (const LinkHold::Cancelled &) {
        readAgain();
        throw;
    }
    readAgain();
    context.hold.resume();
    return isFinished;
}

/// After it the device may not know its own number any more: the steps behind it go by the one it has then.
bool stopEraseAndSetClock(CommandContext &context, Erasure what)
{
    CKestoAutoSettings settings = context.data.currentSettings();
    DeviceClock clock;
    QString serialNumber;
    const auto stopAndErase = context.onSameDevice([&](CKestoAutoProtocol &protocol) {
        readAllSettings(protocol, settings);
        settings.SetOnline(false);
        protocol.WriteConfiguration(settings);
        protocol.WriteUserConfig(settings);
        protocol.EraseCommand(what);
    });
    context.changeWithoutCheck([&](CKestoAutoProtocol &protocol) {
        stopAndErase(protocol);
        serialNumber = protocol.ReadSerialNumber();
        clock = readClock(protocol);
    });
    context.data.SetSerialNumber(serialNumber);
    SetHourDlg dialog(clock.time, false, context.dialogParent());
    if (!context.accepts(dialog))
        return false;
    const RunningTime chosen = dialog.runningTime();
    context.change([=](CKestoAutoProtocol &protocol) { protocol.WriteDeviceDateTime(chosen.now(), false); });
    return true;
}

struct SerialNumberAndHourMeter {
    QString serialNumber;
    int hours, minutes;
};

/// None when they stay as they are: else whoever only looks takes the minutes from the hour meter.
std::optional<SerialNumberAndHourMeter> askSerialNumberAndHourMeter(CommandContext &context)
{
    int hours = 0, minutes = 0;
    context.read([&](CKestoAutoProtocol &protocol) { protocol.ReadHourMeter(hours, minutes); });
    CDlgSNandCounterChange dialog(context.data.GetSerialNumber(), static_cast<std::uint32_t>(hours),
                                  context.dialogParent());
    if (!context.accepts(dialog))
        return {};
    const int chosenHours = static_cast<int>(dialog.GetCounterH());
    const bool keepsHours = chosenHours == hours;
    const bool keepsNumber = dialog.GetSerialNumber() == context.data.GetSerialNumber().trimmed();
    if ((keepsHours && keepsNumber) ||
        !context.ConfirmDeviceChange(text(Txt::WarningYouAreAboutToChangeDevice), " "))
        return {};
    return SerialNumberAndHourMeter{dialog.GetSerialNumber(), chosenHours, keepsHours ? minutes : 0};
}

void write(CommandContext &context, const SerialNumberAndHourMeter &chosen)
{
    context.change([&](CKestoAutoProtocol &protocol) {
        // Sent once only: when its answer is lost, the device may have its new number already. No repetition
        // behind it looks for the old one.
        protocol.setRepeatCheck({});
        protocol.SetSpecificTryCount(1);
        try {
            protocol.WriteSerialNumber(chosen.serialNumber);
        } catch (const ProtocolException &) {
            if (protocol.ReadSerialNumber() != chosen.serialNumber.trimmed())
                throw;
        }
    });
    context.data.SetSerialNumber(chosen.serialNumber); // the next change asks for it
    context.change(
        [&](CKestoAutoProtocol &protocol) { protocol.WriteHourMeter(chosen.hours, chosen.minutes); });
}

void writeInventoryNumber(CommandContext &context, const QString &number)
{
    context.change([&](CKestoAutoProtocol &protocol) { protocol.WriteInventoryNumber(number); });
}

bool enterReferenceAndResetUnit(CommandContext &context)
{
    const std::optional<QString> reference = askPatientReference(context);
    if (!reference)
        return false;
    prepareForNewPatient(context, *reference);
    CKestoAutoSettings settings = context.data.currentSettings();
    context.change([&](CKestoAutoProtocol &protocol) {
        protocol.ReadDeviceUserSettings(settings);
        settings.SetPressureUnit(CPAP_PRESSURE_UNIT::CmH2O);
        protocol.WriteUserConfig(settings);
    });
    context.data.currentSettings() = settings;
    return true;
}

} // namespace

bool PrepareForShipping(CommandContext &context)
{
    return changeDevice(context, [&context] {
        if (!stopEraseAndSetClock(context, Erasure::InfoErrorStack))
            return false;
        if (const auto chosen = askSerialNumberAndHourMeter(context))
            write(context, *chosen);
        const std::optional<QString> number = askInventoryNumber(context, noInventoryNumber);
        if (!number)
            return false;
        writeInventoryNumber(context, *number);
        return enterReferenceAndResetUnit(context);
    });
}

bool DeviceSetup(CommandContext &context)
{
    if (!context.ConfirmDeviceChange(text(Txt::AllTheDataWillBeErasedAnd), " ",
                                     CommandContext::Change::Erases))
        return false;
    context.data.DestroySessions();
    return changeDevice(context, [&] {
        if (!stopEraseAndSetClock(context, Erasure::Everything))
            return false;
        writeInventoryNumber(context, noInventoryNumber);
        return enterReferenceAndResetUnit(context);
    });
}

void EditSerialNumberAndCounter(CommandContext &context)
{
    if (const auto chosen = askSerialNumberAndHourMeter(context))
        changeDevice(context, [&] {
            write(context, *chosen);
            return true;
        });
}
