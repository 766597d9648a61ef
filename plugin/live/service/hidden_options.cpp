#include "plugin/live/service/hidden_options.h"

#include "common/controls/dialogs/message_boxes.h"
#include "common/foundation/files/stored_file.h"
#include "gearbase/dialogs/device/access_code.h"
#include "gearbase/dialogs/device/maintenance_dialogs.h"
#include "plugin/live/commands/command_context.h"
#include "plugin/live/commands/settings_commands.h"
#include "plugin/live/link/device_identity.h"
#include "plugin/live/service/command_console.h"
#include "plugin/live/service/listing_box.h"
#include "plugin/live/service/maintenance.h"
#include "plugin/live/service/motor_dialog.h"
#include "plugin/live/service/preparation.h"

#include <QFileDialog>

namespace
{

using Option = CDlgHiddenOptions::Option;
constexpr int listedEntries = 10, listedValues = 11;

void prepareForShipping(CommandContext &context)
{
    MsgDlg question(context.dialogParent());
    question.preferCancel(); // it erases the sessions
    const BoxResult answer = question.DoModal(Txt::Warning, text(Txt::AllTheDataWillBeErasedAnd),
                                              text(Txt::ConfirmShipping), {}, Buttons::OkCancel);
    context.requireWindow();
    if (answer == BoxResult::Ok && PrepareForShipping(context))
        context.tell(text(Txt::TheSetupIsFinished));
}

/// Newest first, round the ring; the mode bytes of an auto-CPAP device in the order of the record.
QString stackListing(const SettingsStack &stack, const QByteArray &bytes, bool isBilevel)
{
    constexpr int modeAt = 8, modeMemoryAt = 9;
    QString listing;
    for (int line = 1, entry = stack.newest; line <= listedEntries; ++line) {
        listing += QString::number(line);
        for (int i = 0; i < listedValues; ++i) {
            const auto value = static_cast<std::uint8_t>(bytes.at(entry * stack.entryWords + i));
            const bool isMode = !isBilevel && (i == modeAt || i == modeMemoryAt);
            listing += formatText(QStringLiteral("\t%02X"), isMode ? modeBitsFromDevice(value) : value);
        }
        listing += '\n';
        entry = (entry == 0 ? stack.count : entry) - 1;
    }
    return listing;
}

void listLastSettings(CommandContext &context)
{
    SettingsStack stack;
    QByteArray bytes;
    context.read([&](CKestoAutoProtocol &protocol) {
        stack = protocol.ReadSettingsStackData();
        if (stack.newest < stack.count && stack.entryWords >= listedValues)
            bytes = readDataBytes(
                protocol, {static_cast<std::uint32_t>(stack.count * stack.entryWords), stack.address});
    });
    if (bytes.isEmpty())
        return context.tell(text(Txt::OperationFailed));
    ListingBox listing(stackListing(stack, bytes, isBilevel(context.data.GetDeviceType())),
                       context.dialogParent());
    context.accepts(listing);
}

/// Nothing of the file reaches the device.
void OnSendRAMCopy(CommandContext &context)
{
    const QString path =
        QFileDialog::getOpenFileName(context.dialogParent(), {}, "RAWdata.RAM", text(Txt::RamFiles));
    context.requireWindow();
    if (path.isEmpty())
        return;
    try {
        readWholeFile(path);
    } catch (const FileError &) {
        return context.tell(formatText(Txt::UnableToOpenFile, path));
    }
    context.read([](CKestoAutoProtocol &protocol) { protocol.ReadSRAMSizeAdr(); });
    context.ShowOperationDone();
}

/// None: the menu comes back.
std::optional<AfterOptions> carryOut(CommandContext &context, Option option)
{
    switch (option) {
    case Option::Shipping:
        prepareForShipping(context);
        break;
    case Option::Stacks:
        showStacks(context);
        break;
    case Option::Download:
        return AfterOptions::Download;
    case Option::Advanced:
        return EditAdvancedSettings(context) ? std::optional(AfterOptions::Nothing) : std::nullopt;
    case Option::Sampling:
        return AfterOptions::Sampling;
    case Option::Console:
        OnSendRSCommand(context);
        break;
    case Option::NoWait:
        context.tell(text(Txt::UnusedOption));
        break;
    case Option::Motor:
        OnMotorParameters(context);
        break;
    case Option::LastSettings:
        listLastSettings(context);
        break;
    case Option::RamCopy:
        OnSendRAMCopy(context);
        break;
    }
    return {};
}

} // namespace

bool unlockHiddenOptions(CommandContext &context)
{
    const bool isRight = askAccessCode(AccessCode::HiddenOptions, context.dialogParent());
    context.requireWindow();
    if (isRight)
        context.tell(text(Txt::HiddenOptionsActivated));
    return isRight;
}

AfterOptions OnHiddenOptions(CommandContext &context, const std::function<void()> &returnToPanel)
{
    for (;;) {
        CDlgHiddenOptions menu(context.dialogParent());
        if (!context.accepts(menu))
            return AfterOptions::Nothing;
        if (menu.option() != Option::NoWait && menu.option() != Option::Download)
            returnToPanel();
        if (const std::optional<AfterOptions> next = carryOut(context, menu.option()))
            return *next;
        context.beginAnew();
    }
}
