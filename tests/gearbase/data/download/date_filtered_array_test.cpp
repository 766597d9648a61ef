#include "gearbase/data/download/date_filtered_array.h"
#include "tests/support/plain_device.h"

#include <gtest/gtest.h>

#include <random>

namespace
{

using Sessions = DateFilteredArray<CKestoBaseSession>;

const CMyOleDateTimeSpan oneSecond = CMyOleDateTimeSpan::fromSeconds(1);

/// Minutes after midnight of a fixed day.
CMyOleDateTime at(int minute, int second = 0)
{
    return CMyOleDateTime(2024, 3, 5, 0, 0, 0) + CMyOleDateTimeSpan(0, 0, minute, second);
}

struct Stretched {
    int start, minutes;
};

std::vector<int> starts(const std::vector<std::unique_ptr<CKestoBaseSession>> &sessions)
{
    std::vector<int> minutes;
    for (const auto &session : sessions)
        minutes.push_back(static_cast<int>((session->GetDateTime() - at(0)).GetTotalMinutes()));
    return minutes;
}

} // namespace

TEST(DateFilteredArray, NewerArrivalsReplaceWhatTheyOverlap)
{
    const struct {
        const char *name;
        std::vector<Stretched> sessions;
        int lastResult;
        std::vector<int> kept, rejected;
    } cases[] = {
        {"later", {{0, 60}, {100, 60}}, 1, {0, 100}, {}},
        {"earlier", {{100, 60}, {0, 60}}, 0, {0, 100}, {}},
        {"same twice", {{0, 60}, {0, 60}}, Sessions::Duplicate, {0}, {}},
        {"touching", {{0, 60}, {60, 60}}, 1, {0, 60}, {}},
        {"into the one before", {{0, 60}, {50, 60}}, Sessions::OthersRejected, {50}, {0}},
        {"into the one behind", {{50, 60}, {0, 60}}, Sessions::OthersRejected, {0}, {50}},
        {"over several",
         {{10, 10}, {30, 10}, {50, 10}, {0, 45}},
         Sessions::OthersRejected,
         {0, 50},
         {10, 30}},
        {"one before at most", {{0, 100}, {100, 10}, {105, 60}}, Sessions::OthersRejected, {0, 105}, {100}},
        {"same start, other length", {{0, 60}, {0, 30}}, Sessions::OthersRejected, {0}, {0}},
    };
    for (const auto &test : cases) {
        SCOPED_TRACE(test.name);
        Sessions sessions(oneSecond);
        int result = 0;
        for (const auto &[start, minutes] : test.sessions)
            result = sessions.Add(PlainSession(at(start), minutes));
        EXPECT_EQ(result, test.lastResult);
        EXPECT_EQ(starts(sessions.elements()), test.kept);
        EXPECT_EQ(starts(sessions.rejected()), test.rejected);
    }
}

TEST(DateFilteredArray, HandsBackWhatHasNoDate)
{
    Sessions sessions(oneSecond);
    std::unique_ptr<CKestoBaseSession> undated =
        std::make_unique<PlainSession>(CMyOleDateTime::invalid(), 60);
    EXPECT_EQ(sessions.Add(std::move(undated)), Sessions::NotStored);
    EXPECT_TRUE(undated);
    EXPECT_EQ(sessions.Add(std::unique_ptr<CKestoBaseSession>()), Sessions::NotStored);
    EXPECT_TRUE(sessions.IsEmpty());
}

TEST(DateFilteredArray, KeepsOrderAndLosesNothing)
{
    std::mt19937 random(1);
    Sessions sessions(oneSecond);
    int accepted = 0;
    for (int i = 0; i < 2000; ++i)
        accepted += sessions.Add(PlainSession(at(static_cast<int>(random() % 100000)),
                                              static_cast<int>(random() % 200), static_cast<unsigned>(i))) !=
                    Sessions::Duplicate;
    const auto &kept = sessions.elements();
    for (std::size_t i = 1; i < kept.size(); ++i) {
        ASSERT_LE(kept[i - 1]->GetDateTime(), kept[i]->GetDateTime());
        ASSERT_LE(kept[i - 1]->GetEndDateTime(), kept[i]->GetDateTime() + oneSecond);
    }
    EXPECT_EQ(static_cast<int>(kept.size()) + sessions.GetRejectedCount(), accepted);
}

TEST(DateFilteredArray, FindsRecordsByDate)
{
    DateFilteredArray<CKestoBaseSettings> settings;
    for (const int minute : {10, 20, 30}) {
        PlainSettings record;
        record.SetDate(at(minute));
        settings.Add(record);
    }
    const struct {
        int minute;
        bool acceptEarlier;
        int found;
    } cases[] = {{20, false, 1}, {25, false, -1}, {25, true, 1}, {5, true, -1}, {35, true, 2}, {10, true, 0}};
    for (const auto &[minute, acceptEarlier, found] : cases)
        EXPECT_EQ(settings.FindByDate(at(minute), acceptEarlier), found) << minute;
    EXPECT_EQ(settings.FindExactDate(at(30)), 2);
    EXPECT_EQ(settings.FindExactDate(at(30, 1)), -1);
}

TEST(DateFilteredArray, ShowsThePeriod)
{
    const auto day = [](int number) { return CMyOleDateTime(2024, 3, number, 0, 0, 0); };
    DateFilteredArray<CKestoBaseSettings> settings;
    for (const int number : {1, 5, 6, 9}) { // each on the evening of that day
        PlainSettings record;
        record.SetDate(day(number) + CMyOleDateTimeSpan(0, 22, 0, 0));
        settings.Add(record);
    }
    const struct {
        int from, to;
        bool includePrevious;
        int count, firstDay;
    } cases[] = {
        {5, 6, false, 2, 5}, {5, 6, true, 3, 1},  {7, 8, false, 0, 0},  {7, 8, true, 1, 6},
        {1, 9, true, 4, 1},  {9, 9, false, 1, 9}, {10, 20, true, 1, 9},
    };
    for (const auto &[from, to, includePrevious, count, firstDay] : cases) {
        SCOPED_TRACE(testing::Message() << from << " to " << to);
        EXPECT_EQ(settings.SetFilter(day(from), day(to), includePrevious), count);
        ASSERT_EQ(settings.GetViewCount(), count);
        if (count > 0) {
            EXPECT_EQ(settings.GetAt(0)->GetDateTime().GetDay(), firstDay);
            EXPECT_EQ(settings.FindExactDate(settings.GetAt(count - 1)->GetDateTime()), count - 1);
        }
        EXPECT_THROW(settings.GetAt(count), std::invalid_argument);
        EXPECT_THROW(settings.GetAt(-1), std::invalid_argument);
    }
    const DateFilteredArray<CKestoBaseSettings> copy = settings;
    EXPECT_EQ(copy.GetViewCount(), 1);

    PlainSettings added;
    added.SetDate(day(7));
    settings.Add(added);
    EXPECT_FALSE(settings.IsFilterActive());
    EXPECT_EQ(settings.GetViewCount(), 5);
}
