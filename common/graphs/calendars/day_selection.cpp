#include "common/graphs/calendars/day_selection.h"

std::optional<DayRange> DaySelection::span() const
{
    if (m_days.empty())
        return std::nullopt;
    return DayRange{*m_days.begin(), *m_days.rbegin()};
}

void DaySelection::select(std::set<int> days)
{
    m_days = std::move(days);
    m_all = false;
}

void DaySelection::select(DayRange days)
{
    clear();
    for (int day = days.first; day <= days.last; ++day)
        m_days.insert(m_days.end(), day);
}

bool DaySelection::add(int day)
{
    const bool added = m_days.insert(day).second;
    m_all = m_all && !added;
    return added;
}

bool DaySelection::remove(int day)
{
    const bool removed = m_days.erase(day) != 0;
    m_all = m_all && !removed;
    return removed;
}

bool DaySelection::click(int day, Qt::KeyboardModifiers modifiers)
{
    if (modifiers.testFlag(Qt::ControlModifier))
        return remove(day) || add(day);
    const auto selected = span();
    if (!selected || !modifiers.testFlag(Qt::ShiftModifier))
        select(DayRange{day, day});
    else if (day > selected->first)
        select(DayRange{selected->first, day});
    else if (day < selected->first)
        select(DayRange{day, selected->last});
    else
        return false;
    return true;
}
