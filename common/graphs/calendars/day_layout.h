#pragma once

#include "common/graphs/charts/chart_layout.h"

/// The charts with one slot for each day. They differ in margins, pages and the labels of their axes.
enum class DayChartKind { Calendar, Average, Profile };
/// Where the screen marks the days on which the settings changed.
enum class SettingsSymbols { None = 0, AbovePlot = 1, UnderLabels = 2 };

struct DayStyle {
    DayChartKind kind = DayChartKind::Calendar;
    /// Days that do not fit keep their width and scroll; otherwise they are squeezed. A profile always
    /// scrolls.
    bool zoomed = true;
    /// Days are counted from 1 instead of being dated.
    bool dayNumbers = false;
    SettingsSymbols settingsSymbols = SettingsSymbols::None;
    quint16 language = 1036;
};

inline constexpr double dayScrollBarHeight = 8;
inline constexpr QSizeF daySymbolSize(12, 10);

/// One view or page of a chart of days. A day's slot is centred on its x.
struct DayLayout : ChartLayout {
    DayRange period;
    /// Slots of the view or page; those behind the period stay empty.
    int daysPerPage = 1;
    /// At their natural width.
    int daysThatFit = 1;

    const DayRange &shown() const { return *days; }
    bool allDaysFit() const { return period.count() <= daysThatFit; }
    bool squeezed() const { return daysPerPage > daysThatFit; }
    int pageCount() const { return (period.count() + daysPerPage - 1) / daysPerPage; }
    int scrolled() const { return shown().first - period.first; }
    int mostScrolled() const { return std::max(0, period.count() - daysPerPage); }

    double slotLeft(int day) const { return x(day - 0.5); }
    /// The right end of the last slot, empty or not.
    double slotsRight() const { return slotLeft(shown().first + daysPerPage); }
    /// The day of the slot under the point, which may lie behind the period; nothing beside the slots.
    std::optional<int> slotAt(const QPointF &point) const;
};

/// Nothing when the ranges allow no drawing. A position or page beyond the period gives the last one.
std::optional<DayLayout> dayLayout(const ChartData &data, const DayStyle &style, const DayRange &period,
                                   const CDoubleRect &area, Medium medium, const ChartPage &page);

/// How far the axis of values and the lines of the weeks rise above the highest value.
double dayAxisOvershoot(Medium medium);
