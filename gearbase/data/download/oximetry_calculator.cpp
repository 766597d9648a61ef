#include "gearbase/data/download/oximetry_calculator.h"

#include "common/foundation/files/shared_names.h"
#include "common/foundation/texts/texts.h"
#include "common/foundation/values/device_values.h"
#include "gearbase/data/download/analysed_samples.h"
#include "gearbase/data/download/device_data.h"
#include "gearbase/data/recording/channel_set.h"

#include <algorithm>
#include <cmath>

namespace
{

int startedMinutes(double seconds)
{
    return static_cast<int>((std::lround(seconds) + 59) / 60);
}

/// Turns a count into events per hour; 0 when no time is left.
double coefficientOf(int minutes)
{
    return minutes > 0 ? 3600.0 / (minutes * 60) : 0;
}

} // namespace

void CIntStatPres::AddValue(std::int32_t value)
{
    minimum = count == 0 ? value : std::min(minimum, value);
    maximum = count == 0 ? value : std::max(maximum, value);
    sum += value;
    ++count;
}

QString CIntStatPres::GetAvgString(const QString &pattern) const
{
    const float mean = count > 0 ? static_cast<float>(sum) / static_cast<float>(count) : 0;
    return formatText(pattern, CDM::Round(mean));
}

CKestoOxyReportSrcCalculator::CKestoOxyReportSrcCalculator(CKestoBaseData *data) : m_data(data)
{
    m_heartRate.limit = HRT_CHANNEL_VAL_UPPER_LIMIT;
}

unsigned CKestoOxyReportSrcCalculator::GetPercentOfTimeAtPr() const
{
    return m_parameters.getPercentOfTimeAtPr();
}

unsigned CKestoOxyReportSrcCalculator::GetPercentOfTimeAtLk() const
{
    return m_parameters.getPercentOfTimeAtLk();
}

bool CKestoOxyReportSrcCalculator::GetIgnoreRamp() const
{
    return m_parameters.getExcludeEvtInRamp() != 0;
}

bool CKestoOxyReportSrcCalculator::GetIgnoreCntApn() const
{
    return m_parameters.getDispWO_ApneaCNT() != 0 && !isBilevel(m_data->GetDeviceType());
}

bool CKestoOxyReportSrcCalculator::GetIgnoreCntHyp() const
{
    return m_parameters.getDispWO_HypnoneaCNT() != 0 && !isBilevel(m_data->GetDeviceType());
}

unsigned CKestoOxyReportSrcCalculator::GetAnalyseValDesat() const
{
    return m_parameters.GetOxyAnalyzeParameters().GetDesat();
}

bool CKestoOxyReportSrcCalculator::StoreAnalyzeParameters(const AnalyzeParameters &parameters)
{
    if (m_hasParameters && parameters == m_parameters)
        return false;
    m_parameters = parameters;
    return m_hasParameters = true;
}

void CKestoOxyReportSrcCalculator::ComputeDurations()
{
    m_hasCordix = !m_data->NoCORDIXData();
    m_hasSpO2 = m_data->GetChannelMgr().HasSPO2();
    m_start = m_data->GetStartRecordTime();
    m_end = m_data->GetEndRecordTime();
    m_recordMinutes = m_data->GetRecordDuration() / 60;

    double excludedSeconds = 0;
    m_excludedZones = m_data->GetInvalidZoneCount(excludedSeconds);
    const double maskOffSeconds = m_data->GetdtsinINFO01().days() * 86400;
    m_analysedSeconds = std::max(m_data->GetRecordDuration() - excludedSeconds - maskOffSeconds, 0.0);
    m_analysisDuration = CMyOleDateTimeSpan::fromSeconds(m_analysedSeconds);
    m_analysisMinutes = startedMinutes(m_analysedSeconds);
}

void CKestoOxyReportSrcCalculator::SaturationAnalysis()
{
    constexpr int low = 90;
    m_saturation.Reset();
    m_saturation.minimum = m_saturation.maximum = -1;
    m_saturationDistribution.fill(0);
    m_timeBelow90 = 0;
    m_saturationMinutes = 0;
    const ChannelSpec *saturation = m_data->GetChannelMgr().GetChannel(ChannelSpec::GetSPOCH_Name());
    m_hasSaturation = saturation != nullptr;
    if (!saturation)
        return;
    const auto isKnown = [&](std::int32_t sample) {
        return sample >= 1 && sample < std::ssize(m_saturationDistribution);
    };
    const auto take = [&](std::int32_t sample, std::size_t) {
        if (!isKnown(sample))
            return;
        m_saturation.AddValue(sample);
        ++m_saturationDistribution[static_cast<std::size_t>(sample)];
    };
    forAnalysedSamples(*m_data, *saturation, take, MaskOff::Counts);
    int withMask = 0;
    forAnalysedSamples(*m_data, *saturation,
                       [&](std::int32_t sample, std::size_t) { withMask += isKnown(sample); });
    m_saturationMinutes = startedMinutes(static_cast<double>(withMask) / saturation->rate());
    if (m_saturation.count == 0)
        return;
    int below = 0;
    for (std::size_t value = 0; value < low; ++value)
        below += m_saturationDistribution[value];
    m_timeBelow90 = below * 100.0 / m_saturation.count;
}

