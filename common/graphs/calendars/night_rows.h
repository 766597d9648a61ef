#pragma once

#include "common/graphs/charts/chart_days.h"

#include <cstdint>
#include <map>
#include <optional>
#include <vector>

/// A block of use in the night calendar; its value chooses its colour.
class CNightCalendarItem
{
public:
    CNightCalendarItem() = default;
    CNightCalendarItem(const CMyOleDateTime &start, const CMyOleDateTime &end, double value);
    /// The length counts in whole minutes.
    CNightCalendarItem(const CMyOleDateTime &start, double hours, double value);

    void SetValues(const CMyOleDateTime &start, const CMyOleDateTime &end, double value);
    const CMyOleDateTime &GetStartDateTime() const { return m_start; }
    const CMyOleDateTime &GetEndDateTime() const { return m_end; }
    double GetValue() const { return m_value; }
    void SetToolTip(const QString &text) { m_toolTip = text; }
    const QString &GetToolTip() const { return m_toolTip; }
    void SetItemData(std::uint32_t data) { m_itemData = data; }
    std::uint32_t GetItemData() const { return m_itemData; }

    /// The start, a day earlier when it lies before noon: its date is that of the block's night.
    CMyOleDateTime GetNightDate() const;
    /// Hours from midnight, -12 to below 12, in whole minutes.
    double GetRelativeStartHour() const;
    double GetRelativeEndHour() const;

private:
    CMyOleDateTime m_start, m_end;
    double m_value = 0;
    QString m_toolTip;
    std::uint32_t m_itemData = 0;
};

/// The blocks of a night calendar, cut into rows that run from noon to noon. A night without use costs
/// nothing.
class NightRows
{
public:
    /// What one row shows of a block, in hours from midnight.
    struct Piece {
        double from, to;
        const CNightCalendarItem *block; ///< lives as long as the rows
    };

    /// In any order. A block without dates is left out; one that ends before its start has no length.
    void add(const CNightCalendarItem &block);

    /// From the first to the last night with use.
    const std::optional<DayRange> &nights() const { return m_nights; }
    /// By the start of their blocks.
    std::vector<Piece> pieces(int night) const;
    /// The earliest start and the latest end of the blocks that begin in that night.
    std::optional<std::pair<CMyOleDateTime, CMyOleDateTime>> startAndEnd(int night) const;

private:
    using Minutes = std::int64_t; ///< since the noon that opens night 0
    struct Block {
        Minutes end;
        CNightCalendarItem item;
    };

    std::multimap<Minutes, Block> m_byStart;
    Minutes m_longest = 0;
    std::optional<DayRange> m_nights;
};
