#pragma once

#include "common/graphs/charts/chart_layout.h"

/// How the axis of values at the left of a plot is drawn.
struct ValueAxis {
    double x = 0;
    /// From the highest value to the tip of the arrow.
    double overshoot = 0;
    QSizeF arrow;
    /// Only every so many graduations count.
    int stride = 1;
    /// With it, each labelled value gets a line up to there.
    std::optional<double> linesTo;
};

/// Labels that would touch the one below are left out.
void drawValueAxis(Canvas &canvas, const ChartData &data, const ChartLayout &layout, const ValueAxis &axis);
/// Both axes of a plain chart, as far as they are switched on.
void drawPlainAxes(Canvas &canvas, const ChartData &data, const ChartLayout &layout);
/// The grids that are switched on, over the span from `left` to `right`.
void drawGrids(Canvas &canvas, const ChartData &data, const ChartLayout &layout, double left, double right);

// What the axes of days share with these.

/// Pen and fill of an axis with its arrow.
void useAxisInk(Canvas &canvas, double widthOnPaper);
/// Lines that lie across the plot.
void drawGridLines(Canvas &canvas, const std::vector<QLineF> &lines, double width, double dashOn = 0,
                   double dashOff = 0);
/// The size is its length and its breadth.
void drawArrowToRight(Canvas &canvas, const QPointF &tip, const QSizeF &size);
/// From `left` on, level with the X axis; wrapped when it would pass the frame.
void drawCaptionBesideAxis(Canvas &canvas, const ChartData &data, const ChartLayout &layout, double left,
                           TXT_FONT_STYLE style);
