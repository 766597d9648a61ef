#pragma once

#include "common/graphs/canvas/canvas.h"

/// A frame whose upper left and lower right corners are round. The screen has its own blue and corners half
/// as large as paper, which takes the colour given.
void DrawCorvaneRect(Canvas &canvas, const CDoubleRect &area, const CColor &color);
