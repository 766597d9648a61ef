#include "common/graphs/charts/chart_data.h"

#include "common/controls/style/look.h"

#include <algorithm>

ChartTitle::ChartTitle() : box("Roboto", 10, CColor(look::bandText), HAlign::Centre, VAlign::Top)
{
    box.SetFontStyle(TXT_FONT_STYLE::Bold);
}

ChartData::ChartData() : legends("Roboto", 8, BASIC_COLOR::DarkGrey, HAlign::Left, VAlign::Top)
{
    legends.SetFontStyle(TXT_FONT_STYLE::Italic);
}

bool isFinite(const CCurveItem &item)
{
    return std::isfinite(item.GetX()) && std::isfinite(item.GetY()) && std::isfinite(item.GetYMin());
}

void ChartCurves::add(CCurve curve)
{
    for (const CCurveItem &item : curve.items())
        include(item);
    m_curves.push_back(std::move(curve));
}

void ChartCurves::addItem(std::size_t curve, const CCurveItem &item)
{
    m_curves.at(curve).AddItem(item);
    include(item);
}

void ChartCurves::removeItems()
{
    for (CCurve &curve : m_curves)
        curve.RemoveAllItems();
    m_extent.reset();
    m_days.reset();
}

void ChartCurves::include(const CCurveItem &item)
{
    if (!isFinite(item))
        return;
    const double x = item.GetX();
    const double low = std::min(item.GetY(), item.GetYMin()), high = std::max(item.GetY(), item.GetYMin());
    const Extent known = m_extent.value_or(Extent{x, x, low, high});
    m_extent = Extent{std::min(known.xMin, x), std::max(known.xMax, x), std::min(known.yMin, low),
                      std::max(known.yMax, high)};
    if (const auto day = dayIfSet(item.GetDate())) {
        const DayRange days = m_days.value_or(DayRange{*day, *day});
        m_days = DayRange{std::min(days.first, *day), std::max(days.last, *day)};
    }
}

bool ChartCurves::haveBars() const
{
    return std::ranges::any_of(m_curves, [](const CCurve &curve) {
        const CURVE_CHART chart = curve.GetChart();
        return chart == CURVE_CHART::Histogram || chart == CURVE_CHART::HistogramOutline ||
               chart == CURVE_CHART::OutlinedBars;
    });
}

std::vector<const CCurve *> ChartCurves::named() const
{
    std::vector<const CCurve *> found;
    for (const CCurve &curve : m_curves) {
        if (!curve.GetLegend().isEmpty())
            found.push_back(&curve);
    }
    return found;
}
