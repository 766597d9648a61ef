#include "common/controls/lists/tick_rows.h"

#include <gtest/gtest.h>

namespace
{

/// Two nights of five and three periods.
struct TickRowsTest : testing::Test {
    TickRowsTest()
    {
        for (const auto &[night, count] : {std::pair("a", 5), std::pair("b", 3)}) {
            rows.addRoot(night, night);
            for (int i = 1; i <= count; ++i)
                rows.addDetail(night, QString::number(i), {"22:00"}, false);
        }
    }
    std::string ticks() const
    {
        std::string out;
        for (const auto &[key, detail] : rows.details())
            if (detail.checked)
                out += (key.first + key.second + ' ').toStdString();
        return out;
    }

    TickRows rows;
};

} // namespace

TEST_F(TickRowsTest, TickedPeriodsFormOneRun)
{
    rows.toggleDetailInRun({"a", "2"});
    rows.toggleDetailInRun({"a", "5"});
    EXPECT_EQ(ticks(), "a2 a3 a4 a5 ");
    rows.toggleDetailInRun({"a", "1"});
    EXPECT_EQ(rows.rootChecked("a"), true);
    rows.toggleDetailInRun({"a", "1"});
    EXPECT_EQ(ticks(), "a2 a3 a4 a5 ") << "the first one leaves the run alone";
    rows.toggleDetailInRun({"b", "2"});
    EXPECT_EQ(ticks(), "a2 a3 a4 a5 b1 b2 ") << "across nights";
    rows.toggleDetailInRun({"a", "4"});
    EXPECT_EQ(ticks(), "");
    rows.toggleDetailInRun({"b", "3"});
    rows.toggleDetailInRun({"b", "1"});
    EXPECT_EQ(ticks(), "b1 b2 b3 ") << "the run may follow";
}

TEST_F(TickRowsTest, ANightIsTickedAlone)
{
    rows.toggleDetailInRun({"b", "1"});
    rows.toggleRootInRun("a");
    EXPECT_EQ(ticks(), "a1 a2 a3 a4 a5 ");
    EXPECT_EQ(rows.rootChecked("a"), true);
    EXPECT_EQ(rows.rootChecked("b"), false);
    rows.toggleRootInRun("a");
    EXPECT_EQ(ticks(), "");
}

TEST_F(TickRowsTest, RefusesWhatCannotBeShown)
{
    EXPECT_FALSE(rows.addDetail("a", "6", {}, true));
    EXPECT_FALSE(rows.addDetail("c", "1", {"22:00"}, true));
    EXPECT_FALSE(rows.setRoot("c", true));
    EXPECT_EQ(rows.rootChecked("c"), std::nullopt);
    EXPECT_EQ(ticks(), "");
}
