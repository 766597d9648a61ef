#include "tests/support/simulation/sample_therapy.h"

#include "tests/support/simulation/sample_dice.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{

/// A session within its night, in minutes from the midnight before the evening.
struct Stretch {
    int start, length;
};

/// What one night is like.
struct NightKind {
    double index; ///< events an hour
    int leak;     ///< beyond the mask's own, 1/100 l/s
    bool hasLeakingMask, needsHighestPressure;
    int breaths, volume, spontaneous;
};

int rounded(double value)
{
    return static_cast<int>(std::lround(value));
}

void nameDevice(DeviceDescription &device)
{
    const struct {
        DeviceType type;
        const char *serialNumber, *reference, *lastName, *firstName;
    } patients[] = {{DeviceType::Auto2700, "SIM2700481", "MARTIN01", "Martin", "Anne"},
                    {DeviceType::Bilevel2710, "SIM2710226", "OKAFOR02", "Okafor", "Daniel"},
                    {DeviceType::Bilevel2720, "SIM2720915", "LEFEVR03", "Lefèvre", "Gérard"},
                    {DeviceType::Auto2730, "SIM2730307", "NOVAK004", "Novak", "Irena"}};
    for (const auto &patient : patients)
        if (patient.type == device.type) {
            device.serialNumber = patient.serialNumber;
            device.patientReference = patient.reference;
            device.lastName = QString::fromUtf8(patient.lastName);
            device.firstName = QString::fromUtf8(patient.firstName);
        }
}

/// The first one and three changes.
std::vector<DeviceSettings> prescriptions(DeviceType type)
{
    constexpr int maskOf30Litres = 0x40 | 30, allDetectors = 0xBC, withHumidifier = 0x01;
    DeviceSettings first;
    first.maskLeak = maskOf30Litres;
    first.flags |= isBilevel(type) ? 0 : withHumidifier; // a bilevel session does not record it
    first.ramp = 15;
    first.pressure = 70;
    first.mode = 0;
    first.modeMemory = type == DeviceType::Auto2700 ? allDetectors : 0;
    first.inspiratory = 120;
    first.backupRate = type == DeviceType::Bilevel2720 ? 100 : 0;
    std::vector all(4, first);
    for (int i = 1; i < 4; ++i) {
        DeviceSettings &settings = all[static_cast<std::size_t>(i)];
        settings.mode = first.modeMemory;
        settings.pressure += type == DeviceType::Auto2730 ? 10 * i : 0;
        settings.minimum = 40 + 10 * i;
        settings.maximum = i == 1 ? 120 : i == 2 ? 200 : 140;
        settings.expiratory += 5 * i;
        settings.inspiratory += 15 * i;
    }
    return all;
}

std::vector<Stretch> stretchesOf(int night, bool isRegular, Dice &dice)
{
    const int bedtime = dice.from(21 * 60 + 50, 23 * 60 + 25), sleep = dice.from(330, 480);
    if (isRegular)
        return {{bedtime, sleep}};
    if (night % 17 == 5 || night % 41 == 6)
        return {};
    if (night % 13 == 2)
        return {{bedtime, dice.from(95, 225)}};
    if (night % 11 == 8) {
        const int before = dice.from(140, 240);
        return {{bedtime, before}, {bedtime + before + dice.from(12, 45), sleep - before}};
    }
    if (night % 37 == 33)
        return {{14 * 60 + dice.from(0, 30), dice.from(45, 80)}, {bedtime, sleep}};
    if (night % 23 == 20)
        return {{24 * 60 + dice.from(20, 90), sleep - 40}};
    return {{bedtime, sleep}};
}

/// `progress` runs from 0 in the first night to 1 in the last.
NightKind kindOf(double progress, Dice &dice)
{
    const bool isLeaking = progress >= 0.55 && progress < 0.61;
    return {.index = (3 + 22 * std::exp(-5 * progress)) * dice.between(0.7, 1.3) + (isLeaking ? 4 : 0),
            .leak = dice.from(2, 14) + (dice.happens(0.2) ? dice.from(15, 45) : 0),
            .hasLeakingMask = isLeaking,
            .needsHighestPressure = false,
            .breaths = dice.from(13, 20),
            .volume = dice.from(42, 58),
            .spontaneous = rounded(55 + 35 * progress + dice.between(-8, 8))};
}

