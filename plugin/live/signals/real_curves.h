#pragma once

#include <QByteArrayView>

#include <array>
#include <optional>
#include <vector>

/// The five quantities that a bilevel device reports while it runs.
namespace real_curve
{

/// In bpm, cmH2O, l/min, l/min and ml.
enum Quantity : std::size_t { Frequency, Pressure, Flow, Leak, Volume, QuantityCount };
using Values = std::array<double, QuantityCount>;

/// None for a record that is too short. The mask's own leak, in l/min, is taken off the leak.
std::optional<Values> decode(QByteArrayView record, int maskLeak);

struct Extremes {
    Values lowest, highest;

    explicit Extremes(const Values &first) : lowest(first), highest(first) {}
    void add(const Values &values);
};

/// What the page has on show: every record for the plots, the extremes of a few records for each column of
/// the strips. Each of the two begins again when it is full.
class History
{
public:
    /// Empties both; the zoom stays.
    void restart(std::size_t plotPoints, std::size_t stripColumns);
    void add(const Values &values);

    const std::vector<Values> &points() const { return m_points; }
    /// Of the points; none without one.
    const std::optional<Extremes> &extremes() const { return m_extremes; }
    const std::vector<Extremes> &columns() const { return m_columns; }

    /// 1 to 4: a column spans 9, 6, 3 records or one.
    int zoom() const { return m_zoom; }
    void nextZoom() { m_zoom = m_zoom % 4 + 1; }

private:
    std::size_t m_plotPoints = 0, m_stripColumns = 0;
    std::vector<Values> m_points;
    std::optional<Extremes> m_extremes;
    std::vector<Extremes> m_columns;
    std::optional<Extremes> m_openColumn;
    int m_recordsInColumn = 0;
    int m_zoom = 1;
};

} // namespace real_curve
