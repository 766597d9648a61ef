#include "plugin/reports/waveforms/minute_series.h"

#include "plugin/device/download/download_data.h"
#include "plugin/device/sessions/device_session.h"

#include <algorithm>
#include <functional>
#include <optional>

namespace
{

using enum WaveSignal;

/// The bounds of the automatic mode, followed through the sessions that are shown.
class SetPressures
{
public:
    explicit SetPressures(const CKestoAutoData &data) : m_data(data) {}

    void addTo(MinuteValues &values, const DeviceSession &session, int minute)
    {
        if (minute == 0)
            enter(session);
        if (values[Settings] != 0)
            lookUp(session.GetDateTime() + CMyOleDateTimeSpan(0, 0, minute + 1, 0));
        values[LowestSetPressure] = m_lowest;
        values[HighestSetPressure] = m_highest;
    }

private:
    /// The settings may have changed in a session that is not shown, or that the date filter hides.
    void enter(const DeviceSession &session)
    {
        const int place = m_data.sessions().FindExactDate(session.GetDateTime());
        const bool followsShown = m_place && place == *m_place + 1;
        if (!followsShown && &session != m_data.sessions().elements().front().get())
            lookUp(session.GetDateTime());
        m_place = place;
    }

    void lookUp(const CMyOleDateTime &time)
    {
        if (!m_data.GetSettingsMinMaxPressure(time, m_lowest, m_highest, true))
            m_lowest = m_highest = noSample;
    }

    const CKestoAutoData &m_data;
    std::optional<int> m_place; // within the filter, of the session shown before
    unsigned m_lowest = noSample, m_highest = noSample;
};

using Amendment = std::function<void(MinuteValues &, const DeviceSession &, int minute)>;

WaveSeries buildSeries(const SessionList &sessions, const std::vector<WaveSignal> &kept,
                       const Amendment &amend)
{
    constexpr int minuteMs = 60000;
    WaveSeries series;
    std::vector<std::vector<std::uint32_t>> columns(kept.size());
    SessionCodes codes;
    for (const DeviceSession *session : sessions) {
        const std::uint32_t code = codes.next(*session);
        const CMyOleDateTime start = session->GetDateTime();
        const int minutes = static_cast<int>(session->Get1mnBlocNumber());
        for (int minute = 0; minute < minutes; ++minute) {
            MinuteValues values(*session, minute);
            values[Session] = code;
            amend(values, *session, minute);
            for (std::size_t column = 0; column < kept.size(); ++column)
                columns[column].push_back(values[kept[column]]);
            series.times.append(start + CMyOleDateTimeSpan(0, 0, minute + 1, 0), minuteMs, 1,
                                values[MaskOff] != 0 || !IsOverLimitLeak(values[Leak], values[LimitLeak]));
        }
    }
    for (std::size_t column = 0; column < kept.size(); ++column)
        series.samples[kept[column]] = std::make_shared<WaveSamples>(std::move(columns[column]));
    return series;
}

} // namespace

WaveSeries BuildAutoCPAPSeries(const CKestoAutoData &data, const SessionList &sessions)
{
    SetPressures bounds(data);
    return buildSeries(sessions,
                       {Ramp, MaskOff, Leak, LimitLeak, LowestSetPressure, HighestSetPressure, Pressure,
                        ObsApnoeas, ObsHypopnoeas, CntApnoeas, CntHypopnoeas, Snores, Runs, Events, Airway,
                        Settings, Session},
                       std::bind_front(&SetPressures::addTo, &bounds));
}

WaveSeries BuildBilevelSeries(const SessionList &sessions)
{
    return buildSeries(sessions,
                       {Ramp, MaskOff, Volume, Leak, LimitLeak, Rate, Spontaneous, Events, Settings, Session},
                       [](MinuteValues &values, const DeviceSession &, int) {
                           constexpr std::uint32_t highestRate = 31;
                           values[Rate] = std::min(values[Rate], highestRate);
                       });
}

std::vector<int> minutePageLengths(const std::vector<int> &sessionMinutes, int longestPage)
{
    if (longestPage < 1)
        throw std::invalid_argument("a page of waveforms holds at least a minute");
    if (sessionMinutes.empty())
        return {longestPage};
    std::vector<int> pages;
    for (const int minutes : sessionMinutes) {
        if (minutes == 0)
            continue;
        if (!pages.empty() && pages.back() + minutes <= longestPage) {
            pages.back() += minutes;
        } else if (minutes <= longestPage) {
            pages.push_back(minutes);
        } else {
            pages.insert(pages.end(), minutes / longestPage, longestPage);
            pages.push_back(minutes % longestPage);
        }
    }
    return pages;
}
