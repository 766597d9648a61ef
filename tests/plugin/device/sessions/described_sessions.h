#pragma once

#include "plugin/device/sessions/auto_session.h"
#include "plugin/device/sessions/bilevel_session.h"
#include "tests/support/simulation/session_record.h"

#include <concepts>

/// Ten minutes over midnight, the first two in the ramp and one without the mask. Without a mask leak to take
/// off, the limit leak is (pressure x 25 + 5000) / 60: 108 at 6 cmH2O and 117 at 8, which is the mean
/// pressure, too. So the leak is over its limit in the second minute and, just, in the fifth.
inline TherapySession tenMinutes()
{
    TherapySession session{.start = {2024, 3, 5, 23, 58, 0}, .minutes = {}, .missingSeconds = 30};
    session.minutes = {
        {.pressure = 40, .leak = 20, .inRamp = true, .breaths = 12, .spontaneous = 50, .volume = 40},
        {.pressure = 60,
         .leak = 150,
         .obstructiveApnoeas = 1,
         .apnoeaSeconds = 15,
         .inRamp = true,
         .breaths = 12,
         .spontaneous = 50,
         .volume = 40},
        {.pressure = 80, .leak = 30, .obstructiveApnoeas = 2, .centralApnoeas = 1, .apnoeaSeconds = 45},
        {.pressure = 80, .leak = 40, .centralHypopnoeas = 1, .hypopnoeaSeconds = 18},
        {.pressure = 80,
         .leak = 117,
         .obstructiveHypopnoeas = 3,
         .hypopnoeaSeconds = 30,
         .breaths = 20,
         .spontaneous = 90,
         .volume = 60},
        {.maskOn = false, .obstructiveApnoeas = 1, .breaths = 30, .spontaneous = 10},
        {.pressure = 90, .leak = 50, .settingsChanged = true, .breaths = 20, .spontaneous = 90, .volume = 60},
        {.pressure = 90, .leak = 60, .snores = 5, .runs = 2, .breaths = 20, .spontaneous = 90, .volume = 60},
        {.pressure = 100, .leak = 70, .breaths = 20, .spontaneous = 90, .volume = 60},
        {.pressure = 100, .leak = 80, .breaths = 20, .spontaneous = 90, .volume = 60}};
    return session;
}

/// What both families find in them, for each filter.
struct ExpectedEvents {
    int minutes;
    double meanLeak;
    int leak90;
    unsigned obstructive, central;
    double index;
    double overLimitPercent;
};
inline constexpr ExpectedEvents expectedEvents[] = {
    {9, 617.0 / 9, 117, 6, 2, 53.3, 200.0 / 9}, // 90 % of 9 is 8: 20 30 40 50 60 70 80 117; 8 x 60 / 9
    {7, 447.0 / 7, 80, 5, 2, 60.0, 100.0 / 7},  // 90 % of 7 is 6: 30 40 50 60 70 80; 7 x 60 / 7
    {7, 350.0 / 7, 70, 2, 2, 34.3, 0},          // 20 30 40 50 60 70; 4 x 60 / 7
    {6, 330.0 / 6, 70, 2, 2, 40.0, 0}};         // 90 % of 6 is 5: 30 40 50 60 70; 4 x 60 / 6

template <typename Session>
inline constexpr bool isBilevelSession = std::same_as<Session, CBrivoBilevelSession>;

template <typename Session>
QByteArray recordOf(const TherapySession &session, const DeviceSettings &settings = {})
{
    const SessionRecord record(session, settings, isBilevelSession<Session>);
    return record.header(0x123456) + record.minutes();
}

template <typename Session>
Session decode(const QByteArray &record, int number = 7, std::uint32_t currentSessionSize = 0)
{
    constexpr bool bilevel = isBilevelSession<Session>;
    return Session(number, record, SessionRecord::headerSize(bilevel) / 2,
                   bilevel ? DeviceType::Bilevel2720 : DeviceType::Auto2700, "VER   010900",
                   COMPLIANCE_ORIGIN::DirectLink, currentSessionSize);
}

template <typename Session>
Session decode(const TherapySession &session, const DeviceSettings &settings = {})
{
    return decode<Session>(recordOf<Session>(session, settings));
}

inline TherapySession steadySession(const Moment &start, int minutes, const TherapyMinute &minute)
{
    return {.start = start, .minutes = std::vector<TherapyMinute>(static_cast<std::size_t>(minutes), minute)};
}
