#pragma once

#include "common/graphs/waveforms/wave_channel.h"
#include "gearbase/data/download/flow_buffer.h"
#include "plugin/reports/waveforms/wave_series.h"

class CKestoAutoData;

inline constexpr int flowSamplesAMinute = 600;

/// Views into the data set, which end when its flow is interpreted anew.
using FlowRecordings = std::vector<CKestoFlowSessionInterpreter>;

/// Those that start in a night of the date filter; all without one. The flow must have been interpreted.
FlowRecordings flowRecordingsInRange(const CKestoAutoData &data);

// Recordings end to end, beside the minute values of their sessions; one without a session adds nothing.
// Events stand at one sample of their minute, the other values at all.

/// The values of a minute begin with its first sample.
WaveSeries BuildAutoCPAPFlow(const CKestoAutoData &data, const FlowRecordings &recordings);
/// They begin with its last sample. The seconds that the last minute lacks are cut off, and one more.
WaveSeries BuildBilevelFlow(const CKestoAutoData &data, const FlowRecordings &recordings);

/// The last of `total` samples, for as many whole hours as the period has; all when it has none, or is one of
/// days: their nights have been chosen before.
SampleRange flowSamplesToPrint(int total, const CMyOleDateTime &first, const CMyOleDateTime &last);
