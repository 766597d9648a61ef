#pragma once

#include "common/foundation/therapy/device_type.h"
#include "plugin/live/signals/recording_files.h"

#include <array>
#include <cstdint>
#include <optional>

/// Ten seconds of a device's signals: 250 places, on which each channel has 25, 10 or 1 sample a second.
struct PolygraphBlock {
    enum Channel {
        Flow,
        Pressure, ///< halved by a bilevel device
        PulseWave,
        Marks,
        Command,
        Abdomen,
        Thorax,
        Position,
        Saturation,
        PulseRate,
        Leak,
        Volume, ///< of bilevel devices only
        ChannelCount
    };
    struct Sample {
        std::uint8_t place, value;
        bool operator==(const Sample &) const = default;
    };
    static constexpr int places = 250, placesPerSecond = 25;

    /// None unless the bytes are a whole block.
    static std::optional<PolygraphBlock> decode(QByteArrayView bytes, DeviceType type);

    int counter = 0;
    std::array<std::vector<Sample>, ChannelCount> channels;
};

/// What the counter of a new block says about the time since the one before.
struct BlockStep {
    static BlockStep between(std::optional<int> lastCounter, int counter);

    int fillers = 0; ///< blocks that stand in a recording for the time that is missing
    bool isLoss = false;
    bool isJump = false; ///< of more than half an hour, in either direction
    bool operator==(const BlockStep &) const = default;
};

RecordingLayout polygraphLayout(DeviceType type);
RecordedBlock recordedBytes(const PolygraphBlock &block, DeviceType type);
/// A zigzag in every channel.
RecordedBlock fillerBytes(DeviceType type);
