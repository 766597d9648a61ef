#include "plugin/device/protocol/answer_lengths.h"
#include "plugin/device/protocol/device_protocol.h"
#include "plugin/live/link/download_image.h"
#include "tests/support/simulation/simulated_device.h"
#include "wirelink/rs232_link.h"

#include <benchmark/benchmark.h>

#include <thread>

using namespace std::chrono_literals;

// Copying the memory of a device, as the live window does it. "CPU" counts this side of the line only.

namespace
{

void readMemory(benchmark::State &state, int bytesPerSecond, std::chrono::milliseconds pause)
{
    DeviceDescription description = describeNights(DeviceType::Auto2700, 5, {2024, 3, 9, 22, 30, 0});
    description.ringWords = static_cast<std::uint32_t>(state.range(0)) * 1024;
    const SimulatedDevice device(description, {.bytesPerSecond = bytesPerSecond});
    const auto link = std::make_shared<CRS232Link>(CSerialLink::EXT, device.port(), 115200);
    link->Open();
    CKestoAutoProtocol protocol;
    protocol.SetSerialLink(link);
    protocol.SetDeviceType(DeviceTypeSWtoHW(description.type));
    protocol.SetDeviceDictionnary(GetCommandDictionary(description.type));
    for (auto _ : state) {
        DownloadImage image = DownloadImage::begin(protocol);
        while (!image.isComplete()) {
            std::this_thread::sleep_for(pause);
            image.readBlock(protocol);
        }
        if (image.bytes() != device.memory().download())
            state.SkipWithError("the memory was not read");
        state.counters["bytes"] = static_cast<double>(image.bytes().size());
    }
}

/// At the speed of a bridge: less than 5 % of the time should be CPU.
void download(benchmark::State &state)
{
    readMemory(state, 92160, 100ms);
}
BENCHMARK(download)->Arg(64)->Unit(benchmark::kMillisecond)->UseRealTime();

/// As fast as both sides can: four times the memory should take four times as long.
void downloadWithoutWaiting(benchmark::State &state)
{
    readMemory(state, 0, 0ms);
}
BENCHMARK(downloadWithoutWaiting)->Arg(512)->Arg(2048)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace
