#include "common/foundation/values/clock.h"
#include "common/foundation/values/date_time.h"

#include <gtest/gtest.h>

#include <limits>

namespace
{

std::string shown(const CMyOleDateTime &date)
{
    return date.Format("%Y-%m-%d %H:%M:%S").toStdString();
}

CMyOleDateTime at(int year, int month, int day, int hour = 0, int minute = 0, int second = 0)
{
    return CMyOleDateTime(year, month, day, hour, minute, second);
}

} // namespace

TEST(DateTime, CountsDaysFromTheEndOf1899)
{
    const std::pair<double, const char *> cases[] = {
        {0, "1899-12-30 00:00:00"},  {0.25, "1899-12-30 06:00:00"},       {-1.25, "1899-12-29 06:00:00"},
        {-2, "1899-12-28 00:00:00"}, {45296.9375, "2024-01-05 22:30:00"}, {-657434, "0100-01-01 00:00:00"},
        {60, "1900-02-28 00:00:00"}, {61, "1900-03-01 00:00:00"},
    };
    for (const auto &[value, date] : cases) {
        const CMyOleDateTime read(value);
        const CMyOleDateTime::Fields f = read.fields();
        EXPECT_EQ(shown(read).substr(shown(read).size() - 14), std::string(date).substr(5));
        EXPECT_EQ(f.year, std::stoi(date));
        EXPECT_DOUBLE_EQ(at(f.year, f.month, f.day, f.hour, f.minute, f.second).value(), value) << date;
    }
    for (const double damaged : {1e300, -1e300, std::numeric_limits<double>::quiet_NaN()})
        EXPECT_EQ(CMyOleDateTime(damaged).GetYear(), -1);
    for (const CMyOleDateTime &date : {at(2023, 2, 29), at(2024, 13, 1), at(2024, 1, 1, 24), at(0, 0, 0)})
        EXPECT_EQ(date.GetStatus(), DateStatus::Invalid);
}

TEST(DateTime, ComparesBySecondsAndBySpansOfHalfASecond)
{
    const CMyOleDateTime date = at(2024, 1, 5, 10);
    const auto after = [&](double seconds) { return date + CMyOleDateTimeSpan::fromSeconds(seconds); };
    EXPECT_FALSE(after(0.4) == after(0.6));
    EXPECT_FALSE(after(0.4) != after(0.6));
    EXPECT_TRUE(date < after(1) && date <= date && after(1) >= date && date != after(1));

    const CMyOleDateTime null = CMyOleDateTime::null(), invalid = CMyOleDateTime::invalid();
    EXPECT_TRUE(null == invalid && null < date && !(null < invalid));
    EXPECT_TRUE(invalid != invalid);
    EXPECT_FALSE(null != null);
    EXPECT_FALSE(null.isSet() || invalid.isSet() || CMyOleDateTime().isSet());
}

TEST(DateTime, MovesByMonthsNightsAndSpans)
{
    const std::tuple<CMyOleDateTime, int, const char *> months[] = {
        {at(2024, 1, 31, 8), 1, "2024-02-29 08:00:00"}, {at(2023, 1, 30), 1, "2023-02-28 00:00:00"},
        {at(2023, 4, 30), 1, "2023-05-31 00:00:00"},    {at(2020, 1, 15), -13, "2018-12-15 00:00:00"},
        {at(2023, 3, 30), 1, "2023-04-30 00:00:00"},    {at(2024, 2, 29), 12, "2025-02-28 00:00:00"},
    };
    for (auto [date, count, expected] : months) {
        EXPECT_EQ(date.AddMonths(count), DateStatus::Valid);
        EXPECT_EQ(shown(date), expected);
    }
    EXPECT_EQ(shown(at(2024, 3, 3, 11, 59).GetNCDate()), "2024-03-02 00:00:00");
    EXPECT_EQ(shown(at(2024, 3, 3, 12).GetNCDate()), "2024-03-03 00:00:00");
    EXPECT_EQ(shown(at(2024, 3, 1, 0, 30).GetNCDate()), "2024-02-29 00:00:00");
    EXPECT_EQ(shown(at(1899, 12, 30, 6) - CMyOleDateTimeSpan(1, 12, 0, 0)), "1899-12-28 18:00:00");
    EXPECT_DOUBLE_EQ((at(1899, 12, 31) - at(1899, 12, 28, 18)).days(), 2.25);

    const std::pair<char, const char *> units[] = {
        {'M', "2024-05-06 07:08:00"}, {'H', "2024-05-06 07:00:00"}, {'d', "2024-05-06 00:00:00"},
        {'m', "2024-05-01 00:00:00"}, {'y', "2024-01-01 00:00:00"}, {'x', "2024-05-06 07:08:09"}};
    for (const auto &[unit, expected] : units)
        EXPECT_EQ(shown(at(2024, 5, 6, 7, 8, 9).GetTruncate(unit)), expected);
}

