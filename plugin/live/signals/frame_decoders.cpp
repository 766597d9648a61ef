#include "plugin/live/signals/frame_decoders.h"

#include "common/foundation/texts/texts.h"
#include "plugin/device/settings/settings_record.h"

#include <algorithm>

namespace
{

constexpr qsizetype autoFrameSize = 29, bilevelFrameSize = 31;
constexpr std::size_t flowChannel = 2; // the only one of 16 bits

/// Hands out the bytes of a frame in their order.
class FrameReader
{
public:
    explicit FrameReader(const QByteArray &bytes) : m_bytes(bytes) {}

    int byte() { return static_cast<std::uint8_t>(m_bytes.at(m_at++)); }
    int word()
    {
        const int high = byte();
        return high << 8 | byte();
    }
    QByteArray bytes(qsizetype count) { return m_bytes.sliced(std::exchange(m_at, m_at + count), count); }

private:
    const QByteArray &m_bytes;
    qsizetype m_at = 0;
};

void readOximetryAndBelts(FrameReader &in, StreamFrame &frame)
{
    frame.saturation = in.byte();
    frame.pulse = in.byte();
    frame.abdomen = in.byte();
    frame.thorax = in.byte();
}

void readAuto(FrameReader &in, StreamFrame &frame)
{
    frame.pressure = in.byte();
    frame.setPressure = in.byte();
    frame.flow = in.word();
    frame.leak = in.byte();
    frame.speed = in.byte();
    frame.events = in.byte();
    frame.command = in.byte();
    frame.settings = in.bytes(13);
    readOximetryAndBelts(in, frame);
    frame.position = in.byte();
    frame.battery = in.byte();
    frame.spare = in.byte();
}

void readBilevel(FrameReader &in, StreamFrame &frame)
{
    frame.pressure = 2 * in.byte();
    frame.setPressure = 2 * in.byte();
    frame.breaths = in.byte();
    frame.ratio = in.byte();
    frame.flow = in.word();
    frame.leak = in.byte();
    frame.speed = in.byte();
    frame.events = in.byte();
    frame.volume = in.byte() & 0xFE;
    frame.settings = in.bytes(15);
    readOximetryAndBelts(in, frame);
    const int shared = in.byte();
    frame.position = shared & 0x07;
    frame.battery = shared & 0xF8;
}

std::vector<QString> autoSettingsLines(const QByteArray &bytes, CKestoAutoSettings record)
{
    enum Place {
        Prescribed,
        Highest = 2,
        Lowest,
        RampStart,
        Ramp,
        LongestRamp,
        Mode,
        ApnoeaMaximum = 9,
        Flags
    };
    const auto value = [&](Place place) { return static_cast<std::uint8_t>(bytes.at(place)); };
    record.SetModeAutoCPAP(value(Mode), true);
    const auto pressure = [&](Place place) { return record.FormatPressure(value(place), true); };

    std::vector<QString> lines;
    const auto add = [&](Txt label, const QString &shown, const char *separator = " : ") {
        lines.push_back(text(label) + separator + shown);
    };
    add(Txt::Mode, record.GetPilotModeString());
    if (record.GetModeAutoCPAP() == 0) {
        add(Txt::PrescribedPressure, pressure(Prescribed));
    } else {
        add(Txt::MinPressure, pressure(Lowest));
        add(Txt::MaxPressure, pressure(Highest));
        add(Txt::StreamApnoeaMaximum, pressure(ApnoeaMaximum));
        add(Txt::PressureDecrease, text(value(Flags) & record.slowDecrease ? Txt::Slow : Txt::Fast), ": ");
        add(Txt::StreamRunCommand,
            text(record.GetModeAutoCPAP() & record.flowLimitationCommand ? Txt::Enabled : Txt::Disabled),
            ": ");
    }
    add(Txt::Ramp, {});
    lines.push_back(formatText(Txt::StreamRampTimes, value(Ramp), value(LongestRamp)) +
                    (value(Ramp) != 0 ? " (" + pressure(RampStart) + ')' : QString()));
    return lines;
}

std::vector<QString> bilevelSettingsLines(const QByteArray &bytes, CKestoAutoSettings record)
{
    record.SetSettings(bytes);
    record.SetOnline(bytes.back() & 0x01);
    record.SetRampActivated(bytes.back() & 0x40);
    std::vector<QString> lines;
    for (const auto &[label, value] : record.GetBilevelSettingsStrings())
        lines.push_back(value.isEmpty() ? label : label + ": " + value);
    return lines;
}

RecordedBlock bytesOf(const std::vector<StreamFrame::Channels> &filled)
{
    RecordedBlock block(StreamFrame::recordedChannels);
    for (const StreamFrame::Channels &slot : filled)
        for (std::size_t channel = 0; channel < slot.size(); ++channel) {
            block[channel].append(static_cast<char>(slot[channel]));
            if (channel == flowChannel)
                block[channel].append(static_cast<char>(slot[channel] >> 8));
        }
    return block;
}

} // namespace

