#include "plugin/reports/recording/recording_calculator.h"

#include "gearbase/data/download/analysed_samples.h"
#include "gearbase/data/download/leak_tools.h"
#include "gearbase/data/recording/channel_set.h"
#include "plugin/device/download/download_data.h"

#include <algorithm>
#include <numeric>

// The figures of the channels; those of the events stand in recording_calculator_events.cpp.

namespace
{

constexpr int rateClasses = 28, firstRate = 2, firstRateOfVolumes = 4;

/// A sum and how many values are in it.
struct Mean {
    double sum = 0;
    int count = 0;

    void add(double value)
    {
        sum += value;
        ++count;
    }
    double value() const { return count > 0 ? sum / count : 0; }
};

/// Empty when no class has a value.
std::vector<double> meansOf(const std::vector<Mean> &classes)
{
    std::vector<double> means;
    if (std::ranges::any_of(classes, [](const Mean &mean) { return mean.count > 0; }))
        std::ranges::transform(classes, std::back_inserter(means), &Mean::value);
    return means;
}

/// In percent; empty when nothing was counted.
std::vector<double> sharesOf(const std::vector<int> &counts)
{
    const double total = std::accumulate(counts.begin(), counts.end(), 0.0);
    std::vector<double> shares;
    if (total > 0)
        std::ranges::transform(counts, std::back_inserter(shares),
                               [&](int count) { return count * 100 / total; });
    return shares;
}

template <typename Statistic>
Spread spreadOf(const Statistic &values, Figure percentile = {})
{
    if (values.count == 0)
        return {};
    return {percentile, static_cast<double>(values.sum) / values.count, values.minimum, values.maximum};
}

/// Calls `use(sample, index, minute)` with every measured sample of a whole minute that is not excluded.
template <typename Use>
void forSamplesOfMinutes(const CKestoBaseData &data, const ChannelSpec &channel, Use use)
{
    const auto length = static_cast<std::size_t>(channel.rate()) * 60;
    const std::size_t end = channel.sampleCount() / length * length;
    forAnalysedSamples(data, channel, [&](std::int32_t sample, std::size_t index) {
        if (index < end && isMeasured(sample))
            use(sample, index, index / length);
    });
}

std::vector<Mean> minutesOf(const ChannelSpec &channel)
{
    return std::vector<Mean>(channel.sampleCount() / static_cast<std::size_t>(channel.rate()) / 60);
}

/// The sample of `other` that starts with sample `index` of `channel`; it may lie beyond the end.
std::size_t sameMoment(std::size_t index, const ChannelSpec &channel, const ChannelSpec &other)
{
    return index * static_cast<std::size_t>(other.rate()) / static_cast<std::size_t>(channel.rate());
}

/// The channel of the rates holds 0 before the first breath and after the last, and next to 0 over minutes
/// without the mask. Neither is a rate.
bool isRate(std::int32_t sample)
{
    constexpr std::int32_t oneAMinute = 3; // the lowest that is rounded to it
    return sample >= oneAMinute;
}

int breathsPerMinute(double sample)
{
    return CDM::Round(sample * 50 / 255);
}

std::size_t rateClass(int rate, int first)
{
    return static_cast<std::size_t>(std::clamp(rate - first, 0, rateClasses - 1));
}

POSITION_FILTER positionOf(std::int32_t sample)
{
    constexpr int step = 32;
    constexpr std::array byCode{InvalidPosition, OnBack, OnRight, OnLeft, Prone, Standing, UnknownPosition};
    const int code = sample / step;
    return code > 0 && code < std::ssize(byCode) ? byCode[static_cast<std::size_t>(code)] : InvalidPosition;
}

} // namespace

CKestoAutoOxyReportSrcCalculator::CKestoAutoOxyReportSrcCalculator(CKestoAutoData *data)
    : CKestoOxyReportSrcCalculator(data), m_recording(*data)
{
}

void CKestoAutoOxyReportSrcCalculator::install()
{
    CKestoAutoData::setCalculatorFactory(
        [](CKestoAutoData &data) { return std::make_shared<CKestoAutoOxyReportSrcCalculator>(&data); });
}

const ChannelSpec *CKestoAutoOxyReportSrcCalculator::channel(QLatin1StringView code) const
{
    const ChannelSpec *found = std::as_const(m_recording).GetChannelMgr().GetChannel(code);
    return found && !found->IsDataSignalEmpty() ? found : nullptr;
}

