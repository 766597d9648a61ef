#include "plugin/live/commands/real_curve_settings.h"
#include "plugin/live/signals/real_curve_page.h"
#include "tests/support/gallery/gallery.h"
#include "tests/support/simulation/sample_therapy.h"
#include "tests/support/stored_night.h"

namespace gallery
{

namespace
{

StoredNight lastNight(DeviceType type)
{
    const DeviceDescription device = sampleTherapy(type, {2024, 3, 17}, 10);
    return {device, device.sessions.back()};
}

template <DeviceType type>
QWidget *storedSession()
{
    static const StoredNight night = lastNight(type);
    auto *page = new CDisplaySessionView(night.dataSet, 2057);
    page->setMinimumSize(915, 630);
    night.showOn(*page);
    return page;
}

QWidget *realCurves()
{
    static const StoredNight night = lastNight(DeviceType::Bilevel2720);
    auto *page = new Page_RealCurveView(night.dataSet);
    page->setMinimumSize(915, 630);
    return page;
}

void realCurveSettings(QWidget *parent)
{
    const CKestoAutoSettings settings(DeviceType::Bilevel2720);
    CBrivoBilevelRealCurvesSettings(settings, settings, parent).exec();
}

} // namespace

std::vector<Page> sessionPages()
{
    return {{"auto-session", storedSession<DeviceType::Auto2700>},
            {"bilevel-session", storedSession<DeviceType::Bilevel2720>},
            {"real-curves", realCurves}};
}

std::vector<Box> realCurveDialogs()
{
    return {{"real-curve-settings", realCurveSettings}};
}

} // namespace gallery
