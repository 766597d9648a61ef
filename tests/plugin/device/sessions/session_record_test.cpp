#include "tests/plugin/device/sessions/described_sessions.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

namespace
{

/// What the records of both families have in common.
template <typename Session>
class DeviceSessionTest : public testing::Test
{
protected:
    static constexpr bool bilevel = isBilevelSession<Session>;
    TestHome m_home;
};
using Families = testing::Types<CKestoAutoSession, CBrivoBilevelSession>;
TYPED_TEST_SUITE(DeviceSessionTest, Families);

TYPED_TEST(DeviceSessionTest, ReadsTimesAndCountersOfTheHeader)
{
    const TherapySession described = tenMinutes();
    const auto session = decode<TypeParam>(described);

    EXPECT_EQ(session.GetState(), SESSION_STATE::Ok);
    EXPECT_EQ(session.GetNumber(), 7U);
    EXPECT_EQ(session.GetDateTime(), CMyOleDateTime(2024, 3, 5, 23, 58, 0));
    EXPECT_EQ(session.GetNCDate(), CMyOleDateTime(2024, 3, 5, 0, 0, 0));
    EXPECT_EQ(session.GetGlobalDuration(), CMyOleDateTimeSpan(0, 0, 10, 0));
    EXPECT_EQ(session.GetRealGlobalDuration(), CMyOleDateTimeSpan(0, 0, 9, 30));
    EXPECT_EQ(session.GetUsageDuration(), CMyOleDateTimeSpan(0, 0, 9, 0));
    EXPECT_EQ(session.GetPreviousSessionPointer(), 0x123456U);
    EXPECT_EQ(TypeParam::ExtractPreviousPointer(recordOf<TypeParam>(described)), 0x123456U);
    EXPECT_EQ(session.GetTimeInRampe(), 2U);
    EXPECT_EQ(session.GetTempsEnInfo01(), 1U);
    EXPECT_EQ(session.GetNombrePauseSncObs(), 4U); // the device counts without the mask, too
    EXPECT_EQ(session.GetNombreHypopneeSncObs(), 3U);
    EXPECT_EQ(session.GetNombreRunSnc(), 2U);
    EXPECT_EQ(session.GetSecondInApneaCounter(), 45U); // outside the ramp
    EXPECT_EQ(session.GetSecondInApneaCounterJustInRampe(), 15U);
    EXPECT_EQ(session.GetSecondInHypopneaCounter(), 48U);
    EXPECT_EQ(session.GetFuitemoyenneSeance(), 69); // 617 / 9
    ASSERT_EQ(session.GetDatesChangeSettingsCount(), 1U);
    EXPECT_EQ(session.GetArrayDatesChangeSettings().front(), CMyOleDateTime(2024, 3, 6, 0, 5, 0));

    const SessionRecord record(described, {}, this->bilevel);
    EXPECT_EQ(session.GetData(), record.stored(0x123456)) << "as the device's memory holds it";
}

TYPED_TEST(DeviceSessionTest, CountsTheMinutesThatEachFilterKeeps)
{
    const auto session = decode<TypeParam>(tenMinutes());
    for (int i = 0; i < DurationFilterCount; ++i) {
        SCOPED_TRACE(i);
        const auto filter = static_cast<DURATION_FILTER>(i);
        const ExpectedEvents &expected = expectedEvents[i];
        EXPECT_EQ(session.Get_nbPointByDurationDFilter(filter), expected.minutes);
        EXPECT_DOUBLE_EQ(session.Get_FuiteMoyenneSeance(filter), expected.meanLeak);
        EXPECT_EQ(session.Get_AllEvents().Get_EventsByZone(ObstructiveEvents, filter), expected.obstructive);
        EXPECT_EQ(session.Get_AllEvents().Get_EventsByZone(CentralEvents, filter), expected.central);
    }
    EXPECT_EQ(session.GetLeakOverflowCount(AllMinutes), 2);
    EXPECT_EQ(session.Get_Events_OverLimitLeak(ObstructiveHypopnoeas), 3U);
    EXPECT_EQ(session.Get_Events_InRampAndOverLimitLeak(ObstructiveApnoeas), 1U);
    EXPECT_THROW(session.Get_MinutesByLeak(AllMinutes, 256), std::invalid_argument);
}

TYPED_TEST(DeviceSessionTest, TakesTheMasksOwnLeakOff)
{
    // A mask of 30 l/min loses 50 / sqrt(120) x sqrt(100) = 46 at 10 cmH2O; the limit of 125 becomes 79.
    const TherapyMinute minute{.pressure = 100};
    TherapySession described = steadySession({2024, 3, 5, 22, 0, 0}, 4, minute);
    described.minutes[0].leak = 40;
    described.minutes[1].leak = 100;
    described.minutes[2].leak = 125;
    described.minutes[3].maskOn = false;
    const auto session = decode<TypeParam>(described, DeviceSettings{.maskLeak = 0x40 | 30});

    const unsigned leaks = this->bilevel ? 2 : 1, limits = this->bilevel ? 8 : 6;
    EXPECT_EQ(session.GetCurveData(leaks, 0), 0);
    EXPECT_EQ(session.GetCurveData(leaks, 1), 54);
    EXPECT_EQ(session.GetCurveData(leaks, 2), 79);
    EXPECT_EQ(session.GetCurveData(leaks, 3), 255);
    EXPECT_EQ(session.GetCurveData(limits, 0), 79);
    EXPECT_EQ(session.GetCurveData(limits + 1, 0), 0);
    EXPECT_EQ(session.GetCurveData(leaks, 4), 0);
    EXPECT_EQ(session.GetLeakOverflowCount(AllMinutes), 1);
    EXPECT_EQ(session.GetFuitemoyenneSeance(), 44); // (0 + 54 + 79) / 3
}

TYPED_TEST(DeviceSessionTest, SessionInProgressHasNoSum)
{
    const TherapySession described = tenMinutes();
    const SessionRecord record(described, {}, this->bilevel);
    const auto session = decode<TypeParam>(record.runningHeader(0) + record.minutes(), 7, 60);
    EXPECT_EQ(session.GetState(), SESSION_STATE::Empty);
    EXPECT_EQ(session.GetRealGlobalDuration(), CMyOleDateTimeSpan(0, 0, 10, 30));
    EXPECT_EQ(session.GetPressionmoyenneSeance(), 80);
    EXPECT_EQ(session.GetLeakSampleSumSnc(), 617U);
    EXPECT_EQ(session.Get_nbPointByDurationDFilter(AllMinutes), 9);
    EXPECT_TRUE(session.GetData().isEmpty());
}

TYPED_TEST(DeviceSessionTest, DamagedRecordsTellSo)
{
    const QByteArray record = recordOf<TypeParam>(tenMinutes());
    const auto damaged = [&](qsizetype at, char value) {
        QByteArray bytes = record;
        bytes[at] = value;
        return bytes;
    };
    const auto countAt = static_cast<qsizetype>(TypeParam::GetOneMinCurveIndex());
    const struct {
        const char *name;
        QByteArray record;
        SESSION_STATE state;
        int minutes;
    } cases[] = {
        {"intact", record, SESSION_STATE::Ok, 9},
        {"more behind it", record + QByteArray(100, '\x55'), SESSION_STATE::Ok, 9},
        {"wrong sum", damaged(record.size() - 1, '\x11'), SESSION_STATE::ChecksumError, 9},
        {"more minutes than the duration", damaged(countAt + 1, 11), SESSION_STATE::InvalidData, 0},
        {"65,290 minutes, more than the record", damaged(countAt, '\xFF'), SESSION_STATE::InvalidData, 0},
    };
    for (const auto &[name, bytes, state, minutes] : cases) {
        SCOPED_TRACE(name);
        const auto session = decode<TypeParam>(bytes);
        EXPECT_EQ(session.GetState(), state);
        EXPECT_EQ(session.Get_nbPointByDurationDFilter(AllMinutes), minutes);
        EXPECT_EQ(session.GetData().isEmpty(), state != SESSION_STATE::Ok);
    }
    for (qsizetype size = 0; size < record.size(); ++size)
        EXPECT_EQ(decode<TypeParam>(QByteArray(record.constData(), size)).GetState(),
                  SESSION_STATE::InvalidData)
            << size;

    const auto headerAlone = decode<TypeParam>(record, 0);
    EXPECT_EQ(headerAlone.GetState(), SESSION_STATE::Empty);
    EXPECT_EQ(headerAlone.GetNombreRunSnc(), 2U);
    EXPECT_EQ(headerAlone.GetCurveData(0, 0), 0);
}

TYPED_TEST(DeviceSessionTest, InvalidDateWithARightSumIsInvalidData)
{
    TherapySession described = tenMinutes();
    described.start.month = 0;
    const auto session = decode<TypeParam>(described);
    EXPECT_EQ(session.GetState(), SESSION_STATE::InvalidData);
    EXPECT_FALSE(session.GetDateTime().isValid());
    EXPECT_TRUE(session.GetData().isEmpty());
}

TYPED_TEST(DeviceSessionTest, ComparesTheContent)
{
    const auto session = decode<TypeParam>(tenMinutes());
    EXPECT_TRUE(session.IsContentEqual(*session.clone()));
    const auto otherSettings = decode<TypeParam>(tenMinutes(), DeviceSettings{.pressure = 90});
    EXPECT_FALSE(session.IsContentEqual(otherSettings));
    EXPECT_FALSE(session.IsContentEqual(decode<TypeParam>(recordOf<TypeParam>(tenMinutes()), 8)));
    EXPECT_FALSE(session.IsContentEqual(CKestoAutoSession()));
    EXPECT_FALSE(session.IsContentEqual(CBrivoBilevelSession()));
}

} // namespace
