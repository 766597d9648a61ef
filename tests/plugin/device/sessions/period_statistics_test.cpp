#include "plugin/device/sessions/auto_period.h"
#include "plugin/device/sessions/bilevel_period.h"
#include "tests/plugin/device/sessions/described_sessions.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

#include <numeric>

namespace
{

using Sessions = std::vector<const CKestoBaseSession *>;
using Nights = std::vector<const CKestoAvgBaseSession *>;

template <typename Session>
using PeriodOf = std::conditional_t<isBilevelSession<Session>, CBrivoBilevelAvSession, CKestoAutoAvSession>;

template <typename Session>
PeriodOf<Session> nightOf(const Session &session)
{
    PeriodOf<Session> night;
    EXPECT_EQ(night.ProcessAverageSession(Sessions{&session}), 1);
    return night;
}

double sumOfShares(const CKestoAutoAvSession &period)
{
    const auto &shares = period.GetPressuresPercentageArray();
    return std::accumulate(shares.begin(), shares.end(), 0.0);
}

double sumOfShares(const CBrivoBilevelAvSession &period)
{
    const auto shares = period.GetRespRatesPercentageArray();
    return std::accumulate(shares.begin(), shares.end(), 0.0);
}

double meanLeak(const CKestoAutoAvSession &period)
{
    return period.GetLeakAvg();
}

double meanLeak(const CBrivoBilevelAvSession &period)
{
    return period.GetLeak();
}

template <typename Session>
class PeriodTest : public testing::Test
{
protected:
    using Period = PeriodOf<Session>;
    TestHome m_home;
};
using Families = testing::Types<CKestoAutoSession, CBrivoBilevelSession>;
TYPED_TEST_SUITE(PeriodTest, Families);

TYPED_TEST(PeriodTest, NightAndPeriodOfOneSessionAgreeForEveryFilter)
{
    const auto session = decode<TypeParam>(tenMinutes());
    const auto night = nightOf(session);
    typename TestFixture::Period period;
    ASSERT_EQ(period.ProcessAverageSession(Nights{&night}), 1);
    // Auto-CPAP devices count the apnoea in the ramp, too, unless the ramp is left out.
    const unsigned overLimit[] = {4, 3, 4, 4};
    for (auto statistics : {night, period})
        for (int i = 0; i < DurationFilterCount; ++i) {
            SCOPED_TRACE(i);
            const ExpectedEvents &expected = expectedEvents[i];
            statistics.Update_Events_Counters(i & 1, i & 2, false, false);
            std::vector<std::uint32_t> counts;
            std::vector<double> indices;
            statistics.Get_EventCountersAndIndex(counts, indices);
            ASSERT_EQ(counts.size(), 9U);
            EXPECT_EQ(counts[ObstructiveEvents], expected.obstructive);
            EXPECT_EQ(counts[AllApnoeasHypopnoeas], expected.obstructive + expected.central);
            EXPECT_DOUBLE_EQ(indices[AllApnoeasHypopnoeas], expected.index);

            double pressure = 0, leak = 0;
            statistics.ProcessPercentiles(50, 90, pressure, leak);
            EXPECT_EQ(leak, expected.leak90);
            EXPECT_EQ(static_cast<int>(statistics.Get_Current_Index_Denominator()), expected.minutes);
            EXPECT_NEAR(meanLeak(statistics), expected.meanLeak, 1e-9);
            EXPECT_NEAR(sumOfShares(statistics), 100, 1e-9);
            EXPECT_NEAR(statistics.GetLeakOverflowPct(), expected.overLimitPercent, 1e-9);
            EXPECT_EQ(statistics.Get_AH_OVLK(), isBilevelSession<TypeParam> ? 3 : overLimit[i]);

            // Whatever the filter
            EXPECT_NEAR(statistics.GetLeakOverflowPctOnAllAnalysisDuration(), 200.0 / 9, 1e-9);
            EXPECT_EQ(statistics.GetUsageUnderLimitLeak(), CMyOleDateTimeSpan(0, 0, 7, 0));
            EXPECT_EQ(statistics.GetAverageTimeInRamp(), CMyOleDateTimeSpan(0, 0, 2, 0));
            EXPECT_EQ(statistics.GetINFO1Duration(), CMyOleDateTimeSpan(0, 0, 1, 0));
            EXPECT_DOUBLE_EQ(statistics.Get_AverageDurationApnea(), 45.0 / 3);
            EXPECT_DOUBLE_EQ(statistics.Get_AverageDurationApneaIncludingRampe(), 60.0 / 4);
            EXPECT_DOUBLE_EQ(statistics.Get_AverageDurationHypopnea(), 48.0 / 4);
            EXPECT_EQ(statistics.GetSettingsChanges(), 1U);
            EXPECT_EQ(statistics.GetSessionPtrAt(0), &session);
        }
    EXPECT_THROW(period.GetSessionPtrAt(1), std::invalid_argument);
    EXPECT_EQ(period.Get_Event_OverLimitLeak(9), 0U);
}

TYPED_TEST(PeriodTest, NightsWeighByTheirMinutes)
{
    const auto first = decode<TypeParam>(tenMinutes());
    const auto second =
        decode<TypeParam>(steadySession({2024, 3, 7, 22, 0, 0}, 20, {.pressure = 100, .leak = 10}));
    const auto earlier = nightOf(first), later = nightOf(second);
    typename TestFixture::Period period;
    ASSERT_EQ(period.ProcessAverageSession(Nights{&later, nullptr, &earlier}), 1);
    EXPECT_EQ(period.GetDateTime(), first.GetDateTime());
    EXPECT_EQ(period.GetSessionCount(), 2);
    EXPECT_EQ(period.GetLastSessionPtr(), &first);
    EXPECT_EQ(period.GetGlobalDuration(), CMyOleDateTimeSpan(0, 0, 30, 0));
    EXPECT_EQ(period.GetMinGlobalDuration(), CMyOleDateTimeSpan(0, 0, 10, 0));
    EXPECT_EQ(period.GetMaxUsageDuration(), CMyOleDateTimeSpan(0, 0, 20, 0));
    EXPECT_NEAR(meanLeak(period), (617.0 + 20 * 10) / 29, 1e-9);
    EXPECT_NEAR(sumOfShares(period), 100, 1e-9);
    EXPECT_EQ(period.GetMinLeak(), 10);
    EXPECT_EQ(period.GetMaxLeak(), 150);
    EXPECT_EQ(period.GetLeakOverLLKByUtilDayInMin(2), 1U);
    EXPECT_EQ(period.GetLeakOverLLKByUtilDayInMin(0), 2U);
}

TYPED_TEST(PeriodTest, NightRunsFromNoonToNoon)
{
    const TherapyMinute minute;
    const auto before = decode<TypeParam>(steadySession({2024, 3, 5, 11, 59, 59}, 10, minute));
    const auto noon = decode<TypeParam>(steadySession({2024, 3, 5, 12, 0, 0}, 239, minute));
    const auto lastSecond = decode<TypeParam>(steadySession({2024, 3, 6, 11, 59, 59}, 240, minute));
    const auto nextNoon = decode<TypeParam>(steadySession({2024, 3, 6, 12, 0, 0}, 10, minute));
    const Sessions all{&before, &noon, &lastSecond, &nextNoon};
    const CMyOleDateTime from(2024, 3, 5, 12, 0, 0);
    const CMyOleDateTime to = from + CMyOleDateTimeSpan(0.999988425925926);

    typename TestFixture::Period night;
    ASSERT_EQ(night.ProcessAverageSession(all, from, to), 1);
    EXPECT_EQ(night.GetSessionCount(), 2);
    EXPECT_EQ(night.GetDateTime(), from);
    EXPECT_EQ(night.GetMaxGlobalDuration(), CMyOleDateTimeSpan(0, 23, 59, 59));
    const unsigned sessionsByHours[][2] = {{0, 0}, {1, 2}, {3, 2}, {4, 1}, {5, 0}, {24, 0}};
    for (const auto &[hours, count] : sessionsByHours)
        EXPECT_EQ(night.GetDaysMinUsageDuration(hours), count) << hours;

    EXPECT_EQ(night.ProcessAverageSession(all, to, from), 0);
    EXPECT_EQ(night.GetSessionCount(), 2) << "nothing changed";

    typename TestFixture::Period period;
    EXPECT_EQ(period.ProcessAverageSession(Nights{&night}, from + CMyOleDateTimeSpan(1.0), to), 0);
    EXPECT_EQ(period.ProcessAverageSession(Nights{&night}, from, to), 1);
    EXPECT_EQ(period.GetDaysMinUsageDuration(7), 1U) << "239 and 240 minutes in one night";
    EXPECT_EQ(period.GetDaysMinUsageDuration(8), 0U);
}

TYPED_TEST(PeriodTest, NothingOfTheFamilyGivesEmptyStatistics)
{
    const auto own = decode<TypeParam>(tenMinutes());
    const CKestoAutoSession autoSession;
    const CBrivoBilevelSession bilevelSession;
    const CKestoBaseSession *foreign = &autoSession;
    if constexpr (!isBilevelSession<TypeParam>)
        foreign = &bilevelSession;

    auto night = nightOf(own);
    for (const Sessions &sessions : {Sessions{}, Sessions{foreign, &own}, Sessions{nullptr, &own}}) {
        EXPECT_EQ(night.ProcessAverageSession(sessions), 0);
        EXPECT_EQ(night.GetSessionCount(), 0);
        EXPECT_EQ(night.GetMaxLeak(), -256);
        EXPECT_EQ(night.GetLeakOverflowPct(), 0);
        EXPECT_EQ(night.Get_AH_OVLK(), 0U);
    }
    EXPECT_EQ(night.ProcessAverageSession(Sessions{&own, foreign}), 1);
    EXPECT_EQ(night.GetSessionCount(), 1);
}

class AutoPeriodTest : public testing::Test
{
protected:
    TestHome m_home;
};

TEST_F(AutoPeriodTest, PressuresOfNightsInBothModes)
{
    const auto automatic =
        decode<CKestoAutoSession>(tenMinutes(), DeviceSettings{.minimum = 50, .maximum = 140});
    const auto constant =
        decode<CKestoAutoSession>(steadySession({2024, 3, 6, 22, 0, 0}, 20, {.pressure = 100, .leak = 10}),
                                  DeviceSettings{.pressure = 160, .mode = 0});
    const auto first = nightOf(automatic), second = nightOf(constant);
    CKestoAutoAvSession period;
    ASSERT_EQ(period.ProcessAverageSession(Nights{&first, &second}), 1);
    EXPECT_EQ(period.GetMinSetPressure(), 50);
    EXPECT_EQ(period.GetMaxSetPressure(), 160);
    EXPECT_NEAR(period.GetPressureAvg(), (720.0 + 2000) / 29, 1e-9);
    EXPECT_EQ(period.GetMinPressure(), 40);

    // Without the ramp: 3 minutes at 8, 2 at 9 and 2 + 20 at 10 cmH2O.
    period.Set_DurationFilter(true, false);
    EXPECT_NEAR(period.GetPressureAvg(), (620.0 + 2000) / 27, 1e-9);
    EXPECT_EQ(period.GetMinPressure(), 80);
    EXPECT_NEAR(period.GetPressuresPercentageArray()[5], 300.0 / 27, 1e-9);
    EXPECT_NEAR(period.GetPressuresPercentageArray()[7], 2200.0 / 27, 1e-9);
    EXPECT_NEAR(period.GetAvLeakPressPerPressArray()[7], (2 * 75 + 20 * 10) / 22.0, 1e-9);
    EXPECT_NEAR(period.GetAvgLimitLeakPerPressArray()[7], 125, 1e-9);
    EXPECT_EQ(period.GetIndexEvtByPressureArray()[ObstructiveHypopnoeas][5], 3U);
    double pressure = 0, leak = 0;
    period.ProcessPercentiles(10, 50, pressure, leak);
    EXPECT_EQ(pressure, 80); // 10 % of 27 is 2
    EXPECT_EQ(leak, 10);

    period.Update_Events_Counters(false, false, true, true);
    std::vector<std::uint32_t> counts;
    std::vector<double> indices;
    period.Get_EventCountersAndIndex(counts, indices);
    EXPECT_EQ(counts[AllApnoeasHypopnoeas], 6U) << "obstructive ones only";
}

class BilevelPeriodTest : public testing::Test
{
protected:
    TestHome m_home;
};

TEST_F(BilevelPeriodTest, RatesOfTwoNights)
{
    const auto slow = decode<CBrivoBilevelSession>(
        steadySession({2024, 3, 5, 22, 0, 0}, 10,
                      {.inRamp = true, .breaths = 10, .spontaneous = 60, .volume = 40}),
        DeviceSettings{.backupRate = 120});
    const auto fast = decode<CBrivoBilevelSession>(
        steadySession({2024, 3, 6, 22, 0, 0}, 30, {.breaths = 20, .spontaneous = 80, .volume = 60}));
    const auto first = nightOf(slow), second = nightOf(fast);
    CBrivoBilevelAvSession period;
    ASSERT_EQ(period.ProcessAverageSession(Nights{&first, &second}), 1);
    EXPECT_NEAR(period.GetAvgRespRate(), 500.0 / 30, 1e-9); // (10 x 10 + 20 x 20) / (10 + 20)
    EXPECT_EQ(period.GetMinRespRate(), 10);
    EXPECT_EQ(period.GetMaxRespRate(), 20);
    EXPECT_NEAR(period.GetPercentageCycle(), 75, 1e-9); // (10 x 60 + 30 x 80) / 40
    EXPECT_NEAR(period.GetAvgVolum(), 55, 1e-9);
    EXPECT_NEAR(period.GetRespRatesPercentageArray()[6], 25, 1e-9);
    EXPECT_NEAR(period.GetAvgVolumPerRespRate()[16], 60, 1e-9);

    for (const bool excludeRamp : {false, true}) {
        period.Set_DurationFilter(excludeRamp, excludeRamp);
        EXPECT_EQ(period.GetMinBackupRespRate(), 100);
        EXPECT_EQ(period.GetMaxBackupRespRate(), 120);
    }
    EXPECT_NEAR(period.GetAvgRespRate(), 20, 1e-9);
    double pressure = -1, leak = 0;
    period.ProcessPercentiles(90, 90, pressure, leak);
    EXPECT_EQ(pressure, -1) << "left to the caller";
    EXPECT_EQ(leak, 30);
    EXPECT_EQ(CBrivoBilevelAvSession().GetMinBackupRespRate(), -1);
}

} // namespace
