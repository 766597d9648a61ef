#include "common/controls/lists/column_list.h"
#include "common/controls/widgets/group_check.h"
#include "common/controls/widgets/labelled_slider.h"
#include "common/controls/widgets/labels.h"
#include "common/controls/widgets/number_box.h"
#include "common/controls/widgets/page_links.h"
#include "common/controls/widgets/picture_buttons.h"
#include "common/controls/widgets/text_fields.h"
#include "common/controls/widgets/wheel_turn.h"
#include "tests/support/keys_and_clicks.h"

#include <QAbstractButton>
#include <QApplication>
#include <QClipboard>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenu>
#include <QSignalSpy>
#include <gtest/gtest.h>

namespace
{

TEST(CLocEdit, FiltersHoweverTheTextArrives)
{
    const struct {
        QString refused;
        bool digitsOnly;
        int length;
        QString text, kept;
    } cases[] = {
        {"_/.a1", false, 0, "a_b/../1 é", "ab1 é"},
        {"_", false, 4, "__ab__cdef", "abcd"},
        {"", true, 3, "1a2-34", "123"},
        {"", false, 0, "a\nb \"c\"", "a b c"},
        {"", false, 0, "a\r\n\x01\tb", "a b"},
    };
    for (const auto &[refused, digitsOnly, length, text, kept] : cases) {
        const auto newField = [&, &r = refused, d = digitsOnly, l = length] {
            auto field = std::make_unique<CLocEdit>();
            field->setRefused(r);
            field->setDigitsOnly(d);
            field->setMaximumLength(l);
            return field;
        };
        const auto set = newField(), pasted = newField(), typed = newField();
        set->setText(text);
        EXPECT_EQ(set->text(), kept);
        QApplication::clipboard()->setText(text);
        pasted->paste();
        EXPECT_EQ(pasted->text(), kept);
        if (!text.contains('\n')) {
            for (const QChar character : text) {
                QKeyEvent key(QEvent::KeyPress, 0, Qt::NoModifier, character);
                QApplication::sendEvent(typed.get(), &key);
            }
            EXPECT_EQ(typed->text(), kept);
        }

        CLocEdit preset;
        preset.setText(text);
        preset.setRefused(refused);
        preset.setDigitsOnly(digitsOnly);
        preset.setMaximumLength(length);
        EXPECT_EQ(preset.text(), kept);
    }
}

TEST(CLocEdit, KeepsWhatStoodThere)
{
    CLocEdit field;
    field.setRefused("/");
    field.setMaximumLength(8);
    field.setText("R123456");
    field.setCursorPosition(1);
    field.insert("XY");
    QTest::keyClick(&field, 'Z');
    EXPECT_EQ(field.text(), "RX123456");
    EXPECT_EQ(field.cursorPosition(), 2);
    field.selectAll();
    QTest::keyClick(&field, '/');
    EXPECT_EQ(field.selectedText(), "RX123456");
}

TEST(CMyEdit, KeepsTheCursorWhereTheUserWrites)
{
    CMyEdit field;
    field.setText("abcd");
    field.setCursorPosition(2);
    field.insert("\"x\u202a\ny\u202c\"");
    EXPECT_EQ(field.text(), "abx ycd");
    EXPECT_EQ(field.cursorPosition(), 5);
}

TEST(CBlueEdit, LeavesTabToItsOwnerOnlyWhenAsked)
{
    QWidget window;
    auto *first = new CBlueEdit(&window), *second = new CBlueEdit(&window);
    window.show();
    QApplication::setActiveWindow(&window);
    first->setFocus();
    QSignalSpy keys(first, &CBlueEdit::keyMoved), focus(second, &CBlueEdit::focused);
    QTest::keyClick(first, Qt::Key_Tab);
    EXPECT_TRUE(second->hasFocus());
    EXPECT_EQ(focus.size(), 1);
    EXPECT_EQ(keys.size(), 0);

    first->setOwnerMovesFocus(true);
    first->setFocus();
    for (const auto key : {Qt::Key_Tab, Qt::Key_Return, Qt::Key_Up, Qt::Key_Down})
        QTest::keyClick(first, key);
    EXPECT_TRUE(first->hasFocus());
    EXPECT_EQ(keys.size(), 4);
}

TEST(NumberBox, RoundsAndBoundsWhatWasTypedWhenItIsLeft)
{
    const struct {
        int decimals;
        const char *typed, *shown;
    } cases[] = {{0, "1.5", "2 %"},  {0, "30", "24 %"},   {0, "-3", "1 %"},     {0, "", "12 %"},
                 {0, "x", "12 %"},   {0, "7%", "7 %"},    {1, "2,25", "2.3 %"}, {1, "24.1", "24.0 %"},
                 {0, "13,", "13 %"}, {0, "1.234", "12 %"}};
    for (const auto &[decimals, typed, shown] : cases) {
        NumberBox box;
        box.setSuffix(" %");
        box.setDecimals(decimals);
        box.setRange(1, 24);
        box.setValue(12);
        QSignalSpy changes(&box, &NumberBox::valueChanged);
        box.findChild<QLineEdit *>()->selectAll();
        QTest::keyClicks(&box, typed);
        EXPECT_EQ(changes.size(), 0) << "before " << typed << " is finished";
        QTest::keyClick(&box, Qt::Key_Return);
        EXPECT_EQ(box.text(), shown) << typed;
    }

    NumberBox atItsEnd;
    atItsEnd.setRange(1, 24);
    atItsEnd.setValue(24);
    atItsEnd.findChild<QLineEdit *>()->selectAll();
    QTest::keyClicks(&atItsEnd, "7.5");
    QTest::keyClick(&atItsEnd, Qt::Key_Up);
    EXPECT_EQ(atItsEnd.value(), 9);

    NumberBox named;
    named.setSpecialValueText("Automatic");
    named.setValue(9);
    named.selectAll();
    QTest::keyClicks(&named, "automatic");
    QTest::keyClick(&named, Qt::Key_Return);
    EXPECT_EQ(named.text(), "Automatic");
}

TEST(NumberBox, IsNotLeftForAnotherWindowOrItsMenuNorTurnedInPassing)
{
    QWidget window;
    NumberBox box(&window);
    QLineEdit next(&window);
    next.move(200, 0);
    box.setRange(100, 999);
    box.setValue(500);
    QSignalSpy changes(&box, &NumberBox::valueChanged);
    window.show();
    QApplication::setActiveWindow(&window);
    next.setFocus();
    const QPointF at = box.rect().center();
    QWheelEvent turn(at, box.mapToGlobal(at), {}, {0, 120}, {}, {}, Qt::NoScrollPhase, false);
    QApplication::sendEvent(&box, &turn);
    EXPECT_EQ(changes.size(), 0);

    box.setFocus();
    box.selectAll();
    QTest::keyClicks(&box, "51");
    QMenu menu;
    menu.addAction("Paste");
    menu.popup({});
    menu.close();
    QApplication::setActiveWindow(nullptr);
    QApplication::setActiveWindow(&window);
    EXPECT_EQ(changes.size(), 0);
    QTest::keyClicks(&box, "3");
    next.setFocus();
    EXPECT_EQ(box.value(), 513);
}

TEST(MyButton, WidensForItsCaptionAndPassesOnTheMaintenanceKey)
{
    MyButton frame(BUTTON_WIDTH::W204, "Notes", "notes");
    EXPECT_EQ(frame.sizeHint(), QSize(204, 38));
    frame.SetLabel(QString(60, 'w'));
    EXPECT_GT(frame.width(), 500);

    MyButton picture;
    EXPECT_FALSE(picture.LoadButImage("no such picture"));
    EXPECT_TRUE(picture.LoadButImage("notes", {41, 41}));
    for (MyButton *button : {&frame, &picture}) {
        QSignalSpy keys(button, &MyButton::maintenanceKey);
        QTest::keyClick(button, Qt::Key_S);
        QTest::keyClick(button, Qt::Key_S, Qt::AltModifier);
        EXPECT_EQ(keys.size(), button == &picture ? 1 : 0);
    }
    EXPECT_EQ(CLanguageButton(Txt::English, "flag-english", 12, 1, true).GetLangID(), 0x040C);
}

TEST(MyButton, ShowsTheFocusAndTakesReturnWhenSelected)
{
    QWidget window;
    auto *other = new MyButton(&window), *button = new MyButton(BUTTON_WIDTH::W204, "Notes", {}, &window);
    button->Selected();
    window.show();
    QApplication::setActiveWindow(&window);
    other->setFocus();
    const QImage withoutFocus = button->grab().toImage();
    QTest::keyClick(other, Qt::Key_Tab);
    EXPECT_NE(button->grab().toImage(), withoutFocus);
    QSignalSpy clicks(button, &MyButton::clicked);
    QTest::keyClick(button, Qt::Key_Return);
    EXPECT_EQ(clicks.size(), 1);
}

TEST(MyButton, KeepsNoFrameWhenTheMouseHasLeftDuringItsCommand)
{
    QWidget window;
    auto *other = new MyButton(&window), *button = new MyButton(&window);
    button->LoadButImage("print-report");
    window.show();
    QApplication::setActiveWindow(&window);
    other->setFocus();
    const QImage atRest = button->grab().toImage();
    QTest::keyClick(other, Qt::Key_Tab);
    button->setAttribute(Qt::WA_UnderMouse);
    QObject::connect(button, &MyButton::clicked,
                     [&] { QCursor::setPos(button->mapToGlobal(QPoint(200, 200))); });
    QTest::mouseClick(button, Qt::LeftButton);
    ASSERT_TRUE(button->hasFocus());
    EXPECT_EQ(button->grab().toImage(), atRest);
}

TEST(CSmartGfxButtonCtrl, ActsOnThePress)
{
    CSmartGfxButtonCtrl button("DISPLAY ALL", "display-all");
    QSignalSpy clicks(&button, &CSmartGfxButtonCtrl::clicked);
    QTest::mousePress(&button, Qt::LeftButton);
    EXPECT_EQ(clicks.size(), 1);
    QTest::mouseRelease(&button, Qt::LeftButton);
    EXPECT_EQ(clicks.size(), 1);
}

TEST(CNavigationCtrl, AsksOnlyForPagesThatExist)
{
    CNavigationCtrl links;
    links.AddNavigationLabels(0, "New patient", 2);
    links.AddNavigationLabels(1, "Nowhere", -1);
    links.show();
    QSignalSpy pages(&links, &CNavigationCtrl::pageRequested);
    const auto click = [&](const char *name) {
        QTest::mouseClick(links.findChild<QAbstractButton *>(name), Qt::LeftButton);
    };
    click("link0");
    click("link1");
    QTest::mouseClick(&links, Qt::LeftButton, {}, {2, 2});
    QTest::keyClick(links.findChild<QAbstractButton *>("link0"), Qt::Key_Return);
    ASSERT_EQ(pages.size(), 2);
    EXPECT_EQ(pages[0][0].toInt(), 2);
}

TEST(MySlider, FollowsTheMouseAndItsRange)
{
    MySlider slider;
    slider.setRange(0, 10);
    slider.resize(120, 40);
    ASSERT_EQ(slider.groove().left(), 10);
    ASSERT_EQ(slider.groove().width(), 100);
    QSignalSpy released(&slider, &QSlider::sliderReleased);
    slider.setValue(7);
    for (const auto &[x, value] :
         {std::pair(14, 0), std::pair(16, 1), std::pair(60, 5), std::pair(119, 10)}) {
        QTest::mousePress(&slider, Qt::LeftButton, {}, {x, 20});
        EXPECT_EQ(slider.value(), value) << x;
        QTest::mouseRelease(&slider, Qt::LeftButton, {}, {x, 20});
    }
    EXPECT_EQ(released.size(), 4);
    QTest::keyClick(&slider, Qt::Key_Left);
    QTest::keyClick(&slider, Qt::Key_End);
    EXPECT_EQ(released.size(), 6);

    slider.setEndLabels("OFF", {});
    slider.setRange(0, 6);
    EXPECT_EQ(slider.minimumLabel() + slider.maximumLabel(), "OFF6");
}

TEST(WheelTurn, AddsUpThePartsOfATurn)
{
    struct Turn {
        quint64 time; ///< ms
        int angle, steps;
    };
    const struct {
        const char *name;
        int stepsOfNotch;
        std::vector<Turn> turns;
    } cases[] = {
        {"notches", 1, {{0, 120, 1}, {50, 120, 1}, {60, -240, -2}}},
        {"parts", 1, {{0, 50, 0}, {10, 50, 0}, {20, 50, 1}, {30, 50, 0}, {40, 50, 1}}},
        {"the other direction", 1, {{0, 110, 0}, {10, -20, 0}, {20, -90, 0}, {30, -10, -1}}},
        {"after a pause", 1, {{0, 110, 0}, {5000, 20, 0}, {5010, 100, 1}}},
        {"a notch after parts", 1, {{0, 110, 0}, {10, -120, -1}, {20, -110, 0}, {30, -120, -1}}},
        {"the end of a swipe", 1, {{0, 110, 0}, {10, 0, 0}, {20, 10, 1}}},
        {"finer steps", 6, {{0, 15, 0}, {10, 15, 1}, {20, 15, 1}, {30, 15, 1}, {40, 120, 6}}},
    };
    for (const auto &c : cases) {
        WheelTurn wheel;
        for (const Turn &turn : c.turns) {
            QWheelEvent event({}, {}, {}, {0, turn.angle}, {}, {}, Qt::NoScrollPhase, false);
            event.setTimestamp(turn.time);
            EXPECT_EQ(wheel.steps(event, turn.angle, c.stepsOfNotch), turn.steps)
                << c.name << " after " << turn.time;
        }
    }
}

TEST(MyStaticCtrl, MakesRoomForAllItsLines)
{
    QWidget view;
    MyStaticCtrl label(&view);
    label.SetMessage("short\na much longer second line", {100, 50}, {20, 20});
    EXPECT_EQ(label.pos(), QPoint(120, 70));
    EXPECT_GE(label.width(), label.fontMetrics().horizontalAdvance("a much longer second line"));
    EXPECT_GE(label.height(), 2 * label.fontMetrics().height());
}

TEST(CGroupCheck, StartsUntickedAndIsWholeWithoutTick)
{
    CGroupCheck group;
    auto *field = new QLineEdit(&group);
    EXPECT_TRUE(field->isEnabled());
    group.setTickShown(true);
    EXPECT_FALSE(field->isEnabled());
    group.setChecked(true);
    group.setTickShown(true);
    EXPECT_TRUE(field->isEnabled());
}

TEST(CMyCListCtrl, FitsColumnsToContentAndHeader)
{
    CMyCListCtrl list;
    list.header()->setStretchLastSection(false);
    list.setHeaderLabels({"x", "a long header of a column", "last"});
    new QTreeWidgetItem(&list, {"a much longer content than its header", "y", "z"});
    list.AdjustColonneWidth(0);
    const int first = list.columnWidth(0), second = list.columnWidth(1), last = list.columnWidth(2);
    EXPECT_GE(first, list.fontMetrics().horizontalAdvance("a much longer content than its header"));
    EXPECT_GE(second, list.fontMetrics().horizontalAdvance("a long header of a column"));
    list.AdjustColonneWidth(10);
    EXPECT_EQ(list.columnWidth(0), first + 10);
    EXPECT_EQ(list.columnWidth(1), second + 10);
    EXPECT_EQ(list.columnWidth(2), last);
}

TEST(CMyCListCtrl, DownSelectsOneRowAfterTheOther)
{
    CMyCListCtrl list;
    for (const char *name : {"first", "second"})
        new QTreeWidgetItem(&list, {name});
    list.show();
    QApplication::setActiveWindow(&list);
    ASSERT_TRUE(list.hasFocus());
    for (int row = 0; row < 2; ++row) {
        QTest::keyClick(&list, Qt::Key_Down);
        EXPECT_TRUE(list.topLevelItem(row)->isSelected()) << row;
    }
}

} // namespace
