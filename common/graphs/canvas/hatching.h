#pragma once

#include "common/graphs/canvas/canvas.h"

/// The lines of a hatched fill, at 45 degrees and 4.5 points apart. They reach beyond the sides of the area:
/// the canvas cuts them to the shape.
std::vector<QLineF> hatching(const CDoubleRect &area, Fill fill);
