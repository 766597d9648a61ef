#include "tests/support/simulation/sample_recordings.h"

#include "tests/support/simulation/sample_dice.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <memory>
#include <numbers>
#include <ranges>
#include <span>

namespace
{

constexpr double pi = std::numbers::pi;
constexpr double inspiratoryShare = 1.0 / 3;
constexpr int blockSeconds = 10;

int rounded(double value)
{
    return static_cast<int>(std::lround(value));
}

/// From 0 to 1 without a corner.
double eased(double share)
{
    return (1 - std::cos(pi * std::clamp(share, 0.0, 1.0))) / 2;
}

/// One breath, or one attempt at it.
struct Breath {
    double start = 0, length = 4;
    double depth = 1, effort = 1; ///< of flow and belts; 1 is usual, no depth an apnoea
    bool isObstructed = false, snores = false, isDriven = false;
    int mark = 0; ///< of the event that it belongs to
    double eventStart = 0;

    double phase(double second) const { return (second - start) / length; }
    bool isIn(double second) const { return phase(second) < inspiratoryShare; }
    /// Of the chest, 0 to 1.
    double filling(double second) const
    {
        const double done = phase(second);
        return isIn(second) ? eased(done / inspiratoryShare) : 1 - eased((done - inspiratoryShare) / 0.55);
    }
};

/// The sleeper through one session; each operation is a channel, by the second.
class Night
{
public:
    Night(const DeviceDescription &device, const TherapySession &session, Stretch gap)
        : m_isBilevel(isBilevel(device.type)), m_settings(session.settings.value_or(device.settings)),
          m_minutes(session.minutes), m_gap(gap), m_dice(session.start.day),
          m_dips(m_minutes.size() * 60 + 120)
    {
        for (std::size_t minute = 0; minute < m_minutes.size(); ++minute)
            liveThrough(m_minutes[minute], 60.0 * static_cast<double>(minute));
        for (std::size_t i = 0; i < m_breaths.size(); ++i)
            while (static_cast<double>(m_firstOfSecond.size()) < m_breaths[i].start + m_breaths[i].length)
                m_firstOfSecond.push_back(i);
        for (int second = 0; second < std::ssize(m_dips); ++second)
            m_beats.push_back((m_beats.empty() ? 0 : m_beats.back()) + pulse(second) / 60.0);
    }

    const std::vector<Event> &events() const { return m_events; }

    /// 100 is no flow, a step 1.8 l/min.
    int flow(double second) const
    {
        const Breath &breath = breathAt(second);
        const TherapyMinute &minute = minuteAt(second);
        const double phase = breath.phase(second);
        double wave = breath.isIn(second) ? std::sin(pi * phase / inspiratoryShare)
                                          : -0.65 * std::sin(pi * std::sqrt(1.5 * phase - 0.5));
        if (breath.isObstructed && wave > 0)
            wave = std::min(1.6 * wave, 0.9);
        const double peak = pi * 1.5 * minute.breaths * minute.volume / 100 / 1.8;
        const double rattle = breath.snores && breath.isIn(second) ? std::sin(2 * pi * 7 * second) : 0;
        return minute.maskOn ? rounded(100 + peak * breath.depth * wave + rattle) : 100;
    }

    int pressure(double second) const
    {
        const Breath &breath = breathAt(second);
        const TherapyMinute &minute = minuteAt(second);
        if (!minute.maskOn)
            return 12;
        if (!m_isBilevel)
            return minute.pressure - (flow(second) - 100) / 12;
        const int support = m_settings.inspiratory - m_settings.expiratory;
        const bool isSupported = breath.depth > 0 && breath.isIn(second);
        return std::max(minute.pressure - support / 3, 30) + (isSupported ? support : 0);
    }

    /// An automatic device marks the ramp in the lowest bit.
    int leak(double second) const
    {
        const TherapyMinute &minute = minuteAt(second);
        const double change = minuteAt(second + 60).leak - minute.leak;
        const int leak = minute.maskOn ? rounded(minute.leak + change * std::fmod(second, 60) / 60) : 190;
        return m_isBilevel ? leak + (minute.maskOn ? swingOfMasksOwn(second) : 0)
                           : (leak & ~1) | (minute.inRamp ? 1 : 0);
    }

    /// The device reports an event after ten seconds; a central apnoea in single pulses.
    int marks(double second) const
    {
        const Breath &breath = breathAt(second);
        if (!minuteAt(second).maskOn)
            return 0;
        const bool isIn = breath.depth > 0 && breath.isIn(second);
        const bool isBetweenPulses = !m_isBilevel && breath.effort == 0 && rounded(second * 25) % 2 == 1;
        const bool isReported = second >= breath.eventStart + 10 && !isBetweenPulses;
        return (isIn ? BreathingIn : 0) | (isIn && breath.snores ? Snore : 0) |
               (breath.isObstructed && breath.depth > 0 ? Run : 0) | (isReported ? breath.mark : 0);
    }

    int maskOff(double second) const { return minuteAt(second).maskOn ? 0 : 1; }

