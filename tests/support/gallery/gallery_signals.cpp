#include "tests/support/gallery/gallery.h"

#include "plugin/device/download/download_data.h"
#include "plugin/live/signals/polygraph_page.h"
#include "plugin/live/signals/sampling_page.h"
#include "tests/support/simulation/sleeper.h"

using namespace std::chrono_literals;

namespace
{

/// At its final size, since a change of size empties running plots.
template <typename Page>
Page *pageOf(DeviceType type)
{
    const auto data = std::make_shared<CKestoAutoData>();
    data->SetDeviceType(type);
    auto *page = new Page(*data);
    QObject::connect(page, &QObject::destroyed, [data] {});
    page->setFixedSize(915, 630);
    return page;
}

QWidget *polygraph(DeviceType type)
{
    auto *page = pageOf<Page_RLTView>(type);
    page->StartAcquisition({});
    for (int block = 0; block < 11; ++block)
        page->OnWorkerData(RealTimeBlock{Sleeper{type}.block(7 + block, block * Sleeper::blockTime)});
    return page;
}

QWidget *stream(DeviceType type)
{
    auto *page = pageOf<Page_SamplingView>(type);
    page->StartAcquisition(10);
    for (int frame = 0; frame < 580; ++frame)
        page->OnWorkerData(StreamedFrame{Sleeper{type}.frame(frame, 40s + frame * 100ms)});
    return page;
}

QWidget *polledSamples()
{
    auto *page = pageOf<Page_SamplingView>(DeviceType::Auto2700);
    page->StartAcquisition({});
    for (int sample = 0; sample < 760; ++sample)
        page->OnWorkerData(PolledSample{Sleeper().sample(sample * 20ms)});
    return page;
}

} // namespace

std::vector<gallery::Page> gallery::signalPages()
{
    return {{"polygraph", [] { return polygraph(DeviceType::Auto2700); }},
            {"polygraph-bilevel", [] { return polygraph(DeviceType::Bilevel2720); }},
            {"stream", [] { return stream(DeviceType::Auto2700); }},
            {"stream-bilevel", [] { return stream(DeviceType::Bilevel2720); }},
            {"polled-samples", polledSamples}};
}
