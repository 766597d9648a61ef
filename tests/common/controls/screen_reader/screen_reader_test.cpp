#include "common/controls/screen_reader/screen_reader.h"

#include "common/controls/dates/marked_calendar.h"
#include "common/controls/lists/paged_list.h"
#include "common/controls/widgets/alphabet_bar.h"
#include "common/controls/widgets/labelled_slider.h"
#include "tests/support/keys_and_clicks.h"

#include <QAccessible>
#include <QApplication>
#include <QComboBox>
#include <QDialog>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QRadioButton>
#include <gtest/gtest.h>

namespace
{

class ScreenReader : public testing::Test
{
protected:
    static void SetUpTestSuite()
    {
        setUpScreenReader();
        QAccessible::setActive(true);
    }
    static void TearDownTestSuite() { QAccessible::setActive(false); }

    static QAccessibleInterface &heard(QWidget &control)
    {
        return *QAccessible::queryAccessibleInterface(&control);
    }
    static std::string itemOf(QWidget &control, int item)
    {
        return heard(control).child(item)->text(QAccessible::Name).toStdString();
    }
};

template <typename Widget, typename... Arguments>
Widget *put(QWidget &area, const QRect &place, Arguments... arguments)
{
    auto *widget = new Widget(arguments..., &area);
    widget->setGeometry(place);
    return widget;
}

TEST_F(ScreenReader, FindsANameForEveryControl)
{
    QDialog dialog;
    dialog.setWindowTitle("Prescription");
    dialog.resize(400, 500);
    auto *caption = put<QLabel>(dialog, {0, 0, 80, 20}, "&Speed\n(km/h)");
    auto *beside = put<QLineEdit>(dialog, {88, 0, 92, 20});
    put<QLabel>(dialog, {190, 0, 20, 20}, "30"); // the value of something else
    auto *chosen = put<QComboBox>(dialog, {220, 0, 80, 20});
    chosen->addItem("fast");
    put<QRadioButton>(dialog, {0, 40, 80, 20}, "from");
    auto *afterChoice = put<QLineEdit>(dialog, {90, 40, 80, 20});
    put<QLabel>(dialog, {0, 80, 80, 20}, "Errors");
    auto *below = put<QListWidget>(dialog, {0, 105, 200, 60});
    auto *picture = put<QPushButton>(dialog, {0, 200, 30, 20}, "...");
    picture->setToolTip("Choose a mask");
    auto *group = put<QGroupBox>(dialog, {0, 300, 200, 60}, "AHI");
    put<QLabel>(*group, {10, 20, 20, 20}, "<=");
    auto *inGroup = put<QLineEdit>(*group, {40, 20, 80, 20});
    auto *unnamed = put<QLineEdit>(dialog, {0, 22, 80, 15}); // the label above it is that of another
    auto *own = put<QPushButton>(dialog, {100, 450, 80, 20}, "&Send\nall");
    dialog.show();

    const std::pair<QWidget *, const char *> names[] = {
        {beside, "Speed (km/h)"}, {afterChoice, "from"},     {below, "Errors"}, {picture, "Choose a mask"},
        {inGroup, "AHI <="},      {unnamed, "Prescription"}, {own, "Send all"}};
    for (const auto &[control, name] : names)
        EXPECT_EQ(heard(*control).text(QAccessible::Name), name);
    EXPECT_EQ(heard(*chosen).text(QAccessible::Name), "fast");
    EXPECT_EQ(heard(*chosen).text(QAccessible::Description), "Speed (km/h)");

    caption->setText("Pressure");
    own->setText("Sent");
    QApplication::setActiveWindow(&dialog);
    own->setFocus();
    beside->setFocus();
    EXPECT_EQ(heard(*beside).text(QAccessible::Name), "Pressure");
    EXPECT_EQ(heard(*own).text(QAccessible::Name), "Sent");
}

TEST_F(ScreenReader, HearsTheRowsOfThePage)
{
    CSmartList2Ctrl list({{"Name", 100}, {"Downloads", 60}}, 2, "patients");
    for (const char *name : {"Martin", "Dubois", "Petit"}) {
        CSmartList2Row row(0, name);
        row.AddCell({name});
        row.AddCell({"12"});
        list.AddRow(row);
    }
    list.InitPage();
    const int others = heard(list).childCount() - 2; // titles and buttons
    EXPECT_EQ(heard(list).role(), QAccessible::List);
    EXPECT_EQ(itemOf(list, 1), "Dubois, Downloads 12");
    QAccessibleInterface *first = heard(list).child(0);
    EXPECT_EQ(heard(list).indexOfChild(first), 0);
    EXPECT_FALSE(first->state().selected);
    EXPECT_EQ(heard(list).child(2)->object()->parent(), &list);

    list.SetSelectedRow("Petit");
    EXPECT_FALSE(first->isValid()) << "it has left the page";
    EXPECT_EQ(heard(list).childCount(), 1 + others);
    EXPECT_EQ(itemOf(list, 0), "Petit, Downloads 12");
    EXPECT_TRUE(heard(list).child(0)->state().selected);
    list.EraseAllRows();
    EXPECT_EQ(heard(list).childCount(), others);
}

TEST_F(ScreenReader, HearsLettersAndDays)
{
    CSmartList2SortCtrl letters;
    letters.SetInitialState(3);
    EXPECT_EQ(itemOf(letters, 2), "C");
    EXPECT_TRUE(heard(letters).child(2)->state().selected);

    CSmartCalendar calendar;
    const CMyOleDateTime day = calendar.GetSelectedDate();
    EXPECT_EQ(itemOf(calendar, day.GetDay() - 1), day.Format(text(Txt::DatePattern)).toStdString());
    EXPECT_TRUE(heard(calendar).child(day.GetDay() - 1)->state().selected);
}

TEST_F(ScreenReader, HearsTheLabelsOfASlider)
{
    MySlider slider;
    slider.setRange(0, 10);
    slider.setEndLabels("OFF", "Automatic");
    for (const auto &[value, shown] : {std::pair(0, "OFF"), {2, "2"}, {10, "Automatic"}}) {
        slider.setValue(value);
        EXPECT_EQ(heard(slider).textInterface()->text(0, 20), shown);
    }
}

} // namespace
