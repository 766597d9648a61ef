#pragma once

#include "plugin/live/signals/polygraph_block.h"

#include <deque>

class QPainter;
class QRect;

/// The strip chart with its labels: belts, event marks and the other signals in three bands, one pixel for
/// each place of a block. The last block stands at the right edge.
void paintPolygraph(QPainter &painter, const QRect &area, const std::deque<PolygraphBlock> &blocks,
                    DeviceType type);
