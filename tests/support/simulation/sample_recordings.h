#pragma once

#include "common/foundation/therapy/respiratory_event.h"
#include "tests/support/simulation/memory_card.h"

enum class Sensors { Oximeter, Polygraph };

/// What a recorder wrote during a session, and what happened to the sleeper meanwhile.
struct SampleRecording {
    RecorderCard card;
    /// Apnoeas and hypopnoeas in the minutes that count them, and the desaturations that follow.
    std::vector<Event> events;
    Stretch gap; ///< lost in all channels
};

/// Breath by breath, always the same; pressure, leak, ramp and the time without the mask are the session's.
SampleRecording sampleRecording(const DeviceDescription &device, const TherapySession &session,
                                Sensors sensors);

/// Of a sampleTherapy(): a polygraphy from its rough first weeks, an oximetry from its last ones.
SampleRecording sampleRecording(const DeviceDescription &device, Sensors sensors);

/// The device's card with those two.
MemoryCard sampleCard(const DeviceDescription &device);
