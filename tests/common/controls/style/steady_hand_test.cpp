#include "common/controls/style/steady_hand.h"

#include "common/controls/widgets/labelled_slider.h"
#include "common/controls/widgets/number_box.h"
#include "tests/support/keys_and_clicks.h"

#include <QApplication>
#include <QComboBox>
#include <QDialog>
#include <QExposeEvent>
#include <QLineEdit>
#include <QMouseEvent>
#include <QRadioButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QSpontaneKeyEvent>
#include <QVBoxLayout>
#include <gtest/gtest.h>

namespace
{

/// A window that counts what reaches it.
class Target : public QWidget
{
public:
    explicit Target(Qt::WindowType type) : QWidget(nullptr, type) { setGeometry(100, 100, 400, 300); }

    int presses = 0, doubleClicks = 0, others = 0, keys = 0;

protected:
    void mousePressEvent(QMouseEvent *) override { ++presses; }
    void mouseDoubleClickEvent(QMouseEvent *) override { ++doubleClicks; }
    void mouseMoveEvent(QMouseEvent *) override { ++others; }
    void mouseReleaseEvent(QMouseEvent *) override { ++others; }
    void keyPressEvent(QKeyEvent *) override { ++keys; }
};

/// Every test program has a filter. It judges what comes to a window, by the events' own times: a test need
/// not wait. The times begin anew in the middle of each test.
class SteadyHands : public testing::Test
{
protected:
    void wait(int ms) { m_now += ms; }

    void send(QWidget &window, QEvent::Type type, Qt::MouseButton button = Qt::NoButton,
              const QPoint &place = {300, 250}, Qt::MouseButtons held = {}) const
    {
        const QPoint local = window.mapFromGlobal(place);
        QMouseEvent event(type, local, local, place, button, held, {});
        event.setTimestamp(m_now);
        QApplication::sendEvent(window.windowHandle(), &event);
    }

    void click(QWidget &window, const QPoint &place = {300, 250}, Qt::MouseButton button = Qt::LeftButton)
    {
        send(window, QEvent::MouseButtonPress, button, place, button);
        send(window, QEvent::MouseMove, Qt::NoButton, place, button);
        send(window, QEvent::MouseButtonRelease, button, place);
    }

    /// It is on the screen at this moment.
    void open(QWidget &window) const
    {
        window.show();
        send(window, QEvent::MouseMove);
        QExposeEvent exposure(window.rect());
        QApplication::sendEvent(window.windowHandle(), &exposure);
    }

    void sendKey(QWidget &window, QEvent::Type type, int key, bool isMarked = false) const
    {
        QKeyEvent event(type, key, {}, key == Qt::Key_Space ? " " : "", isMarked);
        event.setTimestamp(m_now);
        QApplication::sendEvent(window.windowHandle(), &event);
    }

