#pragma once

#include "tests/support/simulation/device_description.h"

#include <chrono>

/// What a device measures and does at one instant. Pressures in tenths of cmH2O, flows in 1/100 l/s.
struct SleeperSignals {
    int setPressure = 0;
    int pressure = 0; ///< in the mask: it gives way a little to each breath
    int flow = 0;     ///< positive while he breathes in
    int leak = 0;
    int blowerSpeed = 0;      ///< turns a second
    int breaths = 0;          ///< a minute
    int inspiratoryShare = 0; ///< percent of the breath
    int volume = 0;           ///< of this breath, ml
    int marks = 0;            ///< Sleeper::Mark
    int command = 0;
    int thorax = 128, abdomen = 128;
    int pulseWave = 0;
    int pulse = 0, saturation = 0;
    int position = 0;
};

/// The person at the simulated device: 15 breaths a minute of 500 ml, and every two minutes an apnoea and a
/// hypopnoea with snoring. Everything follows from the time and these values; in stand-by all is flat.
struct Sleeper {
    using Time = std::chrono::milliseconds;
    enum Mark {
        Limitation = 0x03, ///< a level
        Apnoea = 0x04,
        Snore = 0x08,
        Hypopnoea = 0x10,
        Cycle = 0x20,
        BreathingIn = 0x40,
        Run = 0x80
    };
    static constexpr std::chrono::seconds blockTime{10};

    DeviceType type = DeviceType::Auto2700;
    DeviceSettings settings{};
    bool online = true;
    bool inRamp = false;

    SleeperSignals at(Time time) const;
    /// The minute of this number, as a session stores it.
    TherapyMinute minute(int number) const;

    // As the device sends them, without "@" and the letter.
    QByteArray block(int counter, Time start) const;
    QByteArray frame(int counter, Time time) const;
    QByteArray sample(Time time) const;
    QByteArray realCurves(Time time) const;
};

/// Gives the device a session in progress that has lasted `minutes` by now.
void putToSleep(DeviceDescription &device, int minutes = 95);
