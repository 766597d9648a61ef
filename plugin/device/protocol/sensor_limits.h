#pragma once

/// What a device measures at one moment.
struct CKestoAutoSample {
    int pressure = 0;
    int blowerSpeed = 0;
    int prescribedPressure = 0;
    int flow = 0;
    int blowerTemperature = 0;
    int flowLimitationBase = 0;
    int leaks = 0;
};

/// The calibration values that the pressure sensor and the flow sensor of a device may have. They decide the
/// pressure that a patient gets: whatever is to be written is checked here first.
class DefaultSensorsValue
{
public:
    struct Range {
        int minimum, maximum;
        int factory;
        constexpr bool contains(int value) const { return value >= minimum && value <= maximum; }
    };

    static constexpr Range GetPressureSensorGain() { return {0, 1000, 513}; }
    static constexpr Range GetPressureSensorOffset() { return {1001, 2999, 2000}; }
    static constexpr Range GetFlowSensorGain() { return {0, 200, 100}; }
    static constexpr Range GetFlowSensorOffset() { return {1451, 5449, 3450}; }

    static constexpr bool CheckValues(int pressureGain, int pressureOffset, int flowGain, int flowOffset)
    {
        return GetPressureSensorGain().contains(pressureGain) &&
               GetPressureSensorOffset().contains(pressureOffset) && GetFlowSensorGain().contains(flowGain) &&
               GetFlowSensorOffset().contains(flowOffset);
    }
};
