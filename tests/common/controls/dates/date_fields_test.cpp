#include "common/controls/dates/date_fields.h"
#include "tests/support/keys_and_clicks.h"

#include <QApplication>
#include <QCalendarWidget>
#include <QScreen>
#include <QVBoxLayout>
#include <gtest/gtest.h>

namespace
{

/// Enters the field as a person does, types, and goes on to the next one.
struct Entry {
    enum class By { Click, Tab, Selection };

    void type(QLineEdit &field, By way, const char *text)
    {
        if (way == By::Click)
            QTest::mouseClick(&field, Qt::LeftButton, {}, {8, field.height() / 2});
        else
            field.setFocus(way == By::Tab ? Qt::TabFocusReason : Qt::OtherFocusReason);
        if (way == By::Selection)
            field.selectAll();
        QTest::keyClicks(&field, text);
        next.setFocus(Qt::TabFocusReason);
    }

    Entry()
    {
        auto *layout = new QVBoxLayout(&window);
        for (QLineEdit *field : std::initializer_list<QLineEdit *>{&date, &time, &next})
            layout->addWidget(field);
        window.show();
        window.activateWindow();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&window));
        next.setFocus();
    }

    QWidget window;
    DateField date{"date"};
    TimeField time{"time"};
    QLineEdit next;
};

} // namespace

TEST(DateFields, TakeWhatIsTypedHoweverTheyWereEntered)
{
    const struct {
        const char *typed, *date; ///< as it stands there afterwards; empty: it is no date
    } dates[] = {{"01/06/2025", "01/06/2025"}, {"1.6.2025", "01/06/2025"}, {"01062025", "01/06/2025"},
                 {"31/06/2025", ""},           {"01/06/25", ""},           {"01/06/1999", ""}};
    const struct {
        const char *typed;
        bool twelveHours;
        const char *time;
    } times[] = {{"07:45", false, "07:45"},   {"7:45", false, "07:45"},
                 {"1945", false, "19:45"},    {"7:45", true, "07:45 PM"},
                 {"12:10", true, "12:10 PM"}, {"7:45 am", true, "07:45 AM"},
                 {"19:45", true, "07:45 PM"}, {"7:45 pm", false, "19:45"},
                 {"25:00", false, ""},        {"7", false, ""},
                 {"13:30 AM", true, ""}};
    for (const Entry::By way : {Entry::By::Click, Entry::By::Tab, Entry::By::Selection}) {
        for (const auto &[typed, expected] : dates) {
            Entry entry;
            entry.date.setDateRange({2025, 1, 1}, {2026, 12, 31});
            entry.date.setDate({2026, 12, 20});
            entry.type(entry.date, way, typed);
            EXPECT_EQ(entry.date.date().has_value(), *expected != 0) << typed;
            EXPECT_EQ(entry.date.text(), *expected ? expected : typed);
        }
        for (const auto &[typed, twelveHours, expected] : times) {
            Entry entry;
            entry.time.setTwelveHours(twelveHours);
            entry.time.setTime({20, 15});
            entry.type(entry.time, way, typed);
            EXPECT_EQ(entry.time.time().has_value(), *expected != 0) << typed;
            EXPECT_EQ(entry.time.text(), *expected ? expected : typed);
        }
    }
}

TEST(DateFields, StepWithinTheirLimits)
{
    Entry entry;
    entry.date.setDateRange({2025, 1, 1}, {2025, 2, 1});
    entry.date.setDate({2025, 1, 30});
    for (const auto &[key, expected] : {std::pair{Qt::Key_Up, "31/01/2025"},
                                        {Qt::Key_PageUp, "01/02/2025"},
                                        {Qt::Key_PageDown, "01/01/2025"},
                                        {Qt::Key_Down, "01/01/2025"}}) {
        QTest::keyClick(&entry.date, key);
        EXPECT_EQ(entry.date.text(), expected);
    }
    entry.time.setTime({23, 59});
    entry.time.setCursorPosition(0);
    QTest::keyClick(&entry.time, Qt::Key_Up);
    entry.time.setCursorPosition(4);
    QTest::keyClick(&entry.time, Qt::Key_Down);
    EXPECT_EQ(entry.time.text(), "00:58");
}

TEST(DateFields, OpenACalendarInTheProgramsLanguageWhollyOnTheScreen)
{
    QLocale::setDefault(QLocale::German);
    const QRect screen = QGuiApplication::primaryScreen()->availableGeometry();
    for (const QPoint &corner : {screen.topLeft(), screen.bottomRight() - QPoint(200, 100)}) {
        Entry entry;
        entry.window.move(corner);
        entry.date.actions().front()->trigger();
        QWidget *popup = QApplication::activePopupWidget();
        ASSERT_TRUE(popup);
        const QRect place = popup->geometry().translated(-2, -2); // without a screen it has a frame
        EXPECT_TRUE(screen.contains(place));
        EXPECT_FALSE(place.intersects({entry.date.mapToGlobal(QPoint()), entry.date.size()}));
        const auto *calendar = popup->findChild<QCalendarWidget *>();
        EXPECT_EQ(calendar->locale().language(), QLocale::English);
        EXPECT_EQ(calendar->firstDayOfWeek(), QLocale::system().firstDayOfWeek());
        popup->close();
    }
    QLocale::setDefault(QLocale::system());
}
