#pragma once

#include "common/foundation/values/date_time.h"
#include "gearbase/data/download/record_list.h"

#include <algorithm>
#include <memory>
#include <stdexcept>
#include <utility>

/// Dated records of one kind in ascending order. It refuses exact duplicates, sets records aside that a newer
/// arrival overlaps, and shows the ones of a period: counts and indices of callers are those of this view.
/// T is a TimeStampedElement.
template <typename T>
class DateFilteredArray
{
public:
    /// What Add() answers besides an index.
    enum Result { NotStored = -1, OthersRejected = -2, Duplicate = -3 };

    explicit DateFilteredArray(CMyOleDateTimeSpan tolerance = CMyOleDateTimeSpan(0.0))
        : m_tolerance(tolerance.isValid() && tolerance.days() >= 0 ? tolerance : CMyOleDateTimeSpan(0.0))
    {
    }

    /// Copies of the other's records, with its view, in place of its own.
    void Copy(const DateFilteredArray &other) { *this = other; }

    T *GetAt(int viewIndex) const
    {
        if (viewIndex < 0 || viewIndex >= GetViewCount())
            throw std::invalid_argument("no record at this place of the period");
        return m_elements[static_cast<std::size_t>(m_first + viewIndex)].get();
    }

    /// View index of the record with that date, or of the latest earlier one when that is accepted; else -1.
    int FindByDate(const CMyOleDateTime &date, bool acceptEarlier) const
    {
        if (GetViewCount() <= 0)
            return -1;
        const auto begin = m_elements.begin() + m_first, end = begin + GetViewCount();
        const auto after = std::partition_point(
            begin, end, [&](const auto &element) { return element->GetDateTime() <= date; });
        if (after == begin)
            return -1;
        const auto found = std::prev(after);
        return acceptEarlier || (*found)->GetDateTime() == date ? static_cast<int>(found - begin) : -1;
    }
    int FindExactDate(const CMyOleDateTime &date) const { return FindByDate(date, false); }

    /// Takes the record over unless it answers NotStored; then `element` still owns it.
    int Add(std::unique_ptr<T> &&element) { return insert(std::move(element), false); }
    int Add(const T &element) { return insert(copyOf(element), false); }
    /// A duplicate is stored after its twin.
    int AddAllowingDuplicate(const T &element) { return insert(copyOf(element), true); }

    /// Adds copies of the other's rejected records, then of its accepted ones.
    int AddAllFrom(const DateFilteredArray &other)
    {
        for (const auto &element : other.m_rejected)
            Add(*element);
        for (const auto &element : other.m_elements)
            Add(*element);
        return other.size();
    }

    /// Stores a record as if others had come after it that it overlaps.
    void setAside(std::unique_ptr<T> record)
    {
        if (std::ranges::none_of(m_rejected, [&](const auto &other) { return isTwin(*other, *record); }))
            m_rejected.push_back(std::move(record));
    }

    void RemoveAll()
    {
        m_elements.clear();
        m_rejected.clear();
        ResetFilter();
    }
    /// Takes an index of the whole array and answers the new last one.
    int RemoveAt(int arrayIndex)
    {
        if (arrayIndex < 0 || arrayIndex >= size())
            throw std::invalid_argument("no record at this place");
        m_elements.erase(m_elements.begin() + arrayIndex);
        ResetFilter();
        return size() - 1;
    }

    int GetViewCount() const { return m_last - m_first + 1; }
    int GetCount() const { return GetViewCount(); }
    bool IsEmpty() const { return m_elements.empty(); }

    /// By night dates.
    bool HasElementBetween(const CMyOleDateTime &from, const CMyOleDateTime &to) const
    {
        return GetViewCount() > 0 && std::ranges::any_of(m_elements, [&](const auto &element) {
                   return from <= element->GetNCDate() && element->GetNCDate() <= to;
               });
    }

