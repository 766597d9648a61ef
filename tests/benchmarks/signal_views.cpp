#include "gearbase/analysis/recording/signal_views.h"
#include "tests/support/opened_recording.h"
#include "tests/support/test_home.h"

#include <benchmark/benchmark.h>

// A polygraphy of ten hours on a screen of 1920 x 1080. It should be there 0.5 s after the click, follow an
// edit in 0.1 s, and turn a page in 16 ms.

namespace
{

struct TenHours {
    TenHours() { opened.page->resize(screen.size()); }
    void paint() { opened.page->render(&screen); }

    TestHome home;
    OpenedRecording opened{DeviceType::Auto2700, {roughNight(DeviceType::Auto2700, Sensors::Polygraph, 600)}};
    QPixmap screen{1900, 950};
};

void polygraphyOnScreen(benchmark::State &state)
{
    TenHours night;
    for (auto _ : state) {
        night.opened.reopen();
        night.opened.page->resize(night.screen.size());
        night.paint();
    }
}
BENCHMARK(polygraphyOnScreen)->Unit(benchmark::kMillisecond);

void polygraphyEdited(benchmark::State &state)
{
    TenHours night;
    float start = 0;
    for (auto _ : state) {
        night.opened.analysis->addEvent(EventClass::Apnoea, EventSubClass::Central, 0, start += 60, 15);
        night.paint();
    }
}
BENCHMARK(polygraphyEdited)->Unit(benchmark::kMillisecond);

/// By the seconds of a page.
void polygraphyPaged(benchmark::State &state)
{
    TenHours night;
    auto &view = *night.opened.page->findChild<PVarnSignalsView *>();
    const auto duration = static_cast<double>(state.range(0));
    night.paint();
    for (auto _ : state) {
        view.showPage({std::fmod(view.stretch().end(), 9 * 3600), duration});
        night.paint();
    }
}
BENCHMARK(polygraphyPaged)->Arg(30)->Arg(120)->Arg(300)->Arg(1800)->Unit(benchmark::kMillisecond);

} // namespace
