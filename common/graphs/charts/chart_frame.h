#pragma once

#include "common/graphs/charts/chart_layout.h"

/// White, on screen only: paper is white, and may hold another chart at that place.
void drawGround(Canvas &canvas, const ChartData &data, const CDoubleRect &area);
/// The frame and, on screen, the band behind the title.
void drawFrame(Canvas &canvas, const ChartData &data, const CDoubleRect &area);
void drawTitle(Canvas &canvas, const ChartData &data, const CDoubleRect &area);
void drawNoData(Canvas &canvas, const CDoubleRect &area);
/// In a row that ends at the right of their room, or in a column in which long ones are wrapped.
void drawLegends(Canvas &canvas, const ChartData &data, const ChartLayout &layout);

/// Marks a change of the device's settings: a picture on screen, a rising step on paper.
void drawSettingsChangedSymbol(Canvas &canvas, const CDoubleRect &area);
