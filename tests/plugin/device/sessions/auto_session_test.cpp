#include "tests/plugin/device/sessions/described_sessions.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

namespace
{

class AutoSessionTest : public testing::Test
{
protected:
    TestHome m_home;
};

TEST_F(AutoSessionTest, EchoesTheSettingsInForce)
{
    const auto session = decode<CKestoAutoSession>(tenMinutes(), DeviceSettings{.pressure = 81,
                                                                                .maskLeak = 0x40 | 25,
                                                                                .rampStart = 42,
                                                                                .flags = 0x1B,
                                                                                .minimum = 50,
                                                                                .maximum = 140,
                                                                                .apnoeaMaximum = 105,
                                                                                .mode = 0x24,
                                                                                .modeMemory = 0x10});
    const CKestoAutoSettings &settings = session.GetSettings();
    EXPECT_EQ(settings.GetConsPressure(), 81);
    EXPECT_EQ(settings.GetTheoreticalMaskLeakValue(), 25);
    EXPECT_EQ(settings.GetComfortPressure(), 42U);
    EXPECT_EQ(settings.GetMinPressure(), 50);
    EXPECT_EQ(settings.GetMaxPressure(), 140);
    EXPECT_EQ(settings.GetPresMaxCmdPause(), 105);
    EXPECT_EQ(session.GetFonctionAutoCPAP(), 0x30); // the device exchanges bits 2 and 4
    EXPECT_EQ(settings.GetAutoCPAPMemory(), 0x04);
    EXPECT_TRUE(settings.IsHumidifierPCB());
    EXPECT_TRUE(settings.GetHeatedTubePlugged());
    EXPECT_EQ(session.GetPressionMaxi(), 140);
    EXPECT_EQ(session.GetPressionMini(), 50);
    EXPECT_EQ(session.GetRampDuration(), 13);
}

TEST_F(AutoSessionTest, StatisticsForEachFilter)
{
    auto session = decode<CKestoAutoSession>(tenMinutes());
    const struct {
        double meanPressure;
        int medianPressure;        // the first value that half of the minutes, cut to a whole number, reach
        double shareAt8, shareAt9; // percent of all ten minutes
        int leakAt8, limitAt8;
        std::vector<QString> leaks; // l/min: 90th percentile, lowest, highest
    } expected[] = {
        {720.0 / 9, 80, 30, 20, 62, 117, {"70", "12", "90"}}, // (30 + 40 + 117) / 3; 117 x 0.6
        {620.0 / 7, 80, 30, 20, 62, 117, {"48", "18", "70"}},
        {580.0 / 7, 80, 20, 20, 35, 117, {"42", "12", "48"}},
        {540.0 / 6, 90, 20, 20, 35, 117, {"42", "18", "48"}},
    };
    for (int i = 0; i < DurationFilterCount; ++i) {
        SCOPED_TRACE(i);
        const auto filter = static_cast<DURATION_FILTER>(i);
        const auto &figures = expected[i];
        EXPECT_DOUBLE_EQ(session.Get_PressionMoyenneSeance(filter), figures.meanPressure);
        EXPECT_EQ(session.Get_Pressure_PctOfTime(50, filter), figures.medianPressure);
        EXPECT_EQ(session.Get_Leak_PctOfTime(90, filter), expectedEvents[i].leak90);
        std::vector<QString> leaks;
        session.Get_L90_Lkmin_Lkmax_strings(leaks, 90, filter);
        EXPECT_EQ(leaks, figures.leaks);
        session.Set_DurationFilter(filter);
        EXPECT_DOUBLE_EQ(session.Get_PcTmpsSncParPress(5), figures.shareAt8);
        EXPECT_DOUBLE_EQ(session.Get_PcTmpsSncParPress(6), figures.shareAt9);
        EXPECT_EQ(session.Get_AvLeakPressParPress(5), figures.leakAt8);
        EXPECT_EQ(session.Get_AvLimitLeakPressParPress(5), figures.limitAt8);
    }
    EXPECT_EQ(session.GetPressionmoyenneSeance(), 80);
    EXPECT_EQ(session.GetIndexByPressLevel(ObstructiveApnoeas, 3), 1U); // at 6 cmH2O, in the ramp
    EXPECT_EQ(session.GetIndexByPressLevelHR(ObstructiveApnoeas, 3), 0U);
    EXPECT_EQ(session.GetIndexByPressLevelBELOW_LEAK(ObstructiveHypopnoeas, 5), 0U);
    EXPECT_NEAR(session.GetIAH(), 60, 1e-9); // 9 events in 9 minutes, as the device counts
}

TEST_F(AutoSessionTest, CountsEventsWithAndWithoutCentralOnes)
{
    TherapySession described = tenMinutes();
    described.minutes[3].centralHypopnoeas = 2; // and one central apnoea
    auto session = decode<CKestoAutoSession>(described);
    const struct {
        bool apnoeas, hypopnoeas; // central ones left out
        unsigned central, all;
        double index;
    } cases[] = {{false, false, 3, 9, 60.0},
                 {true, false, 2, 8, 53.3},
                 {false, true, 1, 7, 46.7},
                 {true, true, 0, 6, 40.0},
                 {false, false, 3, 9, 60.0}};
    for (const auto &[apnoeas, hypopnoeas, central, all, index] : cases) {
        session.Update_Events_Counters(false, false, apnoeas, hypopnoeas);
        std::vector<std::uint32_t> counts;
        std::vector<double> indices;
        session.Get_AllEvents().Get_EventCountersAndIndex(counts, indices);
        ASSERT_EQ(counts.size(), 9U);
        EXPECT_EQ(counts[CentralEvents], central);
        EXPECT_EQ(counts[AllApnoeasHypopnoeas], all);
        EXPECT_DOUBLE_EQ(indices[AllApnoeasHypopnoeas], index);
    }
}

TEST_F(AutoSessionTest, MeansByHourOfValidMinutes)
{
    // 60 minutes at 8, 60 at 10 and 30 at 12 cmH2O; the mask was off in between.
    TherapySession described = steadySession({2024, 3, 5, 22, 0, 0}, 160, {.pressure = 80, .leak = 20});
    for (std::size_t i = 60; i < 160; ++i) {
        described.minutes[i].maskOn = i >= 70;
        described.minutes[i].pressure = i < 130 ? 100 : 120;
        described.minutes[i].leak = i < 130 ? 30 : 50;
    }
    const auto session = decode<CKestoAutoSession>(described);
    const int expected[][3] = {{0, 8, 20}, {1, 10, 30}, {2, 12, 50}, {3, 0, 0}, {24, -1, -1}};
    for (const auto &[hour, pressure, leak] : expected) {
        EXPECT_EQ(session.Get_PressionMoyHparH(static_cast<unsigned>(hour)), pressure) << hour;
        EXPECT_EQ(session.Get_LeaksMoyHparH(static_cast<unsigned>(hour)), leak) << hour;
    }

    const auto longest =
        decode<CKestoAutoSession>(steadySession({2024, 3, 5, 22, 0, 0}, 1500, {.pressure = 80}));
    EXPECT_EQ(longest.GetState(), SESSION_STATE::Ok);
    EXPECT_EQ(longest.Get_PressionMoyHparH(23), 8);
    EXPECT_EQ(longest.Get_nbPointByDurationDFilter(AllMinutes), 1500);
}

TEST_F(AutoSessionTest, MeanPressureBetweenTwoDates)
{
    const auto session = decode<CKestoAutoSession>(tenMinutes());
    const CMyOleDateTime start = session.GetDateTime();
    const auto minute = [&](int i) { return start + CMyOleDateTimeSpan(0, 0, i, 0); };
    const struct {
        int from, to;
        double pressure;
    } cases[] = {{-60, 60, 80}, {0, 2, 50},  {-60, 1, 40}, {8, 60, 100},
                 {3, 3, 0},     {20, 30, 0}, {-30, -20, 0}};
    for (const auto &[from, to, pressure] : cases)
        EXPECT_DOUBLE_EQ(session.GetAveragePressure(minute(from), minute(to)), pressure) << from << " " << to;
}

TEST(PressureLevels, BeginAndEndOutsideTheRangeOfDevices)
{
    for (const auto &[pressure, level] :
         {std::pair{0, 0U}, {39, 0U}, {40, 1U}, {44, 1U}, {45, 2U}, {200, 17U}, {201, 18U}, {255, 18U}})
        EXPECT_EQ(CKestoAutoSession::Get_Pressure_Table_Index(pressure), level) << pressure;
    const auto labels = CKestoAutoSession::Get_All_Pressure_Table_Index_Strings();
    ASSERT_EQ(labels.size(), COUNTERS::levels);
    EXPECT_EQ(labels[0] + labels[1] + labels[17] + labels[18], "<342020<");
}

} // namespace
