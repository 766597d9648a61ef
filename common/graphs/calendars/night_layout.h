#pragma once

#include "common/graphs/charts/chart_layout.h"

#include <algorithm>

/// Where the parts of a night calendar stand in one drawing, in points: under the legends a line of column
/// heads, then a row for each night with its date, symbols, indicators and the hours from noon to noon.
class NightLayout
{
public:
    enum class Column { Date, Recording, Settings, Index, Leak, Use };

    /// The nights are all those that can be scrolled or paged to; the page is cut to what exists.
    NightLayout(const CDoubleRect &area, Medium medium, double fontSize, DayRange nights,
                const ChartPage &page = {});

    const CDoubleRect &area() const { return m_area; }
    /// The hours of all rows, used or not. A window that is too small has no room for them.
    const CDoubleRect &plot() const { return m_plot; }
    bool hasRoom() const { return m_plot.right > m_plot.left && m_plot.bottom > m_plot.top; }
    /// At least 1.
    int nightsPerPage() const { return m_nightsPerPage; }
    int pageCount() const { return (m_nights.count() + m_nightsPerPage - 1) / m_nightsPerPage; }
    /// The scroll position at which the last night stands in the last row.
    int lastPosition() const { return std::max(0, m_nights.count() - m_nightsPerPage); }
    DayRange shown() const { return m_shown; }

    /// Hours count from midnight, -12 to 12.
    double x(double hour) const { return m_plot.left + (hour + 12) * m_plot.Width() / 24; }
    CDoubleRect heads() const;
    CDoubleRect row(int night) const;
    /// That column's part of a row or of the heads.
    CDoubleRect cell(const CDoubleRect &row, Column column) const;
    /// Only a night that is shown.
    std::optional<int> nightAt(double y) const;
    /// The head of the dates and symbols, where a click selects every night.
    CDoubleRect allNightsCell() const;

private:
    double rowHeight() const { return m_plot.Height() / m_nightsPerPage; }

    CDoubleRect m_area, m_plot;
    double m_fontSize;
    DayRange m_nights, m_shown;
    int m_nightsPerPage = 1;
};
