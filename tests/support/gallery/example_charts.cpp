#include "tests/support/gallery/example_charts.h"

#include <functional>

namespace example
{

namespace
{

const CColor blue(31, 95, 168), paleBlue(134, 181, 228), orange(230, 126, 34), green(35, 134, 84);

/// Between 0 and 1, the same at each run.
double scatter(int index, int salt)
{
    const double value = std::sin(index * 12.9898 + salt * 78.233) * 43758.5453;
    return value - std::floor(value);
}

bool used(int index)
{
    return index % 17 != 9 && index % 29 != 22;
}

CCurve curve(CURVE_CHART chart, const CColor &color, const QString &legend = {})
{
    CCurve made;
    made.SetChart(chart, color, 1.25);
    made.SetPlotWidth(1.5);
    made.SetLegend(legend);
    return made;
}

CCurve daily(CCurve made, int days, double lowest, double spread, int salt)
{
    for (int i = 0; i < days; ++i) {
        if (used(i))
            made.AddItem(day(i), lowest + spread * scatter(i, salt));
    }
    return made;
}

CCurve byClass(CCurve made, int first, int last, const std::function<double(int)> &value)
{
    for (int x = first; x <= last; ++x)
        made.AddItem(x, value(x));
    return made;
}

double bell(double x, double centre, double width)
{
    return std::exp(-std::pow((x - centre) / width, 2));
}

std::unique_ptr<CGraph> smallChart(Txt classes, int first, int last, const QString &unit, double top,
                                   double step)
{
    auto graph = std::make_unique<CGraph>();
    graph->SetCorvaneFrameRectangle();
    graph->SetXAxisRange(text(classes), first, last, 1, "%.f");
    graph->SetXAxisLimited(true);
    graph->SetYAxisRange(unit, 0, top, step, "%.f");
    return graph;
}

template <typename Graph>
std::unique_ptr<Graph> averages(int days, double lowestSet, double highestSet, double mean)
{
    std::vector<CAverageGraphItem> items;
    for (int i = 0; i < days; ++i) {
        const double average = mean + 2 * scatter(i, 2), raised = i >= 12 ? 2 : 0;
        if (used(i))
            items.emplace_back(day(i), average, lowestSet, highestSet + raised, average - 2 - scatter(i, 3),
                               average + 1 + 2 * scatter(i, 4), i == 12);
    }
    auto graph = std::make_unique<Graph>();
    graph->SetItems(items);
    return graph;
}

} // namespace

CMyOleDateTime day(int index)
{
    return CMyOleDateTime(2023, 3, 1, 12, 0, 0) + CMyOleDateTimeSpan(index);
}

std::unique_ptr<CCalendarGraph> compliance(int days)
{
    auto graph = std::make_unique<CCalendarGraph>();
    graph->SetXAxisRange(text(Txt::Days), day(0), day(days - 1));
    graph->SetYAxisRange("Usage time (h)", 0, 12, 2, "%.f");
    graph->AddCurve(daily(curve(CURVE_CHART::Histogram, blue), days, 3.5, 5.5, 1));
    graph->ShowSettingsChangedSymbol(SettingsSymbols::UnderLabels);
    graph->AddSettingChange(day(12));
    graph->AddSettingChange(day(40));
    graph->SetOxyDates({{day(3), "SPO2"}, {day(4), "CDX"}, {day(20), {}}});
    return graph;
}

std::vector<std::unique_ptr<CProfileGraph>> profiles(int days)
{
    std::vector<std::unique_ptr<CProfileGraph>> bands;
    const auto band = [&](const QString &caption, double top, double step, std::vector<CCurve> curves) {
        auto &graph = *bands.emplace_back(std::make_unique<CProfileGraph>());
        graph.SetXAxisRange(day(0), day(days - 1));
        graph.SetYAxisRange(caption, 0, top, step, "%.f");
        for (CCurve &one : curves)
            graph.AddCurve(std::move(one));
    };
    const auto line = CURVE_CHART::MarksAndLine;
    band("Usage time (h)", 10, 1,
         {daily(curve(CURVE_CHART::Histogram, blue, "Usage time"), days, 3.5, 5.5, 1)});
    band(text(Txt::PressureCmH2O), 20, 1,
         {daily(curve(line, orange, "Maximum pressure"), days, 12, 3, 4),
          daily(curve(line, blue, "Average pressure"), days, 8, 2, 2),
          daily(curve(line, green, "Minimum pressure"), days, 4, 1, 3)});
    band("Leaks (l/min)", 100, 5,
         {daily(curve(CURVE_CHART::Histogram, paleBlue, "Leak not exceeded for 95 % of the time"), days, 30,
                50, 5),
          daily(curve(line, blue, "Average leak"), days, 12, 14, 5)});
    band("AHI", 15, 1, {daily(curve(line, orange, "AHI"), days, 1, 7, 6)});
    return bands;
}

std::unique_ptr<CPressureGraph> pressures(int days)
{
    return averages<CPressureGraph>(days, 4, 14, 8);
}

std::unique_ptr<CRespiratoryRateGraph> rates(int days)
{
    return averages<CRespiratoryRateGraph>(days, 0, 10, 15);
}

std::vector<std::unique_ptr<CGraph>> anchored()
{
    std::vector<std::unique_ptr<CGraph>> charts;
    const auto bars = curve(CURVE_CHART::Histogram, blue);
    auto *graph = charts.emplace_back(smallChart(Txt::PressureCmH2O, 3, 21, "% of time", 25, 5)).get();
    graph->AddCurve(byClass(bars, 3, 21, [](int x) { return 24 * bell(x, 9, 2.4); }));

    graph = charts.emplace_back(smallChart(Txt::PressureCmH2O, 3, 21, "l/min", 60, 10)).get();
    graph->AddCurve(byClass(curve(CURVE_CHART::Histogram, paleBlue, "Average leak"), 4, 14,
                            [](int x) { return 8 + 2.2 * x; }));
    graph->AddCurve(
        byClass(curve(CURVE_CHART::Line, orange, "Limit leak"), 4, 14, [](int x) { return 28 + 2 * x; }));

    graph = charts.emplace_back(smallChart(Txt::PressureCmH2O, 3, 21, "Index (/h)", 8, 1)).get();
    graph->SetTitle("Events by pressure");
    int salt = 0;
    for (const char *legend : {"Obstructive apneas", "Central apneas", "Hypopneas", "Snoring"}) {
        graph->AddCurve(
            byClass(curve(CURVE_CHART::Line, std::array{blue, green, orange, paleBlue}[salt], legend), 3, 21,
                    [&](int x) { return (7.5 - 1.6 * salt) * bell(x, 6 + salt, 3.5); }));
        ++salt;
    }

    graph = charts.emplace_back(smallChart(Txt::RespiratoryRateBpm, 4, 31, "ml", 1000, 100)).get();
    graph->AddCurve(byClass(bars, 4, 31, [](int x) { return 900 * bell(x, 12, 9); }));
    return charts;
}

std::unique_ptr<CGraph> curveStyles()
{
    auto graph = std::make_unique<CGraph>();
    graph->SetTitle("Curve styles");
    graph->ShowOptions(true);
    graph->SetXAxisRange("Hour", 0, 10, 1, "%.f");
    graph->SetYAxisRange("Value", 0, 40, 5, "%.f");
    graph->SetDrawGrids(true, false);

    CCurve band = curve(CURVE_CHART::Band, BASIC_COLOR::LightSteelBlue, "Band");
    for (int x = 0; x <= 10; ++x)
        band.AddItem(CCurveItem(x, 29 + std::sin(x), 35 + 2 * std::cos(x)));
    graph->AddCurve(band);
    CCurve bars = byClass(curve(CURVE_CHART::Histogram, blue, "Bars"), 0, 2, [](int x) { return 4 + 2 * x; });
    bars.SetDrawValuesAttributes(true, "Roboto", 8);
    graph->AddCurve(bars);
    CCurve hatched =
        byClass(curve(CURVE_CHART::Histogram, green, "Hatched bars"), 3, 5, [](int x) { return x + 4; });
    hatched.SetHistogramRectHatched(true);
    graph->AddCurve(hatched);
    graph->AddCurve(
        byClass(curve(CURVE_CHART::OutlinedBars, orange, "Outlined bars"), 6, 7, [](int x) { return x; }));
    graph->AddCurve(byClass(curve(CURVE_CHART::Sticks, blue, "Sticks"), 8, 10, [](int x) { return 16 - x; }));
    graph->AddCurve(byClass(curve(CURVE_CHART::HistogramOutline, green, "Steps"), 0, 10,
                            [](int x) { return 14 + x % 3; }));
    CCurve dashed = byClass(curve(CURVE_CHART::MarksAndLine, orange, "Marks and dashed line"), 0, 10,
                            [](int x) { return 23 + 3 * std::sin(x); });
    dashed.SetDash(4, 3);
    dashed.SetPlotShape(CURVE_PLOT::Diamond);
    dashed.SetPlotWidth(3);
    graph->AddCurve(dashed);
    return graph;
}

} // namespace example
