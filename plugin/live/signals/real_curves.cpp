#include "plugin/live/signals/real_curves.h"

#include "gearbase/data/download/leak_tools.h"

#include <algorithm>

namespace real_curve
{

namespace
{

constexpr qsizetype recordSize = 20;
constexpr qsizetype frequencyAt = 1, pressureAt = 16, flowAt = 17, leakAt = 18, volumeAt = 19;

void widen(std::optional<Extremes> &extremes, const Values &values)
{
    if (extremes)
        extremes->add(values);
    else
        extremes.emplace(values);
}

} // namespace

std::optional<Values> decode(QByteArrayView record, int maskLeak)
{
    if (record.size() < recordSize)
        return std::nullopt;
    const auto byte = [&](qsizetype at) { return static_cast<std::uint8_t>(record[at]); };
    const int pressure = 2 * byte(pressureAt); // tenths of cmH2O
    CDeviceDataManipulation leaks;
    leaks.KCoefficientCalculation(static_cast<std::uint8_t>(maskLeak));

    Values values;
    values[Frequency] = byte(frequencyAt);
    values[Pressure] = pressure / 10.0;
    values[Flow] = CDM::Convert100e_LSEC_LMIN((byte(flowAt) - 100) * 3);
    values[Leak] = CDM::Convert100e_LSEC_LMIN(
        leaks.ResidualLeakCalculation(byte(leakAt), static_cast<std::uint8_t>(pressure)));
    values[Volume] = 100.0 * CDM::Round(byte(volumeAt) / 10.0);
    return values;
}

void Extremes::add(const Values &values)
{
    for (std::size_t i = 0; i < values.size(); ++i) {
        lowest[i] = std::min(lowest[i], values[i]);
        highest[i] = std::max(highest[i], values[i]);
    }
}

void History::restart(std::size_t plotPoints, std::size_t stripColumns)
{
    const int zoom = m_zoom;
    *this = History();
    m_zoom = zoom;
    m_plotPoints = plotPoints;
    m_stripColumns = stripColumns;
}

void History::add(const Values &values)
{
    if (m_points.size() >= m_plotPoints) {
        m_points.clear();
        m_extremes.reset();
    }
    m_points.push_back(values);
    widen(m_extremes, values);

    widen(m_openColumn, values);
    if (++m_recordsInColumn < 3 * (4 - m_zoom))
        return;
    if (m_columns.size() >= m_stripColumns)
        m_columns.clear();
    m_columns.push_back(*m_openColumn);
    m_openColumn.reset();
    m_recordsInColumn = 0;
}

} // namespace real_curve
