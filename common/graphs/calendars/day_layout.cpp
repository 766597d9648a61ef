#include "common/graphs/calendars/day_layout.h"

#include <algorithm>

namespace
{

constexpr int fewestDaysOnPaper = 14, mostDaysOnPaper = 65;

/// What a kind of chart leaves around its plot, when its texts need no more.
struct Margins {
    double left, right, top, bottom;
};

Margins usualMargins(DayChartKind kind, const ChartLayout &layout)
{
    const double side = 0.12 * layout.area.Width(), height = layout.area.Height();
    const bool screen = layout.onScreen();
    switch (kind) {
    case DayChartKind::Average:
        return {screen ? 40 : side, screen ? 50 : side, std::max(40.0, 0.2 * height), 0.2 * height};
    case DayChartKind::Profile:
        return {screen ? 30 : side, screen ? 150 : side, 0.15 * height, 0.15 * height};
    case DayChartKind::Calendar:
        break;
    }
    return {50, 50, std::max(33.0, 0.2 * height), 25};
}

void placeSides(DayLayout &layout, const ChartData &data, const Margins &margins)
{
    const double halfSlot = data.x.fontSize();
    const double labels = valueLabelsWidth(data, layout) + 6 + halfSlot;
    layout.plot.left = layout.area.left + std::max(margins.left, labels);
    layout.plot.right = layout.area.right - margins.right;
}

void countDays(DayLayout &layout, const ChartData &data, const DayStyle &style, const ChartPage &page)
{
    const double naturalSlots =
        (layout.plot.right - layout.plot.left) / (2 * std::max(1.0, data.x.fontSize()));
    layout.daysThatFit = static_cast<int>(std::clamp(naturalSlots - 1, 1.0, 1e6));
    const int needed = layout.period.count();
    if (!layout.onScreen() && style.kind != DayChartKind::Calendar)
        layout.daysPerPage = std::clamp(needed, fewestDaysOnPaper, mostDaysOnPaper);
    else if (style.zoomed || style.kind == DayChartKind::Profile)
        layout.daysPerPage = layout.daysThatFit;
    else
        layout.daysPerPage = std::max(needed, layout.daysThatFit);

    const int skipped = layout.onScreen()
                            ? std::clamp(page.scrolled, 0, layout.mostScrolled())
                            : std::clamp(page.page, 0, layout.pageCount() - 1) * layout.daysPerPage;
    const int first = layout.period.first + skipped;
    layout.days = DayRange{first, std::min(first + layout.daysPerPage - 1, layout.period.last)};
}

/// A profile has its legends at the right. The others have them above the plot, beside the caption.
void placeTop(DayLayout &layout, const ChartData &data, DayChartKind kind, const Margins &margins)
{
    const CDoubleRect &area = layout.area;
    const double belowTitle = area.top + titleHeight(data, layout.medium) + 2;
    const double overshoot = dayAxisOvershoot(layout.medium) + 1;
    const double caption = data.y.caption.isEmpty() ? 0 : lineHeight(data.y.labels);
    const double right = area.right - 2 * framePadding;
    if (kind == DayChartKind::Profile) {
        layout.plot.top = std::max(area.top + margins.top, belowTitle + caption + overshoot);
        layout.legends = {layout.plot.right + framePadding, belowTitle + 4, area.right - framePadding,
                          area.bottom};
        return;
    }

    const auto curves = data.curves.named();
    double row = 0, widest = 0;
    for (const CCurve *curve : curves) {
        const double width = legendIndent + roughWidth(curve->GetLegend(), data.legends, layout.medium);
        row += width + legendGap;
        widest = std::max(widest, width + legendGap);
    }
    layout.legendsInRow =
        layout.plot.left + roughWidth(data.y.caption, data.y.labels, layout.medium) + row <= right;
    const std::size_t lines = layout.legendsInRow ? std::min<std::size_t>(curves.size(), 1) : curves.size();
    const double legends = static_cast<double>(lines) * lineHeight(data.legends);
    layout.plot.top = std::max(area.top + margins.top, belowTitle + std::max(caption, legends) + overshoot);
    const double bottom = layout.plot.top - overshoot;
    layout.legends = {right - widest, bottom - legends, right, bottom};
}

int symbolRows(const ChartData &data, const DayStyle &style)
{
    if (style.settingsSymbols != SettingsSymbols::UnderLabels || data.settingChangeDays.empty())
        return data.oximetryNights.empty() ? 0 : 1;
    const auto recorded = [&](int day) { return data.oximetryNights.contains(day); };
    return std::ranges::any_of(data.settingChangeDays, recorded) ? 2 : 1;
}

/// Labels and symbols under the axis of days.
double roomUnderAxis(const DayLayout &layout, const ChartData &data, const DayStyle &style)
{
    const double line = lineHeight(data.y.labels), symbol = daySymbolSize.height();
    if (style.kind == DayChartKind::Profile)
        return line + 5;
    if (layout.onScreen())
        return line + 3 + symbolRows(data, style) * (symbol + 1);
    const QString date = dayLabel(layout.period.first, style.language);
    const double label = style.dayNumbers ? line : roughWidth(date, data.y.labels, Medium::Paper);
    return 3 + label + (data.settingChangeDays.empty() ? 0 : 3 + symbol) + framePadding;
}

void placeBottom(DayLayout &layout, const ChartData &data, const DayStyle &style, const Margins &margins)
{
    const bool hasBar = layout.onScreen() && style.kind != DayChartKind::Profile && layout.pageCount() > 1;
    const double bar = dayScrollBarHeight + 1, needed = roomUnderAxis(layout, data, style);
    double margin = std::max(margins.bottom, needed) + (hasBar ? bar : 0);
    if (style.kind == DayChartKind::Average) // its plot stays where it is when the bar comes and goes
        margin = std::max(margins.bottom, needed + (layout.onScreen() ? bar : 0));
    layout.plot.bottom = layout.area.bottom - margin;
}

} // namespace

double dayAxisOvershoot(Medium medium)
{
    return medium == Medium::Screen ? 5 : 10;
}

std::optional<int> DayLayout::slotAt(const QPointF &point) const
{
    if (!hasRoom() || point.x() < slotLeft(shown().first) || point.x() >= slotsRight() ||
        point.y() < plot.top || point.y() > plot.bottom)
        return std::nullopt;
    return static_cast<int>(std::floor(x.valueAt(point.x()) + 0.5));
}

std::optional<DayLayout> dayLayout(const ChartData &data, const DayStyle &style, const DayRange &period,
                                   const CDoubleRect &area, Medium medium, const ChartPage &page)
{
    const auto ranges = chartRanges(data);
    if (!ranges)
        return std::nullopt;
    DayLayout layout;
    layout.medium = medium;
    layout.area = area;
    layout.ranges = *ranges;
    layout.period = period;

    const Margins margins = usualMargins(style.kind, layout);
    placeSides(layout, data, margins);
    countDays(layout, data, style, page);
    placeTop(layout, data, style.kind, margins);
    placeBottom(layout, data, style, margins);

    const CDoubleRect &plot = layout.plot;
    const DayRange &shown = layout.shown();
    layout.x = Scale::between(shown.first, shown.first + layout.daysPerPage, plot.left, plot.right);
    layout.y = Scale::between(ranges->y.min, ranges->y.max, plot.bottom, plot.top);
    layout.clip = {layout.slotLeft(shown.first), plot.top - 5, layout.slotLeft(shown.last + 1),
                   plot.bottom + 3};
    return layout;
}