TEST(DateTime, SpansAreCutAfterHalfASecond)
{
    const std::pair<CMyOleDateTimeSpan, const char *> cases[] = {
        {CMyOleDateTimeSpan(1, 2, 3, 4), "1 d 02:03:04"},
        {CMyOleDateTimeSpan::fromSeconds(86399.7), "1 d 00:00:00"},
        {CMyOleDateTimeSpan::fromSeconds(86399.3), "0 d 23:59:59"},
        {CMyOleDateTimeSpan(1e300), "2147483647 d 00:00:00"},
    };
    for (const auto &[span, expected] : cases)
        EXPECT_EQ(span.Format("%D d %H:%M:%S").toStdString(), expected);
    CMyOleDateTimeSpan invalid;
    invalid.SetStatus(DateStatus::Invalid);
    EXPECT_FALSE(invalid == invalid);
    EXPECT_TRUE(CMyOleDateTimeSpan(1.0) == CMyOleDateTimeSpan::fromSeconds(86400.4));
}

TEST(DateTime, ReadsDeviceBuffersAndCompactTexts)
{
    const auto fromBuffer = [](const char *bytes, int kind) {
        CMyOleDateTime date;
        date.SetDateTimeFromBuffer(reinterpret_cast<const unsigned char *>(bytes), kind);
        return date;
    };
    EXPECT_EQ(shown(fromBuffer("240105223059", 12)), "2024-01-05 22:30:59");
    EXPECT_EQ(shown(fromBuffer("\0\x05\0\x01\0\x24\0\x22\0\x30\0\x59", 6)), "2024-01-05 22:30:59");
    EXPECT_EQ(shown(fromBuffer("\0\x05\0\x01\0\x24\0\x22\0\x30", 5)), "2024-01-05 22:30:00");
    EXPECT_EQ(fromBuffer("24010522305?", 12).GetStatus(), DateStatus::Invalid);

    const std::tuple<const char *, const char *, const char *> texts[] = {
        {"240105", "2230", "2024-01-05 22:30:00"},
        {"20000229", "223059", "2000-02-29 22:30:59"},
        {"20240230", "2230", ""},
        {"21000229", "2230", ""},
        {"240105", "2460", ""},
        {"2401", "2230", ""},
        {"24-1-5", "2230", ""}};
    for (const auto &[date, time, expected] : texts) {
        CMyOleDateTime read;
        const bool isDate = CDateTimeTools::StringToDateTime(date, time, read);
        EXPECT_EQ(isDate ? shown(read) : "", expected) << date << ' ' << time;
    }
    QString date = "old", time = "old";
    EXPECT_FALSE(CDateTimeTools::SplitDateTime("25.12.23 10:30:45", date, time));
    EXPECT_EQ(date + time, "oldold");
    EXPECT_TRUE(CDateTimeTools::SplitDateTime("25/12/23 10:30:45", date, time));
    EXPECT_EQ(date + ' ' + time, "231225 103045");
}

TEST(DateTime, IsShownInTheUsersForm)
{
    const CMyOleDateTime friday = at(2024, 1, 5, 22, 30, 59);
    constexpr unsigned short english = 1033, japanese = 1041;
    const std::pair<QString, const char *> cases[] = {
        {CMyOleDateTime::FormatDayMonthYear(5, 3, 24), "05/03/2024"},
        {friday.FormatDate(0, 0, english), "05/01/2024"},
        {friday.FormatDate(1, 0, english), "Friday 05/01/2024"},
        {friday.FormatDate(1, 1, japanese), "05/01/2024 (Fr)"},
        {friday.FormatDateTime(true), "05/01/2024 22:30:59"},
        {friday.FormatDateTime(false), "05/01/2024 - 22:30"},
        {friday.Format("%I %j %y %%"), "10 005 24 %"},
        {CMyOleDateTime::null().FormatDateTime(true), ""},
        {CMyOleDateTime::invalid().FormatDateTime(true), "Invalid DateTime"},
    };
    for (const auto &[text, expected] : cases)
        EXPECT_EQ(text.toStdString(), expected);
}

TEST(DateTime, MillisecondsCarryIntoTheDate)
{
    CMilliSecDateTime time(2024, 1, 1, 23, 59, 59, 1500);
    EXPECT_EQ(time.FormatFullCString(), "02/01/2024 - 00:0000 500ms");
    time.IncMilliSeconds(-501);
    EXPECT_EQ(time.FormatCString("%d %H:%M:%S", true), "01 23:59:59 999ms");
    EXPECT_TRUE(time < CMilliSecDateTime(2024, 1, 2, 0, 0, 0, 0));
}

TEST(Clock, StandsStillOnceItIsSet)
{
    Clock::set(at(2024, 3, 1, 12));
    int age = 0;
    EXPECT_TRUE(at(1980, 3, 1).GetAge(age));
    EXPECT_EQ(age, 44);
    EXPECT_TRUE(at(1980, 3, 2).GetAge(age));
    EXPECT_EQ(age, 43);
    EXPECT_FALSE(at(2024, 3, 2).GetAge(age));
    EXPECT_EQ(age, -1);
    Clock::sleep(std::chrono::hours(1));
    EXPECT_EQ(shown(Clock::now()), "2024-03-01 13:00:00");
    Clock::reset();
    EXPECT_GT(Clock::now(), at(2024, 6, 1));
}