std::size_t CKestoAutoOxyReportSrcCalculator::classOfSample(int pressure)
{
    constexpr int lowest = 40, highest = 200;
    if (pressure < lowest)
        return 0;
    return pressure > highest ? pressureClasses - 1 : static_cast<std::size_t>((pressure + 5) / 10 - 3);
}

void CKestoAutoOxyReportSrcCalculator::ComputeAll()
{
    m_signals = {};
    m_pressurePercentile.reset();
    EventAnalysisReset();
    ComputeDurations();
    SaturationAnalysis();
    PressureAnalysis();
    LeakAnalysis();
    PositionAnalysis();
    heartRateAnalysis();
    if (!m_recording.currentSettings().IsBilevel())
        return;
    TidalVolumeAnalysis();
    RespRateAnalysis();
    if (const double share = m_recording.ProcessSpontaneaousCycles(); share >= 0)
        m_signals.spontaneousShare = share;
}

void CKestoAutoOxyReportSrcCalculator::ApplyAnalyzeParameters(const AnalyzeParameters &parameters)
{
    StoreAnalyzeParameters(parameters);
    const auto percentile = [](const std::array<int, 256> &histogram, int count, unsigned percent) {
        return CDeviceDataManipulation::ComputePercentile(histogram, static_cast<std::uint32_t>(count),
                                                          percent);
    };
    if (const int minutes = m_signals.pressure.count; minutes > 0)
        m_pressurePercentile = percentile(m_signals.pressureHistogram, minutes, GetPercentOfTimeAtPr());
    m_leakPercentile = percentile(m_leakHistogram, m_leak.count, GetPercentOfTimeAtLk());
    EventAnalysisReset();
    EventAnalysis();
}

void CKestoAutoOxyReportSrcCalculator::PressureAnalysis()
{
    const ChannelSpec *pressure = channel(ChannelSpec::GetPressureCH_Name());
    m_signals.hasPressure = pressure != nullptr;
    if (!pressure)
        return;
    std::vector<Mean> minutes = minutesOf(*pressure);
    forSamplesOfMinutes(m_recording, *pressure, [&](std::int32_t sample, std::size_t, std::size_t minute) {
        minutes[minute].add(sample);
    });
    std::vector<int> counts(pressureClasses);
    for (const Mean &minute : minutes) {
        if (minute.count == 0)
            continue;
        const auto mean = static_cast<float>(minute.value());
        m_signals.pressure.AddValue(mean);
        ++m_signals.pressureHistogram[static_cast<std::size_t>(CDM::Round(mean))];
        ++counts[static_cast<std::size_t>(CKestoAutoData::GetTabPressureIndex(mean))];
    }
    m_signals.pressureShares = sharesOf(counts);
}

void CKestoAutoOxyReportSrcCalculator::LeakAnalysis()
{
    CKestoOxyReportSrcCalculator::LeakAnalysis();
    const ChannelSpec *leak = channel(ChannelSpec::GetLeakCH_Name()),
                      *pressure = channel(ChannelSpec::GetPressureCH_Name());
    if (m_leak.count == 0 || !pressure)
        return;
    const ChannelSpec::Samples &limits = leak->GetDataResult(), &pressures = pressure->GetDataSignal();
    const bool hasLimits = limits.size() == leak->sampleCount();
    std::vector<Mean> byPressure(pressureClasses);
    int overLimit = 0;
    forAnalysedSamples(m_recording, *leak, [&](std::int32_t sample, std::size_t index) {
        if (!isMeasured(sample))
            return;
        overLimit += hasLimits && sample > (limits[index] & 0xFF);
        if (const std::size_t at = sameMoment(index, *leak, *pressure);
            at < pressures.size() && isMeasured(pressures[at]))
            byPressure[classOfSample(pressures[at])].add(sample);
    });
    m_signals.leakByPressure = meansOf(byPressure);
    if (!hasLimits)
        return;
    m_signals.overLimitPercent = CDM::Round(overLimit * 1000.0 / m_leak.count) / 10.0;
    m_signals.secondsUnderLimit = (m_leak.count - overLimit) / leak->rate();
}

void CKestoAutoOxyReportSrcCalculator::PositionAnalysis()
{
    const ChannelSpec *position = channel(ChannelSpec::GetPositionCH_Name());
    if (!position)
        return;
    std::array<double, 9> &seconds = m_signals.positionSeconds;
    forAnalysedSamples(m_recording, *position, [&](std::int32_t sample, std::size_t) {
        const POSITION_FILTER key = positionOf(sample);
        ++seconds[AllPositions];
        ++seconds[key];
        seconds[NotOnBack] += key != OnBack && key != InvalidPosition;
    });
    for (double &time : seconds)
        time /= position->rate();
}

