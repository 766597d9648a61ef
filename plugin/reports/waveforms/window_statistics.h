#pragma once

#include "common/graphs/waveforms/wave_channel.h"
#include "plugin/device/sessions/auto_period.h"
#include "plugin/device/sessions/bilevel_session.h"
#include "plugin/reports/figures/report_texts.h"
#include "plugin/reports/waveforms/wave_series.h"

class AnalyzeParameters;

/// A stretch of a minute series. Minutes with the mask off never count.
struct MinuteWindow {
    const WaveSeries &series;
    SampleRange samples;
    bool excludesOverLimitLeak;
};

// No Figure of these has a value when no minute counts. None is rounded: that is done once, when it is
// written.

/// With the ramp excluded its events are left out, and its minutes stay.
struct AutoWindowStatistics {
    int minutes = 0;
    Spread pressure, leak;
    Figure percentOverLimitLeak;

    /// The total holds the central events that the parameters count.
    EventCounts events{};
    /// Events an hour.
    std::array<Figure, SessionEventTypeCount> indexes{};
    /// Of the total, those at or over the limit leak.
    Figure indexOverLimitLeak;

    CKestoAutoAvSession::ByPressure percentByPressure{}, leakByPressure{}, limitLeakByPressure{};
    CKestoAutoAvSession::EventsByLevel eventsByPressure{};
};

/// With the ramp excluded its minutes count for nothing.
struct BilevelWindowStatistics {
    using ByClass = std::array<double, Nuvo_bilevel::rateLevels>;

    int minutes = 0;
    /// From the first to the last minute that counts: one less.
    int duration = 0;
    /// The mean rate is that of the breaths, not of the minutes.
    Spread leak, rate, spontaneous, volume;
    Figure percentOverLimitLeak;

    int events = 0;
    /// Events an hour of the duration.
    Figure index;

    ByClass percentByRate{}, volumeByRate{}, leakByRate{}, limitLeakByRate{};
    /// Classes of 10 l/min.
    ByClass percentByLeak{};
};

AutoWindowStatistics ComputeAutoCPAPStatistics(const MinuteWindow &window,
                                               const AnalyzeParameters &parameters);
BilevelWindowStatistics ComputeBilevelStatistics(const MinuteWindow &window,
                                                 const AnalyzeParameters &parameters);
