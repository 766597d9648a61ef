#include "common/controls/lists/paged_list.h"
#include "common/controls/widgets/alphabet_bar.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/mouse_click.h"

#include <QAbstractButton>
#include <QLabel>
#include <QPaintEvent>
#include <QSignalSpy>
#include <gtest/gtest.h>

namespace
{

/// Twenty-three patients on pages of 22, and what the list says.
struct PagedListTest : testing::Test {
    PagedListTest() : list({{"Name", 100}, {"Age", 60, true}}, 22, "patients")
    {
        for (int i = 1; i <= 23; ++i) {
            CSmartList2Row row(i, QString::number(i));
            row.AddCell({QString("%1").arg(24 - i, 2, 10, QChar('0'))});
            list.AddRow(row);
        }
        list.AddExtraIcon("delete", true);
        list.InitPage();
        QObject::connect(&list, &CSmartList2Ctrl::selectionChanged, [&](auto id) { said += "+" + id + ' '; });
        QObject::connect(&list, &CSmartList2Ctrl::selectionCleared, [&] { said += "- "; });
        QObject::connect(&list, &CSmartList2Ctrl::rowActivated, [&](auto id) { said += "!" + id + ' '; });
        QObject::connect(&list, &CSmartList2Ctrl::iconClicked, [&](auto name) { said += name + ' '; });
        QObject::connect(&list, &CSmartList2Ctrl::headerClicked,
                         [&](int i) { said += QString("^%1 ").arg(i); });
        list.show();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&list));
    }
    void click(int line) { QTest::mouseClick(&list, Qt::LeftButton, {}, list.lineRect(line).center()); }
    void press(const char *button) { list.findChild<QAbstractButton *>(button)->click(); }
    QString heard() { return std::exchange(said, {}).trimmed(); }
    QString pageText() const { return list.findChild<QLabel *>("pageText")->text(); }

    CSmartList2Ctrl list;
    QString said;
};

/// The bounding rectangle of everything that was painted since the last question.
struct PaintedArea : QObject {
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::Paint)
            area |= static_cast<QPaintEvent *>(event)->region().boundingRect();
        return false;
    }
    QRect take()
    {
        for (int turn = 0; turn < 3;
             ++turn) // a layout can ask for a painting; a time would depend on the load
            QCoreApplication::processEvents();
        return std::exchange(area, {});
    }
    QRect area;
};

} // namespace

TEST_F(PagedListTest, AnswersTheMouse)
{
    auto *icon = list.findChild<QAbstractButton *>("delete");
    EXPECT_FALSE(icon->isVisible()) << "it needs a selected line";
    click(1);
    EXPECT_EQ(heard(), "+2");
    EXPECT_TRUE(icon->isVisible());
    press("delete");
    click(1);
    EXPECT_EQ(heard(), "delete -");
    EXPECT_EQ(list.GetSelectedRowID(), "");
    list.SetSelectedRow("6");
    for (int times = 0; times < 2; ++times)
        click(5);
    EXPECT_EQ(heard(), "+6 -") << "nobody had clicked on it yet";
    QTest::mouseDClick(&list, Qt::LeftButton, {}, list.lineRect(3).center());
    EXPECT_TRUE(heard().endsWith("!4"));

    press("lastPage");
    EXPECT_EQ(pageText(), "Displaying patients 23-23 of 23");
    EXPECT_FALSE(icon->isVisible()) << "the selected line is on another page";
    EXPECT_EQ(list.GetSelectedRowID(), "4");
    click(5);
    QTest::mouseDClick(&list, Qt::LeftButton, {}, list.lineRect(5).center());
    EXPECT_EQ(heard(), "") << "no row stands there";
    list.DeleteRow("23");
    EXPECT_EQ(pageText(), "Displaying patients 1-22 of 22");
}

