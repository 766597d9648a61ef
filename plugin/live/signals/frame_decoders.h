#pragma once

#include "common/foundation/therapy/device_type.h"
#include "plugin/live/signals/recording_files.h"

#include <array>
#include <cstdint>
#include <optional>

class CKestoAutoSettings;

/// One frame of a device's stream. The values are those on the wire, but for a bilevel device's pressures,
/// which are doubled again. What a family does not send is 0.
struct StreamFrame {
    static constexpr int recordedChannels = 22;
    using Channels = std::array<std::uint16_t, recordedChannels>;

    /// None unless the bytes are a whole frame of that family.
    static std::optional<StreamFrame> decode(const QByteArray &bytes, DeviceType type);

    /// In the order of a recording's files.
    Channels channels() const;
    /// The prescription that the frame carries, in lines for the user. What it does not carry, such as the
    /// pressure unit and the accessories, is taken from `known`.
    std::vector<QString> settingsLines(const CKestoAutoSettings &known) const;

    DeviceType type{};
    int counter = 0;                   ///< 8 bits
    int pressure = 0, setPressure = 0; ///< tenths of cmH2O
    int flow = 0;                      ///< 1/100 l/s, counted from -300 on
    int leak = 0;                      ///< 1/100 l/s
    int speed = 0;                     ///< steps of 2 Hz from 100 on
    int events = 0, command = 0;
    int saturation = 0;
    int pulse = 0; ///< counted from 25 on; 255: none
    int abdomen = 0, thorax = 0, position = 0;
    int battery = 0; ///< the level in bits 3 to 6; bit 7: a bilevel device has an error
    int spare = 0;
    int breaths = 0, ratio = 0, volume = 0;
    QByteArray settings;
};

/// The bits of the event strips. A snore within an apnoea shows as a flutter of the apnoea's bit.
int shownEvents(int events, int shownBefore);

RecordingLayout streamLayout(int framesPerSecond);

/// Gathers frames into the blocks of a recording, with markers in the place of those that were lost.
class FrameBlocks
{
public:
    static constexpr std::size_t slotsPerBlock = 25;

    /// Answers the blocks that are full now.
    std::vector<RecordedBlock> add(const StreamFrame &frame);
    /// The frame that was added last is the first of its block.
    bool hasBegunBlock() const { return m_slots.size() == 1; }

private:
    void addSlot(const StreamFrame::Channels &slot, std::vector<RecordedBlock> &full);

    std::optional<int> m_lastCounter;
    std::vector<StreamFrame::Channels> m_slots;
};
