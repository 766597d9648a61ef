#pragma once

#include "common/graphs/waveforms/wave_samples.h"
#include "common/graphs/waveforms/wave_times.h"

#include <array>
#include <map>

class DeviceSession;

/// What the waveform pages show. Pressures in tenths of cmH2O, leaks in hundredths of l/s, volumes in tens of
/// millilitres; events are counts.
enum class WaveSignal {
    Flow,
    Pressure,
    LowestSetPressure,
    HighestSetPressure,
    Leak,
    LimitLeak,
    Volume,
    Rate,
    Spontaneous,
    ObsApnoeas,
    ObsHypopnoeas,
    CntApnoeas,
    CntHypopnoeas,
    Snores,
    Runs,
    Events, ///< auto-CPAP: all six kinds; bilevel: apnoeas and hypopnoeas
    Airway,
    Ramp,
    MaskOff,
    Settings,
    Session,
    Count
};

/// The signals of one page over their common time stamps.
struct WaveSeries {
    WaveTimes times;
    std::map<WaveSignal, SharedSamples> samples;

    /// Throws std::out_of_range for a signal that the series does not have.
    const WaveSamples &values(WaveSignal signal) const { return *samples.at(signal); }
};

/// One minute of a session, as samples. What its family does not record is 0, and so is a minute beyond its
/// end.
class MinuteValues
{
public:
    MinuteValues(const DeviceSession &session, int minute);

    std::uint32_t &operator[](WaveSignal signal) { return m_values[static_cast<std::size_t>(signal)]; }
    std::uint32_t operator[](WaveSignal signal) const { return m_values[static_cast<std::size_t>(signal)]; }

private:
    std::array<std::uint32_t, static_cast<std::size_t>(WaveSignal::Count)> m_values{};
};

/// The samples of the session signal, for sessions in the order in which they are shown.
class SessionCodes
{
public:
    /// Its number, emphasised when it begins another night.
    std::uint32_t next(const DeviceSession &session);

private:
    CMyOleDateTime m_night;
};
