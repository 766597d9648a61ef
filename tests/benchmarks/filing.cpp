#include "common/foundation/patient/patient_record.h"
#include "gearbase/data/download/device_data.h"
#include "tests/app/patients/downloads.h"

#include <QDir>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

namespace
{

/// A year of nights for a patient who has some earlier downloads of that length.
void fileAYear(benchmark::State &state)
{
    const DeviceDescription device = describeNights(DeviceType::Auto2700, 365, {2024, 3, 1, 22, 0, 0});
    const auto earlier = static_cast<int>(state.range(0));
    for (auto _ : state) {
        state.PauseTiming();
        const QTemporaryDir root;
        CSLDataPatient patient("P1", root.path());
        patient.Save(false);
        CKVOMainDoc document([&] { return root.path(); });
        ToTheFirstPatient questions;
        for (int i = 0; i < earlier; ++i) {
            DeviceDescription before = device;
            before.sessions.resize(before.sessions.size() - static_cast<std::size_t>(earlier - i));
            ImportDownload(document, readDevice(before), questions);
        }
        document.clearPatient();
        const auto download = readDevice(device);
        if (download->GetSessionCount() != 365)
            state.SkipWithError("not a year of nights");
        state.ResumeTiming();
        if (ImportDownload(document, download, questions) != FilingResult::Filed)
            state.SkipWithError("not filed");
    }
}
BENCHMARK(fileAYear)->ArgName("earlier")->Arg(0)->Arg(10)->Unit(benchmark::kMillisecond);

} // namespace
