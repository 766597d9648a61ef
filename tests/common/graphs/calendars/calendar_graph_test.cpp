#include "common/graphs/calendars/calendar_graph.h"

#include "common/foundation/files/app_folders.h"
#include "common/pdf_report/document/pdf_document.h"
#include "tests/common/graphs/charts/chart_checks.h"
#include "tests/support/gallery/example_charts.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/pdf_reader.h"

#include <QAbstractButton>
#include <QScrollBar>
#include <QSignalSpy>
#include <QToolTip>

namespace
{

using example::day;

const CColor red = BASIC_COLOR::Red;
const CDoubleRect band(20, 30, 570, 210);

/// A bar on each of the days.
void fill(CCalendarGraph &graph, int first, int count)
{
    CCurve curve;
    curve.SetChart(CURVE_CHART::Histogram, red, 1);
    for (int i = first; i < first + count; ++i)
        curve.AddItem(day(i), 5);
    graph.SetYAxisRange({}, 0, 20, 1, "%.f");
    graph.AddCurve(curve);
}

/// Its plot is 300 points wide: 17 slots.
class CalendarGraph : public testing::Test
{
protected:
    CalendarGraph() { graph.resize(534, 150); }

    QPoint pixelOf(double index) const
    {
        const auto layout = graph.screenLayout();
        return (QPointF(layout->x(dayNumber(day(0)) + index), layout->plot.top + 5) / pointsPerPixel)
            .toPoint();
    }
    void click(double index, Qt::KeyboardModifiers keys = {})
    {
        QTest::mouseClick(&graph, Qt::LeftButton, keys, pixelOf(index));
    }
    std::vector<int> selected() const
    {
        std::vector<int> indexes;
        for (const CMyOleDateTime &date : graph.GetSelectedItems())
            indexes.push_back(dayNumber(date) - dayNumber(day(0)));
        return indexes;
    }

