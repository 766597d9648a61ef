#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

inline constexpr std::uint32_t noSample = 0xFFFFFFFF;

/// The samples of one signal with a pyramid of their extremes, so that a whole night is drawn as fast as a
/// minute. It never changes; any thread may build it.
class WaveSamples
{
public:
    struct Extremes {
        std::uint32_t low, high;
    };

    explicit WaveSamples(std::vector<std::uint32_t> values);

    std::span<const std::uint32_t> values() const { return m_values; }
    int size() const { return static_cast<int>(m_values.size()); }
    /// Of the samples from `first` to before `end`, as far as they exist. Nothing when one of them is
    /// missing.
    std::optional<Extremes> extremes(int first, int end) const;

private:
    std::vector<std::uint32_t> m_values;
    std::vector<std::vector<Extremes>> m_levels; // finest first; whole buckets only
};

/// Both views of a page hold the same.
using SharedSamples = std::shared_ptr<const WaveSamples>;
