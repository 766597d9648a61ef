#include "app/shell/window_placement.h"

#include "tests/support/test_home.h"

#include <QDebug>
#include <QWidget>
#include <gtest/gtest.h>

namespace
{

TEST(WindowPlacement, KeepsTheWindowOnTheScreenOnWhichItStood)
{
    const QRect fullHd(0, 0, 1920, 1080), scaled(0, 0, 960, 540), second(960, 0, 2560, 1440);
    const struct {
        const char *what;
        std::vector<QRect> screens;
        QRect before, now;
    } cases[] = {
        {"it fits", {fullHd}, {300, 140, 1280, 800}, {300, 140, 1280, 800}},
        {"in a corner", {fullHd}, {0, 0, 1024, 700}, {0, 30, 1024, 700}},
        {"partly outside", {fullHd}, {-200, 800, 1100, 700}, {-200, 190, 1100, 700}},
        {"scaled twice as large by now", {scaled}, {320, 140, 1280, 800}, {10, 60, 940, 420}},
        {"half of the screen, side by side", {fullHd}, {960, 30, 960, 1050}, {960, 60, 960, 960}},
        {"on the larger one of two", {scaled, second}, {1300, 100, 1800, 1200}, {1300, 100, 1800, 1200}},
        {"its screen has gone", {fullHd}, {2500, 100, 1280, 800}, {320, 100, 1280, 800}},
    };
    for (const auto &[what, screens, before, now] : cases)
        EXPECT_EQ(placeOnOneOf(screens, before), now)
            << what << QDebug::toString(placeOnOneOf(screens, before)).toStdString();
}

TEST(WindowPlacement, ShowsAWindowThatWasMinimisedAtTheEnd)
{
    const TestHome home;
    for (const Qt::WindowStates before : {Qt::WindowNoState, Qt::WindowMaximized}) {
        QWidget ended, next;
        ended.setWindowState(before | Qt::WindowMinimized);
        savePlacement(ended);
        showAsPlaced(next);
        EXPECT_EQ(next.windowState(), before);
    }
}

} // namespace
