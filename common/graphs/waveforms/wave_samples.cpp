#include "common/graphs/waveforms/wave_samples.h"

#include <algorithm>

namespace
{

using Extremes = WaveSamples::Extremes;

constexpr std::size_t samplesPerBucket = 16;
constexpr std::size_t bucketsPerBucket = 4;
constexpr Extremes ofNothing{noSample, 0};

void widen(Extremes &all, std::uint32_t value)
{
    all = {std::min(all.low, value), std::max(all.high, value)};
}

void widen(Extremes &all, Extremes more)
{
    all = {std::min(all.low, more.low), std::max(all.high, more.high)};
}

template <std::size_t size, typename Entry>
std::vector<Extremes> buckets(const std::vector<Entry> &entries)
{
    std::vector<Extremes> result(entries.size() / size);
    for (std::size_t bucket = 0; bucket < result.size(); ++bucket) {
        Extremes all = ofNothing;
        for (std::size_t i = 0; i < size; ++i)
            widen(all, entries[bucket * size + i]);
        result[bucket] = all;
    }
    return result;
}

/// Takes in the entries at both ends that fill no bucket of the next level, and leaves the range in its
/// buckets.
template <std::size_t size, typename Entry>
void takeLooseEnds(const std::vector<Entry> &entries, std::size_t &first, std::size_t &end, Extremes &all)
{
    while (first < end && first % size != 0)
        widen(all, entries[first++]);
    while (first < end && end % size != 0)
        widen(all, entries[--end]);
    first /= size;
    end /= size;
}

} // namespace

void HeldSamples::append(std::uint32_t value, int count)
{
    if (count <= 0)
        return;
    const int end = count + (m_ends.empty() ? 0 : m_ends.back());
    if (!m_values.empty() && m_values.back() == value) {
        m_ends.back() = end;
        return;
    }
    m_values.push_back(value);
    m_ends.push_back(end);
}

WaveSamples::WaveSamples(std::vector<std::uint32_t> values) : m_values(std::move(values))
{
    buildLevels();
}

WaveSamples::WaveSamples(HeldSamples samples)
    : m_values(std::move(samples.m_values)), m_ends(std::move(samples.m_ends))
{
    buildLevels();
}

std::size_t WaveSamples::placeOf(int sample) const
{
    return static_cast<std::size_t>(
        m_ends.empty() ? sample : std::ranges::upper_bound(m_ends, sample) - m_ends.begin());
}

void WaveSamples::buildLevels()
{
    for (auto level = buckets<samplesPerBucket>(m_values); !level.empty();
         level = buckets<bucketsPerBucket>(m_levels.back()))
        m_levels.push_back(std::move(level));
}

std::optional<Extremes> WaveSamples::extremes(int first, int end) const
{
    first = std::clamp(first, 0, size());
    end = std::clamp(end, 0, size());
    if (first >= end)
        return std::nullopt;
    std::size_t from = placeOf(first), to = placeOf(end - 1) + 1;
    Extremes all = ofNothing;
    takeLooseEnds<samplesPerBucket>(m_values, from, to, all);
    for (std::size_t level = 0; from < to; ++level)
        takeLooseEnds<bucketsPerBucket>(m_levels[level], from, to, all);
    // A missing sample is the highest value there is.
    return all.high == noSample ? std::nullopt : std::optional(all);
}
