#include "common/graphs/calendars/day_graph.h"

void DayGraph::SelectItems(const Days &days, bool ensureVisible)
{
    DaySelection selection;
    for (const CMyOleDateTime &date : days) {
        if (const auto day = dayIfSet(date))
            selection.add(*day);
    }
    setSelection(std::move(selection), ensureVisible);
}

void DayGraph::SelectItems(const CMyOleDateTime &first, const CMyOleDateTime &last, bool ensureVisible)
{
    const auto from = dayIfSet(first), to = dayIfSet(last);
    if (!dayRange() || !from || !to || *from > *to)
        return;
    DaySelection selection;
    selection.select(DayRange{*from, *to});
    setSelection(std::move(selection), ensureVisible);
}

void DayGraph::SelectAllItems()
{
    if (const auto range = dayRange()) {
        SelectItems(dateOfDay(range->first), dateOfDay(range->last), false);
        m_selection.markAll();
    }
}

int DayGraph::AddItemToSelection(const CMyOleDateTime &date)
{
    if (const auto day = dayIfSet(date); day && m_selection.add(*day))
        update();
    return FindItemInSelection(date);
}

bool DayGraph::RemoveItemFromSelection(const CMyOleDateTime &date)
{
    const auto day = dayIfSet(date);
    if (!day || !m_selection.remove(*day))
        return false;
    update();
    return true;
}

Days DayGraph::GetSelectedItems() const
{
    Days days;
    days.reserve(m_selection.days().size());
    for (const int day : m_selection.days())
        days.push_back(dateOfDay(day));
    return days;
}

int DayGraph::GetSelectedOrderedItems(Days &out, bool &all) const
{
    out = GetSelectedItems();
    all = allSelected();
    return GetSelectedCount();
}

int DayGraph::FindItemInSelection(const CMyOleDateTime &date) const
{
    const auto &days = m_selection.days();
    const auto day = dayIfSet(date);
    const auto found = day ? days.find(*day) : days.end();
    return found == days.end() ? -1 : static_cast<int>(std::distance(days.begin(), found));
}

bool DayGraph::GetFirstSelectedItem(CMyOleDateTime &day) const
{
    const auto span = m_selection.span();
    if (span)
        day = dateOfDay(span->first);
    return span.has_value();
}

bool DayGraph::GetLastSelectedItem(CMyOleDateTime &day) const
{
    const auto span = m_selection.span();
    if (span)
        day = dateOfDay(span->last);
    return span.has_value();
}

bool DayGraph::GetRangeOfSelection(CMyOleDateTime &from, CMyOleDateTime &to, bool wholeNights) const
{
    const auto span = m_selection.span();
    if (!span)
        return false;
    const CMyOleDateTimeSpan noon(0, 12, 0, 0), endOfNight(1, 11, 59, 59);
    from = dateOfDay(span->first) + noon;
    to = dateOfDay(span->last) + (wholeNights ? endOfNight : noon);
    return true;
}

void DayGraph::setSelection(DaySelection selection, bool ensureVisible)
{
    m_selection = std::move(selection);
    if (const auto span = m_selection.span(); span && ensureVisible)
        EnsureVisible(dateOfDay(span->first));
    update();
}

bool DayGraph::allSelected() const
{
    const auto range = dayRange();
    return (m_selection.all() || everyDayMeansAll()) && range && m_selection.isExactly(*range);
}
