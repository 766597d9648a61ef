#include "common/controls/dates/periods.h"

#include <gtest/gtest.h>

TEST(Periods, StartWithinTheData)
{
    const CMyOleDateTime first(2023, 1, 1, 0, 0, 0), last(2023, 3, 31, 0, 0, 0);
    const struct {
        const char *code;
        bool exact;
        CMyOleDateTime start;
    } cases[] = {
        {"W1", false, CMyOleDateTime(2023, 3, 25, 0, 0, 0)},
        {"M1", false, CMyOleDateTime(2023, 3, 1, 0, 0, 0)},
        {"H4", false, CMyOleDateTime(2023, 3, 30, 20, 0, 0)},
        {"M12", false, first},
        {"*0", false, first},
        {"D1", true, CMyOleDateTime(2023, 3, 30, 0, 0, 0)},
    };
    for (const auto &[code, exact, start] : cases) {
        const auto period = findPeriod(QString(code));
        ASSERT_TRUE(period) << code;
        EXPECT_EQ(periodStart(analysisPeriods[*period], first, last, exact), start) << code;
    }
    EXPECT_FALSE(periodStart(analysisPeriods[*findPeriod("S0")], first, last, false))
        << "its owner keeps the dates";
    for (const char *unknown : {"", "M", "M5", "W100", "x1"})
        EXPECT_FALSE(findPeriod(QString(unknown))) << unknown;
}
