#pragma once

#include "tests/support/simulation/device_description.h"

#include <QDate>

/// A patient's first months of treatment as a clinician would believe them, always with the same figures: a
/// rough start, three changes of the settings, a week with a leaking mask, and the flow of the last three
/// nights. The last night begins on `lastEvening`. For the try-out, for pictures and for benchmarks.
/// `added` nights follow those of the first months, which keep their figures and their places in the memory;
/// below 0 so many of them are still to come.
DeviceDescription sampleTherapy(DeviceType type, const QDate &lastEvening, int nights = 120, int added = 0);
