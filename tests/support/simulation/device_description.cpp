#include "tests/support/simulation/device_description.h"

#include <QDate>

#include <algorithm>
#include <cmath>

namespace
{

/// Some nights are shorter, leak more or have more events than others.
TherapySession describeNight(int night, const QDate &evening)
{
    TherapySession session;
    session.start = {evening.year(), evening.month(), evening.day(), 22, 10 + night * 7 % 45, 0};
    session.missingSeconds = 30;
    const int length = 400 + night * 37 % 90;
    for (int i = 0; i < length; ++i) {
        TherapyMinute minute;
        minute.inRamp = i < 15;
        minute.pressure =
            minute.inRamp ? 40 + 3 * i : 85 + static_cast<int>(std::lround(15 * std::sin(i / 40.0)));
        minute.leak = 28 + (i + night) % 9 + (i % 97 < 6 ? 60 : 0);
        minute.maskOn = i < 200 || i >= 204;
        minute.obstructiveApnoeas = i % (23 + night % 5) == 0 ? 1 : 0;
        minute.centralApnoeas = i % 131 == 7 ? 1 : 0;
        minute.obstructiveHypopnoeas = i % 41 == 3 ? 2 : 0;
        minute.centralHypopnoeas = i % 173 == 5 ? 1 : 0;
        minute.apnoeaSeconds = 14 * (minute.obstructiveApnoeas + minute.centralApnoeas);
        minute.hypopnoeaSeconds = 12 * (minute.obstructiveHypopnoeas + minute.centralHypopnoeas);
        minute.snores = i % 11 == 0 ? 3 : 0;
        minute.runs = i % 67 == 0 ? 1 : 0;
        minute.breaths = 14 + i % 50 / 12;
        minute.spontaneous = 70 + i % 25;
        minute.volume = 45 + i % 10;
        session.minutes.push_back(minute);
    }
    return session;
}

FlowRecording describeFlow(const Moment &start, int minutes)
{
    FlowRecording recording{start, {}};
    for (int i = 0; i < 600 * minutes; ++i)
        recording.samples.push_back(static_cast<std::uint8_t>(std::lround(100 + 30 * std::sin(i * 0.157))));
    return recording;
}

} // namespace

DeviceDescription describeNights(DeviceType type, int nights, const Moment &last)
{
    DeviceDescription device;
    device.type = type;
    const QDate evening(last.year, last.month, last.day);
    std::uint32_t words = 0x1000;
    for (int night = 0; night < nights; ++night) {
        device.sessions.push_back(describeNight(night, evening.addDays(night + 1 - nights)));
        words += 52 + 4 * static_cast<std::uint32_t>(device.sessions.back().minutes.size());
    }
    device.ringWords = std::max(device.ringWords, words);

    if (nights >= 2) { // the treatment was changed in the second half
        device.formerSettings = {device.settings};
        device.settings.pressure = 90;
        device.settings.maximum = 160;
        const auto change = static_cast<std::size_t>(nights / 2);
        for (std::size_t night = 0; night < change; ++night)
            device.sessions.at(night).settings = device.formerSettings.front();
        device.sessions.at(change).minutes.front().settingsChanged = true;
    }
    if (nights > 0) {
        const Moment &start = device.sessions.back().start;
        device.flow = {describeFlow(start, 20)};
        device.informations = {{1, {start.year, start.month, start.day, 23, 50, 0}}};
        const QDate first = evening.addDays(-nights);
        device.firstUse = {first.year(), first.month(), first.day(), 14, 0, 0};
    }
    return device;
}

Accessory wifiModule()
{
    return {'C', {"4", "Home", "secret99", "001122334455", "2G_V_x1_04", "1"}};
}

Accessory communicationBox()
{
    return {'C',
            {"4", "Home", "secret99", "001122334455", "TVP_V_x2_05", "1"},
            {{'A', {"9205", "0013431A2B40", "0013431A2B41", "02", "0013431A2B42", "01"}},
             {'B', {"2100", "TM204816", "356938035643809", "TVP_V_x2_05"}}}};
}
