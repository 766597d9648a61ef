#include "plugin/live/service/maintenance.h"

#include "gearbase/dialogs/device/access_code.h"
#include "gearbase/dialogs/device/maintenance_dialogs.h"
#include "gearbase/dialogs/device/stack_dialog.h"
#include "plugin/live/commands/command_context.h"
#include "plugin/live/service/calibration_dialog.h"
#include "plugin/live/service/preparation.h"

namespace
{

/// The stacks of humidifier and accessories are the two halves of one answer.
void ReadInfoErrorStacks(CommandContext &context)
{
    context.data.ClearInfoErrorStacks();
    QByteArray attached, own;
    context.read([&](CKestoAutoProtocol &protocol) {
        protocol.ReadHumidifierErrorStack(attached);
        protocol.ReadInfoErrorStack(own);
    });
    context.data.SetHHErrorsFromBuffer(attached);
    context.data.SetAccessoriesErrorsFromBuffer(attached);
    context.data.SetInfosErrorsFromBuffer(own);
}

void carryOut(CommandContext &context, CBDDSAV::Choice choice)
{
    switch (choice) {
    case CBDDSAV::Choice::None:
        return;
    case CBDDSAV::Choice::Stacks:
        return showStacks(context);
    case CBDDSAV::Choice::Calibration:
        return OnCalibration(context);
    case CBDDSAV::Choice::SerialNumber:
        return EditSerialNumberAndCounter(context);
    case CBDDSAV::Choice::Setup:
        if (DeviceSetup(context))
            context.tell(text(Txt::TheSetupIsFinished));
    }
}

} // namespace

void OnMaintenance(CommandContext &context, const std::function<void()> &returnToPanel)
{
    if (!askAccessCode(AccessCode::Maintenance, context.dialogParent()) ||
        !context.ConfirmDeviceChange(text(Txt::WarningYouAreAboutToChangeDevice), " "))
        return;
    CBDDSAV menu(context.dialogParent());
    while (context.accepts(menu)) {
        if (menu.choice() != CBDDSAV::Choice::None)
            returnToPanel();
        carryOut(context, menu.choice());
        context.beginAnew();
    }
}

void showStacks(CommandContext &context)
{
    bool isRead = false;
    try {
        ReadInfoErrorStacks(context);
        isRead = true;
    } catch (const ProtocolException &error) {
        if (isLinkFailure(error))
            throw;
        context.tellFailure(error.message());
    }
    CKestoInfosErrorsDlg dialog(context.data, context.dialogParent(), isRead);
    context.accepts(dialog);
}
