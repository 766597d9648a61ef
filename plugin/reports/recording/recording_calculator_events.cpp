#include "plugin/reports/recording/recording_calculator.h"

#include "common/foundation/values/device_values.h"
#include "gearbase/data/download/analysed_samples.h"
#include "gearbase/data/recording/channel_set.h"
#include "plugin/device/download/download_data.h"
#include "plugin/device/download/session_export.h"

#include <algorithm>

namespace
{

using enum ScoredKind;

std::size_t place(ScoredKind kind)
{
    return static_cast<std::size_t>(kind);
}

/// For an apnoea or a hypopnoea.
ScoredKind kindOf(const Event &event)
{
    const bool isApnoea = event.eventClass == EventClass::Apnoea;
    switch (event.subClass) {
    case EventSubClass::None:
        return isApnoea ? UnqualifiedApnoea : UnqualifiedHypopnoea;
    case EventSubClass::Obstructive:
        return isApnoea ? ObstructiveApnoea : ObstructiveHypopnoea;
    case EventSubClass::Central:
        return isApnoea ? CentralApnoea : CentralHypopnoea;
    case EventSubClass::Mixed:
        return isApnoea ? MixedApnoea : Other;
    default:
        return Other;
    }
}

/// The mean of the samples that are there, cut to a whole number; at least the sample at `start` is looked
/// at.
std::optional<int> meanOver(const ChannelSpec *channel, float start, float duration)
{
    if (!channel || !(start >= 0))
        return {};
    const ChannelSpec::Samples &samples = channel->GetDataSignal();
    const auto samplesIn = [&](float seconds) {
        return static_cast<std::size_t>(
            std::max(wholeNumber(seconds * static_cast<float>(channel->rate())), 0));
    };
    const std::size_t first = samplesIn(start);
    const std::size_t end = std::min(first + std::max<std::size_t>(samplesIn(duration), 1), samples.size());
    std::int64_t sum = 0, count = 0;
    for (std::size_t i = first; i < end; ++i) {
        if (!isMeasured(samples[i]))
            continue;
        sum += samples[i];
        ++count;
    }
    return count > 0 ? std::optional(static_cast<int>(sum / count)) : std::nullopt;
}

/// Of what was scored alike: whether a person has scored the apnoeas and hypopnoeas of all that is open, or
/// an analysis that had all breaths has looked for them.
bool isBreathingScored(const std::vector<Scoring> &scorings, const CKestoAutoData &recording)
{
    const auto hasBreathsOf = [](EventOrigin origin) {
        return [=](const Scoring &scoring) { return scoring.hasBreathsOf(origin); };
    };
    return (std::ranges::all_of(scorings, &Scoring::isByHand) &&
            std::ranges::any_of(scorings, hasBreathsOf(EventOrigin::Manual))) ||
           ((scorings.front().wereBreathsSought() ||
             std::ranges::all_of(scorings, hasBreathsOf(EventOrigin::Algorithm))) &&
            !recording.lostBreaths());
}

/// Only a person finds them: one is enough to know that somebody has looked, unless others are lost.
bool hasAsynchronies(const std::vector<Scoring> &scorings)
{
    return std::ranges::none_of(scorings, &Scoring::isIncomplete) &&
           std::ranges::any_of(scorings, [](const Scoring &scoring) {
               return std::ranges::count(scoring.events, EventClass::Asynchrony, &Event::eventClass) > 0;
           });
}

/// Apnoeas or hypopnoeas, when the analysis sought the others alone and some night has none of them.
EventClass missedKind(const std::vector<Scoring> &scorings, const std::vector<OpenRecording> &open)
{
    const AlgoAdvParameters sought = scorings.front().parameters();
    if (!scorings.front().wereBreathsSought() ||
        (sought.getAPNDetector() != 0 && sought.getHYPDetector() != 0))
        return EventClass::None;
    const EventClass kind = sought.getAPNDetector() == 0 ? EventClass::Apnoea : EventClass::Hypopnoea;
    std::map<CMyOleDateTime, bool> isFound; // by nights
    for (std::size_t i = 0; i < open.size(); ++i)
        isFound[open[i].filed.GetNCDate()] |=
            std::ranges::count(scorings[i].events, kind, &Event::eventClass) > 0;
    return std::ranges::all_of(isFound | std::views::values, std::identity()) ? EventClass::None : kind;
}

EventClass classOf(ScoredKind kind)
{
    return kind <= MixedApnoea ? EventClass::Apnoea : EventClass::Hypopnoea;
}

QString indexText(int count, Figure coefficient, bool withUnit)
{
    if (!coefficient)
        return g_NoValueText;
    return GetIndexString(withUnit, true, count, static_cast<float>(CDM::Round(count * *coefficient, 1)));
}

} // namespace

