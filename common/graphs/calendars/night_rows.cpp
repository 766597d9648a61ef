#include "common/graphs/calendars/night_rows.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr std::int64_t minutesPerNight = 24 * 60;

double relativeHour(const CMyOleDateTime &time)
{
    const CMyOleDateTime::Fields fields = time.fields();
    const double hour = fields.hour + fields.minute / 60.0;
    return hour < 12 ? hour : hour - 24;
}

std::optional<std::int64_t> minutesOf(const CMyOleDateTime &time)
{
    if (time.GetYear() < 1900)
        return std::nullopt;
    return std::llround(time.value() * 86400) / 60 - minutesPerNight / 2;
}

} // namespace

CNightCalendarItem::CNightCalendarItem(const CMyOleDateTime &start, const CMyOleDateTime &end, double value)
    : m_start(start), m_end(end), m_value(value)
{
}

CNightCalendarItem::CNightCalendarItem(const CMyOleDateTime &start, double hours, double value)
    : m_start(start), m_value(value)
{
    // 4.1 hours are 246 minutes, although their product falls a hair short of that.
    const double minutes = std::trunc(hours * 60 + std::copysign(1e-9, hours));
    m_end = start + CMyOleDateTimeSpan::fromSeconds(minutes * 60);
}

void CNightCalendarItem::SetValues(const CMyOleDateTime &start, const CMyOleDateTime &end, double value)
{
    m_start = start;
    m_end = end;
    m_value = value;
}

CMyOleDateTime CNightCalendarItem::GetNightDate() const
{
    return m_start.isValid() && m_start.GetHour() < 12 ? m_start - CMyOleDateTimeSpan(1.0) : m_start;
}

double CNightCalendarItem::GetRelativeStartHour() const
{
    return relativeHour(m_start);
}

double CNightCalendarItem::GetRelativeEndHour() const
{
    return relativeHour(m_end);
}

void NightRows::add(const CNightCalendarItem &block)
{
    const auto start = minutesOf(block.GetStartDateTime()), statedEnd = minutesOf(block.GetEndDateTime());
    if (!start || !statedEnd)
        return;
    const Minutes end = std::max(*start, *statedEnd);
    m_byStart.emplace(*start, Block{end, block});
    m_longest = std::max(m_longest, end - *start);

    const auto first = static_cast<int>(*start / minutesPerNight);
    const auto last = static_cast<int>(std::max(*start, end - 1) / minutesPerNight);
    const DayRange known = m_nights.value_or(DayRange{first, last});
    m_nights = DayRange{std::min(known.first, first), std::max(known.last, last)};
}

std::vector<NightRows::Piece> NightRows::pieces(int night) const
{
    const Minutes opens = night * minutesPerNight, closes = opens + minutesPerNight;
    const auto hour = [&](Minutes time) {
        return static_cast<double>(std::clamp(time, opens, closes) - opens) / 60 - 12;
    };
    std::vector<Piece> found;
    const auto behind = m_byStart.lower_bound(closes);
    for (auto entry = m_byStart.lower_bound(opens - m_longest); entry != behind; ++entry) {
        const auto &[start, block] = *entry;
        if (start >= opens || block.end > opens)
            found.push_back({hour(start), hour(block.end), &block.item});
    }
    return found;
}

std::optional<std::pair<CMyOleDateTime, CMyOleDateTime>> NightRows::startAndEnd(int night) const
{
    const auto first = m_byStart.lower_bound(night * minutesPerNight);
    const auto behind = m_byStart.lower_bound((night + 1) * minutesPerNight);
    if (first == behind)
        return std::nullopt;
    std::pair times(first->second.item.GetStartDateTime(), first->second.item.GetEndDateTime());
    for (auto entry = first; entry != behind; ++entry) {
        times.first = std::min(times.first, entry->second.item.GetStartDateTime());
        times.second = std::max(times.second, entry->second.item.GetEndDateTime());
    }
    return times;
}
