#include "common/graphs/calendars/day_selection.h"

#include <gtest/gtest.h>

TEST(DaySelection, AClickFollowsItsKeys)
{
    const Qt::KeyboardModifiers none, ctrl = Qt::ControlModifier, shift = Qt::ShiftModifier;
    const struct {
        std::set<int> before;
        int day;
        Qt::KeyboardModifiers keys;
        std::set<int> after;
        bool counts = true;
    } cases[] = {
        {{3, 7}, 5, none, {5}},
        {{3, 7}, 5, ctrl, {3, 5, 7}},
        {{3, 7}, 7, ctrl, {3}},
        {{3, 7}, 5, ctrl | shift, {3, 5, 7}},
        {{3, 7}, 5, shift, {3, 4, 5}},
        {{3, 5}, 1, shift, {1, 2, 3, 4, 5}},
        {{3, 7}, 3, shift, {3, 7}, false},
        {{}, 4, shift, {4}},
    };
    for (const auto &c : cases) {
        DaySelection selection;
        selection.select(c.before);
        selection.markAll();
        EXPECT_EQ(selection.click(c.day, c.keys), c.counts);
        EXPECT_EQ(selection.days(), c.after);
        EXPECT_EQ(selection.all(), !c.counts);
    }
}
