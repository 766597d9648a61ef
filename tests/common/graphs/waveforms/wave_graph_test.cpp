#include "common/graphs/waveforms/time_marks.h"
#include "common/graphs/waveforms/wave_drawing.h"
#include "common/graphs/waveforms/wave_pages.h"
#include "common/pdf_report/document/pdf_document.h"
#include "tests/support/pdf_reader.h"
#include "tests/support/recording_canvas.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace
{

using enum CHANNEL_TYPE;
using Kind = RecordingCanvas::Kind;
using Values = std::vector<std::uint32_t>;

const CMyOleDateTime evening(2024, 3, 5, 22, 0, 0);
const CColor blue(0, 0, 255), yellow(240, 240, 160);
constexpr int aMinute = 60000;

WaveChannelSpec channel(CHANNEL_TYPE type, const QString &name = "Leak", int importance = 1)
{
    const double max = type == CHANNEL_CURVE || type == CHANNEL_TWIN ? 100 : 0;
    return {importance, name, type, type == CHANNEL_ZONE ? yellow : blue, "", "%d", true, 0, max, 25,
            0,          1,    true};
}

WaveTimes times(int count, int stepMs = aMinute)
{
    WaveTimes made;
    made.append(evening, stepMs, count);
    return made;
}

SharedSamples shared(Values values)
{
    return std::make_shared<WaveSamples>(std::move(values));
}

CWaveFormGraph graphOf(const std::vector<std::pair<WaveChannelSpec, Values>> &rows, int stepMs = aMinute)
{
    CWaveFormGraph graph;
    std::vector<SharedSamples> samples;
    for (const auto &[design, values] : rows) {
        graph.AddChannel(design);
        samples.push_back(shared(values));
    }
    EXPECT_FALSE(graph.FillData(times(samples.front()->size(), stepMs), samples));
    return graph;
}

/// The graph's window, drawn.
struct Drawing : RecordingCanvas {
    Drawing(const CWaveFormGraph &graph, Medium medium, const CDoubleRect &area = {0, 0, 800, 400})
        : RecordingCanvas(medium), scale(medium == Medium::Screen ? pointsPerPixel : 1)
    {
        WaveSurface surface(*this, "Arial");
        layout = medium == Medium::Screen ? screenLayout(graph, surface, area, 0)
                                          : paperLayout(graph, surface, area, graph.shownSamples(), 0);
        drawWaveforms(surface, graph, layout);
        if (medium == Medium::Screen) {
            drawWaveSelection(surface, graph, layout);
            drawWaveCursor(surface, graph, layout);
        }
    }

    /// In the layout's units.
    std::vector<QRectF> filledWith(const CColor &color) const
    {
        std::vector<QRectF> areas;
        for (const Call &call : of(Kind::Rectangle))
            if (const QRectF area = call.area.toRectF(); call.ink.fill == color)
                areas.emplace_back(area.topLeft() / scale, area.size() / scale);
        return areas;
    }
    bool says(const QString &text) const { return std::ranges::count(texts(), text) > 0; }

    double scale;
    WaveLayout layout;
};

constexpr Medium bothMedia[]{Medium::Screen, Medium::Paper};

TEST(WaveGraph, RefusesArraysThatDoNotFitAndIsThenEmpty)
{
    const SharedSamples three = shared({1, 2, 3}), two = shared({1, 2});
    const std::pair<std::vector<SharedSamples>, bool> cases[]{{{three, three}, false},
                                                              {{three}, false},
                                                              {{three, two}, true},
                                                              {{three, nullptr}, true},
                                                              {{three, three, three}, true}};
    for (const auto &[samples, refused] : cases) {
        CWaveFormGraph graph =
            graphOf({{channel(CHANNEL_CURVE), Values(9)}, {channel(CHANNEL_EVENT), Values(9)}});
        EXPECT_EQ(graph.FillData(times(3), samples), refused);
        EXPECT_EQ(graph.GetDisplayedPointCountDC(), refused ? 0 : 3);
        EXPECT_EQ(graph.GetCursorPosInDtArray(), refused ? 0 : 1);
        EXPECT_EQ(graph.GetChannel(1).GetDataCount(), refused || samples.size() == 1 ? 0 : 3);
    }
}

TEST(WaveGraph, KeepsItsWindowWithinTheSamplesAndRefusesWrongIndexes)
{
    CWaveFormGraph graph = graphOf({{channel(CHANNEL_CURVE), Values(300)}});
    const struct {
        int start, count;
        bool keepStart;
        SampleRange shown;
    } cases[]{{250, 100, false, {200, 300}},
              {250, 100, true, {250, 300}},
              {40, 900, false, {0, 300}},
              {500, 10, true, {300, 300}}};
    for (const auto &[start, count, keepStart, shown] : cases) {
        graph.SetStartOfDisplayDC(start);
        graph.SetDiplayedPointCountDC(count, keepStart);
        EXPECT_EQ(graph.shownSamples(), shown) << start << ' ' << count;
    }
    EXPECT_EQ(graph.GetPosInDtArray({2024, 3, 5, 22, 7, 0, 0}), 7);
    EXPECT_EQ(graph.GetPosInDtArray({2024, 3, 5, 22, 7, 0, 1}), -1);
    EXPECT_THROW(graph.SetTwin(0, 1), std::out_of_range);
    EXPECT_THROW(graph.GetChannel(0).GetAt(300), std::invalid_argument);

    graph.AddBloc({2024, 3, 7, 1, 0, 0, 0}, {77}, true);
    EXPECT_EQ(graph.GetChannel(0).GetAt(graph.GetPosInDtArray({2024, 3, 7, 1, 0, 0, 0})), 77u);
}

TEST(WaveLayout, SharesTheHeightByImportanceAndLeavesCurvesHalfOfALowWindow)
{
    CWaveFormGraph graph;
    for (const auto &design : {channel(CHANNEL_CHANGE), channel(CHANNEL_CURVE, "", 3),
                               channel(CHANNEL_EVENT, "Apnoeas", 8), channel(CHANNEL_CURVE, "", 0),
                               channel(CHANNEL_CURVE), channel(CHANNEL_TWIN), channel(CHANNEL_TWIN)})
        graph.AddChannel(design);
    graph.SetTwin(5, 4);
    graph.SetTwin(6, 3);
    for (const Medium medium : bothMedia) {
        const std::vector<CDoubleRect> rows = Drawing(graph, medium).layout.rows;
        EXPECT_TRUE(rows[2].bottom < rows[1].top && rows[1].bottom < rows[4].top &&
                    rows[4].bottom < rows[0].top);
        EXPECT_NEAR(rows[2].Height(), 8 * rows[0].Height(), 1e-9);
        EXPECT_NEAR((rows[1].Height() + 2) / (rows[4].Height() + 2), 3, 0.2);
        EXPECT_EQ(rows[5], rows[4]);
        EXPECT_EQ(rows[3].Height() + rows[6].Height(), 0);
    }
    const Drawing low(graph, Medium::Screen, {0, 0, 800, 116});
    EXPECT_GT(low.layout.curves.Height(), 46);
    EXPECT_TRUE(low.says("Events") && !low.says("Apnoeas"));
}

TEST(WaveDrawing, ASingleSpikeAndASingleEventSurviveEveryZoom)
{
    constexpr int total = 200000;
    for (const int spike : {0, 77777, total - 1}) {
        Values values(total, 0);
        values[spike] = 250; // above the range: drawn at its top
        CWaveFormGraph graph =
            graphOf({{channel(CHANNEL_CURVE), values}, {channel(CHANNEL_EVENT), values}}, 10);
        for (const Medium medium : bothMedia) {
            for (const int count : {2, 300, 650, 700, 3001, 50000, total}) {
                graph.SetStartOfDisplayDC(spike - count / 3);
                graph.SetDiplayedPointCountDC(count, false);
                const Drawing drawing(graph, medium);
                const std::vector<QPointF> curve = drawing.of(Kind::Polyline).at(0).points;
                const QPointF peak = std::ranges::min(curve, {}, &QPointF::y) / drawing.scale;
                EXPECT_NEAR(peak.x(), drawing.layout.x(spike), 2 * drawing.layout.columnWidth)
                    << spike << ' ' << count;
                EXPECT_NEAR(peak.y(), drawing.layout.plot(0).top + 1, 1e-6) << spike << ' ' << count;
                auto marks = drawing.filledWith(medium == Medium::Screen ? blue : BASIC_COLOR::Black);
                ASSERT_EQ(marks.size(), 1u) << spike << ' ' << count;
                EXPECT_NEAR(marks[0].center().x(), peak.x(), 1);
            }
        }
    }
}

TEST(WaveDrawing, AMissingSampleBreaksTheCurveAndHasNoValue)
{
    WaveChannelSpec leak = channel(CHANNEL_CURVE);
    leak.unit = "l/min";
    leak.scale = 0.6;
    leak.offset = -6.1;
    CWaveFormGraph graph = graphOf({{leak, {10, 60, noSample, 30, noSample, 20, 20}}});
    graph.GetChannel(0).SetSecondUnit("l/s", "%.02f", 1 / 60.0);
    for (const auto &[cursor, value] :
         {std::pair{1, "30 l/min (0.50 l/s)"}, {0, "0 l/min (0.00 l/s)"}, {2, ""}}) {
        graph.SetCursorPosInDtArray(cursor);
        const Drawing drawing(graph, Medium::Screen);
        EXPECT_EQ(drawing.of(Kind::Polyline).size(), 3u);
        const std::vector<QString> texts = drawing.texts();
        EXPECT_EQ(QStringList(texts.begin(), texts.end()).filter("l/min").join(""), value);
        EXPECT_TRUE(drawing.says(QString("05/03/2024 22:0%1:00").arg(cursor)));
        EXPECT_TRUE(drawing.says("75") && !drawing.says("100"));
    }
}

TEST(WaveDrawing, ZonesChangesAndDisabledPeriodsStandAtTheirSamples)
{
    Values zone(101, 0x7F), session(101, 0x10007), events(101);
    std::fill(zone.begin() + 20, zone.begin() + 30, 0x81);
    std::fill(zone.begin() + 90, zone.end(), 0x80);
    std::fill(session.begin() + 50, session.end(), 8);
    events[60] = 3;
    CWaveFormGraph graph = graphOf({{channel(CHANNEL_ZONE), zone},
                                    {channel(CHANNEL_CURVE), Values(101)},
                                    {channel(CHANNEL_CHANGE), session},
                                    {channel(CHANNEL_EVENT), events}});
    graph.AddPropagationZone(0, 1);
    graph.AddPropagationZone(2, 1);
    graph.AddPropagationZone(2, 2);
    WaveTimes partlyDisabled = times(70);
    partlyDisabled.append(evening + CMyOleDateTimeSpan(0, 0, 70, 0), aMinute, 31, false);
    graph.FillData(partlyDisabled, {shared(zone), shared(Values(101)), shared(session), shared(events)});
    graph.SetStartOfDisplayDC(25);
    graph.SetDisableMask(true);

    for (const Medium medium : bothMedia) {
        const Drawing drawing(graph, medium);
        const WaveLayout &layout = drawing.layout;
        const auto across = [&](int first, int end) {
            return QRectF(QPointF(layout.x(first), layout.rows[1].top),
                          QPointF(layout.x(end), layout.rows[1].bottom));
        };
        EXPECT_EQ(drawing.filledWith(yellow), (std::vector{across(25, 30), across(90, 100)}));
        EXPECT_TRUE(drawing.says("8"));
        EXPECT_EQ(drawing.says("7"), medium == Medium::Screen);

        std::vector<double> marks, hatching;
        for (const auto &call : drawing.of(Kind::Lines))
            for (const QPointF &point : call.points) {
                if (call.ink.pen == (medium == Medium::Screen ? blue : BASIC_COLOR::Red))
                    marks.push_back(point.x() / drawing.scale);
                if (call.points[0].x() != call.points[1].x() && call.points[0].y() != call.points[1].y())
                    hatching.push_back(point.x() / drawing.scale);
            }
        ASSERT_FALSE(marks.empty() || hatching.empty());
        EXPECT_NEAR(std::ranges::min(marks), layout.x(50), 1e-6);
        EXPECT_NEAR(std::ranges::max(marks), layout.x(50), 1e-6);
        EXPECT_NEAR(std::ranges::min(hatching), layout.x(70), 1e-6);
        EXPECT_NEAR(std::ranges::max(hatching), layout.x(100), 1e-6);

        const auto tag = [&](int row, int sample) {
            return GetValueTagAt(graph, layout, {layout.x(sample) + 1, layout.rows[row].top + 3});
        };
        EXPECT_EQ((QStringList{tag(3, 60), tag(3, 61), tag(2, 49), tag(1, 60)}),
                  (QStringList{"3", "", "7", ""}));
    }
}

TEST(WaveDrawing, AnEmphasisedChangeKeepsItsTriangleWhenTheNextFallsIntoTheSameColumn)
{
    Values session(100'000, 6);
    std::fill(session.begin() + 50'001, session.end(), 8);
    session[50'001] = emphasisedChangeBit | 7;
    CWaveFormGraph graph = graphOf({{channel(CHANNEL_CHANGE), session}});
    graph.AddPropagationZone(0, 0);

    const Drawing drawing(graph, Medium::Screen);
    const auto triangles = drawing.of(Kind::Polyline);
    ASSERT_EQ(triangles.size(), 1u);
    EXPECT_NEAR(triangles[0].points[1].x() / drawing.scale, drawing.layout.x(50'001), 1);
    EXPECT_TRUE(drawing.says("8"));
}

TEST(WaveDrawing, NothingHangsOrThrows)
{
    const double nan = std::nan(""), huge = std::numeric_limits<double>::infinity();
    const std::array<double, 3> ranges[]{{0, 100, 0},  {0, 100, -1},     {5, 5, 1},
                                         {100, 0, 10}, {0, 1e300, 1e-9}, {nan, 1, 1},
                                         {0, huge, 1}, {0, 100, nan},    {0, 100, 25}};
    for (const auto &[min, max, step] : ranges) {
        for (const int count : {0, 1, 2, 3000}) {
            std::vector<std::pair<WaveChannelSpec, Values>> rows;
            for (const CHANNEL_TYPE type :
                 {CHANNEL_CURVE, CHANNEL_EVENT, CHANNEL_CHANGE, CHANNEL_TWIN, CHANNEL_ZONE})
                rows.emplace_back(
                    WaveChannelSpec{1, "x", type, blue, "", "%d", true, min, max, step, 0, 1, true},
                    Values(count, 0x10080));
            CWaveFormGraph graph = graphOf(rows, count == 2 ? 0 : 100);
            graph.SetTwin(3, 3);
            graph.SetAbsGradEachMinute();
            graph.SetDisableMask(true);
            graph.SetCursorPosInDtArray(2 * count - 1);
            graph.SetSelectionInDtArray(-5, std::numeric_limits<int>::max());
            for (const Medium medium : bothMedia)
                for (const CDoubleRect &area : {CDoubleRect(0, 0, 1, 1), {0, 0, 110, 40}, {0, 0, 300, 200}})
                    for (const auto &call : Drawing(graph, medium, area).calls)
                        ASSERT_TRUE(std::ranges::all_of(
                            call.points, [](QPointF p) { return std::isfinite(p.x() + p.y()); }));
        }
    }
}

TEST(TimeMarks, FollowDensityGapsAndAClockThatWasSetBack)
{
    struct Run {
        int secondsAfterEvening, stepMs, count;
    };
    const struct {
        const char *what;
        std::vector<Run> runs;
        bool eachMinute;
        double width;
        const char *marks; // sample and kind: Full, Half, Small, Jump
    } cases[]{
        {"minutes with odd seconds", {{-200, aMinute, 36}}, false, 36, "4F 9S 14S 19S 24S 29S 34H"},
        {"half hours", {{0, aMinute, 90}}, false, 30, "0F 30H 60F"},
        {"hours", {{0, aMinute, 180}}, false, 30, "0F 60F 120F"},
        {"odd hours", {{0, aMinute, 360}}, false, 30, "60F 180F 300F"},
        {"too dense", {{0, aMinute, 361}}, false, 30, ""},
        {"61 seconds are no gap", {{60, aMinute, 4}, {301, aMinute, 3}}, false, 30, "4S"},
        {"62 are", {{60, aMinute, 4}, {302, aMinute, 7}}, false, 30, "4J 9S"},
        {"set back", {{60, aMinute, 6}, {-120, aMinute, 4}}, false, 30, "4S 6J 8F"},
        {"ten a second", {{50, 100, 160}}, true, 200, "0S 50S 100F 150S"},
        {"an hour of them", {{0, 100, 36001}}, true, 200, "0F 18000F 36000F"},
    };
    for (const auto &[what, runs, eachMinute, width, expected] : cases) {
        WaveTimes stamps;
        for (const Run &run : runs)
            stamps.append(evening + CMyOleDateTimeSpan::fromSeconds(run.secondsAfterEvening), run.stepMs,
                          run.count);
        CWaveFormGraph graph;
        graph.FillData(stamps, {});
        if (eachMinute)
            graph.SetAbsGradEachMinute();
        WaveLayout layout;
        layout.curveRight = width + 2;
        layout.window = graph.shownSamples();
        layout.samplesAcross = layout.window.count();
        QStringList found;
        for (const TimeMark &mark : timeMarks(graph, layout, Medium::Screen, 30))
            found << QString::number(mark.sample) + "FHSJ"[int(mark.kind)];
        EXPECT_EQ(found.join(' ').toStdString(), expected) << what;
    }
}

TEST(TimeMarks, LabelsNeverTouchAndAYearIsLabelledWithDates)
{
    WaveTimes year;
    for (int night = 0; night < 365; ++night)
        year.append(evening + CMyOleDateTimeSpan(night), aMinute, 400);
    CWaveFormGraph graph;
    graph.FillData(year, {});
    graph.SetCursorPosInDtArray(-1);
    for (const int count : {1500, year.size()}) {
        graph.SetDiplayedPointCountDC(count, true);
        auto labels = Drawing(graph, Medium::Screen).of(Kind::Text);
        std::ranges::sort(labels, {}, [](const auto &call) { return call.area.left; });
        ASSERT_GT(labels.size(), 4u);
        for (std::size_t i = 1; i < labels.size(); ++i)
            EXPECT_GT(labels[i].area.left, labels[i - 1].area.right);
        EXPECT_TRUE(
            std::ranges::any_of(labels, [](const auto &call) { return call.text == "06/03 à 22:00"; }));
    }
}

TEST(TimeMarks, PaperNamesTheFirstFullHourOfASession)
{
    WaveTimes night;
    night.append(evening - CMyOleDateTimeSpan(0, 0, 5, 0), aMinute, 16 * 60);
    CWaveFormGraph graph;
    graph.FillData(night, {});
    const Drawing page(graph, Medium::Paper, {0, 0, 490, 700}); // a sheet without its legends
    EXPECT_TRUE(page.says("22:00") && page.says("23:00") && page.says("00:00"));
}

TEST(WavePages, HoldEveryAskedSampleOnceAndNoEmptyPage)
{
    using Pages = std::vector<SampleRange>;
    EXPECT_EQ(wavePages({0, 7200}, 3600), (Pages{{0, 3600}, {3600, 7200}}));
    EXPECT_EQ(wavePages({100, 150}, 3600), (Pages{{100, 150}}));
    EXPECT_EQ(wavePages({100, 150}, 0), (Pages{{100, 150}}));
    EXPECT_EQ(wavePages({0, 0}, 0), Pages{});
    EXPECT_EQ(wavePages({0, 2000}, {960, 960, 0, 100, 5}), (Pages{{0, 960}, {960, 1920}, {1920, 2000}}));
}

TEST(WavePages, AreReadBackFromARealFileAndAShortPageKeepsTheScale)
{
    CWaveFormGraph graph = graphOf({{channel(CHANNEL_CURVE), Values(200, 60)}});
    graph.SetPDFPointsToDisplay(50, 9999);
    const QTemporaryDir folder;
    CPDFDocument document;
    ASSERT_TRUE(document.NewDocument(folder.filePath("waves.pdf")));
    double y = 0;
    graph.ExportPDF(document, y, 120);
    EXPECT_EQ(y, CPDFPageSize().printable().bottom);
    document.Close();

    const PdfReader reader(folder.filePath("waves.pdf"));
    const QStringList pages = reader.pages();
    ASSERT_EQ(pages.size(), 2);
    EXPECT_TRUE(pages[0].simplified().startsWith("Waveforms (05/03/2024 - 22:50 -> 06/03/2024 - 00:49)"));
    EXPECT_TRUE(pages[1].simplified().startsWith("Waveforms (06/03/2024 - 00:50 -> 06/03/2024 - 01:19)"));
    const QImage last = reader.picture(2);
    const auto hasCurveAt = [&last](int x) {
        for (int row = 200; row < 400; ++row)
            if (qGray(last.pixel(x, row)) < 140)
                return true;
        return false;
    };
    EXPECT_TRUE(hasCurveAt(135));
    EXPECT_FALSE(hasCurveAt(165));
}

} // namespace
