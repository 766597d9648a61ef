#include "common/controls/dates/marked_calendar.h"
#include "common/foundation/values/clock.h"
#include "tests/support/keys_and_clicks.h"

#include <QSignalSpy>
#include <QToolButton>
#include <gtest/gtest.h>

namespace
{

class Calendar : public testing::Test
{
protected:
    Calendar() { Clock::set(CMyOleDateTime(2026, 1, 31, 12, 0, 0)); }
    ~Calendar() override { Clock::reset(); }

    static void press(CSmartCalendar &calendar, const char *button, int times = 1)
    {
        for (int i = 0; i < times; ++i)
            calendar.findChild<QToolButton *>(button)->click();
    }
    static QString shown(const CSmartCalendar &calendar)
    {
        return calendar.GetSelectedDate().Format("%d/%m/%Y");
    }
};

TEST_F(Calendar, StepsToDaysThatExistWithinFiveYears)
{
    CSmartCalendar calendar;
    press(calendar, "nextMonth");
    EXPECT_EQ(shown(calendar), "28/02/2026");
    press(calendar, "previousMonth", 61);
    EXPECT_EQ(shown(calendar), "28/01/2021");
    EXPECT_TRUE(calendar.findChild<QToolButton *>("previousMonth")->isHidden());
    press(calendar, "nextMonth", 131);
    EXPECT_EQ(shown(calendar), "28/12/2031");
    EXPECT_TRUE(calendar.findChild<QToolButton *>("nextMonth")->isHidden());
}

TEST_F(Calendar, JumpsToMarksInOtherMonths)
{
    CSmartCalendar calendar;
    for (int i = 0; i < 5; ++i)
        EXPECT_TRUE(calendar.AddSymbolType("notes"));
    EXPECT_FALSE(calendar.AddSymbolType("notes"));
    EXPECT_FALSE(calendar.AddSymbolPos(5, Clock::now()));
    for (const auto &[type, month, day] : {std::tuple(0, 1, 5), std::tuple(1, 3, 9), std::tuple(2, 3, 2)})
        calendar.AddSymbolPos(type, CMyOleDateTime(2026, month, day, 8, 0, 0));
    press(calendar, "previousMark");
    EXPECT_EQ(shown(calendar), "31/01/2026");
    press(calendar, "nextMark");
    EXPECT_EQ(shown(calendar), "02/03/2026");
    press(calendar, "previousMark");
    EXPECT_EQ(shown(calendar), "05/01/2026");
    calendar.CleanRemindersPos();
    press(calendar, "nextMark");
    EXPECT_EQ(shown(calendar), "05/01/2026");
}

TEST_F(Calendar, SelectsByMouseAndKey)
{
    CSmartCalendar calendar;
    QSignalSpy selected(&calendar, &CSmartCalendar::dateSelected);
    // January 2026 starts on a Thursday: its first Monday is the 5th, in the second row.
    QTest::mouseClick(&calendar, Qt::LeftButton, {}, {30, 100});
    EXPECT_EQ(shown(calendar), "05/01/2026");
    QTest::mouseClick(&calendar, Qt::LeftButton, {}, {30, 75});
    EXPECT_EQ(selected.size(), 1);
    for (const auto &[key, day] :
         {std::pair(Qt::Key_Right, "06/01/2026"), std::pair(Qt::Key_Up, "30/12/2025"),
          std::pair(Qt::Key_PageDown, "30/01/2026")}) {
        QTest::keyClick(&calendar, key);
        EXPECT_EQ(shown(calendar), day);
    }
}

} // namespace
