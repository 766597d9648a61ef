#include "common/graphs/canvas/gradient.h"
#include "common/graphs/canvas/separated_text.h"
#include "tests/support/recording_canvas.h"

#include <gtest/gtest.h>

TEST(DrawingTools, AHorizontalGradientRunsFromEndToEnd)
{
    RecordingCanvas canvas;
    DrawGradientRect(canvas, CColor(200, 0, 10), CColor(0, 90, 10), {10, 5, 110, 25}, Qt::Horizontal);
    EXPECT_EQ(canvas.calls.front().area.left, 10);
    EXPECT_EQ(canvas.calls.front().ink.fill, CColor(200, 0, 10));
    EXPECT_EQ(canvas.calls.back().area.right, 110);
    EXPECT_EQ(canvas.calls.back().ink.fill, CColor(0, 90, 10));
}

TEST(DrawingTools, OnlyPiecesFollowedByTheSeparatorCount)
{
    EXPECT_EQ(ParseSeparatedString("a;;b;c", ';'), (QStringList{"a", "", "b"}));
    EXPECT_EQ(ParseSeparatedString("", ';'), QStringList());
}
