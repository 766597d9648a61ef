#include "plugin/live/pages/panel_page.h"

#include "plugin/device/download/download_data.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/mouse_click.h"

#include <QSignalSpy>
#include <gtest/gtest.h>

TEST(PanelPage, AKeyOfTheDeviceCountsWhenThePressBeganOnIt)
{
    const QPoint key(300, 250), other(300, 200), beside(10, 10);
    using enum QTest::MouseAction;
    struct Step {
        QTest::MouseAction action;
        QPoint place;
        Qt::MouseButton button = Qt::LeftButton;
    };
    const struct {
        const char *name;
        std::vector<Step> steps;
        int pressed;
    } cases[] = {
        {"a click", {{MousePress, key}, {MouseRelease, key}}, 4},
        {"the end of a click that closed a box", {{MouseRelease, key}}, 0},
        {"from beside", {{MousePress, beside}, {MouseMove, key}, {MouseRelease, key}}, 0},
        {"from another key", {{MousePress, other}, {MouseRelease, key}}, 0},
        {"off and back", {{MousePress, key}, {MouseMove, beside}, {MouseRelease, key}}, 4},
        {"with another button",
         {{MousePress, key}, {MousePress, beside, Qt::RightButton}, {MouseRelease, key}},
         4},
        {"another button", {{MousePress, key, Qt::RightButton}, {MouseRelease, key, Qt::RightButton}}, 0},
    };
    const CKestoAutoData data;
    Page_MainView panel(data);
    panel.resize(800, 600);
    panel.setLinkGood(true);
    QSignalSpy keys(&panel, &Page_MainView::keyPressed);
    for (const auto &c : cases) {
        for (const Step &step : c.steps)
            QTest::mouseEvent(step.action, &panel, step.button, {}, step.place);
        EXPECT_EQ(keys.isEmpty() ? 0 : keys.takeLast().first().toInt(), c.pressed) << c.name;
        EXPECT_TRUE(keys.isEmpty()) << c.name;
        QTest::mouseRelease(&panel, Qt::RightButton, {}, beside);
    }

    QTest::mousePress(&panel, Qt::LeftButton, {}, key);
    QEvent leave(QEvent::Leave); // a box opens, which keeps the release to itself
    QApplication::sendEvent(&panel, &leave);
    QTest::mouseRelease(&panel, Qt::LeftButton, {}, key);
    EXPECT_TRUE(keys.isEmpty());

    panel.show();
    const QPoint menuKey(90, 290);
    for (const auto &[place, presses] : {std::pair(key, 2), {menuKey, 4}}) {
        for (const int after : {1000, 200, 200, 1000}) // three quick ones, and one more
            clickByHand(panel, place, after);
        EXPECT_EQ(keys.count(), presses);
        keys.clear();
    }
    const int usual = QApplication::doubleClickInterval();
    QApplication::setDoubleClickInterval(800); // for a slow hand
    clickByHand(panel, key, 1000);
    clickByHand(panel, key, 600);
    EXPECT_EQ(keys.count(), 1);
    QApplication::setDoubleClickInterval(usual);
}