void CKestoAutoOxyReportSrcCalculator::EventAnalysisReset()
{
    CKestoOxyReportSrcCalculator::EventAnalysisReset();
    m_events = {};
}

void CKestoAutoOxyReportSrcCalculator::EventAnalysis()
{
    if (const CFloatStatPres &pressure = m_signals.pressure; pressure.count > 0)
        for (CountsByPressure &counts : m_events.scoredByPressure)
            std::fill(counts.begin() + CKestoAutoData::GetTabPressureIndex(pressure.minimum),
                      counts.begin() + CKestoAutoData::GetTabPressureIndex(pressure.maximum) + 1, 0);
    m_recording.SortEventOnPosition();
    const std::vector<Scoring> scorings = m_recording.scorings();
    const bool areAlike = areScoredAlike(scorings);
    m_isScored = areAlike || hasAsynchronies(scorings);
    m_hasScoredBreathing = areAlike && isBreathingScored(scorings, m_recording);
    m_missedKind = missedKind(scorings, std::as_const(m_recording).GetChannelMgr().recordings());
    const std::optional<AlgoAdvParameters> detection = m_recording.detection();
    m_wereDesaturationsSought = detection && detection->getDESATDetector() != 0;
    CKestoOxyReportSrcCalculator::EventAnalysis();
}

// Events of the device

void CKestoAutoOxyReportSrcCalculator::CountDeviceEvent(Event &event)
{
    const auto countAtPressure = [&](SESSION_EVT_TYPE row) {
        if (const auto pressure = meanOver(channel(ChannelSpec::GetPressureCH_Name()), event.start, 0))
            ++m_events.deviceByPressure[row][classOfSample(*pressure)];
    };
    if (event.eventClass == EventClass::Snoring) {
        ++m_events.snoring;
        return countAtPressure(SnoreEvents);
    }
    if (event.eventClass == EventClass::FlowLimitation) {
        ++m_events.flowLimitation;
        return countAtPressure(RunEvents);
    }
    const bool isApnoea = event.eventClass == EventClass::Apnoea;
    ++m_allCount;
    if (event.subClass == EventSubClass::Obstructive || event.subClass == EventSubClass::Mixed) {
        ++m_obstructiveCount;
        (isApnoea ? m_events.obstructiveApnoeas : m_events.obstructiveHypopnoeas).AddValue(event.duration);
        countAtPressure(isApnoea ? ObstructiveApnoeas : ObstructiveHypopnoeas);
    } else if (event.subClass == EventSubClass::Central) {
        ++m_centralCount;
        (isApnoea ? m_events.centralApnoeas : m_events.centralHypopnoeas).AddValue(event.duration);
        countAtPressure(isApnoea ? CentralApnoeas : CentralHypopnoeas);
    }
}

Figure CKestoAutoOxyReportSrcCalculator::perHour(int count) const
{
    return hasIndexes() ? Figure(count * m_indexCoefficient) : Figure();
}

Figure CKestoAutoOxyReportSrcCalculator::deviceIndex() const
{
    return perHour(m_obstructiveCount + (GetIgnoreCntApn() ? 0 : GetApCntStat().count) +
                   (GetIgnoreCntHyp() ? 0 : GetHypCntStat().count));
}

QString CKestoAutoOxyReportSrcCalculator::GetAHIString() const
{
    return GetEvtsPerHourString(deviceIndex());
}

QString CKestoAutoOxyReportSrcCalculator::wholeIndexString() const
{
    return indexText(m_obstructiveCount + m_centralCount, perHour(1), true);
}