    int indicators(double second) const
    {
        constexpr int driven = 0x10, ramp = 0x08, noMask = 0x02;
        const int bits = (breathAt(second).isDriven ? driven : 0) | (minuteAt(second).inRamp ? ramp : 0) |
                         maskOff(second) * noMask;
        return m_isBilevel ? bits : 0;
    }

    int volume(double second) const
    {
        return maskOff(second) ? 0 : rounded(minuteAt(second).volume * breathAt(second).depth);
    }

    int saturation(double second) const { return 96 - rounded(dipAt(second)); }
    int heartRate(double second) const { return pulse(second) - 25; }

    int pulseWave(double second) const
    {
        const auto whole = static_cast<std::size_t>(second);
        const double beat =
            2 * pi * std::lerp(m_beats[whole], m_beats[whole + 1], second - std::floor(second));
        const double strength = 1 - 0.05 * dipAt(second);
        return rounded(32000 + strength * (11000 * std::sin(beat) + 4500 * std::sin(2 * beat)));
    }

    /// Against a closed airway the chest sinks while the belly rises.
    int thorax(double second) const
    {
        const Breath &breath = breathAt(second);
        const bool isParadoxical = breath.isObstructed && breath.depth == 0;
        return rounded(110 + (isParadoxical ? -40 : 55) * breath.effort * breath.filling(second));
    }

    int abdomen(double second) const
    {
        const Breath &breath = breathAt(second);
        return rounded(100 + 70 * breath.effort * breath.filling(second));
    }

    /// On the back while he dreams, when most events come.
    int position(double second) const
    {
        constexpr int back = 1, right = 2, left = 3, prone = 4, upright = 5, battery = 13 << 3;
        constexpr int sides[] = {left, right, right, prone, left};
        const int minute = static_cast<int>(second / 60), round = (minute + 30) / 95;
        const bool isDreaming = minute % 95 >= 30 && minute % 95 < 65;
        return battery | (maskOff(second) ? upright : isDreaming ? back : sides[round % 5]);
    }

private:
    enum Mark { Apnoea = 0x04, Snore = 0x08, Hypopnoea = 0x10, BreathingIn = 0x60, Run = 0x80 };

    const TherapyMinute &minuteAt(double second) const
    {
        return m_minutes[std::min(static_cast<std::size_t>(second / 60), m_minutes.size() - 1)];
    }

    const Breath &breathAt(double second) const
    {
        std::size_t i = m_firstOfSecond[static_cast<std::size_t>(second)];
        while (i + 1 < m_breaths.size() && m_breaths[i + 1].start <= second)
            ++i;
        return m_breaths[i];
    }

    /// A mask's own leak rises and falls with the pressure.
    int swingOfMasksOwn(double second) const
    {
        double mean = 0;
        for (int i = 0; i < 5; ++i)
            mean += pressure(second + i / 5.0) / 5.0;
        return rounded(50 * (std::sqrt(mean / 120) - std::sqrt(minuteAt(second).pressure / 120.0)));
    }

    double dipAt(double second) const { return m_dips[static_cast<std::size_t>(second)]; }

    int pulse(double second) const
    {
        return rounded(62 - 4 * std::cos(2 * pi * second / 5700) +
                       1.5 * std::sin(second / 17) * std::sin(second / 233) + 1.8 * dipAt(second));
    }

    double now() const { return m_breaths.empty() ? 0 : m_breaths.back().start + m_breaths.back().length; }

    Breath &breathe(const TherapyMinute &minute, double depth)
    {
        depth *= m_dice.between(0.92, 1.08);
        return m_breaths.emplace_back(Breath{.start = now(),
                                             .length = 60.0 / minute.breaths * m_dice.between(0.94, 1.06),
                                             .depth = depth,
                                             .effort = depth,
                                             .isDriven = !m_dice.happens(minute.spontaneous / 100.0)});
    }

    void liveThrough(const TherapyMinute &minute, double start)
    {
        for (int snores = minute.snores; now() < start + 18; --snores)
            breathe(minute, 1).snores = snores > 0;
        const bool isLost = start + 120 > m_gap.start && start - 60 < m_gap.start + m_gap.duration;
        if (minute.apnoeaSeconds + minute.hypopnoeaSeconds > 0 && !isLost)
            haveEvent(minute);
        while (now() < start + 60)
            breathe(minute, 1);
    }

    void haveEvent(const TherapyMinute &minute)
    {
        const bool isApnoea = minute.apnoeaSeconds > 0;
        const bool isObstructive = minute.obstructiveApnoeas + minute.obstructiveHypopnoeas > 0;
        const double start = now();
        while (now() < start + minute.apnoeaSeconds + minute.hypopnoeaSeconds) {
            Breath &breath = breathe(minute, isApnoea ? 0 : 0.45);
            if (isObstructive)
                breath.effort = 0.6 + (breath.start - start) / 60;
            breath.isObstructed = isObstructive;
            breath.snores = isObstructive && !isApnoea;
            breath.mark = isApnoea ? Apnoea : Hypopnoea;
            breath.eventStart = start;
        }
        const double duration = now() - start;
        note(isApnoea ? EventClass::Apnoea : EventClass::Hypopnoea,
             isObstructive ? EventSubClass::Obstructive : EventSubClass::Central, start, duration);
        desaturate(start + 10, duration, isApnoea ? 2 + duration / 4 : isObstructive ? 3 + duration / 10 : 2);
        for (const double depth : {1.4, 1.2})
            breathe(minute, depth);
    }

