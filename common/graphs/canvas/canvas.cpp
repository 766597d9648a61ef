#include "common/graphs/canvas/canvas.h"

#include <cmath>

void Canvas::envelope(std::span<const EnvelopeColumn> columns, double width)
{
    if (columns.empty())
        return;
    std::vector<QPointF> points;
    points.reserve(2 * columns.size());
    const auto add = [&points](double x, double y) {
        const std::size_t count = points.size();
        if (count >= 2 && points[count - 1].y() == y && points[count - 2].y() == y)
            points.back().setX(x);
        else
            points.emplace_back(x, y);
    };
    for (const EnvelopeColumn &column : columns) {
        const double before = points.empty() ? column.top : points.back().y();
        const bool topFirst = std::abs(before - column.top) <= std::abs(before - column.bottom);
        add(column.x, topFirst ? column.top : column.bottom);
        if (column.top != column.bottom)
            add(column.x, topFirst ? column.bottom : column.top);
    }
    if (points.size() == 1)
        points.push_back(points.front() + QPointF(width, 0));
    polyline(points);
}