// Scored events

void CKestoAutoOxyReportSrcCalculator::HandleCDXRespEvent(Event &event)
{
    if (event.type != EventType::Respiratory)
        return;
    event.FilterAndCountbyWDesat(m_events.withDesaturation, DesaturationLink::With);
    if (event.IsDesaturation())
        HandleDesatEvent(event);
    if (event.eventClass == EventClass::Asynchrony)
        countAsynchrony(event);
    if (event.eventClass != EventClass::Apnoea && event.eventClass != EventClass::Hypopnoea)
        return;

    const std::size_t kind = place(kindOf(event));
    std::array<CFloatStatPres, 9> &byPosition = m_events.scoredByPosition[kind];
    const std::array<CFloatStatPres, 9> before = byPosition;
    event.FilterAndCountbyPosition(byPosition);
    if (byPosition[InvalidPosition].count > before[InvalidPosition].count)
        byPosition[NotOnBack] = before[NotOnBack]; // as its time, which does not count there

    if (const auto pressure =
            meanOver(channel(ChannelSpec::GetPressureCH_Name()), event.start, event.duration)) {
        std::optional<int> &count = m_events.scoredByPressure[kind][classOfSample(*pressure)];
        count = count.value_or(0) + 1;
    }
}

Figure CKestoAutoOxyReportSrcCalculator::scoredPerHour(int count) const
{
    return m_isScored && m_scoredCoefficient > 0 ? Figure(count * m_scoredCoefficient) : Figure();
}

Figure CKestoAutoOxyReportSrcCalculator::GetPositionIndexCoef(POSITION_FILTER key) const
{
    double seconds = m_signals.positionSeconds[key];
    if (!m_hasScoredBreathing)
        return {};
    if (key == AllPositions && seconds == 0)
        return scoredPerHour(1);
    if (key == AllPositions)
        seconds = m_analysedSeconds; // as the report prints it
    return seconds > 0 ? Figure(3600 / seconds) : Figure();
}

const std::array<CFloatStatPres, 9> &
CKestoAutoOxyReportSrcCalculator::GetCDXEvtDurations(ScoredKind kind) const
{
    return m_events.scoredByPosition[place(kind)];
}

const CKestoAutoOxyReportSrcCalculator::CountsByPressure &
CKestoAutoOxyReportSrcCalculator::GetCDXEvtByPressure(ScoredKind kind) const
{
    return m_events.scoredByPressure[place(kind)];
}

QString CKestoAutoOxyReportSrcCalculator::indexAtPressuresString(ScoredKind kind, std::size_t firstClass,
                                                                 std::size_t lastClass) const
{
    const Figure coefficient = classOf(kind) == m_missedKind ? Figure() : GetPositionIndexCoef();
    Figure index;
    for (std::size_t i = firstClass; i <= lastClass; ++i)
        if (const std::optional<int> &count = GetCDXEvtByPressure(kind).at(i))
            index = index.value_or(0) + *count * coefficient.value_or(0);
    return index ? numberText(coefficient ? index : Figure(), 1) : QString();
}

QString CKestoAutoOxyReportSrcCalculator::scoredText(std::initializer_list<ScoredKind> kinds,
                                                     POSITION_FILTER key, bool withUnit) const
{
    int count = 0;
    for (const ScoredKind kind : kinds)
        count += GetCDXEvtDurations(kind)[key].count;
    const bool isMissed = std::ranges::find(kinds, m_missedKind, classOf) != kinds.end();
    return indexText(count, isMissed ? Figure() : GetPositionIndexCoef(key), withUnit);
}

QString CKestoAutoOxyReportSrcCalculator::GetAHByPositionString(POSITION_FILTER key, bool withUnit) const
{
    return scoredText({UnqualifiedApnoea, ObstructiveApnoea, CentralApnoea, MixedApnoea, UnqualifiedHypopnoea,
                       ObstructiveHypopnoea, CentralHypopnoea, Other},
                      key, withUnit);
}

QString CKestoAutoOxyReportSrcCalculator::GetObsAHString(bool withUnit) const
{
    return scoredText({ObstructiveApnoea, MixedApnoea, ObstructiveHypopnoea}, AllPositions, withUnit);
}

