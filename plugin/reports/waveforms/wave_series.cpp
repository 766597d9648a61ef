#include "plugin/reports/waveforms/wave_series.h"

#include "common/graphs/waveforms/wave_channel.h"
#include "plugin/device/sessions/bilevel_session.h"

namespace
{

using enum WaveSignal;

void readAuto(MinuteValues &values, const DeviceSession &session, unsigned minute)
{
    enum Curve { PressureCurve, LeakCurve, EventCurve, RunCurve, SnoreCurve, AirwayCurve, LimitCurve };
    const auto at = [&](Curve curve) { return session.GetCurveData(curve, minute); };
    values[Pressure] = at(PressureCurve);
    values[Leak] = at(LeakCurve);
    values[LimitLeak] = at(LimitCurve);
    values[Airway] = at(AirwayCurve);
    values[Ramp] = IsInRamp(at(SnoreCurve)) ? insideZoneBit : 0;
    values[Settings] = SettingsChange(at(RunCurve));

    const EventCounts events = CEventsTable::ParseEvents(at(EventCurve), at(RunCurve), at(SnoreCurve));
    values[ObsApnoeas] = events[ObstructiveApnoeas];
    values[ObsHypopnoeas] = events[ObstructiveHypopnoeas];
    values[CntApnoeas] = events[CentralApnoeas];
    values[CntHypopnoeas] = events[CentralHypopnoeas];
    values[Snores] = events[SnoreEvents];
    values[Runs] = events[RunEvents];
    values[Events] = events[ObstructiveEvents] + events[CentralEvents] + values[Snores] + values[Runs];
}

void readBilevel(MinuteValues &values, const CBrivoBilevelSession &session, unsigned minute)
{
    values[Volume] = session.GetSampleVolum(minute);
    values[Leak] = session.GetSampleLeak(minute);
    values[LimitLeak] = session.GetSampleLimitLeak(minute);
    values[Rate] = session.GetSampleRespRate(minute);
    values[Spontaneous] = session.GetSamplePercSpont(minute);
    values[Events] = session.GetSampleAHEvents(minute);
    values[Ramp] = session.GetSampleRamp(minute);
    values[Settings] = session.GetSampleSettingsChange(minute);
}

} // namespace

MinuteValues::MinuteValues(const DeviceSession &session, int minute)
{
    if (const auto *bilevel = dynamic_cast<const CBrivoBilevelSession *>(&session))
        readBilevel(*this, *bilevel, minute);
    else
        readAuto(*this, session, minute);
    (*this)[MaskOff] = (*this)[Leak] == noLeakValue ? insideZoneBit : 0;
}

std::uint32_t SessionCodes::next(const DeviceSession &session)
{
    const bool isNewNight = !m_night.isSet() || m_night != session.GetNCDate();
    m_night = session.GetNCDate();
    return (session.GetNumber() & changeCodeBits) | (isNewNight ? emphasisedChangeBit : 0);
}