void addEvents(TherapyMinute &minute, double perHour, Dice &dice)
{
    if (dice.happens(perHour / 60)) {
        const double kind = dice.between(0, 1);
        ++(kind < 0.38   ? minute.obstructiveApnoeas
           : kind < 0.5  ? minute.centralApnoeas
           : kind < 0.93 ? minute.obstructiveHypopnoeas
                         : minute.centralHypopnoeas);
        (kind < 0.5 ? minute.apnoeaSeconds : minute.hypopnoeaSeconds) = dice.from(11, 26);
    }
    minute.snores = dice.happens(perHour / 70) ? dice.from(1, 3) : 0;
    minute.runs = dice.happens(perHour / 130) ? 1 : 0;
}

/// An automatic device answers obstruction with pressure, and lets it sink while all is calm.
double nextPressure(double pressure, const TherapyMinute &minute, const DeviceSettings &settings,
                    bool isRough)
{
    const double rise = 9 * minute.obstructiveApnoeas + 6 * minute.obstructiveHypopnoeas + 2 * minute.snores +
                        3 * minute.runs;
    const double fall = (pressure - settings.minimum) / (isRough ? 400 : 45);
    return std::clamp<double>(pressure + rise - fall, settings.minimum, settings.maximum);
}

std::vector<TherapyMinute> minutesOf(int length, const NightKind &night, const DeviceSettings &settings,
                                     bool isBilevel, Dice &dice)
{
    const bool isAutomatic = !isBilevel && settings.mode != 0;
    const int maskOffAt = dice.happens(0.3) ? dice.from(length / 2, length - 10) : length;
    const int maskOffFor = dice.from(3, 9);
    double pressure = isAutomatic ? settings.minimum
                      : isBilevel ? (2 * settings.expiratory + settings.inspiratory) / 3.0
                                  : settings.pressure;
    double drift = 0;
    std::vector<TherapyMinute> minutes(static_cast<std::size_t>(length));
    for (int i = 0; TherapyMinute & minute : minutes) {
        const double dreaming = 0.5 - 0.5 * std::cos(2 * std::numbers::pi * i / 95); // events come in phases
        minute.inRamp = i < settings.ramp;
        minute.maskOn = i < maskOffAt || i >= maskOffAt + maskOffFor;
        if (minute.maskOn)
            addEvents(minute, night.index * (minute.inRamp ? 0.3 : 0.25 + 1.5 * dreaming), dice);
        if (isAutomatic && !minute.inRamp)
            pressure = nextPressure(pressure, minute, settings, night.needsHighestPressure);
        minute.pressure =
            rounded(minute.inRamp ? settings.rampStart + (pressure - settings.rampStart) * i / settings.ramp
                                  : pressure);

        drift = 0.9 * drift + dice.between(-1, 1);
        const double masksOwn = 50 * std::sqrt(minute.pressure / 120.0);
        const double slipped = night.hasLeakingMask && std::sin(i / 33.0) < 0.1 ? 85 : 0;
        minute.leak =
            rounded(masksOwn + slipped + std::max(0.0, night.leak * (0.6 + 0.8 * dreaming) + 2 * drift));
        minute.breaths = std::clamp(rounded(night.breaths + 3 * dreaming + drift) - 1, 10, 24);
        minute.volume = std::clamp(rounded(night.volume - 6 * dreaming - 2 * drift) + 3, 35, 65);
        minute.spontaneous =
            settings.backupRate == 0 ? 100 : std::clamp(rounded(night.spontaneous + 5 * drift), 40, 100);
        ++i;
    }
    return minutes;
}

