#include "common/graphs/canvas/branded_frame.h"

#include <cmath>
#include <numbers>

namespace
{

/// A quarter of a circle, from one angle on (in quarters, 0 to the right, 1 upwards).
void addCorner(std::vector<QPointF> &line, const QPointF &centre, double radius, int quarter)
{
    constexpr int steps = 8;
    for (int i = 0; i <= steps; ++i) {
        const double angle = (quarter + static_cast<double>(i) / steps) * std::numbers::pi / 2;
        line.emplace_back(centre.x() + radius * std::cos(angle), centre.y() - radius * std::sin(angle));
    }
}

} // namespace

void DrawCorvaneRect(Canvas &canvas, const CDoubleRect &area, const CColor &color)
{
    const bool onScreen = canvas.medium() == Medium::Screen;
    const QRectF frame = area.toRectF();
    const double radius = frame.height() / (onScreen ? 12 : 6);

    std::vector<QPointF> line{frame.topRight()};
    addCorner(line, frame.topLeft() + QPointF(radius, radius), radius, 1);
    line.push_back(frame.bottomLeft());
    addCorner(line, frame.bottomRight() - QPointF(radius, radius), radius, 3);
    line.push_back(frame.topRight());

    canvas.save();
    canvas.setPen(onScreen ? CColor(0, 183, 240) : color, onScreen ? 0 : 1);
    canvas.polyline(line);
    canvas.restore();
}
