#include "common/graphs/calendars/night_layout.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr double margin = 10;
constexpr double legendsHeight = 108;
constexpr double marksWidth = 110; // symbols and indicators, between the dates and the hours
constexpr double scrollBarRoom = 18;

/// A third of the width, but enough for the dates; only a narrow window does without their weekdays.
double leftOfHours(double width, Medium medium, double fontSize)
{
    const double withWeekday = margin + 8 * fontSize + marksWidth;
    const double dateAlone = margin + 6 * fontSize + marksWidth;
    const bool narrow = medium == Medium::Screen && withWeekday > 0.4 * width;
    return std::max(0.33 * width, narrow ? dateAlone : withWeekday);
}

} // namespace

NightLayout::NightLayout(const CDoubleRect &area, Medium medium, double fontSize, DayRange nights,
                         const ChartPage &page)
    : m_area(area.toRectF()), m_fontSize(std::max(fontSize, 1.0)), m_nights(nights)
{
    const double width = m_area.Width();
    m_plot = {m_area.left + leftOfHours(width, medium, m_fontSize), m_area.top + legendsHeight,
              m_area.right - std::max(0.05 * width, scrollBarRoom), m_area.bottom - 2};
    if (hasRoom())
        m_nightsPerPage = std::max(1, static_cast<int>(m_plot.Height() / (1.3 * m_fontSize)));

    const int skipped = medium == Medium::Screen
                            ? std::clamp(page.scrolled, 0, lastPosition())
                            : std::clamp(page.page, 0, pageCount() - 1) * m_nightsPerPage;
    m_shown.first = nights.first + skipped;
    m_shown.last = std::min(nights.last, m_shown.first + m_nightsPerPage - 1);
}

CDoubleRect NightLayout::heads() const
{
    return {m_area.left + margin, m_plot.top - m_fontSize - 5, m_plot.right, m_plot.top};
}

CDoubleRect NightLayout::row(int night) const
{
    const double top = m_plot.top + (night - m_shown.first) * rowHeight();
    return {m_area.left + margin, top, m_plot.right, top + rowHeight()};
}

CDoubleRect NightLayout::cell(const CDoubleRect &row, Column column) const
{
    const double datesEnd = m_plot.left - marksWidth;
    const auto between = [&](double left, double right) {
        return CDoubleRect(datesEnd + left, row.top, datesEnd + right, row.bottom);
    };
    switch (column) {
    case Column::Recording:
        return between(0, 22);
    case Column::Settings:
        return between(22, 34);
    case Column::Index:
        return between(39, 61);
    case Column::Leak:
        return between(61, 83);
    case Column::Use:
        return between(83, 107);
    case Column::Date:
        break;
    }
    return {row.left, row.top, datesEnd, row.bottom};
}

std::optional<int> NightLayout::nightAt(double y) const
{
    if (!hasRoom() || y < m_plot.top || y >= m_plot.bottom)
        return std::nullopt;
    const int night = m_shown.first + static_cast<int>((y - m_plot.top) / rowHeight());
    return m_shown.contains(night) ? std::optional(night) : std::nullopt;
}

CDoubleRect NightLayout::allNightsCell() const
{
    CDoubleRect cell = heads();
    cell.right = m_plot.left - 44;
    return cell;
}
