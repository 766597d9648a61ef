#include "plugin/device/sessions/auto_period.h"
#include "plugin/device/sessions/bilevel_period.h"
#include "tests/support/simulation/session_record.h"

#include <benchmark/benchmark.h>

#include <memory>

namespace
{

constexpr int nightCount = 365;

struct AutoCpap {
    using Session = CKestoAutoSession;
    using Period = CKestoAutoAvSession;
    static constexpr DeviceType type = DeviceType::Auto2700;
};
struct Bilevel {
    using Session = CBrivoBilevelSession;
    using Period = CBrivoBilevelAvSession;
    static constexpr DeviceType type = DeviceType::Bilevel2720;
};

using Sessions = std::vector<std::unique_ptr<CKestoBaseSession>>;

std::vector<QByteArray> recordsOfAYear(DeviceType type)
{
    const DeviceDescription device = describeNights(type, nightCount, {2024, 6, 30, 0, 0, 0});
    std::vector<QByteArray> records;
    for (const TherapySession &session : device.sessions) {
        const SessionRecord record(session, device.settings, isBilevel(type));
        records.push_back(record.header(0) + record.minutes());
    }
    return records;
}

template <typename Family>
Sessions decodeAll(const std::vector<QByteArray> &records)
{
    Sessions sessions;
    for (const QByteArray &record : records)
        sessions.push_back(std::make_unique<typename Family::Session>(
            static_cast<int>(sessions.size()) + 1, record,
            SessionRecord::headerSize(isBilevel(Family::type)) / 2, Family::type, "VER   010900",
            COMPLIANCE_ORIGIN::DirectLink, 0));
    return sessions;
}

/// The statistics of each night and of the whole year.
template <typename Period>
struct Year {
    explicit Year(const Sessions &sessions) : nights(sessions.size())
    {
        std::vector<const CKestoAvgBaseSession *> all;
        for (std::size_t i = 0; i < nights.size(); ++i) {
            nights[i].ProcessAverageSession(std::vector<const CKestoBaseSession *>{sessions[i].get()});
            all.push_back(&nights[i]);
        }
        period.ProcessAverageSession(all);
    }
    std::vector<Period> nights;
    Period period;
};

template <typename Family>
void decodeAYearOfNights(benchmark::State &state)
{
    const auto records = recordsOfAYear(Family::type);
    for (auto _ : state) {
        const Sessions sessions = decodeAll<Family>(records);
        const Year<typename Family::Period> year(sessions);
        benchmark::DoNotOptimize(year.period.GetLeakOverflowPct());
    }
}

template <typename Family>
void chooseAnotherFilter(benchmark::State &state)
{
    const Sessions sessions = decodeAll<Family>(recordsOfAYear(Family::type));
    Year<typename Family::Period> year(sessions);
    bool excludeRamp = false;
    double pressure = 0, leak = 0;
    for (auto _ : state) {
        excludeRamp = !excludeRamp;
        year.period.Update_Events_Counters(excludeRamp, false, false, false);
        year.period.ProcessPercentiles(90, 90, pressure, leak);
        benchmark::DoNotOptimize(leak);
    }
}

BENCHMARK_TEMPLATE(decodeAYearOfNights, AutoCpap)->Unit(benchmark::kMillisecond);
BENCHMARK_TEMPLATE(decodeAYearOfNights, Bilevel)->Unit(benchmark::kMillisecond);
BENCHMARK_TEMPLATE(chooseAnotherFilter, AutoCpap);
BENCHMARK_TEMPLATE(chooseAnotherFilter, Bilevel);

} // namespace
