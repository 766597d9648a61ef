#pragma once

#include "common/graphs/canvas/canvas.h"

/// From the first colour at the left or top to the second at the opposite side.
void DrawGradientRect(Canvas &canvas, const CColor &first, const CColor &second, const CDoubleRect &area,
                      Qt::Orientation direction);