    CCalendarGraph graph;
    QScrollBar &bar = *graph.findChild<QScrollBar *>("dayScrollBar");
    QAbstractButton &zoom = *graph.findChild<QAbstractButton *>("zoom");
};

TEST_F(CalendarGraph, ClicksSelectDaysAndTellTheOwner)
{
    fill(graph, 0, 12);
    graph.show();
    std::vector<int> told;
    QObject::connect(&graph, &CCalendarGraph::dayClicked, [&](const CMyOleDateTime &date) {
        told.push_back(date.isSet() ? dayNumber(date) - dayNumber(day(0)) : -1);
    });
    const struct {
        double at;
        Qt::KeyboardModifiers keys;
        std::vector<int> selected, told;
    } steps[] = {{14, {}, {}, {}},
                 {1.6, {}, {2}, {2}},
                 {9.4, Qt::ControlModifier, {2, 9}, {9}},
                 {2, Qt::ShiftModifier, {2, 9}, {2}},
                 {4, Qt::ShiftModifier, {2, 3, 4}, {4}},
                 {3, Qt::ControlModifier, {2, 4}, {3}},
                 {14, {}, {}, {14}},
                 {11, {}, {11}, {11}},
                 {-1, {}, {}, {-1}}};
    for (const auto &step : steps) {
        told.clear();
        click(step.at, step.keys);
        EXPECT_EQ(selected(), step.selected) << step.at;
        EXPECT_EQ(told, step.told) << step.at;
    }

    QHelpEvent hover(QEvent::ToolTip, pixelOf(4), graph.mapToGlobal(pixelOf(4)));
    QCoreApplication::sendEvent(&graph, &hover);
    EXPECT_EQ(QToolTip::text(), "05/03/2023");
    QToolTip::hideText();
}

TEST_F(CalendarGraph, DaysThatDoNotFitScrollOrAreSqueezed)
{
    fill(graph, 0, 60);
    graph.show();
    ASSERT_TRUE(bar.isVisible() && zoom.isVisible());
    EXPECT_EQ(bar.maximum(), 60 - 17);

    for (const auto &[shown, position] : {std::pair{16, 0}, {17, 17}, {59, 43}, {42, 42}}) {
        graph.SelectItems({day(shown)});
        EXPECT_EQ(bar.value(), position) << shown;
    }
    bar.setValue(20);
    EXPECT_EQ(shapes(drawn(graph, graph.GetDrawRect(), Medium::Screen, {0, 20}), Kind::Rectangle, red).size(),
              17u);
    click(19); // on the axis, where that day would lie
    EXPECT_TRUE(selected().empty());
    click(36);
    EXPECT_EQ(selected(), std::vector{36});
    EXPECT_EQ(bar.value(), 20);

    QTest::mouseClick(&zoom, Qt::LeftButton);
    EXPECT_FALSE(bar.isVisible());
    click(30);
    QTest::mouseClick(&zoom, Qt::LeftButton);
    EXPECT_EQ(bar.value(), 30);

    graph.ResetGraph();
    fill(graph, 0, 17);
    EXPECT_FALSE(bar.isVisible() || zoom.isVisible());
    fill(graph, 17, 1);
    EXPECT_TRUE(graph.screenLayout()->squeezed() && zoom.isVisible());
}

TEST_F(CalendarGraph, ADaySelectedWhileHiddenIsInViewAtTheFinalSize)
{
    graph.resize(2000, 150);
    fill(graph, 0, 60);
    graph.SelectItems({day(40)});
    graph.resize(534, 150);
    graph.show();
    EXPECT_EQ(bar.value(), 40);
}

TEST_F(CalendarGraph, APrintHasEveryDayOnceAndLeavesTheWindowAsItIs)
{
    fill(graph, 0, 60);
    graph.show();
    graph.SelectItems({day(30)});
    const QImage before = graph.grab().toImage();

    const QString path = AppFolders::inHome("charts.pdf");
    CPDFDocument document;
    ASSERT_TRUE(document.NewDocument(path));
    example::curveStyles()->ExportPDF(document, {20, 500, 570, 700});
    graph.ExportPDF(document, band); // 27 days a page
    EXPECT_EQ(document.currentPage(), 3);
    document.GotoPage(1);
    example::profiles(70)[1]->ExportPDF(document, {20, 250, 570, 400});
    EXPECT_EQ(document.currentPage(), 2);
    document.AddPages(1);
    example::pressures(10)->ExportPDF(document);
    document.Close();

    const PdfReader file(path);
    const QStringList pages = file.pages();
    ASSERT_EQ(pages.size(), 4);
    EXPECT_TRUE(pages[0].contains("Curve styles") && pages[1].contains("Maximum") &&
                pages[3].contains("Pressure graph"));
    const QString dates = file.textIn(band.toRectF().toRect());
    for (int i = 0; i < 60; ++i)
        EXPECT_EQ(dates.count(day(i).Format("%d/%m/%Y")), 1) << i;
    EXPECT_EQ(graph.grab().toImage(), before);
}

TEST(DayAxis, MondaysAreLabelledOrElseTheFirstDay)
{
    const struct {
        int first, count;
        const char *labels;
    } cases[] = {{0, 4, "We 01/03/2023"},
                 {0, 5, "We 01/03/2023"},
                 {3, 4, "Mo 06/03/2023"},
                 {5, 8, "Mo 06/03/2023 Mo 13/03/2023"}};
    for (const auto &[first, count, labels] : cases) {
        CProfileGraph graph;
        fill(graph, first, count);
        for (const Medium medium : {Medium::Screen, Medium::Paper})
            EXPECT_EQ(textsLike(drawn(graph, band, medium), "/"), labels);
    }

    CCalendarGraph graph;
    fill(graph, 0, 2);
    graph.SetLanguage(1041);
    EXPECT_EQ(textsLike(drawn(graph, band, Medium::Paper), "/"), "01/03/2023 (We) 02/03/2023 (Th)");
}

TEST(DayAxis, SymbolsStandUnderTheirDays)
{
    CCalendarGraph graph;
    graph.ResetGraph();
    fill(graph, 0, 200);
    const CMyOleDateTimeSpan pastMidnight(0, 13, 30, 0);
    graph.SetOxyDates(
        {{day(0) + pastMidnight, "SPO2"}, {day(1), "SPO2"}, {day(50), "CDX"}, {day(200), "CDX"}});
    graph.AddSettingChange(day(50));
    EXPECT_EQ(drawn(graph, band, Medium::Screen).of(Kind::Symbol).size(), 2u);

    graph.ShowSettingsChangedSymbol(SettingsSymbols::UnderLabels);
    const auto symbols = drawn(graph, band, Medium::Screen).of(Kind::Symbol);
    ASSERT_EQ(symbols.size(), 3u);
    const auto &[settings, first, recording] = std::tie(symbols[0], symbols[1], symbols[2]);
    EXPECT_EQ(first.text, "night-oximetry");
    EXPECT_NEAR(first.area.toRectF().center().x(), 70, 1e-6);
    EXPECT_EQ(settings.area.left, recording.area.left);
    EXPECT_LT(settings.area.bottom, recording.area.top);
    EXPECT_LT(recording.area.bottom, band.bottom);
}

TEST(ProfileGraph, PaperShowsEachSelectedDayOnce)
{
    const struct {
        int days;
        std::optional<DayRange> selected;
        std::vector<std::size_t> barsByPage;
    } cases[] = {{5, {}, {5}},          {200, {}, {65, 65, 65, 5}},
                 {200, {{3, 9}}, {7}},  {200, {{100, 165}}, {65, 1}},
                 {20, {{15, 90}}, {5}}, {20, {{30, 40}}, {0}}};
    for (const auto &[days, selected, barsByPage] : cases) {
        CProfileGraph graph;
        fill(graph, 0, days);
        if (selected)
            graph.SelectItems(day(selected->first), day(selected->last));
        std::vector<std::size_t> bars;
        for (int page = 0; page < graph.pageCount(band); ++page)
            bars.push_back(shapes(drawn(graph, band, Medium::Paper, {page}), Kind::Rectangle, red).size());
        EXPECT_EQ(bars, barsByPage) << days;
    }
}

TEST(ProfileGraph, APrintedAxisHasEveryFifthValueButMoreThanOne)
{
    for (const auto &[step, labels] : {std::pair{1, "0 5 10 15 20"}, {5, "0 10 20"}, {20, "0 20"}}) {
        CProfileGraph graph;
        fill(graph, 0, 3);
        graph.SetYAxisRange({}, 0, 20, step, "%.f");
        EXPECT_EQ(textsLike(drawn(graph, band, Medium::Paper), "^\\d+$"), labels);
    }
}

TEST(ProfileGraph, TellsItsOwnerWhatFitsAndScrollsForHim)
{
    CProfileGraph graph;
    graph.resize(1040, 120); // a plot of 600 points
    graph.show();
    QSignalSpy told(&graph, &CProfileGraph::daysInView);
    for (const auto &[days, scrolls] : {std::pair{35, false}, {36, true}, {90, true}}) {
        graph.ResetGraph();
        fill(graph, 0, days);
        EXPECT_EQ(told.last(), (QVariantList{36, scrolls})) << days;
    }
    graph.resize(640, 120);
    EXPECT_EQ(told.last(), (QVariantList{17, true}));

    told.clear();
    graph.setFirstDay(500);
    EXPECT_EQ(graph.firstDay(), 90 - 17);
    graph.SelectItems({day(10)});
    EXPECT_EQ(graph.firstDay(), 10);
    EXPECT_TRUE(told.empty());
}

TEST(ProfileGraph, ALineCrossesMissingDaysAndEntersTheView)
{
    CProfileGraph graph;
    CCurve curve;
    curve.SetColor(red);
    for (const int index : {0, 1, 30, 90, 99})
        curve.AddItem(day(index), 5);
    graph.AddCurve(curve);
    EXPECT_EQ(shapes(drawn(graph, band, Medium::Screen, {0, 20}), Kind::Polyline, red).at(0).points.size(),
              3u);
    EXPECT_EQ(shapes(drawn(graph, band, Medium::Screen, {0, 50}), Kind::Polyline, red).at(0).points.size(),
              2u);
}

TEST(AverageGraph, ShowsItsItemsUnderItsOwnTextsUntilAReset)
{
    CRespiratoryRateGraph graph;
    graph.ShowBackupRateLegend();
    graph.SetColorSetValue(red);
    graph.SetItems({{day(0), 14, 8, 10, 11, 19, false}, {day(4), 15, 8, 12, 12, 20, true}});
    const RecordingCanvas canvas = drawn(graph, band, Medium::Screen);
    EXPECT_EQ(textsLike(canvas, "Graph|Backup"), "Backup frequency Respiratory Rate Graph");
    const auto set = shapes(canvas, Kind::Rectangle, red);
    ASSERT_EQ(set.size(), 3u); // the last stands beside the legend
    EXPECT_NEAR(set[1].area.Height(), 2 * set[0].area.Height(), 1e-6);
    EXPECT_NEAR(set[1].area.left - set[0].area.left, 4 * set[0].area.Width(), 1e-6);
    EXPECT_EQ(canvas.of(Kind::Symbol).size(), 1u);

    graph.SetItems({});
    EXPECT_EQ(textsLike(drawn(graph, band, Medium::Screen), "data"), "No data available");
    graph.ResetGraph();
    graph.AddItem(day(9), 14, 8, 10, 11, 19, false);
    const RecordingCanvas again = drawn(graph, band, Medium::Paper);
    EXPECT_EQ(textsLike(again, "/|Backup"), "Fr 10/03/2023");
    EXPECT_TRUE(shapes(again, Kind::Rectangle, red).empty());
}

std::vector<std::unique_ptr<CGraph>> dayCharts(int days)
{
    std::vector<std::unique_ptr<CGraph>> charts;
    charts.push_back(example::compliance(days));
    charts.push_back(example::pressures(days));
    charts.push_back(example::rates(days));
    std::ranges::move(example::profiles(days), std::back_inserter(charts));
    return charts;
}

TEST(DayCharts, StayReadable)
{
    for (const int days : {1, 20, 400}) {
        for (const auto &graph : dayCharts(days)) {
            graph->SetTitle("Title");
            for (const Medium medium : {Medium::Screen, Medium::Paper})
                expectReadable(drawn(*graph, band, medium), band);
        }
    }
}

TEST(DayCharts, TakeEverySizeWithAndWithoutData)
{
    auto charts = dayCharts(1);
    charts.push_back(example::curveStyles());
    for (const auto &graph : charts) {
        for (int round = 0; round < 2; ++round) {
            for (const QSize size : {QSize(1, 1), QSize(140, 30), QSize(135, 400), QSize(241, 90)}) {
                graph->resize(size);
                EXPECT_EQ(graph->grab().deviceIndependentSize().toSize(), size);
                QTest::mouseClick(graph.get(), Qt::LeftButton);
                EXPECT_EQ(graph->pageCount(graph->GetDrawRect()), 1);
                drawn(*graph, graph->GetDrawRect(), Medium::Paper);
            }
            graph->ResetGraph();
        }
    }
}

} // namespace
