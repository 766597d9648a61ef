#pragma once

#include "common/foundation/therapy/device_type.h"

#include <QByteArray>
#include <QString>

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

// A device and its nights in plain figures. Tests compute by hand from them what the program must find in the
// memory, the answers and the cards made of them.

struct Moment {
    int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;
};

/// What the device was told to do. Pressures in tenths of cmH2O, times in minutes, flags as the device holds
/// them.
struct DeviceSettings {
    int pressure = 80;
    int maskLeak = 0; ///< bits 6-7 kind of mask, bits 0-5 l/min; below 20 l/min leaks are not corrected
    int rampStart = 40;
    int ramp = 13; ///< on purpose the number of the carriage return
    int longestRamp = 45;
    int flags = 0x18;
    int calibration = 0;

    // auto-CPAP
    int minimum = 40;
    int maximum = 150;
    int apnoeaMaximum = 100;
    int mode = 0x04; ///< 0x04, 0x08, 0x10, 0x20 and 0x80 only
    int modeMemory = 0x04;

    // bilevel
    int expiratory = 50;
    int inspiratory = 150;
    int backupRate = 100; ///< tenths of breaths a minute
    int ratio = 120;      ///< code 105 to 140
    int inspiratoryTrigger = 5;
    int expiratoryTrigger = 5;
    int riseTime = 3;
};

/// One minute of therapy. Event counts are 0 to 3.
struct TherapyMinute {
    int pressure = 80; ///< tenths of cmH2O; a bilevel device stores only the mean of the session
    int leak = 30;     ///< 1/100 l/s
    bool maskOn = true;
    int obstructiveApnoeas = 0;
    int centralApnoeas = 0;
    int obstructiveHypopnoeas = 0;
    int centralHypopnoeas = 0;
    int apnoeaSeconds = 0;
    int hypopnoeaSeconds = 0;
    int snores = 0;
    int runs = 0;
    bool inRamp = false;
    bool settingsChanged = false;

    // bilevel
    int breaths = 15;
    int spontaneous = 80; ///< percent of the breaths
    int volume = 50;      ///< tens of millilitres
};

struct TherapySession {
    Moment start;
    std::vector<TherapyMinute> minutes;
    std::optional<DeviceSettings> settings{}; ///< those of the device unless given
    int missingSeconds = 0;                   ///< of the last minute
    int inspiratoryShare = 33;                ///< percent of the breath, bilevel
    bool damaged = false;                     ///< stored with a wrong sum
};

struct StackEntry {
    int code = 0;
    Moment time;
};

/// Flow at ten samples a second; whole minutes.
struct FlowRecording {
    Moment start;
    std::vector<std::uint8_t> samples;
};

/// Lines of the accessory answer that follow the kind.
struct Accessory {
    char kind = 'Z'; ///< 'Z' none, 'A' Bluetooth, 'B' modem, 'C' WiFi module
    std::vector<QByteArray> fields{};
    /// The other sections of a communication box, which reports them in turn and these fields last.
    std::vector<Accessory> sectionsBefore{};
    int answersUntilConnected = 0; ///< after a network has been sent; -1: never
};

/// Both are connected to the network "Home".
Accessory wifiModule();
Accessory communicationBox();

/// Everything oldest first.
struct DeviceDescription {
    DeviceType type = DeviceType::Auto2700;
    QByteArray serialNumber = "SIM0000123";
    QByteArray inventoryNumber = "INV0000042";
    QByteArray patientReference = "REF00007";
    QByteArray softwareVersion = "VER   010900"; ///< 12 characters
    QByteArray randomCode = "A1B2C3";
    QString lastName = "Martin", firstName = "Anne", physician = "Dr Roux", specialist = "Dr Blanc";

    DeviceSettings settings;
    std::vector<DeviceSettings> formerSettings; ///< at most nine
    std::vector<TherapySession> sessions;
    std::optional<TherapySession> running; ///< the session in progress
    std::optional<int> countedSessions;    ///< all there ever were; the stored ones unless given
    std::optional<int> complianceMinutes;  ///< the usage of the stored sessions unless given

    Moment firstUse{2023, 1, 2, 9, 30, 0};
    int meterAtFirstUse = 90; ///< minutes
    int hourMeter = 60000;    ///< minutes

    std::vector<StackEntry> informations, errors, humidifierErrors, accessoryErrors; ///< at most five each
    std::vector<FlowRecording> flow;
    Accessory accessory;
    bool hasFaultyPressureSensor = false; ///< shows when the device seeks its offsets

    // Rings wrap when they do not begin at the start of their area.
    std::uint32_t ringWords = 0x4000;
    std::uint32_t ringStart = 0;
    std::uint32_t flowWords = 0x1000; ///< grows with the recordings
    std::uint32_t flowStart = 0;
    int settingsStart = 0;
};

/// A device that was used night after night, the last one beginning on the evening of `last`; always the same
/// figures.
DeviceDescription describeNights(DeviceType type, int nights, const Moment &last);
