#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

inline constexpr std::uint32_t noSample = 0xFFFFFFFF;

/// Samples of which many in a row are equal, such as the values of minutes among ten samples a second.
class HeldSamples
{
public:
    void append(std::uint32_t value, int count);

private:
    friend class WaveSamples;

    std::vector<std::uint32_t> m_values;
    std::vector<int> m_ends; // of each value: the sample behind its last
};

/// The samples of one signal with a pyramid of their extremes, so that a whole night is drawn as fast as a
/// minute. It never changes; any thread may build it.
class WaveSamples
{
public:
    struct Extremes {
        std::uint32_t low, high;
    };

    explicit WaveSamples(std::vector<std::uint32_t> values);
    explicit WaveSamples(HeldSamples samples);

    int size() const { return m_ends.empty() ? static_cast<int>(m_values.size()) : m_ends.back(); }
    /// For a sample that exists.
    std::uint32_t operator[](int sample) const { return m_values[placeOf(sample)]; }
    /// Where the next value begins. For walking over samples that are held as over single ones.
    int endOfValueAt(int sample) const { return m_ends.empty() ? sample + 1 : m_ends[placeOf(sample)]; }
    /// Of the samples from `first` to before `end`, as far as they exist. Nothing when one of them is
    /// missing.
    std::optional<Extremes> extremes(int first, int end) const;

private:
    std::size_t placeOf(int sample) const;
    void buildLevels();

    std::vector<std::uint32_t> m_values;
    std::vector<int> m_ends;                     // as in HeldSamples; empty: one sample a value
    std::vector<std::vector<Extremes>> m_levels; // finest first; whole buckets only
};

/// Both views of a page hold the same.
using SharedSamples = std::shared_ptr<const WaveSamples>;
