#pragma once

#include "common/foundation/values/date_time.h"
#include "common/graphs/canvas/color.h"

#include <QString>

#include <vector>

/// What an item of a curve holds on its two axes.
enum class CURVE_ITEM_TYPE { Values = 0, ValueAndDate = 1, DateAndValue = 2, ValueRange = 3, DateRange = 4 };

/// One point of a curve. It keeps its kind, whatever is set later; nothing puts low and high in order.
class CCurveItem
{
public:
    CCurveItem() = default;
    CCurveItem(double x, double y) : m_x(x), m_y(y) {}
    CCurveItem(double x, const CMyOleDateTime &date)
        : m_type(CURVE_ITEM_TYPE::ValueAndDate), m_x(x), m_date(date)
    {
    }
    CCurveItem(const CMyOleDateTime &date, double y)
        : m_type(CURVE_ITEM_TYPE::DateAndValue), m_y(y), m_date(date)
    {
    }
    CCurveItem(double x, double yLow, double yHigh)
        : m_type(CURVE_ITEM_TYPE::ValueRange), m_x(x), m_y(yHigh), m_yLow(yLow)
    {
    }
    CCurveItem(const CMyOleDateTime &date, double yLow, double yHigh)
        : m_type(CURVE_ITEM_TYPE::DateRange), m_y(yHigh), m_yLow(yLow), m_date(date)
    {
    }

    CURVE_ITEM_TYPE GetType() const { return m_type; }
    double GetX() const { return m_x; }
    void SetX(double x) { m_x = x; }
    double GetY() const { return m_y; }
    void SetY(double y) { m_y = y; }
    double GetYMin() const { return m_yLow; }
    void SetYMin(double low) { m_yLow = low; }
    const CMyOleDateTime &GetDate() const { return m_date; }
    void SetDate(const CMyOleDateTime &date) { m_date = date; }
    void GetYRange(double &low, double &high) const
    {
        low = m_yLow;
        high = m_y;
    }
    void SetYRange(double low, double high)
    {
        m_yLow = low;
        m_y = high;
    }
    /// The date stays.
    void InitMembers();

private:
    CURVE_ITEM_TYPE m_type = CURVE_ITEM_TYPE::Values;
    double m_x = 0, m_y = 0, m_yLow = 0;
    CMyOleDateTime m_date;
};

/// How a curve is drawn.
enum class CURVE_CHART {
    Line = 1,
    Marks = 3,
    MarksAndLine = 4,
    Sticks = 5,
    Histogram = 6,
    HistogramOutline = 7,
    Band = 9,
    OutlinedBars = 10
};
enum class CURVE_PLOT { Circle = 1, Cross = 2, DiagonalCross = 3, Square = 4, Diamond = 5 };

/// One series of data of a chart and how it is drawn. Lengths are in points.
class CCurve
{
public:
    CCurve() = default;
    explicit CCurve(std::vector<CCurveItem> items) : m_items(std::move(items)) {}
    virtual ~CCurve() = default;

    void SetChart(CURVE_CHART chart) { m_chart = chart; }
    void SetChart(CURVE_CHART chart, const CColor &color, double width);
    CURVE_CHART GetChart() const { return m_chart; }
    void SetColor(const CColor &color) { m_color = color; }
    const CColor &GetColor() const { return m_color; }
    void SetCurveWidth(double width) { m_width = width; }
    double GetCurveWidth() const { return m_width; }
    /// Both 0 is a solid line.
    void SetDash(double on, double off);
    double GetDashOn() const { return m_dashOn; }
    double GetDashOff() const { return m_dashOff; }
    void SetPlotShape(CURVE_PLOT shape) { m_plotShape = shape; }
    CURVE_PLOT GetPlotShape() const { return m_plotShape; }
    /// Half the size of a mark.
    void SetPlotWidth(double width) { m_plotWidth = width; }
    double GetPlotWidth() const { return m_plotWidth; }
    void SetLegend(const QString &legend) { m_legend = legend; }
    const QString &GetLegend() const { return m_legend; }

    /// Prints the value of each item above its bar.
    void SetDrawValuesAttributes(bool draw, const QString &font, double fontSize);
    bool GetDrawValues() const { return m_drawValues; }
    const QString &GetValuesFont() const { return m_valuesFont; }
    double GetValuesFontSize() const { return m_valuesFontSize; }
    void SetHistogramRectHatched(bool hatched) { m_hatched = hatched; }
    bool GetHistogramRectHatched() const { return m_hatched; }
    /// Taken off the width of each bar.
    void SetHistogramItemsSpace(double space) { m_itemsSpace = space; }
    double GetHistogramItemsSpace() const { return m_itemsSpace; }
    /// Whether items with negative values are drawn.
    void SetNegatifValue(bool drawn) { m_negativeValues = drawn; }
    bool GetNegatifValue() const { return m_negativeValues; }

    virtual void SetItems(const std::vector<CCurveItem> &items) { m_items = items; }
    virtual void AddItem(const CCurveItem &item) { m_items.push_back(item); }
    void AddItem(double x, double y) { AddItem(CCurveItem(x, y)); }
    void AddItem(double x, const CMyOleDateTime &date) { AddItem(CCurveItem(x, date)); }
    void AddItem(const CMyOleDateTime &date, double y) { AddItem(CCurveItem(date, y)); }
    virtual void RemoveAllItems() { m_items.clear(); }
    int GetItemCount() const { return static_cast<int>(m_items.size()); }
    /// False, with the item left alone, behind the last one. Throws std::invalid_argument below 0.
    bool GetItem(int index, CCurveItem &item) const;
    const std::vector<CCurveItem> &items() const { return m_items; }

private:
    CURVE_CHART m_chart = CURVE_CHART::Line;
    QString m_legend;
    CURVE_PLOT m_plotShape = CURVE_PLOT::Circle;
    double m_plotWidth = 1;
    CColor m_color = BASIC_COLOR::Blue;
    double m_width = 1, m_dashOn = 0, m_dashOff = 0;
    std::vector<CCurveItem> m_items;
    bool m_drawValues = false;
    QString m_valuesFont = "Roboto";
    double m_valuesFontSize = 8;
    bool m_hatched = false;
    double m_itemsSpace = 2;
    bool m_negativeValues = true;
};
