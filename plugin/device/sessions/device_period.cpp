#include "plugin/device/sessions/device_period.h"

#include <algorithm>
#include <iterator>
#include <numeric>

namespace
{

const DevicePeriod &common(const CKestoAvgBaseSession &night)
{
    return static_cast<const DevicePeriod &>(night);
}

/// Invalid durations neither replace a limit nor are replaced.
void widen(CMyOleDateTimeSpan &shortest, CMyOleDateTimeSpan &longest, const CMyOleDateTimeSpan &duration)
{
    if (!duration.isValid())
        return;
    if (shortest.isValid() && duration < shortest)
        shortest = duration;
    else if (longest.isValid() && duration > longest)
        longest = duration;
}

double quotient(unsigned seconds, std::uint32_t events)
{
    return events == 0 ? 0 : static_cast<double>(seconds) / events;
}

/// The elements that start between two dates.
template <typename Element>
std::vector<const Element *> startingBetween(const std::vector<const Element *> &elements,
                                             const CMyOleDateTime &from, const CMyOleDateTime &to)
{
    std::vector<const Element *> found;
    std::copy_if(elements.begin(), elements.end(), std::back_inserter(found), [&](const Element *element) {
        return element && element->GetDateTime() >= from && element->GetDateTime() <= to;
    });
    return found;
}

} // namespace

void DevicePeriod::InitMembers()
{
    CKestoAvgBaseSession::InitMembers();
    m_events.Clear();
    m_filter = AllMinutes;
    m_withoutCentralApnoeas = m_withoutCentralHypopnoeas = false;
    m_maskOff = m_timeInRamp = CMyOleDateTimeSpan();
    m_rampCount = 0;
    m_apnoeaSeconds = m_hypopnoeaSeconds = m_apnoeaSecondsInRamp = m_hypopnoeaSecondsInRamp = 0;
    m_usageHours = {};
    m_settingsChanges.clear();
    m_sessions.clear();
    m_lastSettings = CKestoAutoSettings();
}

int DevicePeriod::ProcessAverageSession(const std::vector<const CKestoAvgBaseSession *> &nights,
                                        const CMyOleDateTime &from, const CMyOleDateTime &to)
{
    return from > to ? 0 : ProcessAverageSession(startingBetween(nights, from, to));
}

int DevicePeriod::ProcessAverageSession(const std::vector<const CKestoBaseSession *> &sessions,
                                        const CMyOleDateTime &from, const CMyOleDateTime &to)
{
    if (from > to)
        return 0;
    const int result = ProcessAverageSession(startingBetween(sessions, from, to));
    m_date = from;
    m_maxGlobalDuration = to - from;
    return result;
}

int DevicePeriod::ProcessAverageSession(const std::vector<const CKestoAvgBaseSession *> &nights)
{
    return build(nights);
}

int DevicePeriod::ProcessAverageSession(const std::vector<const CKestoBaseSession *> &sessions)
{
    return build(sessions);
}

template <typename Element>
int DevicePeriod::build(const std::vector<const Element *> &elements)
{
    InitMembers();
    if (elements.empty() || !elements.front() || !isOwn(*elements.front()))
        return 0;
    const Element &first = *elements.front();
    m_date = first.GetDateTime();
    m_minGlobalDuration = m_maxGlobalDuration = first.GetGlobalDuration();
    m_minUsageDuration = m_maxUsageDuration = first.GetUsageDuration();
    for (const Element *element : elements)
        if (element && isOwn(*element)) {
            addDurations(element->GetGlobalDuration(), element->GetUsageDuration());
            addCommon(*element);
            add(*element);
        }

    const double days = m_globalDuration.days();
    if (days == 0)
        return 1;
    for (const DURATION_FILTER filter : {AllMinutes, OutsideRamp, UnderLimitLeak, OutsideRampUnderLimitLeak})
        finish(filter, zone(filter).ZoneMinutes > 0 ? inDays(zone(filter).ZoneMinutes) : days);
    return 1;
}

void DevicePeriod::addDurations(const CMyOleDateTimeSpan &global, const CMyOleDateTimeSpan &usage)
{
    m_globalDuration += global;
    widen(m_minGlobalDuration, m_maxGlobalDuration, global);
    m_usageDuration += usage;
    widen(m_minUsageDuration, m_maxUsageDuration, usage);
    const double hours = std::clamp(usage.GetTotalHours(), 0.0, static_cast<double>(m_usageHours.size() - 1));
    ++m_usageHours[static_cast<std::size_t>(hours)];
}

