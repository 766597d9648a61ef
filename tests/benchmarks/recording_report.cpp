#include "gearbase/analysis/pages/report_writer.h"
#include "plugin/reports/recording/recording_groups.h"
#include "tests/support/recorded_patient.h"

#include <benchmark/benchmark.h>

// A polygraphy of ten hours with every channel and 60 apnoeas. It should be on the screen half a second
// after the click, and its report should follow an edit within a tenth.

namespace
{

RecorderCard tenHours()
{
    RecorderCard night{.blocks = 3600, .channels = {}};
    for (const auto &[key, shape] : ChannelSpec::DefaultChannelMap())
        night.channels.push_back({shape.GetName()});
    for (int second = 120; second < 36000; second += 600) {
        night.apnoeas.push_back({second, 20});
        night.desaturations.push_back({second + 25, 25});
    }
    return night;
}

struct Night : RecordedPatient {
    explicit Night(const benchmark::State &state)
        : RecordedPatient(static_cast<DeviceType>(state.range(0)), {tenHours()})
    {
    }

    void open()
    {
        restart();
        auto settings = std::make_unique<CKestoAutoSettings>(data->currentSettings());
        settings->SetDate(CMyOleDateTime(2024, 3, 1, 12, 0, 0));
        data->AddSettings(std::move(settings));
        if (analysis->load())
            std::abort();
        report();
    }
    void report() { UpdateReportContent(deviceWriter, cordixWriter, *analysis); }

    ReportContent device, cordix;
    ReportWriter deviceWriter{device}, cordixWriter{cordix};
};

void loadAndReportPolygraphy(benchmark::State &state)
{
    Night night(state);
    for (auto _ : state)
        night.open();
}
BENCHMARK(loadAndReportPolygraphy)->Arg(2700)->Arg(2720)->Iterations(5)->Unit(benchmark::kMillisecond);

/// The second argument: 0 adds an event, 1 a zone.
void reportAfterEdit(benchmark::State &state)
{
    Night night(state);
    night.open();
    std::vector<Event> scored;
    for (float second = 0; second < 36000; second += 60)
        scored.push_back(scoredEvent(EventClass::Hypopnoea, EventOrigin::Algorithm, second, 15));
    night.data->addEvents(scored);
    float start = 30;
    for (auto _ : state) {
        if (state.range(1) == 0)
            night.analysis->addEvent(EventClass::Apnoea, EventSubClass::Central, 0, start += 60, 15);
        else
            night.analysis->addZone(start += 60, 15);
        night.report();
    }
}
BENCHMARK(reportAfterEdit)
    ->ArgsProduct({{2700, 2720}, {0, 1}})
    ->Iterations(20)
    ->Unit(benchmark::kMillisecond);

} // namespace
