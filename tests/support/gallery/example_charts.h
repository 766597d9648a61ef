#pragma once

#include "common/graphs/calendars/average_graph.h"
#include "common/graphs/calendars/profile_graph.h"

#include <memory>

/// Charts filled as the analysis fills them, for the gallery, tests and benchmarks.
namespace example
{

/// Noon of a day, counted from Wednesday 1 March 2023.
CMyOleDateTime day(int index);

/// Hours of use, with changes of settings and recordings.
std::unique_ptr<CCalendarGraph> compliance(int days);
/// Use, pressure, leak and index.
std::vector<std::unique_ptr<CProfileGraph>> profiles(int days);
std::unique_ptr<CPressureGraph> pressures(int days);
std::unique_ptr<CRespiratoryRateGraph> rates(int days);
/// The small charts that stand beside the rows of a report.
std::vector<std::unique_ptr<CGraph>> anchored();
/// One curve in each style.
std::unique_ptr<CGraph> curveStyles();

} // namespace example