void DevicePeriod::addCommon(const CKestoBaseSession &element)
{
    const auto &session = static_cast<const DeviceSession &>(element);
    m_sessions.push_back(&session);
    m_events += session.Get_AllEvents();
    m_apnoeaSeconds += session.GetSecondInApneaCounter();
    m_hypopnoeaSeconds += session.GetSecondInHypopneaCounter();
    m_apnoeaSecondsInRamp += session.GetSecondInApneaCounterJustInRampe();
    m_hypopnoeaSecondsInRamp += session.GetSecondInHypopneaCounterJustInRampe();
    m_maskOff += CMyOleDateTimeSpan(inDays(static_cast<int>(session.GetTempsEnInfo01())));
    m_timeInRamp += CMyOleDateTimeSpan(inDays(static_cast<int>(session.GetTimeInRampe())));
    m_rampCount += session.GetTimeInRampe() != 0 ? 1 : 0;
    const auto &changes = session.GetArrayDatesChangeSettings();
    m_settingsChanges.insert(m_settingsChanges.end(), changes.begin(), changes.end());
    m_lastSettings = session.GetSettings();
}

void DevicePeriod::addCommon(const CKestoAvgBaseSession &element)
{
    const DevicePeriod &night = common(element);
    m_date = std::min(m_date, night.m_date);
    m_sessions.insert(m_sessions.end(), night.m_sessions.begin(), night.m_sessions.end());
    m_events += night.m_events;
    m_apnoeaSeconds += night.m_apnoeaSeconds;
    m_hypopnoeaSeconds += night.m_hypopnoeaSeconds;
    m_apnoeaSecondsInRamp += night.m_apnoeaSecondsInRamp;
    m_hypopnoeaSecondsInRamp += night.m_hypopnoeaSecondsInRamp;
    m_maskOff += night.m_maskOff;
    m_timeInRamp += night.m_timeInRamp;
    m_rampCount += night.m_timeInRamp == CMyOleDateTimeSpan() ? 0 : 1;
    m_settingsChanges.insert(m_settingsChanges.end(), night.m_settingsChanges.begin(),
                             night.m_settingsChanges.end());
}

CMyOleDateTimeSpan DevicePeriod::GetUsageUnderLimitLeak() const
{
    return CMyOleDateTimeSpan(inDays(zone(AllMinutes).ZoneMinutes - zone(AllMinutes).LeakOverflowMinutes));
}

unsigned DevicePeriod::Get_Event_OverLimitLeak(int type) const
{
    return type >= 0 && type < SessionEventTypeCount
               ? current().OverLimitEvents[static_cast<std::size_t>(type)]
               : 0;
}

unsigned DevicePeriod::Get_AH_OVLK() const
{
    const EventCounts &events = current().OverLimitEvents;
    return events[ObstructiveEvents] + events[CentralEvents] -
           (m_withoutCentralApnoeas ? events[CentralApnoeas] : 0) -
           (m_withoutCentralHypopnoeas ? events[CentralHypopnoeas] : 0);
}

unsigned DevicePeriod::GetDaysMinUsageDuration(unsigned hours) const
{
    if (hours < 1 || hours >= m_usageHours.size())
        return 0;
    return std::accumulate(m_usageHours.begin() + hours, m_usageHours.end(), 0U);
}

CMyOleDateTimeSpan DevicePeriod::GetAverageTimeInRamp() const
{
    return m_rampCount == 0 ? CMyOleDateTimeSpan() : CMyOleDateTimeSpan(m_timeInRamp.days() / m_rampCount);
}

double DevicePeriod::Get_AverageDurationApnea() const
{
    return quotient(m_apnoeaSeconds, m_events.Get_All_Apneas(OutsideRamp));
}

double DevicePeriod::Get_AverageDurationHypopnea() const
{
    return quotient(m_hypopnoeaSeconds, m_events.Get_All_Hypopneas(OutsideRamp));
}

double DevicePeriod::Get_AverageDurationApneaIncludingRampe() const
{
    return quotient(m_apnoeaSeconds + m_apnoeaSecondsInRamp, m_events.Get_All_Apneas(AllMinutes));
}

double DevicePeriod::Get_AverageDurationHypopneaIncludingRampe() const
{
    return quotient(m_hypopnoeaSeconds + m_hypopnoeaSecondsInRamp, m_events.Get_All_Hypopneas(AllMinutes));
}

const DeviceSession *DevicePeriod::GetSessionPtrAt(int index) const
{
    return entryAt(m_sessions, static_cast<std::size_t>(index));
}

unsigned DevicePeriod::GetLeakOverLLKByUtilDayInMin(unsigned days) const
{
    return GetLeakOverflowCount() / std::max(days, 1U);
}
