#pragma once

#include "plugin/reports/figures/report_texts.h"

class PeriodAnalysis;
class ReportWriter;

/// Replaces the writer's report by the statistics of the selected days.
void UpdateStatisticalReport(ReportWriter &writer, const PeriodAnalysis &analysis);

/// A group of that report, which the summary of a stretch of waveforms has, too.
void AddSpontaneousCyclesGroup(ReportWriter &writer, const Spread &share);
