#include "common/graphs/canvas/hatching.h"

std::vector<QLineF> hatching(const CDoubleRect &area, Fill fill)
{
    constexpr double distance = 4.5;
    std::vector<QLineF> lines;
    const QRectF box = area.toRectF();
    const double from = fill == Fill::HatchedUp ? box.bottom() : box.top();
    const double to = fill == Fill::HatchedUp ? box.top() : box.bottom();
    for (double x = box.left() - box.height() + distance / 2; x <= box.right(); x += distance)
        lines.emplace_back(x, from, x + box.height(), to);
    return lines;
}
