#include "plugin/device/download/download_data.h"
#include "tests/support/drawn_recording.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <numbers>

// A night of ten hours should be prepared within a second, and analysed within another one.

namespace
{

constexpr int seconds = 10 * 3600;

/// Every two minutes an apnoea with a desaturation.
ChannelSpec::Samples samplesOf(const QString &code, int rate)
{
    ChannelSpec::Samples samples(static_cast<std::size_t>(seconds * rate));
    for (std::size_t i = 0; i < samples.size(); ++i) {
        const double second = static_cast<double>(i) / rate, inTurn = std::fmod(second, 120);
        const bool breathes = inTurn < 90, breathesIn = breathes && std::fmod(second, 4) < 2;
        int &sample = samples[i];
        if (code == "FLW" || code == "THO" || code == "ABD")
            sample = 100 + (breathes ? static_cast<int>(60 * std::sin(std::numbers::pi * second / 2)) : 0);
        else if (code == "DET")
            sample = (inTurn >= 100 ? 0x04 : 0) | (breathesIn ? 0x60 : 0);
        else if (code == "SPO")
            sample = inTurn < 20 ? 88 : 96;
        else if (code == "PRE")
            sample = 80;
        else if (code == "LK")
            sample = second < 1200 ? 21 : 20;
        else if (code == "POS")
            sample = 1;
    }
    return samples;
}

const CChannelSpecManager::Channels &night()
{
    static const CChannelSpecManager::Channels channels = [] {
        CChannelSpecManager recording;
        for (const auto &[key, shape] : ChannelSpec::DefaultChannelMap())
            if (shape.GetName() != ChannelSpec::GetPulseCH_Name())
                addDrawnChannel(recording, shape.GetName(), shape.rate(),
                                samplesOf(shape.GetName(), shape.rate()));
        return recording.GetChannelList();
    }();
    return channels;
}

std::unique_ptr<CKestoAutoData> loadedNight()
{
    auto data = std::make_unique<CKestoAutoData>();
    data->SetDeviceType(DeviceType::Auto2700);
    auto settings = std::make_unique<CKestoAutoSettings>();
    settings->SetDate(CMyOleDateTime(2024, 3, 1, 12, 0, 0));
    data->AddSettings(std::move(settings));
    for (const ChannelSpec &channel : night())
        data->GetChannelMgr().AddChannel(channel);
    return data;
}

void prepareNight(benchmark::State &state)
{
    const AnalyzeParameters parameters;
    for (auto _ : state) {
        state.PauseTiming();
        auto data = loadedNight();
        state.ResumeTiming();
        if (!data->ProcessHDData(parameters) || data->GetAllEvents().size() < 500)
            state.SkipWithError("the events are not there");
        state.PauseTiming();
        data.reset();
        state.ResumeTiming();
    }
}
BENCHMARK(prepareNight)->Unit(benchmark::kMillisecond);

void analyseNight(benchmark::State &state)
{
    const auto data = loadedNight();
    data->ProcessHDData(AnalyzeParameters());
    for (auto _ : state)
        if (!data->DoAutoAnalysis(AlgoAdvParameters()))
            state.SkipWithError("not analysed");
}
BENCHMARK(analyseNight)->Unit(benchmark::kMillisecond);

} // namespace