    /// Under X11 the repetitions of a key are not always marked as such, and a remote desktop presses it
    /// again only `gap` ms after its release.
    void hold(QWidget &window, int key, bool areMarked, int gap = 0)
    {
        sendKey(window, QEvent::KeyPress, key);
        for (int i = 0; i < 3; ++i) {
            wait(30);
            sendKey(window, QEvent::KeyRelease, key, areMarked);
            wait(gap);
            sendKey(window, QEvent::KeyPress, key, areMarked);
        }
        wait(30);
        sendKey(window, QEvent::KeyRelease, key);
        wait(200);
    }

private:
    quint32 m_now = ~quint32{0} - 5000;
};

TEST_F(SteadyHands, TheSecondHalfOfADoubleClickIsLostWhereItWouldDoSomethingElse)
{
    Target page(Qt::Window), toggle(Qt::Dialog), box(Qt::Dialog), otherBox(Qt::Dialog), list(Qt::Popup);
    SteadyHand::takeDoubleClickAsOne(toggle);
    const struct {
        const char *what;
        Target &first, &second;
        int after; ///< ms
        QPoint moved;
        bool counts;
        Qt::MouseButton button = Qt::LeftButton;
    } cases[] = {{"a box that opens", page, box, 380, {5, -5}, false},
                 {"a calm hand", page, box, 450, {}, true},
                 {"another place", page, box, 200, {20, 0}, true},
                 {"the page below a box", box, page, 200, {}, false},
                 {"a box after a box, wherever they are", box, otherBox, 380, {90, 70}, false},
                 {"calm clicks through boxes", box, otherBox, 450, {}, true},
                 {"a list that opens", page, list, 200, {}, false},
                 {"what a list has covered, for slow hands", list, box, 700, {8, 0}, false},
                 {"the same, after a pause", list, box, 850, {}, true},
                 {"the same, elsewhere", list, box, 200, {0, 30}, true},
                 {"another button of the mouse", page, box, 200, {}, true, Qt::RightButton},
                 {"one window", page, page, 200, {}, true},
                 {"what it would take back", toggle, toggle, 380, {5, -5}, false},
                 {"another place there", toggle, toggle, 200, {20, 0}, true},
                 {"calm clicks there", toggle, toggle, 450, {}, true}};
    for (const auto &[what, first, second, after, moved, counts, button] : cases) {
        SCOPED_TRACE(what);
        page.show();
        open(first);
        wait(1000);
        click(first);
        if (&first != &page && &first != &second)
            first.hide();
        open(second);
        wait(after);
        second.presses = second.others = 0;
        click(second, QPoint(300, 250) + moved, button);
        EXPECT_EQ(second.presses, counts);
        EXPECT_EQ(second.others, counts ? 2 : 0) << "move and release go with their press";
        for (Target *window : {&toggle, &box, &otherBox, &list})
            window->hide();
    }
}

TEST_F(SteadyHands, SeveralClicksAreOneAndADoubleClickStaysOne)
{
    Target page(Qt::Window), box(Qt::Dialog), list(Qt::Popup);
    page.show();
    click(page);
    open(box);
    for (int i = 0; i < 4; ++i) {
        wait(380);
        click(box);
    }
    EXPECT_EQ(box.presses, 0);
    wait(500);
    click(box);
    wait(100);
    click(box);
    send(box, QEvent::MouseButtonDblClick, Qt::LeftButton, {300, 250}, Qt::LeftButton);
    EXPECT_EQ(box.presses, 2);
    EXPECT_EQ(box.doubleClicks, 1);

    // The press that closes a list is none for what lies below.
    wait(1000);
    open(list);
    click(list, {900, 250});
    list.hide();
    wait(100);
    click(box, {900, 250});
    EXPECT_EQ(box.presses, 3);

    // Whoever has chosen in a list and goes on clicking means what lies below, but only after a while.
    open(list);
    wait(1000);
    click(list);
    list.hide();
    for (int i = 0; i < 3; ++i) {
        wait(300);
        click(box);
    }
    EXPECT_EQ(box.presses, 4);
}

TEST_F(SteadyHands, NobodyAnswersABoxThatHasJustCome)
{
    // A page that waits for a box gets no clicks: whoever goes on clicking meets the box with a later one.
    const struct {
        int opens, pressed; ///< ms after the last click on the page, and after the box has opened
        bool counts;
    } cases[] = {
        {350, 250, false}, {700, 350, false}, {5000, 350, false}, {700, 450, true}, {100, 350, true}};
    for (const auto &[opens, pressed, counts] : cases) {
        Target page(Qt::Window), box(Qt::Dialog);
        page.show();
        wait(5000);
        click(page);
        wait(opens);
        open(box);
        wait(pressed);
        click(box, {400, 350});
        EXPECT_EQ(box.presses, counts) << opens << ' ' << pressed;
    }
}

TEST_F(SteadyHands, AHeldKeyAnswersOnceButGoesOnTypingAndMoving)
{
    for (const auto &[areMarked, gap] : {std::pair(true, 0), {false, 0}, {false, 15}}) {
        for (const int key : {Qt::Key_Return, Qt::Key_Enter, Qt::Key_Space, Qt::Key_Escape, Qt::Key_Left}) {
            Target box(Qt::Dialog);
            box.show();
            hold(box, key, areMarked, gap);
            EXPECT_EQ(box.keys, key == Qt::Key_Left ? 4 : 1) << key;
            hold(box, key, areMarked, gap);
            EXPECT_EQ(box.keys, key == Qt::Key_Left ? 8 : 2) << key;
        }
        Target page(Qt::Window);
        QLineEdit field(&page);
        page.show();
        field.setFocus();
        hold(page, Qt::Key_Space, areMarked, gap);
        EXPECT_EQ(field.text().size(), 4);
    }

    // The last release went to the window that the box has covered.
    Target box(Qt::Dialog);
    box.show();
    sendKey(box, QEvent::KeyRelease, Qt::Key_Return);
    wait(30);
    send(box, QEvent::MouseMove);
    QFocusEvent focus(QEvent::FocusIn);
    QApplication::sendEvent(box.windowHandle(), &focus);
    wait(10);
    sendKey(box, QEvent::KeyPress, Qt::Key_Return);
    EXPECT_EQ(box.keys, 0);
}

TEST(SteadyHand, GivesTheFocusBackFromABoxThatHasGoneBeforeItCame)
{
    QWidget page;
    page.show();
    {
        QDialog question(&page);
        question.show();
        QCoreApplication::processEvents();
    }
    QDialog box(&page);
    box.show();
    box.hide();
    QCoreApplication::processEvents();
    EXPECT_EQ(QGuiApplication::focusWindow(), page.windowHandle());
}

TEST(SteadyHand, LeadsTabToTheChosenOneOfSeveral)
{
    QWidget page;
    auto *column = new QVBoxLayout(&page);
    std::vector<QWidget *> controls{new QLineEdit, new QRadioButton("CPAP"), new QRadioButton("A-PAP"),
                                    new QRadioButton("BPAP"), new QLineEdit};
    for (QWidget *control : controls)
        column->addWidget(control);
    const auto choose = [&](std::size_t i) { static_cast<QRadioButton *>(controls[i])->setChecked(true); };
    choose(2);
    page.show();
    for (const std::size_t chosen : {2, 3, 1}) {
        choose(chosen);
        controls.front()->setFocus();
        for (const std::size_t next : {chosen, std::size_t(4)}) {
            QTest::keyClick(page.focusWidget(), Qt::Key_Tab);
            EXPECT_EQ(page.focusWidget(), controls[next]) << chosen;
        }
    }
}

TEST(SteadyHand, LeavesTheWheelToThePage)
{
    QScrollArea page;
    auto *content = new QWidget;
    auto *column = new QVBoxLayout(content);
    auto *list = new QComboBox;
    list->addItems({"CPAP", "A-PAP", "BPAP"});
    auto *number = new NumberBox;
    auto *slider = new MySlider;
    for (QWidget *control : std::initializer_list<QWidget *>{list, number, slider})
        column->addWidget(control);
    column->addSpacing(2000);
    page.setWidget(content);
    page.show();
    QApplication::setActiveWindow(&page);
    list->setCurrentIndex(1);
    number->setValue(50);
    slider->setValue(50);
    for (QWidget *control : std::initializer_list<QWidget *>{list, number, slider}) {
        EXPECT_NE(control->focusPolicy(), Qt::WheelFocus);
        for (const bool isFocused : {false, true}) {
            (isFocused ? control : &page)->setFocus();
            page.verticalScrollBar()->setValue(0);
            const QPointF at = control->mapTo(&page, QPointF(9, 9));
            QWheelEvent turn(at, page.mapToGlobal(at), {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
            QSpontaneKeyEvent::setSpontaneous(&turn); // else it does not go on to the page
            qApp->notify(page.windowHandle(), &turn);
            EXPECT_GT(page.verticalScrollBar()->value(), 0) << control->metaObject()->className();
        }
    }
    EXPECT_EQ(list->currentIndex(), 1);
    EXPECT_EQ(number->value(), 50);
    EXPECT_EQ(slider->value(), 50);
}

} // namespace
