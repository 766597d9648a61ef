#include "gearbase/data/card/ram_file.h"

#include "common/foundation/files/stored_file.h"
#include "tests/support/plain_device.h"
#include "tests/support/simulation/memory_card.h"

#include <QTemporaryDir>
#include <benchmark/benchmark.h>

// A dump as large as its header can tell, full of sessions, is read, checked and split into them.
// It should take less than 0.3 seconds.

static void largestRamFile(benchmark::State &state)
{
    constexpr int nights = 2260;
    const QTemporaryDir folder;
    const QString path = folder.filePath("MEMORY.RAM");
    const QByteArray file = dumpFile(describeNights(DeviceType::Auto2700, nights, {2024, 3, 7, 0, 0, 0}));
    writeWholeFile(path, file);
    for (auto _ : state) {
        CRAMFileLoader loader;
        PlainDeviceData data;
        if (loader.OpenReadFile(path) != CRAMFileLoader::RES_LOADER::Ok ||
            loader.ControlChecksum() != CRAMFileLoader::RES_LOADER::Ok ||
            loader.LoadHeader() != CRAMFileLoader::RES_LOADER::Ok ||
            loader.LoadData(data) != CRAMFileLoader::RES_LOADER::Ok || data.SortSessionFromDLD() != nights)
            state.SkipWithError("the dump was not read");
    }
    state.counters["bytes"] = static_cast<double>(file.size());
}
BENCHMARK(largestRamFile)->Unit(benchmark::kMillisecond);
