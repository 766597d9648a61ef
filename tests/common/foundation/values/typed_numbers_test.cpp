#include "common/foundation/values/typed_numbers.h"

#include <gtest/gtest.h>

TEST(TypedNumbers, AreReadAsTheyAreMeantOrNotAtAll)
{
    using Number = std::optional<double>;
    using Whole = std::optional<int>;
    const struct {
        const char *typed;
        Number number;
        Whole whole;
        bool isBroken;
    } cases[] = {{" 3 ", 3, 3, false},
                 {"3.5", 3.5, {}, true},
                 {"3,5", 3.5, {}, true},
                 {",5", 0.5, {}, true},
                 {"-12.", -12, {}, true},
                 {"12.345", {}, {}, true}, // by a thousand of them
                 {"-1,234", {}, {}, true},
                 {"３５", 35, 35, false},
                 {"۳٫۵", 3.5, {}, true},
                 {"－２．５", -2.5, {}, true},
                 {"5'11", {}, {}, true},
                 {"1e3", {}, {}, true},
                 {"99999999999", 99999999999, std::numeric_limits<int>::max(), false},
                 {"", {}, {}, false},
                 {"nan", {}, {}, false}};
    for (const auto &[typed, number, whole, isBroken] : cases) {
        EXPECT_EQ(readNumber(typed), number) << typed;
        EXPECT_EQ(readWholeNumber(typed), whole) << typed;
        EXPECT_EQ(isBrokenNumber(typed), isBroken) << typed;
    }
}
