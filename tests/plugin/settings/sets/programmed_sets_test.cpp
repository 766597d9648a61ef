#include "gearbase/dialogs/fields/month_calendar.h"
#include "plugin/settings/sets/set_dialogs.h"
#include "tests/plugin/settings/worked_editor.h"

#include <gtest/gtest.h>

namespace
{

/// Takes effect on that day of March, and is known by its maximum pressure.
Settings setOn(int day, int maximum, int second = 0)
{
    Settings settings = prescribed(DeviceType::Auto2700);
    settings.SetConfigDateTime({2024, 3, day, 20, 30, second});
    settings.SetMaxPressure(maximum);
    return settings;
}

using Plan = std::vector<std::pair<int, int>>;

std::vector<ConfigSet> setsOf(const Plan &plan)
{
    std::vector<ConfigSet> sets;
    for (const auto &[day, maximum] : plan)
        sets.push_back({int(sets.size()), setOn(day, maximum)});
    return sets;
}

Plan planOf(const std::vector<ConfigSet> &sets)
{
    Plan plan;
    for (const ConfigSet &set : sets) {
        EXPECT_EQ(set.number, std::ssize(plan));
        EXPECT_EQ(set.settings.GetConfigDateTime().GetSecond(), 0);
        plan.emplace_back(set.settings.GetConfigDateTime().GetDay(), set.settings.GetMaxPressure());
    }
    return plan;
}

TEST(ProgrammedSets, OnlyLaterChangesAreKeptAndNoTwoShareAMinute)
{
    SetList list(setOn(10, 100, 20), setsOf({{1, 110}, {10, 120}, {20, 130}}), 5);
    EXPECT_EQ(planOf(list.sets()), (Plan{{10, 100}, {20, 130}}));
    EXPECT_EQ(list.refusal({2024, 3, 10, 20, 29, 59}), Txt::DateBeforeTheCurrentDate);
    EXPECT_EQ(list.refusal({2024, 3, 10, 20, 30, 5}), Txt::DateStillProgrammed);
    EXPECT_EQ(list.refusal({2024, 3, 20, 20, 30, 59}), Txt::DateStillProgrammed);
    EXPECT_EQ(list.refusal({2024, 3, 10, 20, 31, 0}), Txt{});
    list.add(list.draft({2024, 3, 15, 8, 0, 42}));
    EXPECT_EQ(planOf(list.sets()), (Plan{{10, 100}, {15, 130}, {20, 130}}));
    list.change(1, setOn(25, 140));
    EXPECT_EQ(planOf(list.sets()), (Plan{{10, 100}, {15, 140}, {20, 130}}));
    for (int i = 0; i < 3; ++i)
        list.removeLatest();
    EXPECT_EQ(planOf(list.sets()), (Plan{{10, 100}}));

    const SetList afterClockWentBack(setOn(10, 100), setsOf({{12, 110}, {20, 130}}), 5);
    EXPECT_EQ(planOf(afterClockWentBack.sets()), (Plan{{10, 100}, {20, 130}}));
}

TEST(ProgrammedSets, TheLatestChangeGivesWayOnlyToOneThatWasAccepted)
{
    useStep(5);
    const Plan full{{1, 100}, {10, 110}, {20, 120}};
    ConfigSettingsDlg dialog(setOn(1, 100), Settings(), setsOf(full), 3);
    const auto addSet = [&](int day, const std::function<void(QDialog &)> &inNextBox) {
        onNextBox([&](QDialog &clock) {
            static_cast<Calendar &>(part(clock, "calendar")).SetDateProg({2024, 3, day});
            onNextBox(inNextBox);
            press(clock, "ok");
        });
        press(dialog, "newSet");
    };
    addSet(10, [](QDialog &warning) {
        EXPECT_EQ(warning.findChild<ValueBar *>(), nullptr);
        warning.reject();
    });
    addSet(5, [](QDialog &editor) { press(editor, "cancel"); });
    EXPECT_EQ(planOf(dialog.sets()), full);
    addSet(5, [](QDialog &editor) {
        pressKey(editor, "maximum", Qt::Key_Right);
        press(editor, "ok");
    });
    EXPECT_EQ(planOf(dialog.sets()), (Plan{{1, 100}, {5, 115}, {10, 110}}));

    ConfigSettingsDlg onePlace(setOn(1, 100), Settings(), {}, 1);
    EXPECT_FALSE(part(onePlace, "newSet").isEnabled() || part(onePlace, "deleteSet").isEnabled());
}

TEST(ProgrammedSets, TheDisplayTakesTheEditedListOnlyAfterOk)
{
    useStep(5);
    const Plan stored{{1, 100}, {10, 110}, {20, 120}};
    for (const bool accepts : {false, true}) {
        ConfigSetVisuDlg display(setOn(2, 90), Settings(), setsOf(stored), 5, 0);
        onNextBox([&](QDialog &sets) {
            press(sets, "deleteSet");
            EXPECT_FALSE(part(sets, "change2").isEnabled());
            onNextBox([](QDialog &editor) {
                EXPECT_EQ(shownValue(editor, "maximum"), "11.0 cmH2O");
                press(editor, "default");
                press(editor, "ok");
            });
            press(sets, "change1");
            press(sets, accepts ? "ok" : "cancel");
        });
        press(display, "modify");
        EXPECT_EQ(display.result() == QDialog::Accepted, accepts);
        EXPECT_EQ(planOf(display.sets()), (accepts ? Plan{{2, 90}, {10, 200}} : stored));
    }
}

TEST(ProgrammedSets, PressuresAreDescribedInTheDevicesUnit)
{
    Settings settings = prescribed(DeviceType::Auto2730);
    settings.SetConsPressure(100);
    settings.SetPressureUnit(CPAP_PRESSURE_UNIT::HPa);
    const auto [mode, pressure, ramp] = describeSet(settings);
    EXPECT_EQ(mode, "");
    EXPECT_TRUE(pressure.startsWith("Prescribed pressure :  9.8hPA [Halcy Comfort : "));
    EXPECT_EQ(ramp, "Ramp time:20min [max=30min] [Ramp pressure:4.9hPA]");
}

} // namespace
