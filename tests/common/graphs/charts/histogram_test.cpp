#include "common/graphs/charts/histogram.h"

#include "tests/support/recording_canvas.h"

#include <gtest/gtest.h>

namespace
{

using Kind = RecordingCanvas::Kind;
using Texts = std::vector<QString>;

constexpr COLORREF blue = 0xFF0000, red = 0x0000FF;
const CDoubleRect area(100, 50, 220, 150); // 40 points a class, 2.5 a unit
const HistoAxis classes{4, 7, 1}, shares{0, 40, 20};
const std::vector<HistoBar> bars{{4, 5, 25, 0, blue}, {5, 6, 0, 0, blue}, {6, 7, 12, 0, red}};

Texts textsOf(const Histo &histo, const HistoStyle &style, const auto &...more)
{
    RecordingCanvas canvas;
    histo.Display(canvas, area, style, more...);
    return canvas.texts();
}

TEST(Histogram, BarsStandAtTheirValuesWhicheverWayTheAreaLies)
{
    RecordingCanvas canvas;
    Histo(classes, shares, {{4, 5, 25, 0, blue}, {6, 7, 90, 10, red}}, {{4, 5, 10, 0, 0}})
        .Display(canvas, {220, 150, 100, 50}, {});
    const auto drawn = canvas.of(Kind::Rectangle);
    ASSERT_EQ(drawn.size(), 3u);
    EXPECT_EQ(drawn[0].area, CDoubleRect(100, 87.5, 140, 150));
    EXPECT_EQ(drawn[0].ink.pen.GetCOLORREF(), 0u);
    EXPECT_EQ(drawn[1].area, CDoubleRect(180, 50, 220, 125)); // cut at the top of the axis
    EXPECT_EQ(drawn[1].ink.fill.GetCOLORREF(), red);
    EXPECT_EQ(drawn[2].area, CDoubleRect(100, 125, 140, 150));
    EXPECT_EQ(drawn[2].ink.fillKind, Fill::HatchedUp);

    RecordingCanvas crowded;
    Histo({0, 200, 10}, shares, {{4, 5, 25, 0, blue}}).Display(crowded, area, {});
    EXPECT_EQ(crowded.of(Kind::Rectangle).at(0).ink.pen.GetCOLORREF(), blue);
}

TEST(Histogram, EachDisplayHasItsLabels)
{
    Histo histo(classes, shares, bars);
    histo.SetYMaxValueDisplay(12);
    EXPECT_EQ(textsOf(histo, {}), (Texts{"5", "6", "20", ">12", "12"}));
    EXPECT_EQ(textsOf(histo, {{}, 0, 2, 0}), (Texts{"2", "3", "20"}));
    EXPECT_EQ(textsOf(histo, {}, "<4", ">7"), (Texts{"<4", ">7", "5", "6", "20", "25", "12"}));
    EXPECT_EQ(textsOf(histo, {}, QStringList{"a", "b", "c", "d"}), (Texts{"c", "a", "b", "20", "25", "12"}));
    EXPECT_EQ(textsOf(NewHisto(0, -1, classes, shares, bars), {}), (Texts{"5", "6", "2.0", "2.5", "1.2"}));
    EXPECT_EQ(textsOf(NewHisto(0, 0, classes, shares, bars), {}), (Texts{"5", "6", "20", "25", "12"}));

    RecordingCanvas canvas;
    histo.Display(canvas, area, {}, "<4", ">7");
    EXPECT_EQ(canvas.of(Kind::Text)[0].area.left, 80);
    EXPECT_EQ(canvas.of(Kind::Text)[1].area.left, 237);
}

TEST(Histogram, CrowdedLabelsAreThinnedAndTheHighestValueStays)
{
    const Histo histo({4, 31, 1}, {0, 101, 5},
                      {{9, 10, 50, 0, blue}, {10, 11, 51, 0, blue}, {13, 14, 20, 0, blue}});
    EXPECT_EQ(textsOf(histo, {}), (Texts{"6",  "9",  "12", "15", "18", "21", "24", "27",  "30", "10", "20",
                                         "30", "40", "50", "60", "70", "80", "90", "100", "51", "20"}));
    EXPECT_EQ(textsOf(Histo({4, 31, 1}, shares, {}), {}, "<5", ">30"),
              (Texts{"<5", ">30", "9", "12", "15", "18", "21", "24", "27", "20"}));
    const Histo narrow({4, 31, 1}, shares,
                       {{28, 29, 0, 0, blue}, {29, 30, 0, 0, blue}, {30, 31, 0, 0, blue}});
    EXPECT_EQ(textsOf(narrow, {}, QStringList{"28", "29", ">29"}), (Texts{">29", "20"}));
}

TEST(Histogram, TwoSeriesShareEachClassEvenWhenTheSecondIsShort)
{
    Histov2 histo(classes, shares, bars);
    RecordingCanvas canvas;
    histo.DisplayDoubleYAxis(canvas, area, {});
    EXPECT_TRUE(canvas.calls.empty());

    histo.SetSecondYAxis({0, 10, 5}, {{4, 5, 8, 0, red}});
    histo.SetYMaxValueDisplay2(7);
    histo.DisplayDoubleYAxis(canvas, area, {});
    EXPECT_EQ(canvas.of(Kind::Rectangle).front().area, CDoubleRect(100, 87.5, 120, 150));
    EXPECT_EQ(canvas.of(Kind::Rectangle).back().area, CDoubleRect(120, 70, 140, 150));
    EXPECT_EQ(canvas.texts(), (Texts{"5", "6", "20", "25", "12", "5", ">7"}));
    EXPECT_GT(canvas.of(Kind::Text)[5].area.left, area.right);
}

TEST(Histogram, AGraduationStopsAtAValueBesideTheAxis)
{
    for (const auto &[value, isFree] : {std::pair(45, false), {80, true}}) {
        Histov2 histo({0, 5, 1}, shares, {});
        histo.SetSecondYAxis({0, 100, 50}, {{4, 5, value, 0, red}});
        RecordingCanvas canvas;
        histo.DisplayDoubleYAxis(canvas, area, {});
        double reach = area.right;
        const auto axis = canvas.of(Kind::Lines).back();
        for (const QPointF &point : axis.points)
            if (point.y() == 100)
                reach = std::min(reach, point.x());
        EXPECT_EQ(reach < area.right, isFree) << value;
    }
}

TEST(Histogram, SenselessInputDrawsWhatItCan)
{
    RecordingCanvas canvas;
    Histo({4, 4, 1}, shares, bars).Display(canvas, area, {});
    Histo(classes, {3, 3, 1}, bars).Display(canvas, area, {});
    Histo(classes, shares, bars).Display(canvas, {5, 5, 5, 90}, {});
    EXPECT_TRUE(canvas.calls.empty());
    EXPECT_EQ(textsOf(Histo({4, 7, 0}, {0, 40, -1}, {}), {}), Texts{});
    EXPECT_EQ(textsOf(Histo(classes, shares, {}), {{}, 1, 0, 1}), (Texts{"5", "6", "20"}));
}

} // namespace
