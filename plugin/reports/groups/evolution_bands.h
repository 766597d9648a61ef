#pragma once

#include "common/foundation/values/date_time.h"
#include "common/graphs/canvas/canvas.h"

#include <array>

class CProfileGraph;
class PeriodAnalysis;

/// From the top: hours of use; pressure or, of a bilevel device, respiratory rate; leak; index.
using EvolutionBands = std::array<CProfileGraph *, 4>;

/// With the nights from the first day to the last; with all days when the first is not set.
void fillEvolutionBands(const EvolutionBands &bands, const PeriodAnalysis &analysis, CMyOleDateTime first,
                        CMyOleDateTime last, Medium medium);