QString CKestoAutoOxyReportSrcCalculator::GetObsAHByPositionString(POSITION_FILTER key) const
{
    return scoredText({ObstructiveApnoea, MixedApnoea, ObstructiveHypopnoea}, key);
}

QString CKestoAutoOxyReportSrcCalculator::GetCntAHByPositionString(POSITION_FILTER key, bool withUnit) const
{
    return scoredText({CentralApnoea, CentralHypopnoea}, key, withUnit);
}

QString CKestoAutoOxyReportSrcCalculator::GetNotQAHByPositionString(POSITION_FILTER key) const
{
    return scoredText({UnqualifiedApnoea, UnqualifiedHypopnoea}, key);
}

QString CKestoAutoOxyReportSrcCalculator::GetApNotQString() const
{
    return scoredText({UnqualifiedApnoea});
}

QString CKestoAutoOxyReportSrcCalculator::GetApObsString(POSITION_FILTER key) const
{
    return scoredText({ObstructiveApnoea}, key);
}

QString CKestoAutoOxyReportSrcCalculator::GetApCntString(POSITION_FILTER key) const
{
    return scoredText({CentralApnoea}, key);
}

QString CKestoAutoOxyReportSrcCalculator::GetApMixString() const
{
    return scoredText({MixedApnoea});
}

QString CKestoAutoOxyReportSrcCalculator::GetApTotString() const
{
    return scoredText({UnqualifiedApnoea, ObstructiveApnoea, CentralApnoea, MixedApnoea});
}

QString CKestoAutoOxyReportSrcCalculator::GetHypNotQString() const
{
    return scoredText({UnqualifiedHypopnoea});
}

QString CKestoAutoOxyReportSrcCalculator::GetHypObsString() const
{
    return scoredText({ObstructiveHypopnoea});
}

QString CKestoAutoOxyReportSrcCalculator::GetHypCntString() const
{
    return scoredText({CentralHypopnoea});
}

QString CKestoAutoOxyReportSrcCalculator::GetHypTotString() const
{
    return scoredText({UnqualifiedHypopnoea, ObstructiveHypopnoea, CentralHypopnoea});
}

QString CKestoAutoOxyReportSrcCalculator::GetDesatLinkedString(EventClass eventClass,
                                                               EventSubClass subClass) const
{
    const bool isMissed = m_missedKind != EventClass::None &&
                          (eventClass == m_missedKind || eventClass == EventClass::Desaturation);
    if (!m_hasScoredBreathing || !m_wereDesaturationsSought || isMissed)
        return g_NoValueText;
    const auto linked = m_events.withDesaturation.find(EventType::Respiratory);
    if (linked == m_events.withDesaturation.end())
        return QStringLiteral(" ");
    const auto ofClass = linked->second.find(eventClass);
    const bool isThere = ofClass != linked->second.end() && ofClass->second.contains(subClass);
    return indexText(isThere ? ofClass->second.at(subClass).count : 0, GetPositionIndexCoef(), false);
}

// Asynchronies

void CKestoAutoOxyReportSrcCalculator::countAsynchrony(const Event &event)
{
    m_events.asynchronies.AddValue(event.duration);
    const ChannelSpec *leak = channel(ChannelSpec::GetLeakCH_Name());
    if (const std::optional<int> mean = meanOver(leak, event.start, event.duration)) {
        const auto tens = static_cast<std::size_t>(CDM::Round(leak->GetRealValue(*mean)) / 10);
        ++m_events.asynchroniesByLeak[std::min(tens, leakClasses - 1)];
    }
}

CMyOleDateTimeSpan CKestoAutoOxyReportSrcCalculator::GetLongestAsynchrony() const
{
    return CMyOleDateTimeSpan::fromSeconds(m_events.asynchronies.maximum);
}

std::vector<double> CKestoAutoOxyReportSrcCalculator::GetAsynchronyByLeak() const
{
    std::vector<double> indexes;
    if (const Figure coefficient = scoredPerHour(1); coefficient && m_leak.count > 0)
        for (const int count : m_events.asynchroniesByLeak)
            indexes.push_back(count * *coefficient);
    return indexes;
}
