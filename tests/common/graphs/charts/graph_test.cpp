#include "common/graphs/charts/graph.h"

#include "tests/common/graphs/charts/chart_checks.h"
#include "tests/support/gallery/example_charts.h"
#include "tests/support/keys_and_clicks.h"

#include <QAbstractButton>
#include <QMenu>
#include <QSignalSpy>

namespace
{

const CDoubleRect area(0, 0, 400, 200); // its plot runs from 40 to 280 and from 170 up to 30
const CColor red = BASIC_COLOR::Red;
constexpr double notANumber = std::numeric_limits<double>::quiet_NaN();

CCurve redCurve(CURVE_CHART chart, std::vector<CCurveItem> items)
{
    CCurve curve(std::move(items));
    curve.SetChart(chart, red, 1);
    return curve;
}

/// Ten points for each unit of y; 60 for each of x, or 48 with bars.
RecordingCanvas drawnCurve(const CCurve &curve, Medium medium = Medium::Paper)
{
    CGraph graph;
    graph.SetXAxisRange({}, 0, 4, 1, "%.f");
    graph.SetYAxisRange({}, -4, 10, 2, "%.1f");
    graph.AddCurve(curve);
    return drawn(graph, area, medium);
}

TEST(ShadingPalette, GivesEachValueItsStepOfTheGradient)
{
    const CColor blue = BASIC_COLOR::Blue, yellow(255, 255, 0);
    const ShadingPalette two(red, blue, 10, 0), three(blue, yellow, red, 4, 21), none(red, blue, 3, 3);
    ASSERT_EQ(two.size(), 10);
    ASSERT_EQ(three.size(), 18);
    const struct {
        const ShadingPalette &palette;
        double value;
        std::uint32_t rgb;
        InRange where;
    } cases[] = {{two, -0.1, 0xFF0000, InRange::Below},       {two, 4.5, 0x7F007F, InRange::Inside},
                 {two, 10, 0x1900E5, InRange::Inside},        {two, 10.5, 0x1900E5, InRange::Above},
                 {two, notANumber, 0xFF0000, InRange::Below}, {three, 13, 0xFFFF00, InRange::Inside},
                 {three, 21, 0xFF1C00, InRange::Inside},      {none, 3, 0, InRange::Inside}};
    for (const auto &[palette, value, rgb, where] : cases) {
        CColor color;
        EXPECT_EQ(palette.GetColorFromValue(value, color), where) << value;
        EXPECT_EQ(color.rgb() & 0xFFFFFF, rgb) << value;
    }
    EXPECT_EQ(ShadingPalette().GetColor(25).rgb(), CColor(202, 13, 137).rgb());
    EXPECT_EQ(ShadingPalette().GetColor(21).rgb(), CColor(178, 232, 232).rgb());
}

TEST(Graduations, ReachTheTopAndAlwaysEnd)
{
    const struct {
        double min, max, step;
        std::size_t count;
    } cases[] = {{0, 0.3, 0.1, 4}, {-5, 6, 5, 3},  {2, 2, 1, 1},          {0, 1, 0, 0},       {0, 1, -1, 0},
                 {1, 0, -1, 0},    {0, 1e9, 1, 0}, {0, notANumber, 1, 0}, {0, 9999, 1, 10000}};
    for (const auto &[min, max, step, count] : cases)
        EXPECT_EQ(graduations(min, max, step).size(), count) << max << " by " << step;
    EXPECT_EQ(valueLabel("%.f", -0.2), "0");
    EXPECT_EQ(valueLabel("%.1f", -0.2), "-0.2");
}

TEST(Graph, RangesAreSetOrFollowTheCurves)
{
    const struct {
        ValueRange set;
        std::vector<double> values;
        std::optional<ValueRange> used;
    } cases[] = {{{}, {2, 5, 7.3}, {{0, 7.665, 0.7665, "%.2f"}}},
                 {{}, {-5, notANumber, 15}, {{-5, 15, 2, "%.f"}}},
                 {{}, {0, 0}, {}},
                 {{10, 0, 1, "%.1f"}, {50}, {{0, 10, 1, "%.1f"}}},
                 {{4, 4, 2}, {4}, {{4, 6, 2}}},
                 {{0, 10, 0}, {4}, {}},
                 {{0, notANumber, 1}, {4}, {}}};
    for (const auto &[set, values, used] : cases) {
        CGraph graph;
        graph.SetXAxisRange({}, 0, 4, 1, "%.f");
        graph.SetYAxisRange({}, set.min, set.max, set.step, set.format);
        graph.AddCurve(redCurve(CURVE_CHART::Line, {{0, 99}}));
        drawn(graph, area, Medium::Screen);
        graph.ResetGraph();
        for (const double value : values)
            graph.AddCurve(redCurve(CURVE_CHART::Line, {{1, value}}));

        const auto ranges = chartRanges(graph.chartData());
        ASSERT_EQ(ranges.has_value(), used.has_value()) << values[0];
        EXPECT_EQ(textsLike(drawn(graph, area, Medium::Paper), "data"), used ? "" : "No data available");
        if (used) {
            EXPECT_DOUBLE_EQ(ranges->y.min, used->min);
            EXPECT_DOUBLE_EQ(ranges->y.max, used->max);
            EXPECT_DOUBLE_EQ(ranges->y.step, used->step);
            EXPECT_EQ(ranges->y.format, used->format);
        }
    }
}

TEST(Graph, LinesMarksSticksAndBandsStandAtTheirValues)
{
    const std::vector<CCurveItem> items{{0, 3}, {1, 0}, {2, -2}, {3, notANumber}, {4, 10}};
    const auto points = [](const RecordingCanvas &canvas, Kind kind) {
        return shapes(canvas, kind, red).at(0).points;
    };
    using Points = std::vector<QPointF>;

    CCurve curve = redCurve(CURVE_CHART::MarksAndLine, items);
    EXPECT_EQ(points(drawnCurve(curve), Kind::Polyline),
              (Points{{40, 100}, {100, 130}, {160, 150}, {280, 30}}));
    curve.SetNegatifValue(false);
    EXPECT_EQ(points(drawnCurve(curve), Kind::Polyline), (Points{{40, 100}, {100, 130}, {280, 30}}));
    const auto marks = shapes(drawnCurve(curve), Kind::Ellipse, red);
    ASSERT_EQ(marks.size(), 2u);
    EXPECT_EQ(marks[1].area, CDoubleRect(279, 29, 281, 31));

    EXPECT_EQ(points(drawnCurve(redCurve(CURVE_CHART::Sticks, {{1, 5}})), Kind::Lines),
              (Points{{100, 80}, {100, 170}}));
    EXPECT_EQ(points(drawnCurve(redCurve(CURVE_CHART::Band, {{0, 1, 2}, {1, 3, 6}})), Kind::Polygon),
              (Points{{40, 110}, {100, 70}, {100, 100}, {40, 120}}));
    EXPECT_EQ(shapes(drawnCurve(redCurve(CURVE_CHART::Line, {{1, 5}})), Kind::Ellipse, red).size(), 1u);
}

TEST(Graph, BarsFillTheirClassAndNeverVanish)
{
    const struct {
        CCurveItem item;
        double gap;
        Medium medium;
        CDoubleRect bar;
    } cases[] = {{{0, 5}, 2, Medium::Paper, {41, 80, 87, 130}},
                 {{4, -3}, 0, Medium::Paper, {232, 130, 280, 160}},
                 {{1, 2, 6}, 60, Medium::Paper, {111.5, 70, 112.5, 110}},
                 {{0, 0.001}, 0, Medium::Screen, {40, 129.25, 88, 130}},
                 {{0, -1e300, 1e300}, 0, Medium::Screen, {40, -2, 88, 170}}};
    for (const auto &[item, gap, medium, bar] : cases) {
        CCurve curve = redCurve(CURVE_CHART::Histogram, {item});
        curve.SetHistogramItemsSpace(gap);
        EXPECT_EQ(shapes(drawnCurve(curve, medium), Kind::Rectangle, red).at(0).area.toRectF(),
                  bar.toRectF());
    }

    CCurve steps = redCurve(CURVE_CHART::HistogramOutline, {{0, 5}, {1, 8.5}, {3, 1}});
    steps.SetDrawValuesAttributes(true, "Roboto", 8);
    const RecordingCanvas canvas = drawnCurve(steps);
    const auto runs = shapes(canvas, Kind::Polyline, red);
    ASSERT_EQ(runs.size(), 2u);
    EXPECT_EQ(runs[0].points, (std::vector<QPointF>{{40, 80}, {88, 80}, {88, 45}, {136, 45}}));
    EXPECT_EQ(textsLike(canvas, "^(5.0|8.5|1.0)$"), "5.0 8.5 1.0");
}

TEST(Graph, ALimitedAxisNamesWhatLiesBeyondItsEnds)
{
    CGraph graph;
    graph.SetXAxisRange({}, 0, 40, 5, "%.f");
    graph.SetYAxisRange({}, 0, 1, 1, "%.1f");
    graph.SetXAxisLimited(true);
    graph.AddCurve(redCurve(CURVE_CHART::Histogram, {{5, 1}}));
    EXPECT_EQ(textsLike(drawn(graph, area, Medium::Paper), "^[<>]?\\d+$"), "<5 5 10 15 20 25 30 >35");
}

TEST(Graph, SmallChartsStayReadable)
{
    const CDoubleRect small(20, 300, 300, 400);
    auto charts = example::anchored();
    auto crowded = std::move(example::anchored()[2]);
    for (const char *legend : {"Flow limitations", "Arousals"}) {
        CCurve curve = redCurve(CURVE_CHART::Line, {{4, 1}});
        curve.SetLegend(legend);
        crowded->AddCurve(curve);
    }
    charts.push_back(std::move(crowded));
    for (const auto &graph : charts) {
        for (const Medium medium : {Medium::Screen, Medium::Paper})
            expectReadable(drawn(*graph, small, medium), small);
    }
}

TEST(Graph, AParentLendsItsScale)
{
    CGraph parent, child;
    parent.SetXAxisRange({}, 0, 8, 1, "%.f");
    parent.AddCurve(redCurve(CURVE_CHART::Line, {{0, 1}}));
    child.AddCurve(redCurve(CURVE_CHART::Line, {{0, 0}, {4, 10}}));
    child.SetParentGraph(&parent);
    EXPECT_EQ(shapes(drawn(child, area, Medium::Paper), Kind::Polyline, red).at(0).points.back(),
              QPointF(160, 30));
    EXPECT_THROW(parent.SetParentGraph(&child), std::invalid_argument);
}

TEST(Graph, TheOptionsMenuTakesAChartOutOfThePrint)
{
    const auto graph = example::curveStyles();
    graph->show();
    const QSignalSpy rightClicks(graph.get(), &CGraph::rightClicked);
    QTest::mouseClick(graph.get(), Qt::RightButton);
    EXPECT_EQ(rightClicks.size(), 1);

    QTest::mouseMove(graph->windowHandle()); // a menu ignores the clicks of a pointer that has never moved
    QTest::mouseClick(graph->findChild<QAbstractButton *>("chartOptions"), Qt::LeftButton);
    auto *menu = graph->findChild<QMenu *>();
    ASSERT_TRUE(menu && menu->actions().at(0)->isChecked());
    QTest::mouseClick(menu, Qt::LeftButton, {}, menu->actionGeometry(menu->actions()[0]).center());
    EXPECT_TRUE(drawn(*graph, area, Medium::Paper).calls.empty());
    EXPECT_FALSE(drawn(*graph, area, Medium::Screen).calls.empty());
}

} // namespace
