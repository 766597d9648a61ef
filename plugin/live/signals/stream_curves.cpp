#include "plugin/live/signals/stream_curves.h"

#include "common/foundation/texts/texts.h"
#include "plugin/live/signals/body_position.h"

#include <cmath>

namespace
{

using Frame = StreamFrame;
using enum StreamCurve::Area;

/// Shows (value x factor + offset) / divisor.
template <int Frame::*value, Txt pattern, int divisor = 1, int offset = 0, int factor = 1>
constexpr StreamCurve measured(QColor colour, StreamCurve::Area area = Main)
{
    return {value, colour, area, [](const Frame &frame) {
                // In whole tenths, so that a small negative value is not shown as "-0.0".
                const long tenths = std::lround(10.0 * (frame.*value * factor + offset) / divisor);
                return formatText(pattern, static_cast<double>(tenths) / 10);
            }};
}

template <int Frame::*value, Txt pattern>
constexpr StreamCurve counted(QColor colour)
{
    return {value, colour, Main, [](const Frame &frame) { return formatText(pattern, frame.*value); }};
}

QString batteryPercent(const Frame &frame)
{
    constexpr int levels[] = {0, 6, 13, 19, 26, 33, 39, 46, 53, 59, 66, 73, 79, 86, 93, 100};
    return QString::number(levels[frame.battery >> 3 & 15]);
}

QString positionLabel(const Frame &frame)
{
    return formatText(Txt::StreamPosition, positionLetter(frame.position));
}

QString batteryLabel(const Frame &frame)
{
    return formatText(Txt::StreamBattery, batteryPercent(frame));
}

QString bilevelPulseLabel(const Frame &frame)
{
    return frame.pulse >= 255 ? text(Txt::BilevelStreamNoPulse)
                              : formatText(Txt::BilevelStreamPulse, frame.pulse + 25.0);
}

QString bilevelPositionLabel(const Frame &frame)
{
    return (frame.battery & 0x80 ? text(Txt::BilevelStreamError) : QString()) +
           formatText(Txt::BilevelStreamPosition, positionLetter(frame.position), batteryPercent(frame));
}

constexpr StreamCurve autoCurves[] = {measured<&Frame::pressure, Txt::StreamPressure, 10>({0, 0, 255}),
                                      measured<&Frame::setPressure, Txt::StreamSetPressure, 10>({0, 100, 50}),
                                      measured<&Frame::flow, Txt::StreamFlow, 100, -300>({128, 0, 0}),
                                      measured<&Frame::leak, Txt::StreamLeak, 100>({200, 13, 134}),
                                      measured<&Frame::speed, Txt::StreamSpeed, 1, 100, 2>({1, 1, 1}),
                                      measured<&Frame::saturation, Txt::StreamSaturation>({255, 0, 0}),
                                      measured<&Frame::pulse, Txt::StreamPulse, 1, 25>({64, 128, 128}),
                                      counted<&Frame::abdomen, Txt::StreamAbdomen>({255, 128, 0}),
                                      counted<&Frame::thorax, Txt::StreamThorax>({88, 41, 0}),
                                      {&Frame::position, {0, 0, 0}, Main, positionLabel},
                                      {&Frame::battery, {0, 0, 128}, Main, batteryLabel},
                                      counted<&Frame::spare, Txt::StreamSpare>({255, 0, 0})};

constexpr StreamCurve bilevelCurves[] = {
    measured<&Frame::pressure, Txt::BilevelStreamPressure, 10>({0, 0, 255}),
    measured<&Frame::setPressure, Txt::BilevelStreamSetPressure, 10>({0, 100, 50}),
    measured<&Frame::breaths, Txt::BilevelStreamRate>({0, 0, 255}),
    measured<&Frame::ratio, Txt::BilevelStreamRatio>({255, 128, 0}),
    measured<&Frame::flow, Txt::BilevelStreamFlow, 100, -300>({128, 0, 0}),
    measured<&Frame::leak, Txt::BilevelStreamLeak, 100>({200, 13, 134}),
    measured<&Frame::speed, Txt::BilevelStreamSpeed, 1, 100, 2>({1, 1, 1}),
    measured<&Frame::volume, Txt::BilevelStreamVolume>({0, 128, 0}),
    measured<&Frame::saturation, Txt::BilevelStreamSaturation>({255, 0, 0}, Oximetry),
    {&Frame::pulse, {64, 128, 128}, Oximetry, bilevelPulseLabel},
    measured<&Frame::abdomen, Txt::BilevelStreamAbdomen>({255, 128, 0}, Effort),
    measured<&Frame::thorax, Txt::BilevelStreamThorax>({88, 41, 0}, Effort),
    {&Frame::position, {0, 0, 0}, Effort, bilevelPositionLabel}};

} // namespace

std::span<const StreamCurve> streamCurves(DeviceType type)
{
    return isBilevel(type) ? std::span<const StreamCurve>(bilevelCurves) : autoCurves;
}
