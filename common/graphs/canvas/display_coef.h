#pragma once

#include "common/graphs/canvas/double_rect.h"

/// Projects sample indexes and values into a rectangle, in its own units: `first` on the left edge, `end` - 1
/// on the right one, the smallest and the largest value one unit inside. A single sample lies left, a flat
/// range halfway up.
struct DisplayCoef {
    DisplayCoef(const CDoubleRect &area, double first, double end, double smallest, double largest)
        : m_first(first), m_left(area.left),
          m_xFactor(end - 1 > first ? (area.right - area.left) / (end - 1 - first) : 0), m_smallest(smallest),
          m_yOfSmallest(largest != smallest ? area.bottom - 1 : (area.top + area.bottom) / 2),
          m_yFactor(largest != smallest ? (area.top - area.bottom + 2) / (largest - smallest) : 0)
    {
    }

    double x(double index) const { return m_left + (index - m_first) * m_xFactor; }
    double y(double value) const { return m_yOfSmallest + (value - m_smallest) * m_yFactor; }

private:
    double m_first, m_left, m_xFactor;
    double m_smallest, m_yOfSmallest, m_yFactor;
};
