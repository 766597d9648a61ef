#include "tests/support/gallery/gallery.h"

#include "plugin/analysis/session_dialog.h"
#include "plugin/device/sessions/device_session.h"
#include "tests/support/simulation/sample_therapy.h"
#include "tests/support/small_week.h"

namespace gallery
{

namespace
{

template <DeviceType type>
void showSession(QWidget *parent)
{
    const auto data = downloadOf(sampleTherapy(type, {2024, 6, 30}, 10));
    SessionDialog(dynamic_cast<const DeviceSession &>(*data->GetSession(1)), data->currentSettings(), parent)
        .exec();
}

} // namespace

std::vector<Box> analysisDialogs()
{
    return {{"session", showSession<DeviceType::Auto2700>},
            {"session-bilevel", showSession<DeviceType::Bilevel2720>}};
}

} // namespace gallery
