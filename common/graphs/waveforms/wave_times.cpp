#include "common/graphs/waveforms/wave_times.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <stdexcept>

namespace
{

constexpr int secondsPerDay = 86400;
constexpr double lastDay = 2958465; // 31 December 9999

} // namespace

int WaveTimes::Run::firstAtOrAfter(Instant instant) const
{
    if (instant <= start)
        return first;
    if (instant > at(end() - 1))
        return end();
    return first + static_cast<int>((instant - start + stepMs - 1) / stepMs);
}

WaveTimes::Instant WaveTimes::instant(const CMyOleDateTime &time)
{
    const bool isDate = time.isValid() && time.value() > 0 && time.value() <= lastDay;
    return isDate ? std::llround(time.value() * secondsPerDay) * 1000 : 0;
}

WaveTimes::Instant WaveTimes::instant(const CMilliSecDateTime &time)
{
    return instant(time.GetDt()) + time.GetMilliSecond();
}

CMilliSecDateTime WaveTimes::stamp(Instant instant)
{
    CMilliSecDateTime result;
    result.Dt() = CMyOleDateTime(static_cast<double>(instant / 1000) / secondsPerDay);
    result.IncMilliSeconds(static_cast<int>(instant % 1000));
    return result;
}

void WaveTimes::append(const CMilliSecDateTime &first, int stepMs, int count, bool enabled)
{
    appendRun(instant(first), stepMs, count, enabled);
}

void WaveTimes::append(const CMyOleDateTime &first, int stepMs, int count, bool enabled)
{
    appendRun(instant(first), stepMs, count, enabled);
}

void WaveTimes::appendRun(Instant start, int stepMs, int count, bool enabled)
{
    if (stepMs < 0 || count < 0 || count > std::numeric_limits<int>::max() - size())
        throw std::invalid_argument("time stamps: step or count out of range");
    if (count == 0)
        return;
    if (!m_runs.empty()) {
        Run &last = m_runs.back();
        if (last.stepMs == stepMs && last.enabled == enabled && last.at(last.end()) == start) {
            last.count += count;
            return;
        }
    }
    m_runs.push_back({size(), count, start, stepMs, enabled});
}

std::span<const WaveTimes::Run> WaveTimes::runs(int first, int end) const
{
    if (first >= end)
        return {};
    const auto from = std::ranges::upper_bound(m_runs, first, {}, &Run::end);
    return {from, std::ranges::lower_bound(from, m_runs.end(), end, {}, &Run::first)};
}

const WaveTimes::Run &WaveTimes::runOf(int sample) const
{
    if (sample < 0 || sample >= size())
        throw std::invalid_argument("time stamps: no such sample");
    return runs(sample, sample + 1).front();
}

std::optional<int> WaveTimes::nearest(Instant instant) const
{
    std::optional<int> best;
    Instant distance = std::numeric_limits<Instant>::max();
    for (const Run &run : m_runs) {
        const int after = run.firstAtOrAfter(instant);
        for (const int sample : {std::max(after - 1, run.first), std::min(after, run.end() - 1)}) {
            if (std::abs(run.at(sample) - instant) < distance) {
                distance = std::abs(run.at(sample) - instant);
                best = sample;
            }
        }
    }
    return best;
}
