#include "tests/plugin/reports/recording/drawn_night.h"

#include <gtest/gtest.h>

namespace
{

using Calculator = CKestoAutoOxyReportSrcCalculator;

/// The classes that are not 0, to one decimal.
template <typename Values>
std::string classes(const Values &values)
{
    QStringList parts;
    for (std::size_t i = 0; i < values.size(); ++i)
        if (values[i] != 0)
            parts << QString::number(i) + ':' + numberText(values[i], 1);
    return values.empty() ? "--" : parts.join(' ').toStdString();
}

std::string written(const Spread &s)
{
    if (!s.mean)
        return "--";
    return classes(std::array{s.percentile.value_or(0), *s.mean, *s.lowest, *s.highest});
}

std::string written(const QString &text)
{
    return text.simplified().toStdString();
}

/// A figure of the drawn night, and the channels without which there is none.
struct Expected {
    const char *name;
    std::string actual, expected;
    QStringList needs;
};

std::vector<Expected> figuresOf(const Calculator &f)
{
    const CIntStatPres &heart = f.GetHrt();
    const QString highest = f.indexAtPressuresString(ScoredKind::ObstructiveHypopnoea, 17, 18);
    const std::string pulse =
        heart.count == 0
            ? "--"
            : written(formatText("%s %d %d", heart.GetAvgString("%d"), heart.minimum, heart.maximum));
    return {// 10 minutes at 44, 15 at 100, 4 at 200
            {"pressure", written(f.pressureSpread()), "0:200.0 1:94.5 2:44.0 3:200.0", {"PRE"}},
            {"by pressure", classes(f.GetPressureDistribution()), "1:34.5 7:51.7 17:13.8", {"PRE"}},
            // 600 s at 10, 600 at 20, 200 at 70, 100 on the limit of 40
            {"leak", written(f.leakSpread()), "0:70.0 1:24.0 2:10.0 3:70.0", {"LK"}},
            {"leak by pressure", classes(f.GetLeakByPressure()), "1:10.0 7:20.0 17:65.0", {"LK", "PRE"}},
            {"over the limit", written(numberText(f.GetLeakOverLimitPercent(), 2)), "13.30", {"LK", "PRE"}},
            {"under the limit", written(numberText(f.GetTimeUnderLeakLimit(), 0)), "1300", {"LK", "PRE"}},
            {"saturation", written(f.GetAvgSatString()), "94 %", {"SPO"}},
            // in the 28 minutes with an SpO2
            {"desaturations", written(f.GetDESATIndexString(true)), "30.0 evts/h (14)", {"SPO", "DET"}},
            {"pulse", pulse, "70 60 275", {"HRT"}},
            {"not on the back", written(f.GetPositionTimeString(NotOnBack)), "36.67%", {"POS"}},
            // 10 minutes at 40, 10 at 60, 9 at 50; 9 minutes at 15 a minute, 19 at 20, 1 at 50
            {"volume", written(f.volumeSpread()), "1:50.0 2:40.0 3:60.0", {"VTI", "R_R"}},
            {"volume by rate", classes(f.GetVTIByRespRate()), "11:40.0 16:55.6 27:50.0", {"VTI", "R_R"}},
            {"rate", written(f.rateSpread()), "1:19.5 2:15.0 3:50.0", {"R_R"}},
            {"by rate", classes(f.GetRespRateDistribution()), "13:31.0 18:65.5 27:3.4", {"R_R"}},
            {"spontaneous", written(f.GetSpontCyclesString()), "67%", {}},
            {"device index", written(f.GetAHIString()), "22.0 evts/h", {"DET"}},
            {"scored", written(f.GetAHByPositionString(AllPositions, true)), "72.0 evts/h (36)", {}},
            {"on the back", written(f.GetAHByPositionString(OnBack)), "68.0 (17)", {"POS"}},
            {"off the back", written(f.GetAHByPositionString(NotOnBack)), "54.5 (10)", {"POS"}},
            {"never stood", written(f.GetAHByPositionString(Standing)), "--", {}},
            {"at 20 and more", highest.isEmpty() ? "--" : written(highest), "18.0", {"PRE"}},
            {"asynchronies", classes(f.GetAsynchronyByLeak()), "0:2.0 4:4.0", {"LK"}}};
}

} // namespace

TEST(RecordingCalculator, FiguresOfADrawnNightWithEachChannelLeftOutInTurn)
{
    for (const QString without : {"", "PRE", "LK", "SPO", "HRT", "POS", "VTI", "R_R", "DET"}) {
        DrawnNight absent(DeviceType::Bilevel2720, true, without), emptied(DeviceType::Bilevel2720);
        emptied.figures(); // nothing of it may stay
        emptied.draw(without);
        for (const DrawnNight *night : {&absent, &emptied})
            for (const auto &[name, actual, expected, needs] : figuresOf(night->figures())) {
                EXPECT_EQ(actual, needs.contains(without) ? "--" : expected)
                    << name << " without " << without.toStdString();
            }
    }
}

