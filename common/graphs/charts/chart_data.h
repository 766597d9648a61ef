#pragma once

#include "common/graphs/canvas/double_rect.h"
#include "common/graphs/canvas/text_box.h"
#include "common/graphs/charts/chart_days.h"
#include "common/graphs/charts/curve.h"
#include "common/graphs/charts/shading_palette.h"

#include <QPoint>

#include <map>
#include <optional>
#include <set>

/// Which part of a chart a drawing shows.
struct ChartPage {
    int page = 0;     ///< on paper, from 0
    int scrolled = 0; ///< on screen, in days or nights
    bool blackAndWhite = false;
};

/// The values of an axis and their graduation.
struct ValueRange {
    double min = 0, max = 0, step = 0;
    QString format = "%.f";

    bool isSet() const { return min != 0 || max != 0; }
};

/// An axis as the caller described it. A range that is not set follows the curves.
struct ChartAxis {
    QString caption;
    bool ofDays = false;
    ValueRange values;
    std::optional<DayRange> days; ///< in order
    CTextBox labels{"Roboto", 8, BASIC_COLOR::DarkGrey, HAlign::Left, VAlign::Top};
    bool drawn = true;
    bool grid = false; ///< a line across the plot at each of its graduations
    bool reversed = false;
    double graduationIterator = 0;

    double fontSize() const { return labels.GetFontSize(); }
};

struct ChartTitle {
    QString text;
    /// Its colour is for the screen: paper has black.
    CTextBox box;
    /// Each side that is not 0 stands for that side of the chart.
    CDoubleRect area;
    bool band = true;

    ChartTitle();
};

bool isFinite(const CCurveItem &item);

/// The curves of a chart. What their items span is kept up to date, so that no layout walks over them.
class ChartCurves
{
public:
    struct Extent {
        double xMin, xMax, yMin, yMax;
    };

    void add(CCurve curve);
    void addItem(std::size_t curve, const CCurveItem &item);
    void removeItems();
    void setColor(std::size_t curve, const CColor &color) { m_curves.at(curve).SetColor(color); }
    void setLegend(std::size_t curve, const QString &legend) { m_curves.at(curve).SetLegend(legend); }

    const std::vector<CCurve> &all() const { return m_curves; }
    /// Nothing without an item whose values are finite.
    const std::optional<Extent> &extent() const { return m_extent; }
    /// Nothing without an item that has a date.
    const std::optional<DayRange> &days() const { return m_days; }
    bool haveBars() const;
    /// Those that have a legend.
    std::vector<const CCurve *> named() const;

private:
    void include(const CCurveItem &item);

    std::vector<CCurve> m_curves;
    std::optional<Extent> m_extent;
    std::optional<DayRange> m_days;
};

/// Everything that a chart shows, and how. Lengths are in points.
struct ChartData {
    ChartCurves curves;
    ChartAxis x, y;
    ChartTitle title;
    ShadingPalette palette;

    TXT_FONT_STYLE captionStyle = TXT_FONT_STYLE::Bold;
    /// The first and the last class of the X axis stand for everything below and above the others.
    bool xLimited = false;
    CColor xLimitsColor = BASIC_COLOR::DarkGrey;
    bool xCaptionUnderAxis = false;
    double gridWidth = 0.25, gridDashOn = 0, gridDashOff = 0;

    bool framed = true, brandedFrame = false;
    CTextBox legends;
    QPoint legendOffset; ///< pixels, on screen

    std::set<int> settingChangeDays, settingChangeNights, flowNights;
    /// The status of each night's first recording.
    std::map<int, QString> oximetryNights;

    ChartData();
};
