#include "common/graphs/calendars/night_rows.h"

#include "common/foundation/patient/analysis_thresholds.h"
#include "common/graphs/calendars/night_indicators.h"

#include <gtest/gtest.h>

namespace
{

CMyOleDateTime march(int day, int hour = 0, int minute = 0, int second = 0)
{
    return {2024, 3, day, hour, minute, second};
}

int night(int day)
{
    return *dayIfSet(march(day));
}

TEST(NightRows, BlocksAreCutAtNoon)
{
    using Pieces = std::vector<std::tuple<int, double, double>>; // day of March, from, to
    const struct {
        CMyOleDateTime start, end;
        Pieces pieces;
    } cases[] = {
        {march(5, 22), march(6, 6), {{5, -2, 6}}},
        {march(5, 23, 0, 40), march(5, 23, 30, 59), {{5, -1, -0.5}}},
        {march(6, 8), march(6, 14), {{5, 8, 12}, {6, -12, -10}}},
        {march(5, 20), march(7, 21), {{5, -4, 12}, {6, -12, 12}, {7, -12, -3}}},
        {march(5, 12), march(6, 12), {{5, -12, 12}}},
        {march(5, 12), march(5, 12), {{5, -12, -12}}},
        {march(6, 2), march(4, 2), {{5, 2, 2}}}, // the clock was set back
    };
    for (const auto &c : cases) {
        NightRows rows;
        rows.add({c.start, c.end, 1});
        Pieces found;
        for (int day = 1; day < 10; ++day)
            for (const auto &piece : rows.pieces(night(day)))
                found.emplace_back(day, piece.from, piece.to);
        EXPECT_EQ(found, c.pieces);
        EXPECT_EQ(rows.nights(),
                  (DayRange{night(std::get<0>(c.pieces.front())), night(std::get<0>(c.pieces.back()))}));
    }
}

TEST(NightRows, BlocksComeInAnyOrderAndNeedTheirDates)
{
    NightRows rows;
    rows.add({});
    rows.add({march(1), CMyOleDateTime::invalid(), 1});
    rows.add({march(1), std::nan(""), 1});
    EXPECT_FALSE(rows.nights());

    rows.add({march(9, 1), march(9, 2), 1});
    rows.add({march(6, 3), march(6, 4), 2});
    rows.add({march(5, 23), march(6, 13), 3});
    EXPECT_EQ(rows.nights(), (DayRange{night(5), night(8)}));
    EXPECT_EQ(rows.pieces(night(5)).at(0).block->GetValue(), 3);
    EXPECT_EQ(rows.startAndEnd(night(5)), std::pair(march(5, 23), march(6, 13)));
    EXPECT_FALSE(rows.startAndEnd(night(6)));
}

TEST(NightCalendarItem, KnowsItsNightAndItsHours)
{
    const CNightCalendarItem nap(march(5, 12, 30), 4.1, 0), morning(march(6, 11, 59), 0.999, 0);
    EXPECT_EQ(nap.GetEndDateTime(), march(5, 16, 36));
    EXPECT_EQ(nap.GetNightDate(), march(5, 12, 30));
    EXPECT_EQ(nap.GetRelativeStartHour(), -11.5);
    EXPECT_EQ(morning.GetNightDate(), march(5, 11, 59));
    EXPECT_NEAR(morning.GetRelativeStartHour(), 11.98, 0.01);
    EXPECT_NEAR(morning.GetRelativeEndHour(), -12 + 58 / 60.0, 1e-9);
}

TEST(NightIndicators, ColourClassesAtTheirLimits)
{
    using N = NightIndicators;
    using Cases = std::vector<std::pair<double, COLORREF>>;
    AnalyzeParameters parameters;
    N indicators;
    indicators.setLimits(parameters, "AHI");
    for (const auto &[index, color] :
         Cases{{0, N::green}, {10, N::green}, {20, N::orange}, {20.5, N::red}, {-1, N::orange}})
        EXPECT_EQ(indicators.GetIAHColor(index), color) << index;
    for (const auto &[leak, color] : Cases{{39.9, N::green},
                                           {40, N::blue},
                                           {60, N::blue},
                                           {60.1, N::orange},
                                           {80, N::orange},
                                           {80.1, N::red}})
        EXPECT_EQ(indicators.GetDisplayLeakColor(leak), color) << leak;
    EXPECT_EQ(N::useColor(90), N::green);
    EXPECT_EQ(N::useColor(89.9), N::red);

    parameters.setLeakDisplay(0);
    indicators.setLimits(parameters, "AHI");
    for (const auto &[share, color] : Cases{{5, N::green}, {7, N::orange}, {10, N::orange}, {10.1, N::red}})
        EXPECT_EQ(indicators.GetDisplayLeakColor(share), color) << share;
}

TEST(NightIndicators, FigureHeadAndLegendOfTheLeakFollowTheParameters)
{
    const struct {
        unsigned mode;
        double figure;
        QString head, legend;
    } cases[] = {
        {1, 70, "L95", "<24 l/min|24 - 36 l/min|36 - 48 l/min|>48l/min|L.95%"},
        {0, 3, "%LK", "<=5%|5 - 10%|>10%|% of time over the limit leak (%LK)"},
    };
    NightIndicators indicators;
    indicators.set(1, {2, 70, 3, 99});
    for (const auto &c : cases) {
        AnalyzeParameters parameters;
        parameters.setPercentOfTimeAtLk(95);
        parameters.setLeakDisplay(c.mode);
        indicators.setLimits(parameters, "AHI");
        EXPECT_EQ(indicators.shownLeak(*indicators.of(1)), c.figure);
        EXPECT_EQ(indicators.columnHeads()[1], c.head);
        const NightIndicators::Legend legend = indicators.legends()[1];
        QString texts;
        for (const auto &entry : legend.entries)
            texts += entry.text + '|';
        EXPECT_EQ(texts + legend.title, c.legend);
    }
}

} // namespace
