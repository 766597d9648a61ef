#include "plugin/live/signals/running_plot.h"

#include "common/controls/style/look.h"

#include <QPainter>

#include <algorithm>

namespace
{

constexpr int clearance = 3;

} // namespace

double ValueBand::y(double value) const
{
    return area.top() + area.height() - clearance - value * (area.height() - 2 * clearance) / highest;
}

int ValueBand::labelInterval(int step, int textHeight) const
{
    return static_cast<int>(textHeight / std::max(y(0) - y(step), 1.0)) + 1;
}

void Trace::add(double x, double y)
{
    const QPointF point(x + 0.5, static_cast<int>(y) + 0.5); // level lines fill whole pixels
    if (m_last)
        m_lines.emplace_back(*m_last, point);
    m_last = point;
}

void Trace::draw(QPainter &painter, const QColor &colour) const
{
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(colour, 1));
    painter.drawLines(m_lines.data(), static_cast<int>(m_lines.size()));
    painter.restore();
}

void paintPlotGround(QPainter &painter, const QRect &area)
{
    painter.fillRect(area.adjusted(-1, -1, 1, 1), look::border);
    painter.fillRect(area, look::panel);
}
