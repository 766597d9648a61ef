#include "common/controls/dates/period_combo.h"

#include <gtest/gtest.h>

TEST(PeriodCombo, OffersAndAnswersPeriods)
{
    CComboPeriod combo;
    EXPECT_EQ(combo.count(), 18) << "all but the memorised selection";
    EXPECT_EQ(combo.GetPeriod(), "");
    EXPECT_TRUE(combo.SelectPeriod("M12"));
    EXPECT_EQ(combo.currentText(), "Last year");
    EXPECT_TRUE(combo.ShowHidePeriod(false, 'W'));
    EXPECT_EQ(combo.count(), 14);
    EXPECT_EQ(combo.GetPeriod(), "M12") << "the selection outlives a new list";
    EXPECT_FALSE(combo.SelectPeriod("W4")) << "not offered";
    EXPECT_EQ(combo.GetPeriod(), "");

    const CMyOleDateTime first(2023, 1, 1, 0, 0, 0), last(2023, 3, 31, 0, 0, 0);
    EXPECT_FALSE(combo.SetInitialRange(last, first));
    combo.SelectPeriod("M1");
    EXPECT_FALSE(combo.GetRealRange());
    EXPECT_TRUE(combo.SetInitialRange(first, last));
    for (const auto &[code, days] : {std::pair("M1", 31), {"H4", 1}, {"M12", 90}, {"D3", 3}}) {
        combo.SelectPeriod(code);
        EXPECT_EQ(combo.GetRealRange()->days, days) << code;
    }
    combo.SelectPeriod("D1");
    EXPECT_EQ(combo.GetRealRange(true)->days, 2);
}
