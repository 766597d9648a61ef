#include "plugin/live/signals/real_curve_page.h"
#include "tests/support/simulation/sample_therapy.h"
#include "tests/support/stored_night.h"

#include <benchmark/benchmark.h>

namespace
{

/// From the last byte of a night of twelve hours to its picture: less than 0.3 s, and the window should not
/// stall for more than 0.1 s.
void drawStoredNight(benchmark::State &state, DeviceType type)
{
    const DeviceDescription device = sampleTherapy(type, {2024, 3, 17}, 10);
    TherapySession session = device.sessions.back();
    for (std::size_t minute = 0; session.minutes.size() < 12 * 60; ++minute)
        session.minutes.push_back(TherapyMinute(session.minutes[minute]));
    const StoredNight night(device, session);
    CDisplaySessionView page(night.dataSet, 2057);
    page.resize(1700, 900);
    for (auto _ : state) {
        night.showOn(page);
        benchmark::DoNotOptimize(page.grab());
    }
}
BENCHMARK_CAPTURE(drawStoredNight, auto, DeviceType::Auto2700) -> Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(drawStoredNight, bilevel, DeviceType::Bilevel2720)->Unit(benchmark::kMillisecond);

/// One record and its picture, with plots and strips nearly full: less than the 40 ms between two records.
void drawRealCurves(benchmark::State &state)
{
    const CKestoAutoData data;
    Page_RealCurveView page(data);
    page.resize(1700, 900);
    page.show(); // a hidden page would be resized, and so emptied, by every grab
    int count = 0;
    const auto next = [&] { page.OnWorkerData(RealCurveRecord{QByteArray(20, char(60 + ++count % 70))}); };
    while (count < 13200)
        next();
    for (auto _ : state) {
        next();
        benchmark::DoNotOptimize(page.grab());
    }
}
BENCHMARK(drawRealCurves)->Iterations(100)->Unit(benchmark::kMillisecond);

} // namespace
