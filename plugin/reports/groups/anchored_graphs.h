#pragma once

#include "plugin/device/sessions/auto_period.h"

#include <span>

class AnalyzeParameters;
class ReportWriter;

// Each adds a graph to a group of a report; none when it is given no values. There is a value for each class:
// of pressure, from 3 to 21 cmH2O; of respiratory rate, from 4 to 31 a minute. The first and the last class
// hold everything beyond them.

void UpdateAnchoredPressuresGraph(ReportWriter &writer, int group, std::span<const double> percentOfTime);
/// Means in hundredths of l/s. The limit is drawn where it is above 0.
void UpdateAnchoredLeaksGraph(ReportWriter &writer, int group, std::span<const double> leaks,
                              std::span<const double> limitLeaks = {});
/// Counts by SESSION_EVT_TYPE and pressure, shown as events an hour; the parameters say which kinds.
void UpdateAnchoredIndexGraph(ReportWriter &writer, int group,
                              const CKestoAutoAvSession::EventsByLevel &events, double hours,
                              const AnalyzeParameters &parameters);
void UpdateAnchoredFreqRespGraph(ReportWriter &writer, int group, std::span<const double> percentOfTime);
/// Means in tens of millilitres.
void UpdateAnchoredVolumFreqRespGraph(ReportWriter &writer, int group, std::span<const double> volumes);
/// Of a recording, whose classes run from 2 to 29 a minute.
void UpdateAnchoredRespiRateGraph(ReportWriter &writer, int group, std::span<const double> percentOfSamples);
