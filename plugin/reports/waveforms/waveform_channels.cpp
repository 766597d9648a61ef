#include "plugin/reports/waveforms/waveform_channels.h"

#include "common/foundation/files/shared_names.h"
#include "common/foundation/texts/texts.h"
#include "plugin/reports/groups/report_styles.h"

#include <algorithm>
#include <stdexcept>

namespace
{

using enum CHANNEL_TYPE;
using enum WaveSignal;

const CColor darkRed{128, 0, 0}, blue{0, 0, 255};

struct Axis {
    QString unit;
    double max, step, scale = 1;
    QString format = "%d";
};

WaveformChannel curve(WaveSignal signal, int importance, Txt name, const CColor &color, const Axis &axis)
{
    return {signal,
            {importance, text(name), CHANNEL_CURVE, color, axis.unit, axis.format, axis.format == "%d", 0,
             axis.max, axis.step, 0, axis.scale, true}};
}

WaveformChannel marks(WaveSignal signal, Txt name, const CColor &color, CHANNEL_TYPE type = CHANNEL_EVENT,
                      int importance = 1)
{
    return {signal, {importance, text(name), type, color, {}, "%d", true, 0, 0, 1, 0, 1, true}};
}

WaveformChannel flow(int importance)
{
    WaveformChannel channel = curve(Flow, importance, Txt::Flow, darkRed, {text(Txt::LMin), 249, 25, 1.8});
    channel.design.min = channel.design.offset = -180;
    return channel;
}

WaveformChannel pressure(int importance, double step)
{
    return curve(Pressure, importance, Txt::Pressure, reportStyle::pressure,
                 {text(Txt::CmH2O), 21, step, 0.1, "%.01f"});
}

WaveformChannel setPressure(WaveSignal bound)
{
    WaveformChannel channel = curve(bound, 10, Txt{}, {0, 100, 50}, {{}, 21, 2, 0.1, "%.01f"});
    channel.design.type = CHANNEL_TWIN;
    return channel;
}

WaveformChannel leak(int importance, double step, bool nameOnTop = false)
{
    WaveformChannel channel =
        curve(Leak, importance, Txt::UnintentionalLeak, reportStyle::leak, {text(Txt::LMin), 155, step, 0.6});
    channel.design.nameOnTop = nameOnTop;
    return channel;
}

WaveformChannel limitLeak(int importance, double step, bool nameOnTop = false)
{
    WaveChannelSpec design = leak(importance, step, nameOnTop).design;
    design.name = text(Txt::LimitLeak);
    design.type = CHANNEL_TWIN;
    design.color = reportStyle::limitLeak;
    return {LimitLeak, design};
}

WaveformChannel volume(int importance)
{
    return curve(Volume, importance, Txt::Volume, {0, 128, 0}, {g_UnitMl, 2550, 500, 10, "%.f"});
}

WaveformChannel rate(int importance, double max, double step)
{
    return curve(Rate, importance, Txt::RespiratoryRate, blue, {text(Txt::Bpm), max, step});
}

WaveformChannel spontaneous(int importance)
{
    return curve(Spontaneous, importance, Txt::SpontaneousCycles, {255, 128, 0},
                 {text(Txt::PercentSign), 105, 25});
}

WaveformChannel airway()
{
    WaveformChannel channel = marks(Airway, Txt::UAStatus, {0, 255, 0}, CHANNEL_EVENT, 2);
    channel.design.max = 255;
    channel.design.pictures = {"airway-status-low", "airway-status-high"};
    return channel;
}

WaveformChannel ramp()
{
    return marks(Ramp, Txt::Ramp, {240, 240, 160}, CHANNEL_ZONE);
}

WaveformChannel maskOff()
{
    return marks(MaskOff, Txt::MaskDisconnectedLabel, {192, 192, 192}, CHANNEL_ZONE);
}

WaveformChannel settings(int importance)
{
    return marks(Settings, Txt::Settings, {128, 128, 128}, CHANNEL_CHANGE, importance);
}

WaveformChannel session(const CColor &color)
{
    return marks(Session, Txt::Session, color, CHANNEL_CHANGE);
}

WaveformChannel apnoeasAndHypopnoeas()
{
    return marks(Events, Txt::AHI_2056, blue);
}

/// The events of an auto-CPAP device and the state of the airway, between other channels.
WaveformChannels withEvents(WaveformChannels before, const WaveformChannels &after = {})
{
    before.insert(before.end(), {marks(ObsApnoeas, Txt::OBSApnoeas, reportStyle::obstructiveApnoeas),
                                 marks(ObsHypopnoeas, Txt::OBSHypopnoeas, reportStyle::obstructiveHypopnoeas),
                                 marks(CntApnoeas, Txt::CNTApnoeas, reportStyle::centralApnoeas),
                                 marks(CntHypopnoeas, Txt::CNTHypopnoeas, reportStyle::centralHypopnoeas),
                                 marks(Snores, Txt::SNG, reportStyle::snores),
                                 marks(Runs, Txt::FLRuns, reportStyle::runs), airway()});
    before.insert(before.end(), after.begin(), after.end());
    return before;
}

} // namespace

