#pragma once

#include <QByteArrayView>

#include <array>
#include <cstddef>
#include <cstdint>
#include <stdexcept>
#include <vector>

/// Which minutes a figure counts; 1 leaves the ramp out, 2 the time at or over the limit leak.
enum DURATION_FILTER : std::uint8_t {
    AllMinutes = 0,
    OutsideRamp = 1,
    UnderLimitLeak = 2,
    OutsideRampUnderLimitLeak = 3,
    DurationFilterCount
};
constexpr DURATION_FILTER durationFilter(bool excludeRamp, bool excludeOverLeak)
{
    return static_cast<DURATION_FILTER>((excludeRamp ? 1 : 0) + (excludeOverLeak ? 2 : 0));
}
constexpr bool keepsMinute(DURATION_FILTER filter, bool inRamp, bool overLimit)
{
    return !((filter & OutsideRamp) && inRamp) && !((filter & UnderLimitLeak) && overLimit);
}

/// Kinds of events: the places of every list of counts.
enum SESSION_EVT_TYPE : std::uint8_t {
    ObstructiveEvents = 0, ///< apnoeas and hypopnoeas
    CentralEvents = 1,     ///< apnoeas and hypopnoeas
    SnoreEvents = 2,
    RunEvents = 3, ///< of flow limitation
    ObstructiveApnoeas = 4,
    ObstructiveHypopnoeas = 5,
    CentralApnoeas = 6,
    CentralHypopnoeas = 7,
    AllApnoeasHypopnoeas = 8, ///< only in filtered counts
    SessionEventTypeCount
};
using EventCounts = std::array<std::uint32_t, SessionEventTypeCount>;

/// Marks in the one-minute curves.
constexpr bool SettingsChange(int runs)
{
    return (runs & 0x80) != 0;
}
constexpr bool IsInRamp(int snores)
{
    return (snores & 0x80) != 0;
}
constexpr bool IsOverLimitLeak(int leak, int limit)
{
    return leak >= limit;
}
/// The leak of a minute without valid data, the mask being off.
inline constexpr int noLeakValue = 255;

/// An element of a list by an index of the caller's; std::invalid_argument outside.
template <typename List>
auto &entryAt(List &list, std::size_t index)
{
    if (index >= list.size())
        throw std::invalid_argument("no entry at this place of a session's figures");
    return list[index];
}

/// The respiratory events of a session, a night or a period by zone of therapy time, and the counts and
/// indices for one choice of zones.
class CEventsTable
{
public:
    enum Zone : std::uint8_t {
        RampZone = 0,
        RampOverLimitZone = 1,
        OverLimitZone = 2,
        PlainZone = 3,
        ZoneCount
    };

    void Clear() { *this = CEventsTable(); }
    /// From the three event bytes of a minute.
    static EventCounts ParseEvents(int events, int runs, int snores);
    void DispatchEvents(const EventCounts &events, bool inRamp, bool overLimit);
    CEventsTable &operator+=(const CEventsTable &other);

    static DURATION_FILTER Get_DurationFilter(bool excludeRamp, bool excludeOverLeak)
    {
        return durationFilter(excludeRamp, excludeOverLeak);
    }
    /// Counts the events of the zones that the filter keeps; the next three work on these counts.
    void Get_EventCounters(bool excludeRamp, bool excludeOverLeak);
    void TakeOffCentralEvts(bool withoutCentralApnoeas, bool withoutCentralHypopnoeas);
    /// Events per hour, to one decimal.
    void ProcessIndex(double minutes);
    /// One entry for each SESSION_EVT_TYPE; both empty before the first count.
    void Get_EventCountersAndIndex(std::vector<std::uint32_t> &counts, std::vector<double> &indices) const;

    std::uint32_t Get_EventsByZone(SESSION_EVT_TYPE type, DURATION_FILTER filter) const;
    std::uint32_t Get_OverLimitLeak(SESSION_EVT_TYPE type) const
    {
        return entryAt(m_zones[OverLimitZone], type);
    }
    std::uint32_t Get_InRampAndOverLimitLeak(SESSION_EVT_TYPE type) const
    {
        return entryAt(m_zones[RampOverLimitZone], type);
    }
    /// Only with and without the ramp; 0 for the filters on the leak.
    std::uint32_t Get_All_Apneas(DURATION_FILTER filter) const;
    std::uint32_t Get_All_Hypopneas(DURATION_FILTER filter) const;

private:
    std::array<EventCounts, ZoneCount> m_zones{};
    std::vector<std::uint32_t> m_counts;
    std::vector<double> m_indices;
};

/// Numbers in device records; 0 where the record has ended.
class CBitConverter
{
public:
    static std::uint8_t ToU8(QByteArrayView bytes, qsizetype at);
    static std::uint16_t ToU16BE(QByteArrayView bytes, qsizetype at);
    /// Two words, the low one first, each high byte first.
    static std::uint32_t ToU32LE_BE(QByteArrayView bytes, qsizetype at);
    /// Such a number as an address, which has 24 bits. No checksum covers the byte above them.
    static std::uint32_t ToAddress(QByteArrayView bytes, qsizetype at)
    {
        return ToU32LE_BE(bytes, at) & 0xFFFFFF;
    }
};
