#pragma once

#include "common/foundation/values/device_values.h"

#include <array>
#include <cstdint>

/// Leak arithmetic. Leaks in hundredths of a litre per second, pressures in tenths of cmH2O,
/// the mask's own leak in litres per minute.
class CDeviceDataManipulation : public CDM
{
public:
    /// No correction for a mask value outside 20 to 60.
    void KCoefficientCalculation(std::uint8_t maskValue);
    /// The leak without the mask's own.
    std::uint8_t ResidualLeakCalculation(std::uint8_t leak, std::uint8_t pressure) const;
    static double ComputePercentile(const std::array<int, 256> &histogram, std::uint32_t total,
                                    std::uint32_t percent);
    static QString FormatLeakinMin(double leak, bool withUnit);

private:
    double m_k = 0;
};