PageChannels minuteChannels(bool bilevel)
{
    if (bilevel)
        return {.condensed = {leak(4, 35), rate(0, 30, 7), limitLeak(1, 35), apnoeasAndHypopnoeas()},
                .larger = {ramp(), maskOff(), volume(1), leak(1, 25), limitLeak(1, 25), rate(1, 32, 4),
                           spontaneous(1), settings(1), session(darkRed)},
                .choices = {{text(Txt::Leaks), {Leak}},
                            {text(Txt::Leaks) + " + " + text(Txt::RespiratoryRate), {Leak, Rate}}}};
    return {.condensed = {leak(4, 35), pressure(0, 5), marks(Events, Txt::Events_2739, {0, 0, 175}),
                          limitLeak(1, 35)},
            .larger =
                withEvents({ramp(), maskOff(), leak(10, 25), limitLeak(10, 25),
                            setPressure(LowestSetPressure), setPressure(HighestSetPressure), pressure(10, 2)},
                           {settings(1), session(darkRed)}),
            .choices = {{text(Txt::UnintentionalLeak), {Leak}}, {text(Txt::Pressure), {Leak, Pressure}}}};
}

PageChannels flowChannels(bool bilevel)
{
    if (bilevel)
        return {.condensed = {leak(1, 35), limitLeak(1, 35), rate(1, 32, 7), apnoeasAndHypopnoeas()},
                .larger = {flow(4), volume(2), leak(2, 25, true), limitLeak(1, 25, true), rate(2, 32, 4),
                           spontaneous(2), apnoeasAndHypopnoeas(), settings(0), session(darkRed), ramp()},
                .choices = {{text(Txt::Leaks), {Leak}}, {text(Txt::RespiratoryRate), {Rate}}}};
    return {.condensed = withEvents({leak(5, 35), limitLeak(1, 35), pressure(4, 5)}),
            .larger = withEvents({flow(8), pressure(4, 5), leak(4, 35), limitLeak(1, 35)},
                                 {session({0, 75, 0}), ramp()}),
            .choices = {{text(Txt::UnintentionalLeak) + '+' + text(Txt::Pressure), {Leak, Pressure}},
                        {text(Txt::Pressure), {Pressure}},
                        {text(Txt::UnintentionalLeak), {Leak}}}};
}

int rowOf(const WaveformChannels &channels, WaveSignal signal)
{
    const auto found = std::ranges::find(channels, signal, &WaveformChannel::signal);
    if (found == channels.end())
        throw std::invalid_argument("no channel shows this signal");
    return static_cast<int>(found - channels.begin());
}

std::optional<int> twinRow(const WaveformChannels &channels, int row)
{
    if (channels.at(row).design.type != CHANNEL_TWIN)
        return std::nullopt;
    return rowOf(channels, channels[row].signal == LimitLeak ? Leak : Pressure);
}

std::vector<int> crossedRows(const WaveformChannels &channels, int row)
{
    const bool isSession = channels.at(row).signal == Session;
    std::vector<int> rows;
    if (!isSession && channels[row].design.type != CHANNEL_ZONE)
        return rows;
    for (int other = 0; other < std::ssize(channels); ++other) {
        const auto &[signal, design] = channels[other];
        // The line of a new session would hide the mark of the settings that change with it.
        if (design.type != CHANNEL_TWIN && design.type != CHANNEL_ZONE && !(isSession && signal == Settings))
            rows.push_back(other);
    }
    return rows;
}
