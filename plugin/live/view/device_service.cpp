#include "plugin/live/view/device_view.h"

#include "plugin/live/pages/download_page.h"
#include "plugin/live/pages/panel_page.h"
#include "plugin/live/service/hidden_options.h"
#include "plugin/live/service/maintenance.h"

// The keys behind which technicians and developers find their menus. They work on every page.

void CKestoAutoDevice::runExpertKey(ExpertKey key)
{
    switch (key) {
    case ExpertKey::Maintenance:
        run([this](CommandContext &context) { OnMaintenance(context, [&] { returnToPanel(context); }); });
        break;
    case ExpertKey::HiddenOptions:
        run([this](CommandContext &context) { showHiddenOptions(context); });
        break;
    case ExpertKey::ExpertSettings:
        run([this](CommandContext &context) { askPolygraphCode(context); });
        break;
    }
}

void CKestoAutoDevice::showHiddenOptions(CommandContext &context)
{
    if (!m_hiddenOptionsUnlocked && !unlockHiddenOptions(context))
        return;
    m_hiddenOptionsUnlocked = true;
    const AfterOptions next = OnHiddenOptions(context, [&] { returnToPanel(context); });
    if (next == AfterOptions::Sampling) {
        OnShowSampling(context);
    } else if (next == AfterOptions::Download && shownPage() != m_downloadPage) {
        returnToPanel(context);
        beginReading(context.hold);
    }
}

void CKestoAutoDevice::returnToPanel(CommandContext &context)
{
    if (shownPage() == m_panel)
        return;
    const bool mayLeave = shownPage()->mayLeave();
    context.requireWindow();
    if (!mayLeave)
        throw LinkHold::Cancelled();
    showPanel();
    context.requireWindow();
}