std::optional<StreamFrame> StreamFrame::decode(const QByteArray &bytes, DeviceType type)
{
    if (bytes.size() != (isBilevel(type) ? bilevelFrameSize : autoFrameSize))
        return {};
    FrameReader in(bytes);
    StreamFrame frame;
    frame.type = type;
    frame.counter = in.byte();
    (isBilevel(type) ? readBilevel : readAuto)(in, frame);
    return frame;
}

/// Channels 7 to 19 have no name. They hold the settings of an auto-CPAP device, and those signals of a
/// bilevel device for which there is no other channel.
StreamFrame::Channels StreamFrame::channels() const
{
    Channels all{};
    auto next = all.begin();
    const auto add = [&](auto... values) { ((*next++ = static_cast<std::uint16_t>(values)), ...); };
    add(std::min(pressure, 255), std::min(setPressure, 255), flow, leak, speed, events, command);
    if (isBilevel(type))
        add(volume, breaths, ratio, abdomen, thorax, position);
    else
        for (const char setting : settings)
            add(static_cast<std::uint8_t>(setting));
    next = all.end() - 2;
    add(saturation, pulse);
    return all;
}

std::vector<QString> StreamFrame::settingsLines(const CKestoAutoSettings &known) const
{
    return isBilevel(type) ? bilevelSettingsLines(settings, known) : autoSettingsLines(settings, known);
}

int shownEvents(int events, int shownBefore)
{
    constexpr int apnoea = 0x04, snore = 0x08;
    const int shown = events ^ snore; // it is sent inverted
    return shown & apnoea && shown & snore ? shown ^ (shownBefore & apnoea) : shown;
}

RecordingLayout streamLayout(int framesPerSecond)
{
    constexpr int describedChannels = 32;
    const QString pressureUnit = QStringLiteral("1/10°cmH20"), flowUnit = QStringLiteral("1/100°l/s");
    const int rate = framesPerSecond;
    std::vector<AcqChannel> channels{{"PR", "Pressure", "11", pressureUnit, "0", "255", rate},
                                     {"PC", "Consigne", "11", pressureUnit, "0", "255", rate},
                                     {"FLW", "Flow", "12", flowUnit, "0", "65535", rate, 16},
                                     {"LK", "Leak", "12", flowUnit, "0", "255", rate},
                                     {"SPD", "Speed", "13", "-", "0", "255", rate},
                                     {"DET", "Events", "10", "-", "0", "255", rate},
                                     {"CMD", "Commands", "10", "-", "-3", "3", rate}};
    for (int number = static_cast<int>(channels.size()); number < describedChannels; ++number) {
        const bool hasFile = number < StreamFrame::recordedChannels;
        channels.push_back({hasFile ? formatText(QStringLiteral("C%02d"), number) : "NO", "NO", "13", "-",
                            "-1", "1", 1, 8, hasFile ? AcqChannel::File::Numbered : AcqChannel::File::None});
    }
    return {channels, 20, false, static_cast<double>(FrameBlocks::slotsPerBlock) / rate};
}

std::vector<RecordedBlock> FrameBlocks::add(const StreamFrame &frame)
{
    std::vector<RecordedBlock> full;
    const int step = m_lastCounter ? (frame.counter - *m_lastCounter) & 0xFF : 1;
    m_lastCounter = frame.counter;
    for (int lost = 1; lost < step; ++lost) {
        StreamFrame::Channels marker{};
        if (!m_slots.empty() && m_slots.back().front() == 0)
            marker.fill(255);
        addSlot(marker, full);
    }
    addSlot(frame.channels(), full);
    return full;
}

void FrameBlocks::addSlot(const StreamFrame::Channels &slot, std::vector<RecordedBlock> &full)
{
    m_slots.push_back(slot);
    if (m_slots.size() == slotsPerBlock)
        full.push_back(bytesOf(std::exchange(m_slots, {})));
}