TEST_F(PagedListTest, AnswersTheKeyboard)
{
    QTest::keyClick(&list, Qt::Key_Up);
    QTest::keyClick(&list, Qt::Key_Return);
    EXPECT_EQ(heard(), "") << "nothing is selected";
    list.SetSelectedRow("22");
    QTest::keyClick(&list, Qt::Key_Down);
    QTest::keyClick(&list, Qt::Key_Down);
    EXPECT_EQ(pageText(), "Displaying patients 23-23 of 23");
    QTest::keyClick(&list, Qt::Key_Up);
    QTest::keyClick(&list, Qt::Key_Return);
    EXPECT_EQ(heard(), "+23 +22 !22");
}

TEST_F(PagedListTest, HasFewerLinesWhereRoomIsScarce)
{
    list.SetSelectedRow("20");
    list.resize(list.minimumSizeHint());
    EXPECT_EQ(pageText(), "Displaying patients 17-23 of 23");
    EXPECT_EQ(list.GetSelectedRowID(), "20");
    list.resize(list.sizeHint());
    EXPECT_EQ(pageText(), "Displaying patients 1-22 of 23");
}

TEST_F(PagedListTest, SortsUnlessTheOwnerDoes)
{
    list.SetSelectedRow("23");
    press("title0");
    EXPECT_EQ(list.rows().front().GetRowID(), "23");
    EXPECT_EQ(pageText(), "Displaying patients 1-22 of 23");
    EXPECT_EQ(list.GetSelectedRowID(), "23");
    press("title1");
    EXPECT_EQ(heard(), "^1");
    EXPECT_EQ(list.rows().front().GetRowID(), "23");
}

TEST_F(PagedListTest, PaintsOnlyTheLinesThatChange)
{
    click(7);
    PaintedArea painted;
    list.installEventFilter(&painted);
    painted.take();
    click(8);
    EXPECT_EQ(painted.take(), list.lineRect(7) | list.lineRect(8));
    QTest::mouseMove(&list, list.lineRect(3).center());
    painted.take();
    QTest::mouseMove(&list, list.lineRect(4).center());
    EXPECT_EQ(painted.take(), list.lineRect(3) | list.lineRect(4));
}

TEST(PagedList, TheOrderOfThePageTextFollowsTheLanguage)
{
    PagedRows rows(2);
    for (const char *id : {"a", "b", "c"})
        rows.add(CSmartList2Row(0, id));
    for (const auto &[pattern, shown] : {std::pair("%s %d-%d of %d", "n 1-2 of 3"),
                                         {"%d %s, %d-%d", "3 n, 1-2"},
                                         {"%d-%d %s of %d", "1-2 n of 3"},
                                         {"%d: %d-%d %s", "3: 1-2 n"}})
        EXPECT_EQ(rows.pageText(pattern, "n"), shown);
    EXPECT_EQ(PagedRows(2).pageText("%s %d-%d of %d", "n"), "n 0-0 of 0");
}

TEST(AlphabetBar, ChoosesAndReleasesALetter)
{
    CSmartList2SortCtrl bar;
    bar.resize(bar.GetControlSize());
    QSignalSpy chosen(&bar, &CSmartList2SortCtrl::letterChosen);
    const auto click = [&](int letter) {
        QTest::mouseClick(&bar, Qt::LeftButton, {}, bar.letterRect(letter).center());
        return chosen.takeLast().first().toInt();
    };
    EXPECT_EQ(click(1), 1);
    EXPECT_EQ(click(26), 26);
    EXPECT_EQ(click(26), 0);
    bar.SetInitialState(2);
    QTest::keyClick(&bar, Qt::Key_Down);
    QTest::keyClick(&bar, Qt::Key_Space);
    EXPECT_EQ(chosen.takeLast().first().toInt(), 3);

    bar.show();
    for (int click = 0; click < 5; ++click) // by a hand that trembles
        clickByHand(bar, bar.letterRect(5).center() + QPoint(click, click % 2), click ? 300 : 1000);
    EXPECT_EQ(chosen.count(), 1) << "a double-click chooses, too";
}
