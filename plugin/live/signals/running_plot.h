#pragma once

#include <QColor>
#include <QLineF>
#include <QRect>

#include <optional>
#include <vector>

class QPainter;

// What the plots of running signals have in common.

/// A part of a plot in which the values from 0 to `highest` stay three pixels clear of the edges.
struct ValueBand {
    QRect area;
    int highest = 255;

    double y(double value) const;
    /// Every how many lines, `step` values apart, a label of that height has room.
    int labelInterval(int step, int textHeight) const;
};

/// A curve of one pixel through points that are added one by one.
class Trace
{
public:
    void add(double x, double y);
    void draw(QPainter &painter, const QColor &colour) const;

private:
    std::optional<QPointF> m_last;
    std::vector<QLineF> m_lines; ///< single lines are drawn far more quickly than a path with joins
};

/// The white ground of a plot or of a panel beside it.
void paintPlotGround(QPainter &painter, const QRect &area);
