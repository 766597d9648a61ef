#pragma once

#include "common/pdf_report/reports/report_data.h"
#include "common/pdf_report/reports/report_strip.h"

/// The title and the groups of a report, from top to bottom.
std::vector<ReportStrip> layOutGroups(const ReportData &report, Canvas &canvas, const ReportRoom &room);
