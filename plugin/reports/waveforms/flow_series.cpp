#include "plugin/reports/waveforms/flow_series.h"

#include "plugin/device/download/download_data.h"
#include "plugin/device/sessions/device_session.h"

#include <algorithm>
#include <cmath>

namespace
{

using enum WaveSignal;

constexpr int sampleMs = 100, samplesASecond = 10;

struct Family {
    std::vector<WaveSignal> held, marked; // for the whole minute; at one sample
    int firstSampleOfValues;              // within the minute
    bool cutsLastMinute;
};

/// Joins the flow of sessions into one series, with the values of their minutes held beside it.
class FlowBuilder
{
public:
    FlowBuilder(Family family, std::size_t samples) : m_family(std::move(family))
    {
        m_flow.reserve(samples);
        for (const auto &list : {m_family.held, m_family.marked, {Session}})
            for (const WaveSignal signal : list)
                m_held[signal]; // each has its row, even without a recording
    }

    void add(const CKestoFlowSessionInterpreter &recording, const DeviceSession &session)
    {
        int count = static_cast<int>(recording.GetValueCount());
        if (m_family.cutsLastMinute)
            count -= samplesASecond * (session.getucDureeSeanceManquanteSeconde() + 1);
        if (count <= 0)
            return;

        m_times.append(recording.GetTimeStampOfPoint(1), sampleMs, count);
        constexpr std::uint8_t missingFlow = 255;
        for (const std::uint8_t sample : recording.samples().first(count))
            m_flow.push_back(sample == missingFlow ? noSample : sample);
        m_held[Session].append(m_codes.next(session), count);
        addMinutes(session, recording.GetPosOfFirstPoint(), count);
    }

    WaveSeries finish()
    {
        WaveSeries series{std::move(m_times), {}};
        series.samples[Flow] = std::make_shared<WaveSamples>(std::move(m_flow));
        for (auto &[signal, values] : m_held)
            series.samples[signal] = std::make_shared<WaveSamples>(std::move(values));
        return series;
    }

private:
    /// `position`: of the first sample within the session, whose beginning may have been overwritten.
    void addMinutes(const DeviceSession &session, int position, int count)
    {
        const int lead = (m_family.firstSampleOfValues - position % flowSamplesAMinute + flowSamplesAMinute) %
                         flowSamplesAMinute;
        const int lastValues = std::max(position - m_family.firstSampleOfValues, 0);
        MinuteValues opening(session, lastValues / flowSamplesAMinute);
        for (const WaveSignal signal : m_family.marked)
            opening[signal] = 0;
        addMinute(opening, std::min(lead, count));
        for (int sample = lead; sample < count; sample += flowSamplesAMinute)
            addMinute({session, (position + sample) / flowSamplesAMinute},
                      std::min(flowSamplesAMinute, count - sample));
    }

    void addMinute(const MinuteValues &values, int count)
    {
        if (count == 0)
            return;
        for (const WaveSignal signal : m_family.held)
            m_held[signal].append(values[signal], count);
        for (const WaveSignal signal : m_family.marked) {
            m_held[signal].append(values[signal], 1);
            m_held[signal].append(0, count - 1);
        }
    }

    const Family m_family;
    WaveTimes m_times;
    std::vector<std::uint32_t> m_flow;
    std::map<WaveSignal, HeldSamples> m_held;
    SessionCodes m_codes;
};

WaveSeries buildFlow(const CKestoAutoData &data, const FlowRecordings &recordings, Family family)
{
    std::size_t samples = 0;
    for (const CKestoFlowSessionInterpreter &recording : recordings)
        samples += recording.GetValueCount();
    FlowBuilder builder(std::move(family), samples);
    for (const CKestoFlowSessionInterpreter &recording : recordings) {
        if (const auto *session =
                dynamic_cast<const DeviceSession *>(data.GetSession(recording.GetDateTime())))
            builder.add(recording, *session);
    }
    return builder.finish();
}

} // namespace

FlowRecordings flowRecordingsInRange(const CKestoAutoData &data)
{
    CMyOleDateTime from, to;
    const bool isFiltered = data.GetFilterBounds(from, to);
    FlowRecordings recordings;
    for (int i = 0; i < data.GetFlowHR().GetSessionCount(); ++i) {
        const CKestoFlowSessionInterpreter recording = data.GetFlowHR().GetSessionAt(i);
        const CMyOleDateTime night = recording.GetDateTime().GetNCDate();
        if (!isFiltered || (from <= night && night <= to))
            recordings.push_back(recording);
    }
    return recordings;
}

WaveSeries BuildAutoCPAPFlow(const CKestoAutoData &data, const FlowRecordings &recordings)
{
    return buildFlow(data, recordings,
                     {.held = {Pressure, Leak, LimitLeak, Airway, Ramp},
                      .marked = {ObsApnoeas, ObsHypopnoeas, CntApnoeas, CntHypopnoeas, Snores, Runs},
                      .firstSampleOfValues = 0,
                      .cutsLastMinute = false});
}

WaveSeries BuildBilevelFlow(const CKestoAutoData &data, const FlowRecordings &recordings)
{
    return buildFlow(data, recordings,
                     {.held = {Volume, Leak, LimitLeak, Rate, Spontaneous, Ramp},
                      .marked = {Events, Settings},
                      .firstSampleOfValues = flowSamplesAMinute - 1,
                      .cutsLastMinute = true});
}

SampleRange flowSamplesToPrint(int total, const CMyOleDateTime &first, const CMyOleDateTime &last)
{
    const double hours = std::floor((last.value() - first.value() + halfSecond) * 24);
    if (hours < 1 || hours >= 24)
        return {0, total};
    return {std::max(total - static_cast<int>(hours) * 60 * flowSamplesAMinute, 0), total};
}