void CKestoOxyReportSrcCalculator::LeakAnalysis()
{
    const ChannelSpec *leak = m_data->GetChannelMgr().GetChannel(ChannelSpec::GetLeakCH_Name());
    m_hasLeak = leak != nullptr;
    m_leak.Reset();
    m_leakPercentile = 0;
    m_leakHistogram.fill(0);
    if (!leak)
        return;
    forAnalysedSamples(*m_data, *leak, [&](std::int32_t sample, std::size_t) {
        if (!isMeasured(sample))
            return;
        m_leak.AddValue(static_cast<float>(sample));
        ++m_leakHistogram[static_cast<std::size_t>(sample)];
    });
}

void CKestoOxyReportSrcCalculator::EventAnalysisReset()
{
    m_hasEvents = true;
    m_indexCoefficient = m_scoredCoefficient = 0;
    m_allCount = m_obstructiveCount = m_centralCount = m_desaturations = 0;
    m_obstructiveIndex = m_centralIndex = 0;
    m_desaturationIndex = 0;
    m_longestDesaturation = CMyOleDateTimeSpan();
}

void CKestoOxyReportSrcCalculator::EventAnalysis()
{
    findIndexCoefficients();
    constexpr int rate = 25; // that of the device's marks
    const std::vector<std::uint8_t> excluded = m_data->timeNotAnalysed(
        static_cast<std::size_t>(m_data->GetRecordDuration()) * rate, rate, GetIgnoreRamp());
    const auto isExcluded = [&](const Event &event) {
        std::uint32_t first = 0, last = 0;
        event.GetStartEndPoint(rate, first, last);
        if (first >= excluded.size()) // a mark behind the end of its recording
            return true;
        const std::size_t end = std::clamp<std::size_t>(last, first + 1, excluded.size());
        return std::all_of(excluded.begin() + first, excluded.begin() + static_cast<std::ptrdiff_t>(end),
                           [](std::uint8_t mark) { return mark != 0; });
    };
    for (Event event : m_data->GetAllEvents())
        if (!isExcluded(event) && !(event.IsDesaturation() && m_data->isMaskOffAt(event.start)))
            HandleEvent(event);

    const auto perHour = [&](int count) { return static_cast<float>(count * m_indexCoefficient); };
    m_obstructiveIndex = perHour(m_obstructiveCount);
    m_centralIndex = perHour(m_centralCount);
    // No desaturation is seen while the oximeter has no value: that time must not dilute their index.
    if (const int minutes = std::min(m_analysisMinutes, m_saturationMinutes); minutes > 0)
        m_desaturationIndex = m_desaturations * 60.0 / minutes;
}

/// Where the device's marks are lost none of its events is counted; what was scored needs no marks.
void CKestoOxyReportSrcCalculator::findIndexCoefficients()
{
    const ChannelSpec *marks = m_data->GetChannelMgr().GetChannel(ChannelSpec::GetDETCh_Name());
    m_hasEvents = marks && std::ranges::any_of(marks->GetDataSignal(), isMeasured);
    m_scoredCoefficient = coefficientOf(m_analysisMinutes);
    if (!m_hasEvents)
        return;
    int lost = 0;
    forAnalysedSamples(*m_data, *marks,
                       [&](std::int32_t sample, std::size_t) { lost += !isMeasured(sample); });
    m_indexCoefficient =
        coefficientOf(startedMinutes(m_analysedSeconds - static_cast<double>(lost) / marks->rate()));
}

void CKestoOxyReportSrcCalculator::HandleEvent(Event &event)
{
    if (!event.IsDevOrPC())
        HandleCDXRespEvent(event);
    else if (event.IsDesaturation())
        HandleDesatEvent(event);
    else if (event.eventClass >= EventClass::Apnoea && event.eventClass <= EventClass::Snoring)
        CountDeviceEvent(event);
}

void CKestoOxyReportSrcCalculator::HandleDesatEvent(Event &event)
{
    ++m_desaturations;
    m_longestDesaturation = std::max(m_longestDesaturation, CMyOleDateTimeSpan::fromSeconds(event.duration));
}

QString CKestoOxyReportSrcCalculator::GetIDOstring() const
{
    const unsigned threshold = GetAnalyseValDesat();
    return threshold == 0 ? text(Txt::ODI)
                          : text(Txt::ODI) + formatText(QStringLiteral(" (%d%%)"), threshold);
}

QString CKestoOxyReportSrcCalculator::GetDESATIndexString(bool withCount) const
{
    if (!hasDesaturationIndex())
        return g_NoValueText;
    const QString index =
        formatText(QStringLiteral("%.01f %s"), CDM::Round(m_desaturationIndex, 1), text(Txt::EvtsH));
    return withCount ? index + formatText(QStringLiteral(" (%d) "), m_desaturations) : index;
}

QString CKestoOxyReportSrcCalculator::GetAvgSatString() const
{
    return m_saturation.count > 0 ? m_saturation.GetAvgString(QStringLiteral("%d %%"))
                                  : QString(g_NoValueText);
}

QString CKestoOxyReportSrcCalculator::GetMinSatString() const
{
    return m_saturation.count > 0 ? formatText(QStringLiteral("%d %%"), m_saturation.minimum)
                                  : QString(g_NoValueText);
}
