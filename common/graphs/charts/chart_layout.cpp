#include "common/graphs/charts/chart_layout.h"

#include "common/controls/style/look.h"
#include "common/foundation/texts/texts.h"

#include <algorithm>

namespace
{

bool isWhole(double value)
{
    return value == std::floor(value);
}

bool followsCurves(const ChartAxis &axis)
{
    return axis.ofDays ? !axis.days : !axis.values.isSet();
}

/// The range of an axis whose items reach from `low` to `high`.
std::optional<ValueRange> axisRange(const ChartAxis &axis, const ChartCurves &curves, double low, double high)
{
    if (axis.ofDays) {
        const auto days = axis.days ? axis.days : curves.days();
        if (!days)
            return std::nullopt;
        return checkedRange({static_cast<double>(days->first), static_cast<double>(days->last), 1});
    }
    if (axis.values.isSet())
        return checkedRange(axis.values);
    if (!isWhole(high))
        high += (high - low) * 0.05;
    return checkedRange({low, high, (high - low) / 10});
}

double widestLegend(const ChartData &data, Medium medium)
{
    constexpr double slack = 1.15; // a legend that wraps unforeseen pushes the last one into the caption
    double widest = 0;
    for (const CCurve *curve : data.curves.named())
        widest =
            std::max(widest, legendIndent + slack * roughWidth(curve->GetLegend(), data.legends, medium));
    return widest;
}

double legendsHeight(const ChartData &data, double width, Medium medium)
{
    double lines = 0;
    for (const CCurve *curve : data.curves.named())
        lines += std::ceil(roughWidth(curve->GetLegend(), data.legends, medium) /
                               std::max(1.0, width - legendIndent) -
                           1e-9);
    return lines * lineHeight(data.legends);
}

/// The right of a plain chart holds the legends and, under them, the caption of the X axis.
void placeSides(ChartLayout &layout, const ChartData &data)
{
    constexpr double beforeLegends = 15;
    const CDoubleRect &area = layout.area;
    const bool legendsAtRight = !data.curves.named().empty() && data.legendOffset.isNull();
    const double width = area.Width() * (layout.xCaptionUnderAxis && !legendsAtRight ? 1.3 : 1);

    layout.plot.left = area.left + std::max(0.1 * width, valueLabelsWidth(data, layout) + 2 * framePadding);
    layout.plot.right = area.left + 0.7 * width;
    if (legendsAtRight) {
        const double wanted = beforeLegends + widestLegend(data, layout.medium) + framePadding;
        layout.plot.right = std::min(layout.plot.right, area.right - std::min(wanted, 0.45 * width));
    }
    layout.legends.left = layout.plot.right + beforeLegends;
    layout.legends.right = area.left + width - framePadding;
}

void placeTopAndBottom(ChartLayout &layout, const ChartData &data)
{
    const CDoubleRect &area = layout.area;
    const double margin = 0.15 * area.Height();
    const double belowTitle = area.top + titleHeight(data, layout.medium) + 2;
    const double arrow = 0.05 * (area.Height() - 2 * margin) + 2;
    const double caption = data.y.caption.isEmpty() ? 0 : lineHeight(data.y.labels);
    const double line = lineHeight(data.x.labels);
    layout.plot.top = std::max(area.top + margin, belowTitle + caption + arrow);
    layout.plot.bottom = area.bottom - std::max(margin, line + framePadding);

    // Many legends move up; if they still reach the caption, that goes under its axis.
    const double legends = legendsHeight(data, layout.legends.Width(), layout.medium);
    const double aboveCaption = layout.plot.bottom - (data.x.caption.isEmpty() ? 0 : line);
    layout.legends.top = std::clamp(aboveCaption - legends, belowTitle, layout.plot.top);
    layout.legends.bottom = area.bottom;
    if (legends > 0 && layout.legends.top + legends > aboveCaption + 1)
        layout.xCaptionUnderAxis = true;
    if (layout.xCaptionUnderAxis && !data.x.caption.isEmpty())
        layout.plot.bottom = std::min(layout.plot.bottom, area.bottom - 2 * line - framePadding);
}

} // namespace

