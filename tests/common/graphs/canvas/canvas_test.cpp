#include "common/graphs/canvas/branded_frame.h"
#include "common/graphs/canvas/painter_canvas.h"
#include "tests/support/recording_canvas.h"

#include <QPainter>
#include <gtest/gtest.h>

namespace
{

/// A white image with that many dots per inch.
QImage paper(int dpi)
{
    QImage image(400, 200, QImage::Format_RGB32);
    image.fill(Qt::white);
    image.setDotsPerMeterX(static_cast<int>(dpi / 0.0254 + 0.5));
    image.setDotsPerMeterY(static_cast<int>(dpi / 0.0254 + 0.5));
    return image;
}

TEST(PainterCanvas, NeighbouringBarsMeet)
{
    for (const int dpi : {96, 120, 144}) {
        QImage image = paper(dpi);
        QPainter painter(&image);
        PainterCanvas canvas(painter);
        canvas.setNoPen();
        canvas.setFill(BASIC_COLOR::DarkBlue);
        for (int i = 0; i < 9; ++i)
            canvas.rectangle({i * 10.3, 10, (i + 1) * 10.3, 40});
        const int end = static_cast<int>(std::lround(92.7 * dpi / 72));
        for (int x = 0; x < end; ++x)
            EXPECT_EQ(image.pixel(x, 30), CColor(BASIC_COLOR::DarkBlue).rgb()) << dpi << " dpi, x " << x;
        EXPECT_EQ(image.pixel(end, 30), 0xFFFFFFFF);
    }
}

TEST(PainterCanvas, LinesAreSharpAndStateComesBack)
{
    QImage image = paper(96);
    QPainter painter(&image);
    {
        PainterCanvas canvas(painter, {5, 5});
        canvas.setPen(BASIC_COLOR::Black);
        canvas.save();
        canvas.clip({0, 0, 30, 100});
        canvas.setPen(BASIC_COLOR::Red, 3);
        canvas.restore();
        canvas.lines({{0, 30, 150, 30}});
        canvas.setFill(BASIC_COLOR::Blue, Fill::HatchedUp);
        canvas.setNoPen();
        canvas.rectangle({60, 60, 90, 90});
    }
    EXPECT_EQ(image.pixel(150, 45), 0xFF000000);
    EXPECT_EQ(image.pixel(150, 44), 0xFFFFFFFF);
    EXPECT_EQ(image.pixel(150, 46), 0xFFFFFFFF);
    int inside = 0, outside = 0;
    for (int x = 70; x < 140; ++x)
        for (int y = 70; y < 140; ++y) {
            const bool isInside = x >= 85 && x < 125 && y >= 85 && y < 125;
            (isInside ? inside : outside) += image.pixel(x, y) != 0xFFFFFFFF;
        }
    EXPECT_GT(inside, 200);
    EXPECT_EQ(outside, 0);
    EXPECT_EQ(painter.pen().color(), QColor(Qt::black));
    EXPECT_FALSE(painter.hasClipping());
}

/// The pieces of a text of size 10 (5 wide and 12 high a character), as "x,baseline text".
QStringList pieces(const QString &text, const CDoubleRect &area, Fit fit, HAlign h = HAlign::Left,
                   VAlign v = VAlign::Top, const std::vector<double> &tabs = {})
{
    CTextBox box("Roboto", 10, BASIC_COLOR::Black, h, v);
    box.SetTabs(tabs);
    QStringList result;
    for (const auto &piece : layOutText(text, area, box, fit, RecordingCanvas::measure(box)).pieces)
        result << QString("%1,%2 %3").arg(piece.baseline.x()).arg(piece.baseline.y()).arg(piece.text);
    return result;
}

TEST(TextLayout, PlacesAndShortens)
{
    const CDoubleRect flat(10, 0, 60, 20), high(0, 0, 50, 24);
    EXPECT_EQ(pieces("abcd", flat, Fit::OneLine), QStringList{"10,10 abcd"});
    EXPECT_EQ(pieces("abcd", flat, Fit::OneLine, HAlign::Centre, VAlign::Centre), QStringList{"25,14 abcd"});
    EXPECT_EQ(pieces("abcd", flat, Fit::OneLine, HAlign::Right, VAlign::Bottom), QStringList{"40,18 abcd"});
    EXPECT_EQ(pieces("abcdefghijklm", flat, Fit::OneLine), QStringList{"10,10 abcdefghi…"});
    EXPECT_EQ(pieces("abcdefghijklm", flat, Fit::Wrap), QStringList{"10,10 abcdefghijklm"});
    EXPECT_EQ(pieces("one two three four", high, Fit::Wrap),
              (QStringList{"0,10 one two", "0,22 three four"}));
    EXPECT_EQ(pieces("one two three four five six", high, Fit::Wrap),
              (QStringList{"0,10 one two", "0,22 three four"}));
    EXPECT_EQ(pieces("one two three four five six", high, Fit::Overflow).size(), 3);
    EXPECT_EQ(pieces("a bcdefghijklm n", high, Fit::Overflow),
              (QStringList{"0,10 a", "0,22 bcdefghijk", "0,34 lm n"}));
    EXPECT_EQ(pieces("a\nb", CDoubleRect(0, 0, 50, 5), Fit::Wrap), QStringList{"0,10 a"});
    EXPECT_EQ(pieces("a\tb\tc", CDoubleRect(0, 0, 300, 20), Fit::OneLine),
              (QStringList{"0,10 a", "66,10 b", "132,10 c"}));
    EXPECT_EQ(
        pieces("a\tb\tc", CDoubleRect(0, 0, 300, 20), Fit::OneLine, HAlign::Left, VAlign::Top, {20, 50}),
        (QStringList{"0,10 a", "20,10 b", "50,10 c"}));
}

TEST(TextLayout, TurnedTextIsCentredAndWhole)
{
    CTextBox box("Roboto", 10, BASIC_COLOR::Black, HAlign::Left, VAlign::Top);
    box.SetOrientation(TXT_ORIENTATION::Degrees90);
    const TextLayout layout = layOutText("abcdefgh", CDoubleRect(100, 0, 120, 30), box, Fit::OneLine,
                                         RecordingCanvas::measure(box));
    EXPECT_EQ(layout.centre, QPointF(110, 15));
    EXPECT_EQ(layout.angle, 270);
    EXPECT_EQ(layout.extent, QRectF(-20, -6, 40, 12));
}

TEST(BrandedFrame, HasTwoRoundCorners)
{
    for (const auto &[medium, radius] : {std::pair(Medium::Screen, 10.0), std::pair(Medium::Paper, 20.0)}) {
        RecordingCanvas canvas(medium);
        DrawCorvaneRect(canvas, CDoubleRect(0, 0, 300, 120), BASIC_COLOR::Blue);
        const auto lines = canvas.of(RecordingCanvas::Kind::Polyline);
        ASSERT_EQ(lines.size(), 1u);
        const auto has = [&](double x, double y) {
            return std::any_of(lines[0].points.begin(), lines[0].points.end(), [&](const QPointF &point) {
                return std::abs(point.x() - x) < 1e-6 && std::abs(point.y() - y) < 1e-6;
            });
        };
        EXPECT_TRUE(has(300, 0) && has(0, 120) && has(radius, 0) && has(0, radius));
        EXPECT_TRUE(has(300 - radius, 120) && has(300, 120 - radius));
        EXPECT_FALSE(has(0, 0) || has(300, 120));
    }
}

} // namespace
