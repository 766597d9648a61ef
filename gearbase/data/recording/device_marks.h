#pragma once

#include "common/foundation/therapy/respiratory_event.h"
#include "gearbase/data/recording/breath_cycle.h"

#include <cstdint>
#include <span>
#include <vector>

/// What a device detected by itself during a recording, as its marker channels hold it, and its reading.
/// A marker is 128 while something lasts and 0 otherwise; anything larger is no mark.
struct DeviceMarks {
    using Samples = std::span<const std::int32_t>;
    /// What `mask` holds while the mask is disconnected, and while it is not.
    static constexpr std::int32_t maskOff = 224, maskOn = 192;

    // Of one rate and one length
    Samples cycleKinds; ///< in the upper two bits
    Samples apnoeas, snoring, hypopnoeas, flowLimitation;
    Samples cycles, ratedCycles; ///< high while the patient breathes in
    // Empty when the recording has none
    Samples mask;
    Samples drivenBreaths; ///< not 0 where the device started the breath
    int rate = 1;
    bool isBilevel = false;

    /// Apnoeas, snoring, hypopnoeas and runs of flow limitation, one kind after the other.
    std::vector<Event> findEvents(std::uint8_t eventChannel, std::uint8_t snoringChannel) const;
    std::vector<RespiratoryFlowCycle> findCycles() const;
    /// `rates` gets the respiratory rate at each sample of a breath.
    std::vector<RespiratoryFlowCycle> findRatedCycles(std::span<std::int32_t> rates) const;
};
