#include "tests/support/gallery/example_charts.h"

#include <benchmark/benchmark.h>

namespace
{

/// Ten thousand days, all selected, of which so many hold a value: filled and painted with all in view.
void fillAndPaintCalendar(benchmark::State &state)
{
    const CCurve hours = example::compliance(int(state.range(0)))->chartData().curves.all().front();
    const auto graph = example::compliance(10000);
    graph->resize(1600, 150);
    graph->show();
    for (auto _ : state) {
        graph->ResetGraph();
        graph->AddCurve(hours);
        graph->SelectAllItems();
        graph->grab();
    }
}
BENCHMARK(fillAndPaintCalendar)->Arg(30)->Arg(10000)->Unit(benchmark::kMillisecond);

/// One step of the bar under four bands of ten thousand days.
void scrollProfiles(benchmark::State &state)
{
    const auto bands = example::profiles(10000);
    for (const auto &band : bands)
        band->resize(1600, 200);
    int first = 5000;
    for (auto _ : state) {
        for (const auto &band : bands) {
            band->setFirstDay(first);
            band->grab();
        }
        first = 5000 + (first + 1) % 100;
    }
}
BENCHMARK(scrollProfiles)->Unit(benchmark::kMillisecond);

} // namespace
