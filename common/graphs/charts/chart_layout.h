#pragma once

#include "common/graphs/canvas/canvas.h"
#include "common/graphs/charts/chart_data.h"

/// min, min + step ... up to max. None for a step of 0 or less, nor when there would be more than 10,000.
std::vector<double> graduations(double min, double max, double step);
/// The value in a format such as "%.f"; never "-0".
QString valueLabel(const QString &format, double value);

/// From values to points along one direction, and back.
struct Scale {
    double factor = 1, offset = 0;

    /// The two values must differ.
    static Scale between(double firstValue, double lastValue, double firstPoint, double lastPoint);
    double operator()(double value) const { return factor * value + offset; }
    double valueAt(double point) const { return (point - offset) / factor; }
};

/// In order, and a flat range one step high. Nothing without a step, or when a number is not finite.
std::optional<ValueRange> checkedRange(ValueRange range);

/// The ranges that a drawing uses, set or computed. An axis of days has their numbers as values.
struct ChartRanges {
    ValueRange x, y;
};
std::optional<ChartRanges> chartRanges(const ChartData &data);
/// The days of the X axis, set or computed.
std::optional<DayRange> chartDays(const ChartData &data);

/// Where the parts of a chart stand in one drawing, in points.
struct ChartLayout {
    Medium medium = Medium::Screen;
    CDoubleRect area, plot, legends;
    /// Curves are cut to it.
    CDoubleRect clip;
    ChartRanges ranges;
    Scale x, y;
    /// With an X axis of days: those whose items are drawn.
    std::optional<DayRange> days;

    bool legendsInRow = false;
    bool xCaptionUnderAxis = false;

    bool hasRoom() const { return plot.right - plot.left >= 1 && plot.bottom - plot.top >= 1; }
    bool onScreen() const { return medium == Medium::Screen; }
    /// The width of one class or day.
    double slotWidth() const { return std::abs(x.factor * ranges.x.step); }
};

// A layout needs no canvas, so that the mouse can ask for one: it estimates the room that texts take.

/// No less than a text of ordinary letters and figures needs on that medium.
double roughWidth(const QString &text, const CTextBox &box, Medium medium);
/// Of the labels along the Y axis.
double valueLabelsWidth(const ChartData &data, const ChartLayout &layout);
/// From one line to the next.
double lineHeight(const CTextBox &box);
/// What the title takes of the chart's height, from its top.
double titleHeight(const ChartData &data, Medium medium);
bool hasTitleBand(const ChartData &data, Medium medium);
/// A legend's sample, and with the gap before its text.
inline constexpr double legendSampleSize = 8, legendIndent = 11;
/// Between two legends of a row.
inline constexpr double legendGap = 10;
/// What texts keep clear of the frame.
inline constexpr double framePadding = 4;

/// The layout of a plain chart; nothing when its ranges allow no drawing.
std::optional<ChartLayout> plainLayout(const ChartData &data, const CDoubleRect &area, Medium medium);
