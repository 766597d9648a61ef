#include "plugin/live/service/motor_fields.h"

#include "common/foundation/values/device_values.h"
#include "common/foundation/values/typed_numbers.h"

#include <algorithm>

namespace
{

using Motor = _PARAM_MOTEUR;

constexpr MotorField fields[] = {
    {"motorMaxFreq", Txt::BlowerMotorMaxFreq, &Motor::motorMaxFreq, 10, 99, 70, 65},
    {"motorMinVoltage", Txt::BlowerMotorMinVoltage, &Motor::motorMinVoltage, 0, 200, 165, 165},
    {"maxCurrent", Txt::BlowerMaxCurrent, &Motor::maxCurrent, 0, 99, 20, 30},
    {"isrMotorFrequency", Txt::BlowerIsrMotorFrequency, &Motor::isrMotorFrequency, 5, 90, 15, 15, 3, 5},
    {"kSlide", Txt::BlowerKSlide, &Motor::kSlide, 0, 99, 3, 3},
    {"kSlf", Txt::BlowerKSlf, &Motor::kSlf, 0, 99, 5, 5},
    {"openLoopRampDelay", Txt::BlowerOpenLoopRampDelay, &Motor::openLoopRampDelay, 0, 99, 4, 4},
    {"pidIKp", Txt::BlowerPidIKp, &Motor::pidIKp, 0, 99, 50, 50},
    {"pidIKi", Txt::BlowerPidIKi, &Motor::pidIKi, 0, 99, 15, 15},
    {"pidImax", Txt::BlowerPidImax, &Motor::pidImax, 0, 99, 83, 83},
    {"pidImin", Txt::BlowerPidImin, &Motor::pidImin, 0, 99, 83, 83},
    {"pidSKp", Txt::BlowerPidSKp, &Motor::pidSKp, 0, 99, 10, 10},
    {"pidSKi", Txt::BlowerPidSKi, &Motor::pidSKi, 0, 99, 40, 40},
    {"pidSmax", Txt::BlowerPidSmax, &Motor::pidSmax, 0, 99, 40, 50},
    {"pidSmin", Txt::BlowerPidSmin, &Motor::pidSmin, 0, 99, 40, 44},
    {"pidPKp", Txt::BlowerPidPKp, &Motor::pidPKp, 0, 99, 6, 8},
    {"pidPKi", Txt::BlowerPidPKi, &Motor::pidPKi, 0, 99, 20, 20},
    {"pidPmax", Txt::BlowerPidPmax, &Motor::pidPmax, 0, 99, 95, 95},
    {"pidPmin", Txt::BlowerPidPmin, &Motor::pidPmin, 0, 99, 20, 20},
    {"pressureSensorOffset", Txt::BlowerPressureSensorOffset, &Motor::pressureSensorOffset, 1001, 2999, 2000,
     2000, 5},
    {"pressureSensorGain", Txt::BlowerPressureSensorGain, &Motor::pressureSensorGain, 0, 1000, 513, 513, 5},
    {"flowSensorOffset", Txt::BlowerFlowSensorOffset, &Motor::flowSensorOffset, 1451, 5449, 3450, 3450, 5},
    {"flowSensorGain", Txt::BlowerFlowSensorGain, &Motor::flowSensorGain, 0, 200, 100, 100},
    {"delayI2C", Txt::BlowerDelayI2C, &Motor::delayI2C, 6, 99, 30, 30},
    {"writeDelayI2C", Txt::BlowerWriteDelayI2C, &Motor::writeDelayI2C, 10, 99, 30, 30},
    {"maxSupplyCurrent", Txt::BlowerMaxSupplyCurrent, &Motor::maxSupplyCurrent, 100, 500, 375, 375},
    {"prChangeSpeed", Txt::BlowerPrChangeSpeed, &Motor::prChangeSpeed, 1, 20, 10, 10, 2},
};

} // namespace

std::span<const MotorField> motorFields()
{
    return fields;
}

SetPointRange::SetPointRange(const Motor &motor, const CKestoAutoSettings &defaults)
    : isPressure(motor.setpointType & 1),
      highestPressure(defaults.IsBilevel() ? defaults.GetPairoHighestPr() : defaults.GetLimMaxiPressure())
{
    const int lowestPressure =
        defaults.IsBilevel() ? defaults.GetPairoLowestPr() : defaults.GetLimMiniPressure();
    lowest = isPressure ? lowestPressure : motor.motorMaxFreq * motor.pidPmin / 10;
    highest = isPressure ? highestPressure : motor.motorMaxFreq * motor.pidPmax / 10;
}

std::optional<int> SetPointRange::pressureFor(int setPoint, int motorMaxFreq) const
{
    if (setPoint < lowest || setPoint > highest || highestPressure <= 0 || (!isPressure && motorMaxFreq <= 0))
        return {};
    const int pressure = isPressure ? setPoint : setPoint * highestPressure / (10 * motorMaxFreq);
    return pressure <= highestPressure ? std::optional(pressure) : std::nullopt;
}

int SetPointRange::setPointFor(int pressure, int motorMaxFreq) const
{
    const int setPoint = isPressure            ? pressure
                         : highestPressure > 0 ? 10 * motorMaxFreq * pressure / highestPressure
                                               : 0;
    return std::max(lowest, std::min(setPoint, highest));
}

QString SetPointRange::text(int setPoint) const
{
    return isPressure ? QString::number(setPoint / 10.0, 'f', 1) : QString::number(setPoint);
}

std::optional<int> SetPointRange::setPointOf(const QString &typed) const
{
    const std::optional<double> number = readNumber(typed);
    return number ? std::optional(CDM::Round(*number * (isPressure ? 10 : 1))) : std::nullopt;
}
