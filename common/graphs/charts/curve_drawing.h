#pragma once

#include "common/graphs/charts/chart_layout.h"

/// All curves in their order, each in its style, cut to the layout's clip.
/// Items whose values are not finite, or that lack the date which an axis asks for, are left out.
void drawCurves(Canvas &canvas, const ChartData &data, const ChartLayout &layout);
/// What stands for a curve beside its legend.
void drawCurveSample(Canvas &canvas, const CCurve &curve, const CDoubleRect &box);
