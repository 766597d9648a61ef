#pragma once

#include "common/graphs/waveforms/wave_layout.h"

/// A mark of the time axis, at the first sample at or after its time.
struct TimeMark {
    /// An hour, a half hour, five minutes; or a minute, a half minute, five seconds.
    /// A jump follows a gap of more than 61 seconds, or a clock that was set back.
    enum class Kind { Full, Half, Small, Jump };

    int sample;
    Kind kind;

    bool operator==(const TimeMark &) const = default;
};

/// The marks of the layout's window, ascending: the denser the samples, the fewer kinds.
std::vector<TimeMark> timeMarks(const CWaveFormGraph &graph, const WaveLayout &layout, Medium medium,
                                double labelWidth);

/// Lines through the rows, ticks and times.
void drawTimeLegend(WaveSurface &surface, const CWaveFormGraph &graph, const WaveLayout &layout);
