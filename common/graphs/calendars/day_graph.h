#pragma once

#include "common/graphs/calendars/day_selection.h"
#include "common/graphs/charts/graph.h"

#include <vector>

/// Given out ascending, at midnight, each once.
using Days = std::vector<CMyOleDateTime>;

/// A chart in which days or nights are selected: what both calendars share. Dates count by their calendar
/// day. The selection outlasts a reset, and days outside the chart's range stay in it.
class DayGraph : public CGraph
{
public:
    using CGraph::CGraph;

    /// Never sends a signal; an empty list clears. The earliest day is brought into view.
    void SelectItems(const Days &days, bool ensureVisible = true);
    /// Nothing changes without data, or when the first day lies after the last.
    virtual void SelectItems(const CMyOleDateTime &first, const CMyOleDateTime &last,
                             bool ensureVisible = true);
    void SelectAllItems();
    /// The day's place among the selected ones; -1 for what is no date.
    int AddItemToSelection(const CMyOleDateTime &day);
    bool RemoveItemFromSelection(const CMyOleDateTime &day);

    Days GetSelectedItems() const;
    int GetSelectedOrderedItems(Days &out, bool &allSelected) const;
    int GetSelectedCount() const { return static_cast<int>(m_selection.days().size()); }
    /// The day's place among the selected ones, or -1.
    int FindItemInSelection(const CMyOleDateTime &day) const;
    bool IsDateSelected(const CMyOleDateTime &day) const { return FindItemInSelection(day) >= 0; }
    /// False, with the date untouched, when nothing is selected.
    bool GetFirstSelectedItem(CMyOleDateTime &day) const;
    bool GetLastSelectedItem(CMyOleDateTime &day) const;
    /// From noon of the first selected day to noon of the last or, for whole nights, to 11:59:59 after it.
    bool GetRangeOfSelection(CMyOleDateTime &from, CMyOleDateTime &to, bool wholeNights) const;

    virtual void EnsureVisible(const CMyOleDateTime &day) = 0;

protected:
    /// The days of the chart, set or computed; nothing while it has no data.
    virtual std::optional<DayRange> dayRange() const = 0;
    /// Whether picking every day counts as SelectAllItems().
    virtual bool everyDayMeansAll() const { return false; }

    const DaySelection &selection() const { return m_selection; }
    /// Takes the selection and repaints; no signal.
    void setSelection(DaySelection selection, bool ensureVisible);
    /// The mark "all" holds only as long as the range has not moved away from the selection.
    bool allSelected() const;

private:
    DaySelection m_selection;
};
