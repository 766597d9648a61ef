#include "plugin/reports/waveforms/window_statistics.h"

#include "common/foundation/patient/analysis_thresholds.h"
#include "gearbase/data/download/leak_tools.h"

#include <algorithm>

namespace
{

using enum WaveSignal;

/// The values that one quantity took.
class Tally
{
public:
    void add(std::uint32_t value)
    {
        ++m_histogram.at(value);
        ++m_count;
        m_lowest = std::min(m_lowest, value);
        m_highest = std::max(m_highest, value);
    }
    Spread spread() const { return {{}, meanOf(m_histogram), m_lowest, m_highest}; }
    Spread spread(unsigned percent) const
    {
        Spread all = spread();
        all.percentile = CDeviceDataManipulation::ComputePercentile(m_histogram, m_count, percent);
        return all;
    }

private:
    Histogram m_histogram{};
    std::uint32_t m_count = 0, m_lowest = noSample, m_highest = 0;
};

std::vector<int> countedMinutes(const MinuteWindow &window)
{
    const WaveSamples &leaks = window.series.values(Leak);
    std::vector<int> minutes;
    for (const WaveTimes::Run &run : window.series.times.runs(window.samples.first, window.samples.end)) {
        if (!run.enabled && window.excludesOverLimitLeak)
            continue;
        for (int i = std::max(run.first, window.samples.first); i < std::min(run.end(), window.samples.end);
             ++i) {
            if (leaks[i] != noLeakValue)
                minutes.push_back(i);
        }
    }
    return minutes;
}

/// Sums become means; a class without a minute stays 0.
template <typename Classes>
void divideByMinutes(Classes &sums, const Classes &minutes)
{
    for (std::size_t k = 0; k < sums.size(); ++k)
        sums[k] = minutes[k] > 0 ? sums[k] / minutes[k] : 0;
}

template <typename Classes>
Classes percentOf(Classes minutes, int all)
{
    for (double &share : minutes)
        share = share * 100 / all;
    return minutes;
}

double perHour(std::uint32_t events, int minutes)
{
    return events * 60.0 / minutes;
}

/// Adds the sums of the kinds; the total holds the central events that the parameters count.
void addSums(EventCounts &events, const AnalyzeParameters &parameters)
{
    events[ObstructiveEvents] = events[ObstructiveApnoeas] + events[ObstructiveHypopnoeas];
    events[CentralEvents] = events[CentralApnoeas] + events[CentralHypopnoeas];
    const std::uint32_t central = (parameters.getDispWO_ApneaCNT() == 1 ? 0 : events[CentralApnoeas]) +
                                  (parameters.getDispWO_HypnoneaCNT() == 1 ? 0 : events[CentralHypopnoeas]);
    events[AllApnoeasHypopnoeas] = events[ObstructiveEvents] + central;
}

/// Up to 5 l/min above a multiple of 10 belongs to it.
std::size_t leakClass(std::uint32_t leak)
{
    return (CDM::Round(CDM::Convert100e_LSEC_LMIN(leak)) + 4) / 10;
}

} // namespace

