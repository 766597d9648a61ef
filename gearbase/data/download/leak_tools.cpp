#include "gearbase/data/download/leak_tools.h"

#include "common/foundation/texts/texts.h"

#include <algorithm>
#include <cmath>

void CDeviceDataManipulation::KCoefficientCalculation(std::uint8_t maskValue)
{
    constexpr double maskPressure = 120; // tenths of cmH2O at which a mask's leak is stated
    m_k = maskValue >= 20 && maskValue <= 60 ? maskValue * 100 / 60.0 / std::sqrt(maskPressure) : 0;
}

std::uint8_t CDeviceDataManipulation::ResidualLeakCalculation(std::uint8_t leak, std::uint8_t pressure) const
{
    return static_cast<std::uint8_t>(
        std::clamp(leak - Round(std::sqrt(static_cast<double>(pressure)) * m_k), 0, 255));
}

double CDeviceDataManipulation::ComputePercentile(const std::array<int, 256> &histogram, std::uint32_t total,
                                                  std::uint32_t percent)
{
    if (total == 0)
        return 0;
    // A target of 0 would be reached by an empty first class.
    const std::int64_t target = std::max<std::int64_t>(static_cast<std::int64_t>(total) * percent / 100, 1);
    std::int64_t sum = 0;
    for (std::size_t bin = 0; bin < histogram.size(); ++bin) {
        sum += histogram[bin];
        if (sum >= target)
            return static_cast<double>(bin);
    }
    return 0;
}

QString CDeviceDataManipulation::FormatLeakinMin(double leak, bool withUnit)
{
    if (leak <= -256 || leak >= 256)
        return {};
    const QString value = QString::number(Round(leak * 60 / 100));
    return withUnit ? value + ' ' + text(Txt::LMin) : value;
}
