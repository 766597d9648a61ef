#include "gearbase/dialogs/device/clock_dialog.h"

#include "common/controls/dates/date_fields.h"
#include "common/foundation/values/clock.h"
#include "gearbase/dialogs/fields/month_calendar.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/worked_dialog.h"

#include <gtest/gtest.h>

namespace
{

class ClockDialog : public testing::Test
{
protected:
    ClockDialog() { Clock::set(now); }
    ~ClockDialog() override
    {
        Clock::reset();
        QLocale::setDefault(QLocale::system());
    }

    static TimeField &selectHour(SetHourDlg &dialog)
    {
        auto &time = control<TimeField>(dialog, "time");
        dialog.show();
        time.setFocus();
        time.setSelection(0, static_cast<int>(time.text().indexOf(':')));
        return time;
    }

    const CMyOleDateTime now{2024, 5, 6, 12, 7, 8};
};

TEST_F(ClockDialog, ATypedHourStaysInTheHalfDayShown)
{
    const struct {
        int hour;
        bool twelveHours;
        const char *shown, *typed;
        int result;
    } cases[] = {{0, true, "12:30 AM", "", 0},     {12, true, "12:30 PM", "", 12},
                 {1, true, "01:30 AM", "12", 0},   {12, true, "12:30 PM", "1", 13},
                 {15, true, "03:30 PM", "12", 12}, {0, false, "00:30", "12", 12},
                 {12, false, "12:30", "1", 1},     {5, true, "05:30 AM", "9", 9}};
    for (const auto &expected : cases) {
        SCOPED_TRACE(std::string(expected.shown) + " <- " + expected.typed);
        SetHourDlg dialog({2024, 3, 14, expected.hour, 30, 59}, expected.twelveHours);
        TimeField &time = selectHour(dialog);
        EXPECT_EQ(time.text(), expected.shown);
        QTest::keyClicks(&time, expected.typed);
        EXPECT_EQ(refusalOf(dialog), "");
        EXPECT_EQ(dialog.dateTime().Format("%d.%m.%Y %H:%M:%S").toStdString(),
                  formatText("14.03.2024 %02d:30:00", expected.result).toStdString());
    }
}

TEST_F(ClockDialog, RefusesAnIncompleteTimeAlsoAfterTheFocusHasLeftIt)
{
    SetHourDlg dialog({2024, 3, 14, 21, 30, 0}, false);
    TimeField &time = selectHour(dialog);
    QTest::keyClick(&time, Qt::Key_Delete);
    control(dialog, "ok").setFocus();
    EXPECT_EQ(refusalOf(dialog), "Incorrect Date/hour !");
    QTest::keyClicks(&selectHour(dialog), "19");
    click(dialog, "twelveHours");
    EXPECT_EQ(refusalOf(dialog), "");
    EXPECT_EQ(dialog.dateTime(), CMyOleDateTime(2024, 3, 14, 19, 30, 0));
    EXPECT_TRUE(dialog.getAMPM());
}

TEST_F(ClockDialog, FallsBackOnTheClockOfThePc)
{
    for (const CMyOleDateTime &preset : {CMyOleDateTime(),
                                         CMyOleDateTime::invalid(),
                                         CMyOleDateTime(1995, 12, 31, 1, 0, 0),
                                         {2096, 1, 1, 1, 0, 0}}) {
        SetHourDlg dialog(preset, false);
        dialog.accept();
        EXPECT_EQ(dialog.dateTime(), now.GetTruncate('M'));
    }
    for (const auto &[locale, twelveHours] : {std::pair{"en_US", true}, {"fr_FR", false}}) {
        QLocale::setDefault(QLocale(locale));
        const QString halfDay = twelveHours ? ' ' + QLocale::system().pmText() : QString();
        SetHourDlg dialog({2020, 1, 1, 0, 0, 0}, !twelveHours);
        EXPECT_EQ(control<QLabel>(dialog, "pcClock").text(), "06/05/2024 - 12:07" + halfDay);
        click(dialog, "takePcClock");
        EXPECT_EQ(dialog.result(), QDialog::Accepted);
        EXPECT_EQ(dialog.dateTime(), now);
        EXPECT_EQ(dialog.getAMPM(), twelveHours);
    }
}

TEST_F(ClockDialog, TheCalendarStopsAtItsEnds)
{
    Calendar calendar;
    const QDate first(1996, 1, 1), last(2095, 12, 31);
    for (const auto &[end, day, month] :
         {std::tuple{first, Qt::Key_Left, Qt::Key_PageUp}, {last, Qt::Key_Right, Qt::Key_PageDown}}) {
        calendar.SetDateProg(end);
        const QRect place = calendar.dayRect(end);
        QTest::keyClick(&calendar, day);
        QTest::keyClick(&calendar, month);
        EXPECT_EQ(calendar.GetDateProg(), end);
        EXPECT_EQ(calendar.dayRect(end), place);
    }
    click(calendar, "previousMonth");
    const QDate sunday(2095, 10, 2), monday(2095, 10, 3);
    QTest::mouseClick(&calendar, Qt::LeftButton, {}, calendar.dayRect(sunday).center());
    EXPECT_EQ(calendar.GetDateProg(), sunday);
    QTest::keyClick(&calendar, Qt::Key_Up);
    EXPECT_FALSE(calendar.dayRect({2095, 9, 25}).isEmpty()) << "the months follow the keys";

    calendar.setLocale(QLocale("en_US"));
    EXPECT_LT(calendar.dayRect(sunday).x(), calendar.dayRect(monday).x());
    calendar.setLocale(QLocale("fr_FR"));
    EXPECT_GT(calendar.dayRect(sunday).x(), calendar.dayRect(monday).x());
}

} // namespace
