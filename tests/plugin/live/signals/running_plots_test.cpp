#include "plugin/device/download/download_data.h"
#include "plugin/live/signals/polygraph_drawing.h"
#include "plugin/live/signals/real_curve_page.h"
#include "plugin/live/signals/sampling_drawing.h"

#include <QPainter>
#include <gtest/gtest.h>

namespace
{

constexpr DeviceType automatic = DeviceType::Auto2700, bilevel = DeviceType::Bilevel2720;
constexpr QRect area(0, 0, 915, 630);
using Block = PolygraphBlock;
using Rows = std::vector<int>;

QImage painted(const std::function<void(QPainter &)> &paint)
{
    QImage image(area.size(), QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    paint(painter);
    return image;
}

/// Where level lines of a colour cross a column, from the top.
Rows rowsOf(const QImage &image, const QColor &colour, int x)
{
    Rows rows;
    for (int y = 0; y < image.height(); ++y)
        if (image.pixelColor(x, y) == colour)
            rows.push_back(y);
    return rows;
}

/// Which of the traces of events stand higher than at rest, counted from the bottom.
Rows raised(const QImage &atRest, const QImage &image, int x)
{
    const Rows before = rowsOf(atRest, {0, 0, 175}, x), after = rowsOf(image, {0, 0, 175}, x);
    Rows traces;
    for (int trace = 0; trace < std::ssize(after) && after.size() == before.size(); ++trace)
        if (after.rbegin()[trace] < before.rbegin()[trace])
            traces.push_back(trace);
    return traces;
}

/// One block, in which these channels are constant.
QImage polygraph(DeviceType type, const std::map<Block::Channel, std::uint8_t> &values)
{
    Block block;
    for (const auto &[channel, value] : values)
        block.channels[channel] = {{0, value}, {225, value}};
    return painted([&](QPainter &painter) { paintPolygraph(painter, area, {block}, type); });
}

QImage stream(DeviceType type, const StreamFrame &frame, int events = 0)
{
    const StreamPicture picture{type, 25, std::vector<StreamPicture::Column>(200, {frame, events}), {}};
    return painted([&](QPainter &painter) { paintStream(painter, area, picture, {}); });
}

TEST(RunningPlots, EachMarkRaisesItsOwnTrace)
{
    const struct {
        std::uint8_t bits;
        Rows onPolygraph, inStream;
    } cases[] = {{0x01, {0}, {0}}, {0x02, {0}, {0}}, {0x04, {1}, {2}}, {0x08, {2}, {}},
                 {0x10, {3}, {3}}, {0x20, {4}, {4}}, {0x40, {5}, {5}}, {0x80, {6}, {1}}};
    for (const auto &[bits, onPolygraph, inStream] : cases) {
        SCOPED_TRACE(int{bits});
        EXPECT_EQ(raised(polygraph(automatic, {{Block::Marks, 0}}),
                         polygraph(automatic, {{Block::Marks, bits}}), 700),
                  onPolygraph);
        EXPECT_EQ(raised(stream(automatic, {}), stream(automatic, {}, bits), 100), inStream);
    }
}

TEST(RunningPlots, PressureAndFlowKeepTheirScales)
{
    const QColor pressure(0, 0, 255), flow(128, 0, 0);
    const auto expectLevel = [](const Rows &one, const Rows &other) {
        ASSERT_FALSE(one.empty() || other.empty());
        EXPECT_NEAR(one.front(), other.front(), 1);
    };
    expectLevel(rowsOf(polygraph(automatic, {{Block::Pressure, 150}}), pressure, 700),
                rowsOf(polygraph(automatic, {{Block::Flow, 150}}), flow, 700));
    expectLevel(rowsOf(polygraph(bilevel, {{Block::Pressure, 75}}), pressure, 700),
                rowsOf(polygraph(bilevel, {{Block::Flow, 150}}), flow, 700));
    for (const auto &[type, highest] : {std::pair(automatic, 255), std::pair(bilevel, 300)}) {
        StreamFrame blowing, flowing;
        blowing.pressure = highest * 4 / 5;
        flowing.flow = 800;
        expectLevel(rowsOf(stream(type, blowing), pressure, 100), rowsOf(stream(type, flowing), flow, 100));
    }
}

TEST(RunningPlots, ThePolygraphWritesAValueOnItsSampleUnlessAnotherStandsThere)
{
    const QRect onLastSample(870, 0, 25, area.height());
    const auto numbers = [&](const std::map<Block::Channel, std::uint8_t> &values) {
        const QImage image = polygraph(bilevel, values).copy(onLastSample);
        int purple = 0;
        for (int y = 0; y < image.height(); ++y)
            for (int x = 0; x < image.width(); ++x)
                purple += qBlue(image.pixel(x, y)) - qGreen(image.pixel(x, y)) > 60;
        return purple;
    };
    const int alone = numbers({{Block::Leak, 40}});
    EXPECT_EQ(numbers({{Block::Saturation, 97}, {Block::Leak, 40}}), alone);
    EXPECT_LT(numbers({{Block::Saturation, 44}, {Block::Leak, 40}}), alone);
}

TEST(RunningPlots, RealCurvesShareTheScaleOfTheirPlot)
{
    const auto rows = [](qsizetype at, char byte, const QColor &colour) {
        const CKestoAutoData data;
        Page_RealCurveView page(data);
        page.resize(area.size());
        page.show();
        QByteArray record(20, '\0');
        record[at] = byte;
        for (int i = 0; i < 200; ++i)
            page.OnWorkerData(RealCurveRecord{record});
        return rowsOf(page.grab().toImage(), colour, 80);
    };
    // In its strip, then in its plot: 20 bpm and 20 cmH2O, then 36 l/min twice and 400 ml.
    const Rows rate = rows(1, 20, {0, 0, 255}), pressure = rows(16, 100, {0, 0, 0});
    const Rows flow = rows(17, 120, {128, 0, 0}), leak = rows(18, 60, {200, 13, 134});
    const Rows volume = rows(19, 40, {0, 128, 0});
    for (const Rows &found : {rate, pressure, flow, leak, volume})
        ASSERT_EQ(found.size(), 2u);
    EXPECT_TRUE(
        std::ranges::is_sorted(Rows{rate[0], pressure[0], flow[0], leak[0], volume[0], rate[1], flow[1]}));
    EXPECT_EQ(rate[1], pressure[1]);
    EXPECT_EQ(flow[1], leak[1]);
    EXPECT_NEAR(volume[1], flow[1], 4) << "as high as 40 l/min";
}

} // namespace