TEST(RecordingCalculator, EventsByPressure)
{
    DrawnNight night;
    const Calculator &f = night.figures();
    const std::pair<SESSION_EVT_TYPE, const char *> rows[] = {{SnoreEvents, "1:6.0"},
                                                              {RunEvents, "7:7.0"},
                                                              {ObstructiveApnoeas, "1:4.0 7:1.0"},
                                                              {ObstructiveHypopnoeas, "17:3.0"},
                                                              {CentralApnoeas, "7:2.0"},
                                                              {CentralHypopnoeas, ""}};
    for (const auto &[row, expected] : rows)
        EXPECT_EQ(classes(f.GetDevEvtByPressure()[row]), expected) << int{row};
    EXPECT_EQ(f.GetAHTotCpt(), 12);

    for (const auto &[pressure, expected] :
         {std::pair{39, 0}, {40, 1}, {44, 1}, {45, 2}, {200, 17}, {201, 18}}) {
        night.data->GetChannelMgr().GetChannel("PRE")->GetDataSignal().assign(12000, pressure);
        night.data->SetModifiedFlag(true);
        EXPECT_EQ(night.figures().GetDevEvtByPressure()[SnoreEvents][expected], 6U) << pressure;
        EXPECT_EQ(night.figures().GetCDXEvtByPressure(ScoredKind::ObstructiveApnoea)[expected], 11)
            << pressure;
    }
}

TEST(RecordingCalculator, TheDevicesEventsTakeThePressureAtTheirStartAndScoredOnesItsMean)
{
    DrawnNight night;
    night.data->m_events.clear();
    for (const EventOrigin origin : {EventOrigin::Device, EventOrigin::Manual}) // 5 s at 44, 15 s at 100
        night.add(1, EventClass::Apnoea, EventSubClass::Central, origin, 595, 20);
    EXPECT_EQ(classes(night.figures().GetDevEvtByPressure()[CentralApnoeas]), "1:1.0");
    EXPECT_EQ(night.figures().GetCDXEvtByPressure(ScoredKind::CentralApnoea)[6], 1); // 86
}

TEST(RecordingCalculator, AScoredMixedHypopnoeaCountsInTheTotalAlone)
{
    DrawnNight night;
    night.add(1, EventClass::Hypopnoea, EventSubClass::Mixed, EventOrigin::Manual, 300, 20);
    EXPECT_EQ(written(night.figures().GetAHByPositionString(AllPositions)), "74.0 (37)");
    EXPECT_EQ(written(night.figures().GetObsAHString()), "42.0 (21)");
    EXPECT_EQ(written(night.figures().GetHypTotString()), "38.0 (19)");
}

TEST(RecordingCalculator, TimeWithTheMaskOffLeavesTheWholeAndThePosition)
{
    DrawnNight night;
    addDrawnChannel(night.data->GetChannelMgr(), ChannelSpec::GetNSDCH_Name(), 25,
                    drawn(25 * 2400, {{25 * 250, 25 * 425, 1}}));
    night.data->ParseIn01();
    night.redraw("HRT", {{300, 310, 20}});
    const Calculator &f = night.figures();
    ASSERT_EQ(f.GetAnalysisDurationInMin(), 27);
    EXPECT_EQ(f.GetHrt().minimum, 45) << "a slow pulse must not be hidden";
    EXPECT_EQ(written(f.GetAHIString()), "24.4 evts/h");
    EXPECT_EQ(written(f.GetAHByPositionString(AllPositions)), "80.0 (36)");
    EXPECT_EQ(written(f.GetAHByPositionString(OnBack)), "84.4 (17)"); // in 900 - 175 seconds
}

TEST(RecordingCalculator, StandingAndAnUnknownPositionAreOffTheBackAtAnySamplingRate)
{
    DrawnNight night;
    ChannelSpec twiceASecond("POS", 0, 255, 2, 8, 0, MarkerType);
    twiceASecond.GetDataSignal().assign(2 * 2400, 32);
    *night.data->GetChannelMgr().GetChannel("POS") = twiceASecond;
    night.redraw("POS", {{900, 1260, 160}, {1260, 1500, 223}, {1500, 1800, 31}});
    const Calculator &f = night.figures();
    EXPECT_EQ(written(f.GetPositionTimeString(NotOnBack)), "33.33%");
    EXPECT_EQ(written(f.GetAHByPositionString(Standing)), "50.0 (5)");
    EXPECT_EQ(written(f.GetAHByPositionString(NotOnBack)), "60.0 (10)");
}

TEST(RecordingCalculator, ValuesAtTheEdgesOfTheirClasses)
{
    DrawnNight night(DeviceType::Bilevel2720);
    night.redraw("PRE", {{1500, 1740, 100}});
    for (int minute = 10; minute < 29; ++minute)
        night.redraw("PRE", {{60 * minute, 60 * minute + 24, 99}}); // a mean of 99.6
    EXPECT_EQ(night.figures().GetPressurePercentile(), 100);

    ChannelSpec::Samples &limits = night.data->GetChannelMgr().GetChannel("LK")->GetDataResult();
    std::fill_n(limits.begin() + 600, 100, 19);
    std::fill_n(limits.begin(), 100, -1);
    night.redraw("LK", {{0, 100, 0}});
    EXPECT_EQ(night.figures().GetLeakOverLimitPercent(), 20)
        << "each leak has a limit of its own, and none of 0 is over it";

    night.redraw("LK", {{100, 200, 173}, {1490, 1520, 250}}); // 104 and 150 l/min
    EXPECT_EQ(classes(night.figures().GetAsynchronyByLeak()), "10:2.0 11:4.0");
}

TEST(RecordingCalculator, NothingIsKnownWithoutLimitsBreathsOrAnalysedTime)
{
    DrawnNight night(DeviceType::Bilevel2710);
    night.data->GetChannelMgr().GetChannel("LK")->ClearResultBuffer();
    EXPECT_FALSE(night.figures().GetLeakOverLimitPercent());
    EXPECT_FALSE(night.figures().GetTimeUnderLeakLimit());

    night.analysis->addZone(0, 1800);
    for (const Expected &figure : figuresOf(night.figures()))
        EXPECT_EQ(figure.actual, "--") << figure.name;
}
