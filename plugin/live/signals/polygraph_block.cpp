#include "plugin/live/signals/polygraph_block.h"

#include <algorithm>
#include <span>

namespace
{

using enum PolygraphBlock::Channel;

constexpr int counterSize = 2, recordSize = 6;
constexpr int blockSeconds = PolygraphBlock::places / PolygraphBlock::placesPerSecond;

// From a decoded value to the recorded byte.

int unchanged(int value)
{
    return value;
}

template <int bit, int set, int clear>
int flag(int value)
{
    return value & bit ? set : clear;
}

int eventLevel(int marks)
{
    return marks & 0x10 ? 170 : marks & 0x04 ? 213 : marks & 0x08 ? 255 : 127;
}

int commandLevel(int command)
{
    return command & 0x1C ? eventLevel(command) : command & 0x20 ? 41 : command & 0x40 ? 0 : 127;
}

int limitationLevel(int marks)
{
    return (marks & 3) * 85;
}

int limitationCommandLevel(int command)
{
    constexpr int levels[] = {127, 84, 170, 127};
    return levels[command & 3];
}

struct RecordedChannel {
    const char *code, *description, *type, *unit;
    int rate;
    PolygraphBlock::Channel source;
    int (*byteOf)(int);
};

constexpr RecordedChannel recordedChannels[] = {
    {"FLW", "Flow", "4", "lpm", 25, Flow, unchanged},
    {"PRE", "Pressure", "11", "mmH2O", 25, Pressure, unchanged},
    {"PLS", "PulseWave", "4", "", 25, PulseWave, unchanged},
    {"IND", "Indicators", "10", "", 25, Marks, eventLevel},
    {"CMD", "Commands", "10", "", 25, Command, commandLevel},
    {"CYC", "Cycle detection", "10", "", 25, Marks, flag<0x40, 133, 5>}, // on the screen these two bits
    {"RES", "Respi phase", "10", "", 25, Marks, flag<0x20, 192, 64>},    // have each other's names
    {"FLO", "Det. flow", "10", "", 25, Marks, limitationLevel},
    {"RUN", "Ind. RUN", "10", "", 25, Marks, flag<0x80, 133, 5>},
    {"CMF", "Cmd. flow", "10", "", 25, Command, limitationCommandLevel},
    {"THO", "Thoracic Effort", "10", "", 10, Thorax, unchanged},
    {"ABD", "Abdominal Effort", "10", "", 10, Abdomen, unchanged},
    {"POS", "Body Position", "10", "", 1, Position, unchanged},
    {"SPO", "SPO2", "16", "%", 1, Saturation, unchanged},
    {"HRT", "Pulse Rate", "17", "%", 1, PulseRate, unchanged},
    {"LK", "Leak", "4", "lpm", 1, Leak, unchanged},
    // of bilevel devices only
    {"VTI", "VTI", "4", "lpm", 1, Volume, unchanged},
    {"RQP", "Requalif pause", "10", "", 25, Command, flag<0x01, 128, 0>},
    {"MSK", "Masque debr.", "10", "", 25, Command, flag<0x02, 128, 0>},
    {"HFR", "Haute Frq. respir.", "10", "", 25, Command, flag<0x04, 128, 0>},
    {"S_F", "Spont./Force", "10", "", 25, Command, flag<0x10, 128, 0>},
    {"RMP", "Ramp", "10", "", 25, Command, flag<0x08, 128, 0>}};

std::span<const RecordedChannel> channelsOf(DeviceType type)
{
    constexpr std::size_t ofAutoDevices = 16;
    return {recordedChannels, isBilevel(type) ? std::size(recordedChannels) : ofAutoDevices};
}

void add(PolygraphBlock &block, PolygraphBlock::Channel channel, int place, int value)
{
    block.channels[channel].push_back({static_cast<std::uint8_t>(place), static_cast<std::uint8_t>(value)});
}

/// The last byte of the 25 records of a second holds ten samples of each belt, then five slow signals.
void addShared(PolygraphBlock &block, int record, int byte, DeviceType type)
{
    const int turn = record % PolygraphBlock::placesPerSecond, second = record - turn;
    if (turn < 20)
        add(block, turn < 10 ? Abdomen : Thorax, second + (turn % 10 * 25 + 5) / 10, byte);
    else if (turn == 20)
        add(block, Position, second, byte & 7);
    else if (turn == 21)
        add(block, Saturation, second, byte);
    else if (turn == 22)
        add(block, PulseRate, second, std::min(byte + 25, 255));
    else if (turn == 23)
        add(block, Leak, second, byte & 0xFE);
    else if (isBilevel(type))
        add(block, Volume, second, byte);
}

} // namespace

std::optional<PolygraphBlock> PolygraphBlock::decode(QByteArrayView bytes, DeviceType type)
{
    if (bytes.size() != counterSize + recordSize * places)
        return {};
    const auto byte = [&](int at) -> int { return static_cast<std::uint8_t>(bytes[at]); };
    PolygraphBlock block;
    block.counter = byte(0) << 8 | byte(1);
    for (int record = 0; record < places; ++record) {
        int at = counterSize + recordSize * record;
        for (const Channel channel : {Flow, Pressure, PulseWave, Marks, Command})
            add(block, channel, record, byte(at++));
        addShared(block, record, byte(at), type);
    }
    return block;
}

BlockStep BlockStep::between(std::optional<int> lastCounter, int counter)
{
    constexpr int longestGap = 180;
    if (!lastCounter)
        return {};
    if (counter == 1) // the device has begun to count anew
        return {.fillers = 1};
    const int gap = counter - *lastCounter;
    const bool isJump = std::abs(gap) > longestGap;
    return {.fillers = gap > 1 && !isJump ? gap - 1 : 0, .isLoss = gap != 1, .isJump = isJump};
}

RecordingLayout polygraphLayout(DeviceType type)
{
    RecordingLayout layout{{}, 7, true, blockSeconds};
    for (const RecordedChannel &channel : channelsOf(type)) {
        const char *highest = channel.source == Pressure && isBilevel(type) ? "300" : "255";
        layout.channels.push_back(
            {channel.code, channel.description, channel.type, channel.unit, "0", highest, channel.rate});
    }
    return layout;
}

RecordedBlock recordedBytes(const PolygraphBlock &block, DeviceType type)
{
    RecordedBlock recorded;
    for (const RecordedChannel &channel : channelsOf(type)) {
        QByteArray &bytes = recorded.emplace_back();
        for (const PolygraphBlock::Sample sample : block.channels[channel.source])
            bytes.append(static_cast<char>(channel.byteOf(sample.value)));
    }
    return recorded;
}

RecordedBlock fillerBytes(DeviceType type)
{
    RecordedBlock recorded;
    for (const RecordedChannel &channel : channelsOf(type))
        recorded.push_back(QByteArray("\xFA\x05").repeated(channel.rate * blockSeconds / 2));
    return recorded;
}