    void desaturate(double start, double duration, double depth)
    {
        constexpr double recovery = 12;
        for (int second = rounded(start); second < start + duration + recovery; ++second)
            m_dips[static_cast<std::size_t>(second)] =
                depth * (eased((second - start) / duration) - eased((second - start - duration) / recovery));
        if (depth >= 3)
            note(EventClass::Desaturation, EventSubClass::None, start, duration);
    }

    void note(EventClass eventClass, EventSubClass subClass, double start, double duration)
    {
        Event &event = m_events.emplace_back();
        event.type = EventType::Respiratory;
        event.eventClass = eventClass;
        event.subClass = subClass;
        event.start = static_cast<float>(start);
        event.duration = static_cast<float>(duration);
    }

    const bool m_isBilevel;
    const DeviceSettings m_settings;
    const std::vector<TherapyMinute> m_minutes;
    const Stretch m_gap;
    Dice m_dice;
    std::vector<Breath> m_breaths;
    std::vector<std::size_t> m_firstOfSecond; ///< the breath under way when each second begins
    std::vector<double> m_dips, m_beats;      ///< by the second: percent below the usual SpO2; beats so far
    std::vector<Event> m_events;
};

RecorderCard::Signal signalOf(const std::shared_ptr<const Night> &night, const QString &code)
{
    static const std::map<QString, int (Night::*)(double) const> channels{
        {"FLW", &Night::flow},       {"PRE", &Night::pressure},  {"LK", &Night::leak},
        {"DET", &Night::marks},      {"NSD", &Night::maskOff},   {"Y17", &Night::indicators},
        {"SPO", &Night::saturation}, {"HRT", &Night::heartRate}, {"PLS", &Night::pulseWave},
        {"VTI", &Night::volume},     {"THO", &Night::thorax},    {"ABD", &Night::abdomen},
        {"POS", &Night::position}};
    const auto channel = channels.find(code);
    if (channel == channels.end()) // the oximeter reports no artefact
        return [](double) { return 0; };
    return std::bind_front(channel->second, night);
}

/// A whole night in which the mask was off for five minutes, else any whole night, else the first.
template <typename Sessions>
const TherapySession &worthRecording(Sessions sessions)
{
    return *std::ranges::max_element(sessions, {}, [](const TherapySession &session) {
        return std::pair(session.minutes.size() >= 330,
                         std::ranges::count(session.minutes, false, &TherapyMinute::maskOn) >= 5);
    });
}

} // namespace

SampleRecording sampleRecording(const DeviceDescription &device, const TherapySession &session,
                                Sensors sensors)
{
    constexpr int lostBlocks = 12;
    const Moment &start = session.start;
    const int blocks = static_cast<int>(session.minutes.size()) * 60 / blockSeconds, firstLost = blocks / 3;
    const Stretch gap{firstLost * blockSeconds, lostBlocks * blockSeconds};
    const auto night = std::make_shared<const Night>(device, session, gap);

    RecorderCard card{.serialNumber = device.serialNumber,
                      .start = {start.year, start.month, start.day, start.hour, start.minute, start.second},
                      .blocks = blocks,
                      .folder = sensors == Sensors::Polygraph ? "DATA0001" : "DATA0002",
                      .channels = {},
                      .source = std::bind_front(signalOf, night)};
    QStringList codes{"FLW", "PRE", "LK", "DET", "NSD", "Y17", "SPO", "HRT", "PLS", "STS"};
    if (isBilevel(device.type))
        codes << "VTI";
    if (sensors == Sensors::Polygraph)
        codes << "THO"
              << "ABD"
              << "POS";
    const auto lost = std::views::iota(firstLost, firstLost + lostBlocks);
    for (const QString &code : codes)
        card.channels.push_back({.code = code, .missingBlocks = {lost.begin(), lost.end()}});
    return {card, night->events(), gap};
}

SampleRecording sampleRecording(const DeviceDescription &device, Sensors sensors)
{
    const std::span sessions(device.sessions);
    const std::size_t count = sessions.size();
    return sampleRecording(
        device,
        sensors == Sensors::Polygraph
            ? worthRecording(sessions.subspan(count / 8, std::max<std::size_t>(count / 4, 1)))
            : worthRecording(sessions.subspan(count * 7 / 8) | std::views::reverse),
        sensors);
}

MemoryCard sampleCard(const DeviceDescription &device)
{
    MemoryCard card{device};
    for (const Sensors sensors : {Sensors::Polygraph, Sensors::Oximeter})
        card.recordings.push_back(sampleRecording(device, sensors).card);
    return card;
}
