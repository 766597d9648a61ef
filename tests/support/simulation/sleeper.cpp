#include "tests/support/simulation/sleeper.h"

#include "common/foundation/values/clock.h"
#include "tests/support/simulation/memory_image.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using namespace std::chrono_literals;

namespace
{

constexpr double pi = std::numbers::pi;

// Seconds. The events begin and end with a breath.
constexpr double breathTime = 4, roundTime = 120, eventTime = 16, apnoeaStart = 28, hypopnoeaStart = 84;
constexpr double inspiratoryShare = 1.0 / 3;
constexpr double litres = 0.5;
constexpr int forcedBreath = 0x10; // in the command byte of a bilevel device

int nearest(double value)
{
    return static_cast<int>(std::lround(value));
}

QByteArray bytes(std::initializer_list<int> values)
{
    QByteArray result;
    for (const int value : values)
        result.append(static_cast<char>(value));
    return result;
}

bool isInEvent(double second, double start)
{
    return second >= start && second < start + eventTime;
}

/// Rises to 1 and falls again.
double hump(double second, double start, double length)
{
    return second < start || second > start + length ? 0 : std::sin(pi * (second - start) / length);
}

/// One instant of a breath of volume 1.
struct Breath {
    Breath(double second, double length)
        : phase(std::fmod(second, length) / length), isIn(phase < inspiratoryShare)
    {
        if (isIn) {
            const double done = phase / inspiratoryShare;
            flow = pi / 2 / (length * inspiratoryShare) * std::sin(pi * done);
            filling = (1 - std::cos(pi * done)) / 2;
        } else { // quick at first, then fading
            const double done = std::sqrt((phase - inspiratoryShare) / (1 - inspiratoryShare));
            flow = -pi / 2 / (length * (1 - inspiratoryShare)) * std::sin(pi * done);
            filling = 1 - std::sin(pi * done) / pi + done * std::cos(pi * done);
        }
    }

    double phase;
    bool isIn;
    double flow = 0, filling = 0;
};

bool hasTwoLevels(const Sleeper &sleeper)
{
    return isBilevel(sleeper.type) && (sleeper.settings.flags & 0x08) != 0;
}

int pressureOf(const Sleeper &sleeper, bool breathesIn)
{
    const DeviceSettings &s = sleeper.settings;
    if (hasTwoLevels(sleeper))
        return breathesIn ? s.inspiratory : s.expiratory;
    const bool isAutomatic = !isBilevel(sleeper.type) && s.mode != 0;
    return isAutomatic ? std::max(s.minimum, std::min(s.pressure, s.maximum)) : s.pressure;
}

/// A little more than the own leak of a mask of 30 l/min, which the program takes off.
int leakAt(int pressure)
{
    return nearest(5.6 * std::sqrt(pressure));
}

/// The saturation falls and the heart beats faster a little after each event.
void addOximetry(SleeperSignals &now, double second)
{
    const double inRound = std::fmod(second, roundTime);
    const double dip = hump(inRound, apnoeaStart + 10, 28) + 0.6 * hump(inRound, hypopnoeaStart + 10, 24);
    const double beat = 2 * pi * second * 64 / 60;
    now.saturation = nearest(97 - 7 * dip);
    now.pulse = nearest(64 + 9 * dip);
    now.pulseWave = nearest(200 + 16 * std::sin(beat) + 7 * std::sin(2 * beat));
    now.position = 1 + static_cast<int>(second / 300) % 3;
}

/// A bilevel device sends its pressures halved.
int sentPressure(const Sleeper &sleeper, int pressure)
{
    return isBilevel(sleeper.type) ? pressure / 2 : pressure;
}

int flowByte(const SleeperSignals &now)
{
    return 100 + nearest(now.flow / 3.0);
}

int speedByte(const SleeperSignals &now)
{
    return std::max(now.blowerSpeed - 100, 0) / 2;
}

int pulseByte(const SleeperSignals &now)
{
    return std::max(now.pulse - 25, 0);
}

} // namespace

SleeperSignals Sleeper::at(Time time) const
{
    SleeperSignals now;
    if (!online)
        return now;

    const double second = std::chrono::duration<double>(time).count();
    const double inRound = std::fmod(second, roundTime);
    const bool isApnoea = isInEvent(inRound, apnoeaStart), isHypopnoea = isInEvent(inRound, hypopnoeaStart);
    const bool isForced =
        isApnoea && type == DeviceType::Bilevel2720 && hasTwoLevels(*this) && settings.backupRate > 0;
    const bool breathes = !isApnoea || isForced;
    const double length = isForced ? 600.0 / settings.backupRate : breathTime;
    const Breath breath(isForced ? inRound - apnoeaStart : inRound, length);
    const bool breathesIn = breathes && breath.isIn, snores = isHypopnoea && breath.isIn;
    const double depth = !breathes ? 0 : isForced ? 0.7 : isHypopnoea ? 0.4 : 1;

    now.flow = nearest(100 * litres * depth * breath.flow + (snores ? 4 * std::sin(2 * pi * 7 * second) : 0));
    now.setPressure = pressureOf(*this, breathesIn);
    now.pressure = std::clamp(now.setPressure - now.flow / 20, 0, isBilevel(type) ? 510 : 255);
    now.leak = leakAt(now.setPressure);
    now.blowerSpeed = 150 + nearest(15 * std::sqrt(now.setPressure)) + now.flow / 3;
    now.breaths = nearest(60 / length);
    now.inspiratoryShare = nearest(100 * inspiratoryShare);
    now.volume = nearest(1000 * litres * depth);
    now.marks = (isApnoea ? Apnoea : 0) | (isHypopnoea ? Hypopnoea | Run | 2 : 0) | (snores ? Snore : 0) |
                (breathesIn ? BreathingIn : 0) | (breathesIn && breath.phase < 0.05 ? Cycle : 0);
    if (isBilevel(type))
        now.command = isForced ? forcedBreath : 0;
    else // it reacts when an event has ended
        now.command =
            inRound >= apnoeaStart + eventTime && inRound < apnoeaStart + eventTime + 1 ? Apnoea : 0;
    const double effort = isApnoea ? 0.25 : depth;
    now.thorax = nearest(70 + 70 * effort * breath.filling);
    now.abdomen = nearest(130 + 90 * effort * breath.filling);
    addOximetry(now, second);
    return now;
}

