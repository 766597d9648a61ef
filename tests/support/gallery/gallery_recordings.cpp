#include "gearbase/analysis/recording/channel_dialog.h"
#include "gearbase/analysis/recording/signal_views.h"
#include "tests/support/gallery/gallery.h"
#include "tests/support/opened_recording.h"

namespace gallery
{

namespace
{

class Polygraphy : public QWidget
{
public:
    explicit Polygraphy(DeviceType type) : m_opened(type, {roughNight(type, Sensors::Polygraph, 70)})
    {
        setFixedSize(m_opened.page->size());
        m_opened.page->setParent(this);
        findChild<PVarnSignalsView *>()->centreOn(50 * 60);
    }

private:
    OpenedRecording m_opened;
};

void channels(QWidget *parent)
{
    const OpenedRecording opened(DeviceType::Auto2700,
                                 {roughNight(DeviceType::Auto2700, Sensors::Polygraph, 20)});
    const CChannelSpecManager::Channels &channels = opened.data->GetChannelMgr().GetChannelList();
    for (const ChannelSpec &channel : channels)
        sample(channel.GetDisplayNameAndUnit());
    ChannelDialog(channels, *SignalsView::m_pPresentation, parent).exec();
}

} // namespace

std::vector<Page> recordingPages()
{
    return {{"polygraphy-auto", [] { return new Polygraphy(DeviceType::Auto2700); }},
            {"polygraphy-bilevel", [] { return new Polygraphy(DeviceType::Bilevel2720); }}};
}

std::vector<Box> recordingDialogs()
{
    return {{"signal-channels", channels}};
}

} // namespace gallery
