#pragma once

class PeriodAnalysis;
class ReportWriter;
struct MinuteWindow;

/// Replaces the writer's report by the summary of a stretch of the selected days' waveforms. Whether the time
/// over the limit leak counts is up to the window; the other exclusions are those of the analysis.
void UpdateWindowReport(ReportWriter &writer, const PeriodAnalysis &analysis, const MinuteWindow &window);
