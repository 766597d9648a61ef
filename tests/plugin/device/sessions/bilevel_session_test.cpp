#include "tests/plugin/device/sessions/described_sessions.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

namespace
{

class BilevelSessionTest : public testing::Test
{
protected:
    TestHome m_home;
};

TEST_F(BilevelSessionTest, StatisticsForEachFilter)
{
    const auto session = decode<CBrivoBilevelSession>(tenMinutes());
    const struct {
        double rate, spontaneous, volume;
        double shareAt15; // percent of the filter's minutes
    } expected[] = {
        {2738.0 / 154, 710.0 / 9, 480.0 / 9, 200.0 / 9}, // rates 12 12 15 15 20 20 20 20 20: squares by sum
        {2450.0 / 130, 610.0 / 7, 400.0 / 7, 200.0 / 7}, // without both 12
        {2194.0 / 122, 570.0 / 7, 380.0 / 7, 200.0 / 7}, // without a 12 and a 20
        {2050.0 / 110, 520.0 / 6, 340.0 / 6, 200.0 / 6},
    };
    for (std::size_t i = 0; i < std::size(expected); ++i) {
        SCOPED_TRACE(i);
        const auto &counters = session.Get_AllCounters()[i];
        EXPECT_DOUBLE_EQ(counters.RateAvg, expected[i].rate);
        EXPECT_DOUBLE_EQ(counters.SpontaneousAvg, expected[i].spontaneous);
        EXPECT_DOUBLE_EQ(counters.VolumeAvg, expected[i].volume);
        EXPECT_DOUBLE_EQ(counters.RateShare[11], expected[i].shareAt15);
    }
    EXPECT_EQ(session.GetMinSessionRR(), 12);
    EXPECT_EQ(session.GetMaxSessionRR(), 20);
    EXPECT_EQ(session.GetMinSessionVol(), 40);
    EXPECT_EQ(session.GetMaxSessionLeak(), 150);
    EXPECT_EQ(session.GetSessionLeak90(), 117);
    EXPECT_EQ(session.GetVolumeParFreq(16), 60);                               // at 20 breaths
    EXPECT_DOUBLE_EQ(session.Get_SessionPourcentageCyclesOverLimitLeak(), 70); // 50 and 90
}

TEST_F(BilevelSessionTest, ReadsSingleMinutes)
{
    const auto session = decode<CBrivoBilevelSession>(tenMinutes());
    EXPECT_EQ(session.GetSampleAOBS(2), 2);
    EXPECT_EQ(session.GetSampleAHEvents(2), 3);
    EXPECT_EQ(session.GetSampleMaskOFF(5), 32);
    EXPECT_EQ(session.GetSampleSettingsChange(6), 128);
    EXPECT_EQ(session.GetSampleRUNs(7), 2);
    EXPECT_EQ(session.GetSampleSNGs(7), 5);
    EXPECT_EQ(session.GetSampleRamp(0), 128);
    EXPECT_EQ(session.GetSampleLimitLeak(9), 117);
}

TEST_F(BilevelSessionTest, MinutesWithoutMaskDoNotMoveTheMeansByHour)
{
    // Ten minutes without mask, then 60 at 10 and 30 at 20 breaths.
    TherapySession described =
        steadySession({2024, 3, 5, 22, 0, 0}, 100, {.leak = 20, .breaths = 10, .spontaneous = 60});
    for (std::size_t i = 0; i < 10; ++i) {
        described.minutes[i].maskOn = false;
        described.minutes[i].breaths = 30;
        described.minutes[i].spontaneous = 0;
    }
    for (std::size_t i = 70; i < 100; ++i) {
        described.minutes[i].breaths = 20;
        described.minutes[i].spontaneous = 90;
        described.minutes[i].leak = 50;
    }
    const auto session = decode<CBrivoBilevelSession>(described);
    const int expected[][4] = {{0, 10, 60, 20}, {1, 20, 90, 50}, {2, 0, 0, 0}};
    for (const auto &[hour, rate, spontaneous, leak] : expected) {
        EXPECT_EQ(session.Get_FreqMoyHparH(static_cast<unsigned>(hour)), rate) << hour;
        EXPECT_EQ(session.Get_SpontCycHparH(static_cast<unsigned>(hour)), spontaneous) << hour;
        EXPECT_EQ(session.Get_LeaksMoyHparH(static_cast<unsigned>(hour)), leak) << hour;
    }
    const CMyOleDateTime change = session.GetDateTime() + CMyOleDateTimeSpan(0, 1, 10, 0);
    EXPECT_DOUBLE_EQ(session.GetAverageRespRate(change - CMyOleDateTimeSpan(0, 0, 10, 0),
                                                change + CMyOleDateTimeSpan(0, 0, 10, 0)),
                     500.0 / 30); // as many minutes at 10 as at 20: (100 + 400) / (10 + 20)
}

TEST_F(BilevelSessionTest, Texts)
{
    const std::pair<int, const char *> ratios[] = {
        {18, "--- (18%)"},   {19, "1/4.0 (19%)"}, {22, "1/3.5 (22%)"}, {24, "1/3.0 (24%)"},
        {27, "1/2.5 (27%)"}, {33, "1/2.0 (33%)"}, {37, "1/1.5 (37%)"}, {46, "1/1.0 (46%)"},
        {59, "1/0.5 (59%)"}, {74, "1/0.5 (74%)"}, {75, "--- (75%)"}};
    TherapySession described = tenMinutes();
    for (const auto &[share, expected] : ratios) {
        described.inspiratoryShare = share;
        EXPECT_EQ(decode<CBrivoBilevelSession>(described).Get_RatioIEMoyenSeanceString(), expected);
    }
    const auto session = decode<CBrivoBilevelSession>(described);
    EXPECT_EQ(session.Get_PressionmoyenneSeanceString(), "8.0 cmH2O");
    EXPECT_EQ(session.Get_FuiteMoyenneSeanceLMString(), "41 l/min"); // 0.69 l/s
    EXPECT_EQ(session.Get_FuiteMoyenneSeanceLSString(), "0.69 l/s");
    EXPECT_EQ(session.Get_PilotModeString(), "BPAP ST");
    QString row;
    session.GetSettings().GetSettingsValue(row, ":");
    EXPECT_EQ(row, "BPAP ST:5.0 / 15.0:Timed ramp:13min:4.0:disabled / Patient OFF");
    EXPECT_EQ(decode<CBrivoBilevelSession>(described, DeviceSettings{.backupRate = 0}).Get_PilotModeString(),
              "BPAP");
    EXPECT_EQ(decode<CBrivoBilevelSession>(described, DeviceSettings{.flags = 0}).Get_PilotModeString(),
              "CPAP");
}

TEST(RespiratoryRateLevels, BeginAndEndOutsideTheUsualRates)
{
    for (const auto &[rate, level] : {std::pair{0, 0U}, {4, 0U}, {5, 1U}, {30, 26U}, {31, 27U}, {255, 27U}})
        EXPECT_EQ(CBrivoBilevelSession::Get_Frequency_Table_Index(rate), level) << rate;
}

} // namespace
