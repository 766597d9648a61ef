#pragma once

#include "common/pdf_report/reports/report_strip.h"

class Table;

/// The rows and the legend of a table that has `room` from `left` on.
/// Its columns line up with those of the neighbours that have as many. A row taller than `tallest` is
/// divided.
std::vector<ReportStrip> layOutTable(const Table &table, const std::vector<const Table *> &neighbours,
                                     const ReportTexts &texts, double left, double room, double tallest);
