#pragma once

#include "common/graphs/charts/chart_days.h"

#include <Qt>

#include <optional>
#include <set>

/// The selected days of a calendar, and what a click with Ctrl or Shift makes of them.
class DaySelection
{
public:
    const std::set<int> &days() const { return m_days; }
    bool empty() const { return m_days.empty(); }
    bool contains(int day) const { return m_days.contains(day); }
    /// From the earliest to the latest selected day.
    std::optional<DayRange> span() const;
    /// Whether these days, and no others, are selected.
    bool isExactly(DayRange days) const { return span() == days && std::ssize(m_days) == days.count(); }

    /// The selection stands for the whole period. Every change takes the mark away.
    bool all() const { return m_all; }
    void markAll() { m_all = true; }

    void select(std::set<int> days);
    void select(DayRange days);
    void clear() { select(std::set<int>()); }
    /// These two answer whether something has changed.
    bool add(int day);
    bool remove(int day);
    /// Ctrl toggles the day. Shift selects from the first selected day to a later one, or from an earlier one
    /// to the last selected; on the first itself it changes nothing and answers false. Else the day alone.
    bool click(int day, Qt::KeyboardModifiers modifiers);

private:
    std::set<int> m_days;
    bool m_all = false;
};
