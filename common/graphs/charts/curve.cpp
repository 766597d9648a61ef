#include "common/graphs/charts/curve.h"

#include <stdexcept>

void CCurveItem::InitMembers()
{
    m_type = CURVE_ITEM_TYPE::Values;
    m_x = m_y = m_yLow = 0;
}

void CCurve::SetChart(CURVE_CHART chart, const CColor &color, double width)
{
    m_chart = chart;
    m_color = color;
    m_width = width;
}

void CCurve::SetDash(double on, double off)
{
    m_dashOn = on;
    m_dashOff = off;
}

void CCurve::SetDrawValuesAttributes(bool draw, const QString &font, double fontSize)
{
    m_drawValues = draw;
    m_valuesFont = font;
    m_valuesFontSize = fontSize;
}

bool CCurve::GetItem(int index, CCurveItem &item) const
{
    if (index < 0)
        throw std::invalid_argument("index of a curve item");
    if (index >= GetItemCount())
        return false;
    item = m_items[static_cast<std::size_t>(index)];
    return true;
}
