#include "plugin/live/view/device_view.h"

#include "common/controls/dialogs/message_boxes.h"
#include "plugin/live/commands/real_curve_settings.h"
#include "plugin/live/commands/view_capture.h"
#include "plugin/live/signals/real_curve_page.h"
#include "plugin/settings/rules/settings_edit.h"

// How the view shows the running curves of a bilevel device, and how the worker reads them.

using namespace std::chrono_literals;

namespace
{

/// The mode brings pressures of its own, which are shown first. False when the user would rather not.
bool switchToBpap(CommandContext &context)
{
    MsgDlg question(context.dialogParent());
    question.preferCancel();
    const BoxResult answer = question.DoModal(Txt::Warning, text(Txt::TheDeviceIsNotInBPAPMode),
                                              text(Txt::SetModeBPAP), " ", Buttons::YesNo);
    context.requireWindow();
    if (answer != BoxResult::Yes)
        return false;
    if (!context.data.currentSettings().IsBilevel())
        return true; // an auto-CPAP device has no such mode
    context.readSettings();
    context.hold.resume();
    const CKestoAutoSettings before = context.data.currentSettings(); // which may change under the question
    SettingsEdit edit(before, context.data.defaultSettings());
    edit.setMode(SettingsEdit::Mode::Bpap);
    if (!context.confirmSettings(before, edit.result(), before))
        return false;
    context.writeSettings(before, edit.result());
    return true;
}

} // namespace

void CKestoAutoDevice::OnShowRealCurves(CommandContext &context)
{
    context.requireSameDevice();
    context.hold.resume();
    if (!m_data.currentSettings().IsModeBilevel() && !switchToBpap(context))
        return;
    if (!m_realCurvePage) {
        m_realCurvePage = new Page_RealCurveView(m_data, this);
        connect(m_realCurvePage, &Page_RealCurveView::settingsRequested, this, [this] {
            run([this](CommandContext &open) { OnRealCurveSettings(open, m_realCurvePage->dialogCorner()); });
        });
        connect(m_realCurvePage, &Page_RealCurveView::captureRequested, this,
                [this] { run([this](CommandContext &open) { OnScreenCapture(open, *m_realCurvePage); }); });
    }
    showLivePage(m_realCurvePage, RealCurves{m_data.currentSettings()});
    m_realCurvePage->PreparePage();
}

void LiveWorker::run(RealCurves &)
{
    releaseKey();
    RealCurveRecord record;
    m_protocol.ReadADCRealCurve(record.bytes);
    post(std::move(record));
    m_worker.wait(40ms);
}
