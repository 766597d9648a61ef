#pragma once

#include "plugin/reports/waveforms/wave_series.h"

class CKestoAutoData;

using SessionList = std::vector<const DeviceSession *>;

// Sessions end to end, one sample a minute, stamped with the minute's end. A minute at or over the limit leak
// is not enabled; one with the mask off is.

/// The set pressures are missing outside the automatic mode, and from the data set's first session to the
/// first change of the settings.
WaveSeries BuildAutoCPAPSeries(const CKestoAutoData &data, const SessionList &sessions);
/// Rates above 31 a minute are 31.
WaveSeries BuildBilevelSeries(const SessionList &sessions);

/// The minutes of each printed page. A session is divided only when it is longer than a page.
/// Throws std::invalid_argument when a page holds no minute.
std::vector<int> minutePageLengths(const std::vector<int> &sessionMinutes, int longestPage);
