#include "plugin/live/view/device_view.h"

#include "common/foundation/files/profile_file.h"
#include "common/foundation/values/clock.h"
#include "gearbase/dialogs/device/access_code.h"
#include "gearbase/dialogs/device/maintenance_dialogs.h"
#include "plugin/live/link/device_identity.h"
#include "plugin/live/signals/polygraph_page.h"
#include "plugin/live/signals/sampling_page.h"
#include "plugin/settings/editor/settings_dialog.h"

// The view's commands for the polygraph and the sampling page.

namespace
{

/// By how much the device's clock is ahead; 0 when it has lost its time.
CMyOleDateTimeSpan readClockOffset(CommandContext &context)
{
    CMyOleDateTimeSpan offset;
    context.read([&](CKestoAutoProtocol &protocol) {
        const CMyOleDateTime now = Clock::now(), device = readClock(protocol).time;
        if (device.isSet())
            offset = device - now;
    });
    return offset;
}

/// The chart and a recording go on behind the dialog.
void editSettings(CommandContext &context)
{
    context.readSettings();
    const CKestoAutoSettings before = context.data.currentSettings();
    CKestoDlgSet dialog(before, context.data.defaultSettings(), nullptr, context.dialogParent());
    if (context.accepts(dialog))
        context.writeSettings(before, dialog.GetNewSettings());
}

} // namespace

void CKestoAutoDevice::OnShowRealTimeAcquisition(CommandContext &context)
{
    const CMyOleDateTimeSpan offset = readClockOffset(context);
    if (!m_polygraph) {
        m_polygraph = new Page_RLTView(m_data, this);
        connect(m_polygraph, &Page_RLTView::settingsRequested, this, [this] { run(editSettings); });
    }
    m_polygraph->StartAcquisition(offset);
    showLivePage(m_polygraph, RealTimeBuffer{m_data.currentSettings()});
}

/// The code opens nothing.
void CKestoAutoDevice::askPolygraphCode(CommandContext &context)
{
    if (isAutoCpap(m_data.GetDeviceType()))
        askAccessCode(AccessCode::Maintenance, context.dialogParent());
}

void CKestoAutoDevice::OnShowSampling(CommandContext &context)
{
    CDlgSetStreamingMode dialog(true, context.dialogParent());
    if (!context.accepts(dialog))
        return;
    context.requireSameDevice();
    if (!m_sampling)
        m_sampling = new Page_SamplingView(m_data, this);
    m_sampling->left(); // the hidden options can open it over itself, and over its recording
    context.requireWindow();
    if (dialog.IsStreamingMode()) {
        m_sampling->StartAcquisition(dialog.GetStreamingFrequency());
        showLivePage(m_sampling, Streaming{dialog.GetStreamingFrequency()});
    } else {
        m_sampling->StartAcquisition({});
        showLivePage(m_sampling, SamplePolling());
    }
}

void CKestoAutoDevice::storeDisplayChannels() const
{
    if (m_sampling)
        appProfile().setNumber("Display channel", "display", m_sampling->displayChannels());
}