    /// Shows the records whose nights lie between both dates; `includePrevious` adds the one in force before.
    int SetFilter(const CMyOleDateTime &from, const CMyOleDateTime &to, bool includePrevious)
    {
        ResetFilter();
        if (from.isValid() && to.isValid()) {
            m_lower = from;
            m_upper = to;
        }
        return ApplyFilter(includePrevious);
    }
    void ResetFilter()
    {
        m_lower = m_upper = CMyOleDateTime::invalid();
        m_first = 0;
        m_last = size() - 1;
    }
    bool IsFilterActive() const { return m_lower.isValid() && m_upper.isValid() && m_lower <= m_upper; }
    bool GetFilterBounds(CMyOleDateTime &from, CMyOleDateTime &to) const
    {
        if (!IsFilterActive())
            return false;
        from = m_lower;
        to = m_upper;
        return true;
    }

    /// All records, whatever the view; those set aside for an overlap.
    const RecordList<T> &elements() const { return m_elements; }
    const RecordList<T> &rejected() const { return m_rejected; }
    int GetRejectedCount() const { return static_cast<int>(m_rejected.size()); }

private:
    static bool isTwin(const TimeStampedElement &a, const TimeStampedElement &b)
    {
        return a.IsTimeStampEqual(b) && a.IsContentEqual(b);
    }
    int size() const { return static_cast<int>(m_elements.size()); }

    int insert(std::unique_ptr<T> &&element, bool allowDuplicate)
    {
        if (!element || !element->GetDateTime().isValid() || !element->GetGlobalDuration().isValid())
            return NotStored;
        ResetFilter();

        // Behind all earlier records, before those of the same date, but right behind a twin.
        const CMyOleDateTime date = element->GetDateTime();
        auto place = std::ranges::partition_point(
            m_elements, [&](const auto &other) { return other->GetDateTime() < date; });
        const auto twin = std::find_if(place, m_elements.end(), [&](const auto &other) {
            return other->GetDateTime() > date || isTwin(*element, *other);
        });
        if (twin != m_elements.end() && (*twin)->GetDateTime() == date) {
            if (!allowDuplicate) {
                element.reset();
                return Duplicate;
            }
            place = std::next(twin);
        }
        std::erase_if(m_rejected, [&](const auto &other) { return isTwin(*element, *other); });
        auto index = static_cast<int>(place - m_elements.begin());
        m_elements.insert(place, std::move(element));
        const bool moved = RemoveOverlaps(index);
        m_last = size() - 1;
        return moved ? static_cast<int>(OthersRejected) : index;
    }

    /// The newer arrival stays, the records that it overlaps are set aside.
    bool RemoveOverlaps(int index)
    {
        const T &added = *m_elements[static_cast<std::size_t>(index)];
        const CMyOleDateTime start = added.GetDateTime(), end = added.GetEndDateTime();
        bool moved = false;
        if (index > 0 &&
            m_elements[static_cast<std::size_t>(index - 1)]->GetEndDateTime() > start + m_tolerance) {
            MoveToRejected(index - 1);
            --index;
            moved = true;
        }
        while (index + 1 < size() &&
               m_elements[static_cast<std::size_t>(index + 1)]->GetDateTime() + m_tolerance < end) {
            MoveToRejected(index + 1);
            moved = true;
        }
        return moved;
    }

    void MoveToRejected(int index)
    {
        const auto place = m_elements.begin() + index;
        std::unique_ptr<T> record = std::move(*place);
        m_elements.erase(place);
        setAside(std::move(record));
    }

    int ApplyFilter(bool includePrevious)
    {
        if (!IsFilterActive())
            return -1;
        const auto count = [&](auto condition) {
            return static_cast<int>(std::ranges::partition_point(m_elements, condition) - m_elements.begin());
        };
        // By nights: what was set before noon of the first day belongs to the night before.
        const int before = count([&](const auto &element) { return element->GetNCDate() < m_lower; });
        if (HasElementBetween(m_lower, m_upper)) {
            m_first = before;
            m_last = count([&](const auto &element) { return element->GetNCDate() <= m_upper; }) - 1;
            if (includePrevious && m_first > 0)
                --m_first;
        } else if (!IsEmpty()) {
            m_first = includePrevious ? std::max(before - 1, 0) : 0;
            m_last = includePrevious ? m_first : -1;
        }
        return GetViewCount();
    }

    RecordList<T> m_elements, m_rejected;
    CMyOleDateTime m_lower = CMyOleDateTime::invalid();
    CMyOleDateTime m_upper = CMyOleDateTime::invalid();
    int m_first = 0;
    int m_last = -1;
    CMyOleDateTimeSpan m_tolerance;
};
