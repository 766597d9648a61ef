#include "common/graphs/calendars/night_calendar.h"

#include "tests/support/gallery/believable_nights.h"

#include <QScrollBar>
#include <benchmark/benchmark.h>

namespace
{

/// 120 nights of use, after that many days without.
void fillAndSelectNights(benchmark::State &state)
{
    CNightCalendar calendar;
    setPressureScale(calendar);
    calendar.resize(1000, 750);
    calendar.show();
    const CMyOleDateTime early =
        CMyOleDateTime(2024, 1, 1, 22, 0, 0) - CMyOleDateTimeSpan(double(state.range(0)));
    for (auto _ : state) {
        calendar.ResetGraph();
        calendar.AddItem({early, 1.0, 8});
        addBelievableNights(calendar, 120);
        calendar.SelectAllItems();
        benchmark::DoNotOptimize(calendar.grab());
    }
}
BENCHMARK(fillAndSelectNights)->Arg(0)->Arg(10000)->Unit(benchmark::kMillisecond);

void scrollThroughNights(benchmark::State &state)
{
    CNightCalendar calendar;
    setPressureScale(calendar);
    addBelievableNights(calendar, int(state.range(0)));
    calendar.resize(1000, 750);
    calendar.show();
    auto *bar = calendar.findChild<QScrollBar *>();
    for (auto _ : state) {
        bar->setValue((bar->value() + 1) % bar->maximum());
        benchmark::DoNotOptimize(calendar.grab());
    }
}
BENCHMARK(scrollThroughNights)->Arg(120)->Arg(3650)->Unit(benchmark::kMillisecond);

} // namespace