TherapyMinute Sleeper::minute(int number) const
{
    const bool hasApnoea = number % 2 == 0;
    TherapyMinute stored;
    stored.pressure = nearest(inspiratoryShare * pressureOf(*this, true) +
                              (1 - inspiratoryShare) * pressureOf(*this, false));
    stored.leak = leakAt(stored.pressure);
    (hasApnoea ? stored.obstructiveApnoeas : stored.obstructiveHypopnoeas) = 1;
    (hasApnoea ? stored.apnoeaSeconds : stored.hypopnoeaSeconds) = nearest(eventTime);
    stored.snores = hasApnoea ? 0 : 3;
    stored.runs = hasApnoea ? 0 : 1;
    stored.inRamp = inRamp;
    stored.spontaneous = hasApnoea && type == DeviceType::Bilevel2720 ? 80 : 100;
    return stored;
}

/// 250 records of flow, pressure, pulse wave, marks, command and a byte whose meaning changes within the
/// second: ten values of each belt, then one each of five slow signals.
QByteArray Sleeper::block(int counter, Time start) const
{
    QByteArray values = bytes({counter >> 8, counter});
    for (int i = 0; i < 250; ++i) {
        const int place = i % 25;
        const SleeperSignals now = at(start + i * 40ms);
        const SleeperSignals slow = at(start + i / 25 * 1s + (place < 20 ? place % 10 * 100ms : 0ms));
        const int rare[] = {slow.position, slow.saturation, pulseByte(slow), slow.leak, slow.volume / 10};
        const int changing = place < 10 ? slow.abdomen : place < 20 ? slow.thorax : rare[place - 20];
        values += bytes({flowByte(now), sentPressure(*this, now.pressure), now.pulseWave, now.marks,
                         now.command, changing});
    }
    return values;
}

QByteArray Sleeper::frame(int counter, Time time) const
{
    constexpr int fullBattery = 15 << 3;
    const SleeperSignals now = at(time);
    const DeviceSettings &s = settings;
    const int flow = 300 + now.flow;
    const QByteArray head =
        bytes({counter, sentPressure(*this, now.pressure), sentPressure(*this, now.setPressure)});
    const QByteArray breathing = bytes({flow >> 8, flow, now.leak, speedByte(now), now.marks ^ Snore});
    const QByteArray body =
        bytes({online | inRamp << 6, now.saturation, pulseByte(now), now.abdomen, now.thorax});
    if (isBilevel(type))
        return head + bytes({now.breaths, now.inspiratoryShare}) + breathing + bytes({now.volume / 10}) +
               configurationBlock(s, true) + body + bytes({now.position | fullBattery});
    return head + breathing +
           bytes({now.command, s.pressure, s.maskLeak, s.maximum, s.minimum, s.rampStart, s.ramp,
                  s.longestRamp, s.mode, s.modeMemory, s.apnoeaMaximum, s.flags, s.calibration}) +
           body + bytes({now.position, fullBattery, 0});
}

QByteArray Sleeper::sample(Time time) const
{
    constexpr int blowerTemperature = 35, noFlow = 100;
    const SleeperSignals now = at(time);
    return bytes({sentPressure(*this, now.pressure), speedByte(now), sentPressure(*this, now.setPressure),
                  flowByte(now), blowerTemperature, 0, noFlow, now.leak});
}

QByteArray Sleeper::realCurves(Time time) const
{
    const SleeperSignals now = at(time);
    return bytes({0, now.breaths}) + QByteArray(14, '\0') +
           bytes({now.pressure / 2, flowByte(now), now.leak, now.volume / 10});
}

void putToSleep(DeviceDescription &device, int minutes)
{
    const Sleeper sleeper{device.type, device.settings};
    const auto start = (Clock::now() - CMyOleDateTimeSpan(minutes / 1440.0)).fields();
    device.running = {{start.year, start.month, start.day, start.hour, start.minute, start.second}, {}};
    for (int minute = 0; minute < minutes; ++minute)
        device.running->minutes.push_back(sleeper.minute(minute));
    device.ringWords += 0x1000; // room for a night
}