/// Ten samples a second; 100 is no flow, a step 1.8 l/min. A third of a breath goes in.
FlowRecording flowOf(const TherapySession &session, Dice &dice)
{
    constexpr int eventStart = 200;
    FlowRecording flow{session.start, {}};
    double phase = 0, depth = 1;
    for (const TherapyMinute &minute : session.minutes) {
        const int eventEnd = eventStart + 10 * (minute.apnoeaSeconds + minute.hypopnoeaSeconds);
        const double peak = std::numbers::pi * 1.5 * minute.breaths * minute.volume / 100 / 1.8;
        for (int i = 0; i < 600; ++i) {
            phase += minute.breaths / 600.0;
            if (phase >= 1) {
                phase -= 1;
                depth = dice.between(0.9, 1.1);
            }
            const bool isEvent = i >= eventStart && i < eventEnd;
            const bool isRecovering = eventEnd > eventStart && i >= eventEnd && i < eventEnd + 90;
            const double share = !minute.maskOn ? 0
                                 : isEvent      ? (minute.apnoeaSeconds > 0 ? 0.03 : 0.4)
                                 : isRecovering ? 1.5
                                                : 1;
            const double wave = phase < 1 / 3.0
                                    ? std::sin(3 * std::numbers::pi * phase)
                                    : -0.65 * std::sin(std::numbers::pi * std::sqrt(1.5 * phase - 0.5));
            flow.samples.push_back(static_cast<std::uint8_t>(rounded(100 + peak * depth * share * wave)));
        }
    }
    return flow;
}

Moment momentOf(const QDate &evening, int minutes, int second)
{
    const QDate day = evening.addDays(minutes / 1440);
    return {day.year(), day.month(), day.day(), minutes / 60 % 24, minutes % 60, second};
}

void sizeMemoryAndCounters(DeviceDescription &device)
{
    int minutes = 0;
    for (const TherapySession &session : device.sessions)
        minutes += static_cast<int>(session.minutes.size());
    device.hourMeter = device.meterAtFirstUse + minutes;
    device.ringWords += static_cast<std::uint32_t>(4 * minutes + 52 * std::ssize(device.sessions));
    device.flowWords = 3 * 480 * 302; // always for the longest nights: the sessions lie behind the flow
}

} // namespace

DeviceDescription sampleTherapy(DeviceType type, const QDate &lastEvening, int nights, int added)
{
    DeviceDescription device;
    device.type = type;
    nameDevice(device);
    device.accessory = isBilevel(type) ? communicationBox() : wifiModule();
    const std::vector<DeviceSettings> prescribed = prescriptions(type);
    const QDate firstEvening = lastEvening.addDays(1 - nights - added);
    const int changes[] = {nights / 8, nights / 3, nights * 3 / 4};
    std::size_t inForce = 0;
    for (int night = 0; night < nights + added; ++night) {
        Dice dice(1000 * static_cast<int>(type) + night);
        const bool isChanged = night > 0 && inForce < std::size(changes) && night >= changes[inForce];
        inForce += isChanged ? 1 : 0;
        const bool hasFlow = night >= nights + added - 3;
        NightKind kind = kindOf(night / std::max(nights - 1.0, 1.0), dice);
        kind.needsHighestPressure = isChanged && inForce == 2;
        for (const Stretch &stretch : stretchesOf(night, isChanged || night >= nights - 3, dice)) {
            TherapySession &session = device.sessions.emplace_back();
            session.start = momentOf(firstEvening.addDays(night), stretch.start, dice.from(0, 59));
            session.settings = prescribed[inForce];
            session.minutes = minutesOf(stretch.length, kind, prescribed[inForce], isBilevel(type), dice);
            session.minutes.front().settingsChanged = isChanged;
            if (hasFlow)
                device.flow.push_back(flowOf(session, dice));
        }
    }
    device.settings = prescribed[inForce];
    device.formerSettings.assign(prescribed.begin(),
                                 prescribed.begin() + static_cast<std::ptrdiff_t>(inForce));
    device.firstUse = momentOf(firstEvening, 10 * 60 + 30, 0);
    device.informations = {{1, momentOf(firstEvening.addDays((nights - 1) / 2), 23 * 60 + 50, 0)}};
    sizeMemoryAndCounters(device);
    return device;
}
