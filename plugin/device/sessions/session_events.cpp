#include "plugin/device/sessions/session_events.h"

#include "common/foundation/values/device_values.h"

#include <algorithm>
#include <functional>

namespace
{

CEventsTable::Zone zoneOf(bool inRamp, bool overLimit)
{
    if (inRamp)
        return overLimit ? CEventsTable::RampOverLimitZone : CEventsTable::RampZone;
    return overLimit ? CEventsTable::OverLimitZone : CEventsTable::PlainZone;
}

/// The zones that a filter keeps.
template <typename Visit>
void forEachZone(DURATION_FILTER filter, Visit visit)
{
    for (const bool inRamp : {false, true})
        for (const bool overLimit : {false, true})
            if (keepsMinute(filter, inRamp, overLimit))
                visit(zoneOf(inRamp, overLimit));
}

void addCounts(EventCounts &sum, const EventCounts &counts)
{
    std::transform(sum.begin(), sum.end(), counts.begin(), sum.begin(), std::plus<>());
}

} // namespace

EventCounts CEventsTable::ParseEvents(int events, int runs, int snores)
{
    const auto field = [events](int shift) { return static_cast<std::uint32_t>(events >> shift & 3); };
    EventCounts counts{};
    counts[ObstructiveApnoeas] = field(0);
    counts[CentralApnoeas] = field(2);
    counts[ObstructiveHypopnoeas] = field(4);
    counts[CentralHypopnoeas] = field(6);
    counts[ObstructiveEvents] = counts[ObstructiveApnoeas] + counts[ObstructiveHypopnoeas];
    counts[CentralEvents] = counts[CentralApnoeas] + counts[CentralHypopnoeas];
    counts[SnoreEvents] = static_cast<std::uint32_t>(snores & 0x7F);
    counts[RunEvents] = static_cast<std::uint32_t>(runs & 0x7F);
    return counts;
}

void CEventsTable::DispatchEvents(const EventCounts &events, bool inRamp, bool overLimit)
{
    addCounts(m_zones[zoneOf(inRamp, overLimit)], events);
}

CEventsTable &CEventsTable::operator+=(const CEventsTable &other)
{
    for (std::size_t zone = 0; zone < m_zones.size(); ++zone)
        addCounts(m_zones[zone], other.m_zones[zone]);
    return *this;
}

void CEventsTable::Get_EventCounters(bool excludeRamp, bool excludeOverLeak)
{
    EventCounts counts{};
    forEachZone(durationFilter(excludeRamp, excludeOverLeak),
                [&](Zone zone) { addCounts(counts, m_zones[zone]); });
    counts[AllApnoeasHypopnoeas] = counts[ObstructiveEvents] + counts[CentralEvents];
    m_counts.assign(counts.begin(), counts.end());
}

void CEventsTable::TakeOffCentralEvts(bool withoutCentralApnoeas, bool withoutCentralHypopnoeas)
{
    if (m_counts.empty())
        return;
    if (withoutCentralApnoeas)
        m_counts[CentralEvents] -= m_counts[CentralApnoeas];
    if (withoutCentralHypopnoeas)
        m_counts[CentralEvents] -= m_counts[CentralHypopnoeas];
    m_counts[AllApnoeasHypopnoeas] = m_counts[ObstructiveEvents] + m_counts[CentralEvents];
}

void CEventsTable::ProcessIndex(double minutes)
{
    m_indices.assign(m_counts.size(), 0);
    if (minutes <= 0)
        return;
    for (std::size_t type = 0; type < m_counts.size(); ++type)
        m_indices[type] = CDM::Round(m_counts[type] * 60 / minutes, 1U);
}

void CEventsTable::Get_EventCountersAndIndex(std::vector<std::uint32_t> &counts,
                                             std::vector<double> &indices) const
{
    counts = m_counts;
    indices = m_indices;
}

std::uint32_t CEventsTable::Get_EventsByZone(SESSION_EVT_TYPE type, DURATION_FILTER filter) const
{
    std::uint32_t sum = 0;
    forEachZone(filter, [&](Zone zone) { sum += entryAt(m_zones[zone], type); });
    return sum;
}

std::uint32_t CEventsTable::Get_All_Apneas(DURATION_FILTER filter) const
{
    if (filter != AllMinutes && filter != OutsideRamp)
        return 0;
    return Get_EventsByZone(ObstructiveApnoeas, filter) + Get_EventsByZone(CentralApnoeas, filter);
}

std::uint32_t CEventsTable::Get_All_Hypopneas(DURATION_FILTER filter) const
{
    if (filter != AllMinutes && filter != OutsideRamp)
        return 0;
    return Get_EventsByZone(ObstructiveHypopnoeas, filter) + Get_EventsByZone(CentralHypopnoeas, filter);
}

std::uint8_t CBitConverter::ToU8(QByteArrayView bytes, qsizetype at)
{
    return at >= 0 && at < bytes.size() ? static_cast<std::uint8_t>(bytes[at]) : 0;
}

std::uint16_t CBitConverter::ToU16BE(QByteArrayView bytes, qsizetype at)
{
    if (at < 0 || at > bytes.size() - 2)
        return 0;
    return static_cast<std::uint16_t>(ToU8(bytes, at) << 8 | ToU8(bytes, at + 1));
}

std::uint32_t CBitConverter::ToU32LE_BE(QByteArrayView bytes, qsizetype at)
{
    if (at < 0 || at > bytes.size() - 4)
        return 0;
    return static_cast<std::uint32_t>(ToU16BE(bytes, at + 2)) << 16 | ToU16BE(bytes, at);
}