void CKestoAutoOxyReportSrcCalculator::heartRateAnalysis()
{
    const ChannelSpec *heart = channel(ChannelSpec::GetHeartCH_Name());
    m_hasHeartRate = heart != nullptr;
    m_heartRate.Reset();
    m_heartRate.overLimit = 0;
    if (!heart)
        return;
    const auto take = [&](std::int32_t sample, std::size_t) {
        if (sample > m_heartRate.limit)
            ++m_heartRate.overLimit;
        else if (sample >= 0)
            m_heartRate.AddValue(heart->minimum + sample);
    };
    forAnalysedSamples(m_recording, *heart, take, MaskOff::Counts);
}

void CKestoAutoOxyReportSrcCalculator::TidalVolumeAnalysis()
{
    const ChannelSpec *volume = channel(ChannelSpec::GetVTICH_Name()),
                      *rate = channel(ChannelSpec::GetR_RCH_Name());
    if (!volume || !rate)
        return;
    std::vector<Mean> volumes = minutesOf(*volume), rates = volumes;
    forSamplesOfMinutes(
        m_recording, *volume, [&](std::int32_t sample, std::size_t index, std::size_t minute) {
            volumes[minute].add(sample);
            const std::size_t end = std::min(sameMoment(index + 1, *volume, *rate), rate->sampleCount());
            for (std::size_t at = sameMoment(index, *volume, *rate); at < end; ++at)
                if (isRate(rate->GetDataSignal()[at]))
                    rates[minute].add(rate->GetDataSignal()[at]);
        });
    std::vector<Mean> byRate(rateClasses);
    for (std::size_t minute = 0; minute < volumes.size(); ++minute) {
        if (volumes[minute].count == 0)
            continue;
        m_signals.volume.AddValue(static_cast<float>(volumes[minute].value()));
        if (rates[minute].count > 0)
            byRate[rateClass(breathsPerMinute(rates[minute].value()), firstRateOfVolumes)].add(
                volumes[minute].value());
    }
    m_signals.volumeByRate = meansOf(byRate);
}

void CKestoAutoOxyReportSrcCalculator::RespRateAnalysis()
{
    const ChannelSpec *rates = channel(ChannelSpec::GetR_RCH_Name());
    if (!rates)
        return;
    std::vector<int> counts(rateClasses);
    forAnalysedSamples(m_recording, *rates, [&](std::int32_t sample, std::size_t) {
        if (!isRate(sample))
            return;
        const int rate = breathsPerMinute(sample);
        m_signals.rate.AddValue(rate);
        ++counts[rateClass(rate, firstRate)];
    });
    m_signals.rateShares = sharesOf(counts);
}

Spread CKestoAutoOxyReportSrcCalculator::pressureSpread() const
{
    return spreadOf(m_signals.pressure, m_pressurePercentile);
}

Spread CKestoAutoOxyReportSrcCalculator::leakSpread() const
{
    return spreadOf(m_leak, m_leakPercentile);
}

Spread CKestoAutoOxyReportSrcCalculator::volumeSpread() const
{
    return spreadOf(m_signals.volume);
}

Spread CKestoAutoOxyReportSrcCalculator::rateSpread() const
{
    return spreadOf(m_signals.rate);
}

QString CKestoAutoOxyReportSrcCalculator::GetVTIAvgString() const
{
    return volumeText(volumeSpread().mean);
}

QString CKestoAutoOxyReportSrcCalculator::GetRespRateAvgString() const
{
    return rateText(rateSpread().mean);
}

QString CKestoAutoOxyReportSrcCalculator::GetSpontCyclesString() const
{
    const Figure share = m_signals.spontaneousShare;
    return numberText(share ? Figure(*share * 100) : share, 0, text(Txt::PercentSign));
}

QString CKestoAutoOxyReportSrcCalculator::GetPositionTimeString(POSITION_FILTER key) const
{
    const std::array<double, 9> &seconds = m_signals.positionSeconds;
    const bool isKnown = seconds[AllPositions] > seconds[InvalidPosition];
    return numberText(isKnown ? Figure(seconds[key] * 100 / seconds[AllPositions]) : Figure(), 2,
                      text(Txt::PercentSign));
}
