#pragma once

#include <cmath>
#include <cstdint>

/// One breath found in a signal; positions and lengths in samples.
struct RespiratoryFlowCycle {
    std::int32_t start = 0;
    std::int32_t rate = 0; ///< samples per second
    std::int32_t length = 0;
    std::int32_t inspiration = 0;
    std::int32_t expiration = 0;
    std::uint8_t valid = 1;
    std::uint8_t flags = 0;
    std::uint8_t kind = 0; ///< 0 to 3 as the device classed it, 255 without a class

    static constexpr std::uint8_t spontaneous = 4, driven = 8; ///< in `flags`; neither: not recorded

    bool isSpontaneous() const { return (flags & spontaneous) != 0; }
    bool isDriven() const { return (flags & driven) != 0; }
    /// Seconds from the start of the recording; 0 without a rate.
    float startTime() const { return seconds(start); }
    float duration() const { return seconds(length); }
    float endTime() const { return seconds(start + length); }

    /// Breaths a minute as the rate channel holds them: 255 are 50.
    std::int32_t rateCode() const
    {
        return length > 0 && rate > 0 ? static_cast<std::int32_t>(std::lround(60.0F / duration() * 5.1F)) : 0;
    }

    float seconds(std::int32_t samples) const
    {
        return rate > 0 ? static_cast<float>(samples) / static_cast<float>(rate) : 0.0F;
    }
};
