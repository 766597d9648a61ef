#pragma once

#include "common/foundation/texts/texts.h"
#include "plugin/device/protocol/device_protocol.h"

#include <optional>
#include <span>

/// One number of a blower's parameters: for showing, checking and writing it.
struct MotorField {
    const char *name;
    Txt label;
    int _PARAM_MOTEUR::*value;
    int lowest, highest;
    int autoDefault, bilevelDefault;
    int digits = 3, step = 1;

    bool accepts(int number) const { return number >= lowest && number <= highest && number % step == 0; }
};
/// In the order of the record. The kind of set point is none of them.
std::span<const MotorField> motorFields();

/// The set points that may be asked of a blower: tenths of cmH2O, or speeds. The device takes either as its
/// prescribed pressure.
struct SetPointRange {
    SetPointRange() = default;
    /// `defaults` gives the limits of the device's pressure.
    SetPointRange(const _PARAM_MOTEUR &motor, const CKestoAutoSettings &defaults);

    /// None outside the range, and where the motor's frequency makes no conversion or too high a pressure.
    std::optional<int> pressureFor(int setPoint, int motorMaxFreq) const;
    int setPointFor(int pressure, int motorMaxFreq) const;
    QString text(int setPoint) const;
    /// None for a text that is no number.
    std::optional<int> setPointOf(const QString &typed) const;

    bool isPressure = true;
    int lowest = 0, highest = 0;
    int highestPressure = 0;
};