std::vector<double> graduations(double min, double max, double step)
{
    constexpr double most = 10000;
    const double steps = std::floor((max - min) / step + 1e-9);
    if (!(step > 0 && std::isfinite(step) && steps >= 0 && steps < most))
        return {};
    std::vector<double> values;
    for (int i = 0; i <= static_cast<int>(steps); ++i)
        values.push_back(min + i * step);
    return values;
}

QString valueLabel(const QString &format, double value)
{
    const bool showsZero = formatText(format, std::abs(value)) == formatText(format, 0.0);
    return formatText(format, showsZero ? 0.0 : value);
}

Scale Scale::between(double firstValue, double lastValue, double firstPoint, double lastPoint)
{
    const double factor = (lastPoint - firstPoint) / (lastValue - firstValue);
    return {factor, firstPoint - factor * firstValue};
}

std::optional<ValueRange> checkedRange(ValueRange range)
{
    if (range.min > range.max)
        std::swap(range.min, range.max);
    if (range.min == range.max)
        range.max += std::abs(range.step);
    if (range.step == 0 || !std::isfinite(range.step) || !std::isfinite(range.max - range.min) ||
        range.min == range.max)
        return std::nullopt;
    return range;
}

std::optional<ChartRanges> chartRanges(const ChartData &data)
{
    const auto extent = data.curves.extent().value_or(ChartCurves::Extent{});
    auto x = axisRange(data.x, data.curves, extent.xMin, extent.xMax);
    auto y = axisRange(data.y, data.curves, extent.yMin, extent.yMax);
    if (!x || !y)
        return std::nullopt;
    if (followsCurves(data.x) || followsCurves(data.y)) {
        x->format = isWhole(x->step) ? "%.f" : "%.2f";
        y->format = isWhole(y->step) ? "%.f" : "%.2f";
    }
    return ChartRanges{*x, *y};
}

std::optional<DayRange> chartDays(const ChartData &data)
{
    return data.x.days ? data.x.days : data.curves.days();
}

double roughWidth(const QString &text, const CTextBox &box, Medium medium)
{
    constexpr char16_t firstWideCharacter = 0x1100;
    double letters = 0;
    for (const QChar character : text) {
        if (character.unicode() >= firstWideCharacter)
            letters += 1.05;
        else
            letters += character.isUpper() ? 0.7 : character.isDigit() ? 0.58 : 0.5;
    }
    // The small sizes are printed a point smaller than the screen shows them.
    return letters * (box.GetFontSize() - (medium == Medium::Paper ? 0.5 : 0));
}

double valueLabelsWidth(const ChartData &data, const ChartLayout &layout)
{
    const ValueRange &range = layout.ranges.y;
    return std::max(roughWidth(valueLabel(range.format, range.min), data.y.labels, layout.medium),
                    roughWidth(valueLabel(range.format, range.max), data.y.labels, layout.medium));
}

double lineHeight(const CTextBox &box)
{
    return 1.3 * box.GetFontSize();
}

bool hasTitleBand(const ChartData &data, Medium medium)
{
    return medium == Medium::Screen && data.framed && data.title.band && !data.title.text.isEmpty();
}

double titleHeight(const ChartData &data, Medium medium)
{
    if (hasTitleBand(data, medium))
        return look::bandHeight * pointsPerPixel;
    return data.title.text.isEmpty() ? 0 : lineHeight(data.title.box) + 2;
}

std::optional<ChartLayout> plainLayout(const ChartData &data, const CDoubleRect &area, Medium medium)
{
    const auto ranges = chartRanges(data);
    if (!ranges)
        return std::nullopt;
    ChartLayout layout;
    layout.medium = medium;
    layout.area = layout.clip = area;
    layout.ranges = *ranges;
    layout.xCaptionUnderAxis = data.xCaptionUnderAxis && layout.onScreen();
    if (data.x.ofDays)
        layout.days = chartDays(data);
    placeSides(layout, data);
    placeTopAndBottom(layout, data);

    const double halfBar = data.curves.haveBars() ? std::abs(ranges->x.step) / 2 : 0;
    const CDoubleRect &plot = layout.plot;
    layout.x = Scale::between(ranges->x.min - halfBar, ranges->x.max + halfBar, plot.left, plot.right);
    layout.y = Scale::between(ranges->y.min, ranges->y.max, plot.bottom, plot.top);
    return layout;
}
