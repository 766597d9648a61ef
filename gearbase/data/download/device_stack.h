#pragma once

#include "gearbase/data/download/date_filtered_array.h"

#include <algorithm>
#include <vector>

/// One of the stacks in which a device keeps its last messages, by date. What it noted while its clock was
/// lost has no date and stands behind the others.
template <typename Record>
class DeviceStack
{
public:
    /// Refuses duplicates, and entries of zeros, which are places not in use.
    void Add(const Record &entry)
    {
        if (entry.GetDateTime().isValid())
            m_dated.Add(entry);
        else if (entry != Record() && std::ranges::count(m_undated, entry) == 0)
            m_undated.push_back(entry);
    }
    void AddAllowingDuplicate(const Record &entry)
    {
        if (entry.GetDateTime().isValid())
            m_dated.AddAllowingDuplicate(entry);
        else
            Add(entry);
    }
    void AddAllFrom(const DeviceStack &other)
    {
        m_dated.AddAllFrom(other.m_dated);
        for (const Record &entry : other.m_undated)
            Add(entry);
    }

    int count() const { return m_dated.GetViewCount() + static_cast<int>(m_undated.size()); }
    const Record *GetAt(int index) const
    {
        const int dated = m_dated.GetViewCount();
        return index < dated ? m_dated.GetAt(index) : &m_undated.at(static_cast<std::size_t>(index - dated));
    }
    const DateFilteredArray<Record> &dated() const { return m_dated; }

private:
    DateFilteredArray<Record> m_dated;
    std::vector<Record> m_undated;
};
