#pragma once

#include "common/graphs/calendars/day_layout.h"

/// The axis of days with its weeks, labels and symbols, and the axis of values, as far as they are switched
/// on.
void drawDayAxes(Canvas &canvas, const ChartData &data, const DayStyle &style, const DayLayout &layout);
/// A pale ground under the slots of the selected days; for the screen.
void drawDaySelection(Canvas &canvas, const ChartData &data, const DayStyle &style, const DayLayout &layout,
                      const std::set<int> &selected);