AutoWindowStatistics ComputeAutoCPAPStatistics(const MinuteWindow &window,
                                               const AnalyzeParameters &parameters)
{
    const std::vector<int> minutes = countedMinutes(window);
    AutoWindowStatistics figures;
    if (minutes.empty())
        return figures;

    constexpr std::pair<WaveSignal, SESSION_EVT_TYPE> kinds[] = {{ObsApnoeas, ObstructiveApnoeas},
                                                                 {ObsHypopnoeas, ObstructiveHypopnoeas},
                                                                 {CntApnoeas, CentralApnoeas},
                                                                 {CntHypopnoeas, CentralHypopnoeas},
                                                                 {Snores, SnoreEvents},
                                                                 {Runs, RunEvents}};
    Tally pressures, leaks;
    CKestoAutoAvSession::ByPressure minutesByPressure{};
    int overLimitMinutes = 0;
    EventCounts overLimitEvents{};
    for (const int minute : minutes) {
        const auto at = [&](WaveSignal signal) { return window.series.values(signal)[minute]; };
        const std::size_t level = CKestoAutoSession::Get_Pressure_Table_Index(at(Pressure));
        pressures.add(at(Pressure));
        leaks.add(at(Leak));
        ++minutesByPressure[level];
        figures.leakByPressure[level] += at(Leak);
        figures.limitLeakByPressure[level] += at(LimitLeak);
        const bool isOverLimit = IsOverLimitLeak(at(Leak), at(LimitLeak));
        overLimitMinutes += isOverLimit;
        if (at(Ramp) != 0 && parameters.getExcludeEvtInRamp() == 1)
            continue;
        for (const auto &[signal, type] : kinds) {
            figures.events[type] += at(signal);
            figures.eventsByPressure[type][level] += at(signal);
            overLimitEvents[type] += isOverLimit ? at(signal) : 0;
        }
    }

    figures.minutes = static_cast<int>(minutes.size());
    figures.pressure = pressures.spread(parameters.getPercentOfTimeAtPr());
    figures.leak = leaks.spread(parameters.getPercentOfTimeAtLk());
    figures.percentOverLimitLeak = overLimitMinutes * 100.0 / figures.minutes;
    figures.percentByPressure = percentOf(minutesByPressure, figures.minutes);
    divideByMinutes(figures.leakByPressure, minutesByPressure);
    divideByMinutes(figures.limitLeakByPressure, minutesByPressure);
    addSums(figures.events, parameters);
    addSums(overLimitEvents, parameters);
    for (std::size_t type = 0; type < figures.indexes.size(); ++type)
        figures.indexes[type] = perHour(figures.events[type], figures.minutes);
    figures.indexOverLimitLeak = perHour(overLimitEvents[AllApnoeasHypopnoeas], figures.minutes);
    return figures;
}

BilevelWindowStatistics ComputeBilevelStatistics(const MinuteWindow &window,
                                                 const AnalyzeParameters &parameters)
{
    std::vector<int> minutes = countedMinutes(window);
    if (parameters.getExcludeEvtInRamp() == 1)
        std::erase_if(minutes,
                      [&ramp = window.series.values(Ramp)](int minute) { return ramp[minute] != 0; });
    BilevelWindowStatistics figures;
    if (minutes.empty())
        return figures;

    Tally leaks, rates, shares, volumes;
    BilevelWindowStatistics::ByClass minutesByRate{}, minutesByLeak{};
    double breaths = 0, rateOfBreaths = 0;
    int overLimitMinutes = 0;
    for (const int minute : minutes) {
        const auto at = [&](WaveSignal signal) { return window.series.values(signal)[minute]; };
        leaks.add(at(Leak));
        rates.add(at(Rate));
        shares.add(at(Spontaneous));
        volumes.add(at(Volume));
        breaths += at(Rate);
        rateOfBreaths += at(Rate) * at(Rate);
        figures.events += at(Events);
        overLimitMinutes += IsOverLimitLeak(at(Leak), at(LimitLeak));

        const std::size_t level = CBrivoBilevelSession::Get_Frequency_Table_Index(at(Rate));
        ++minutesByRate[level];
        figures.volumeByRate[level] += at(Volume);
        figures.leakByRate[level] += at(Leak);
        figures.limitLeakByRate[level] += at(LimitLeak);
        ++minutesByLeak.at(leakClass(at(Leak)));
    }

    figures.minutes = static_cast<int>(minutes.size());
    figures.duration = figures.minutes - 1;
    figures.leak = leaks.spread(parameters.getPercentOfTimeAtLk());
    figures.rate = rates.spread();
    figures.rate.mean = breaths > 0 ? rateOfBreaths / breaths : 0;
    figures.spontaneous = shares.spread();
    figures.volume = volumes.spread();
    figures.percentOverLimitLeak = overLimitMinutes * 100.0 / figures.minutes;
    if (figures.duration > 0)
        figures.index = perHour(figures.events, figures.duration);
    figures.percentByRate = percentOf(minutesByRate, figures.minutes);
    figures.percentByLeak = percentOf(minutesByLeak, figures.minutes);
    for (auto *sums : {&figures.volumeByRate, &figures.leakByRate, &figures.limitLeakByRate})
        divideByMinutes(*sums, minutesByRate);
    return figures;
}
