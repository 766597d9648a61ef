#pragma once

#include "plugin/device/sessions/session_events.h"
#include "plugin/reports/figures/report_texts.h"

class DevicePeriod;

// The figures of a night or a period for the filter that it has chosen. None has a value when that leaves no
// minute, or when the family does not record the quantity.

Spread pressureSpread(const DevicePeriod &period, unsigned percent);
Spread leakSpread(const DevicePeriod &period, unsigned percent);
Spread rateSpread(const DevicePeriod &period);
Spread spontaneousSpread(const DevicePeriod &period);
Spread volumeSpread(const DevicePeriod &period);

/// Events an hour, as last counted.
Figure eventIndex(const DevicePeriod &period, SESSION_EVT_TYPE type);
/// Percent of the minutes.
Figure shareOverLimitLeak(const DevicePeriod &period);
