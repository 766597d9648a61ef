#include "common/graphs/canvas/double_rect.h"
#include "common/graphs/charts/curve.h"

#include <gtest/gtest.h>

namespace
{

TEST(DoubleRect, MayLieUpsideDown)
{
    const CDoubleRect rect(10, 20, 5, 8);
    EXPECT_EQ(rect.Width(), 5);
    EXPECT_EQ(rect.Height(), 12);
    CDoubleRect ordered = rect, moved = rect;
    ordered.NormalizeRect();
    EXPECT_EQ(ordered, CDoubleRect(5, 8, 10, 20));
    moved.MoveToX(0);
    EXPECT_EQ(moved, CDoubleRect(0, 20, 5, 32));
}

TEST(Curve, KeepsItsItemsAsTheyCame)
{
    CCurve curve;
    curve.AddItem(CCurveItem(3, 7, 2));
    curve.AddItem(CMyOleDateTime(2023, 3, 31, 0, 0, 0), 4);
    CCurve copy = curve;
    copy.RemoveAllItems();
    ASSERT_EQ(curve.GetItemCount(), 2);

    CCurveItem item;
    ASSERT_TRUE(curve.GetItem(0, item));
    EXPECT_EQ(item.GetType(), CURVE_ITEM_TYPE::ValueRange);
    EXPECT_EQ(item.GetYMin(), 7);
    EXPECT_EQ(item.GetY(), 2);
    EXPECT_FALSE(curve.GetItem(2, item));
    EXPECT_EQ(item.GetX(), 3);
    EXPECT_THROW(curve.GetItem(-1, item), std::invalid_argument);
}

} // namespace
