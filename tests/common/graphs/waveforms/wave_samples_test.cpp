#include "common/graphs/canvas/painter_canvas.h"
#include "common/graphs/waveforms/wave_samples.h"
#include "common/graphs/waveforms/wave_times.h"
#include "tests/support/recording_canvas.h"

#include <QPainter>
#include <gtest/gtest.h>

#include <random>

TEST(WaveSamples, ExtremesAreThoseOfAPlainLoop)
{
    std::mt19937 random(7);
    for (const auto &[size, mostEqual] : {std::pair(1, 1), {15, 1}, {64, 1}, {5003, 1}, {1, 9}, {5003, 90}}) {
        std::vector<std::uint32_t> values;
        HeldSamples held;
        while (std::ssize(values) < size) {
            const std::uint32_t value = random() % 2000 == 0 ? noSample : random() % 100000;
            const int equal = std::min<int>(1 + random() % mostEqual, size - std::ssize(values));
            values.insert(values.end(), equal, value);
            held.append(value, equal);
        }
        const WaveSamples samples = mostEqual == 1 ? WaveSamples(values) : WaveSamples(std::move(held));
        ASSERT_EQ(samples.size(), size);
        for (int trial = 0; trial < 500; ++trial) {
            const int first = trial == 0 ? 0 : random() % size;
            const int end = trial == 0 ? size : first + 1 + random() % (size - first);
            const auto [low, high] = std::minmax_element(values.begin() + first, values.begin() + end);
            const auto found = samples.extremes(first, end);
            ASSERT_EQ(found.has_value(), *high != noSample) << first << ' ' << end;
            if (found) {
                ASSERT_EQ(std::pair(found->low, found->high), std::pair(*low, *high)) << first << ' ' << end;
            }
        }
        EXPECT_FALSE(samples.extremes(size, size + 40));
    }
}

TEST(WaveTimes, RunsAreJoinedAndSearchedAlsoAfterTheClockWasSetBack)
{
    WaveTimes times;
    EXPECT_FALSE(times.nearest(0));
    times.append(CMilliSecDateTime(2024, 3, 5, 23, 59, 59, 800), 100, 2);
    times.append(CMyOleDateTime(2024, 3, 6, 0, 0, 0), 100, 10);
    times.append(CMyOleDateTime(2024, 3, 6, 0, 0, 1), 100, 5, false);
    times.append(CMyOleDateTime(2024, 3, 5, 23, 0, 0), 100, 30);

    EXPECT_EQ(times.size(), 47);
    EXPECT_EQ(times.runs(0, 47).size(), 3u);
    EXPECT_EQ(times.runs(12, 17).size(), 1u);
    EXPECT_EQ(times.at(5), CMilliSecDateTime(2024, 3, 6, 0, 0, 0, 300));
    EXPECT_TRUE(times.isEnabled(11));
    EXPECT_FALSE(times.isEnabled(12));
    for (int sample = 0; sample < times.size(); ++sample) {
        EXPECT_EQ(times.nearest(times.instantAt(sample) - 40), sample);
        EXPECT_EQ(times.nearest(times.instantAt(sample) + 40), sample);
    }
    EXPECT_THROW(times.at(47), std::invalid_argument);
}

TEST(Envelope, IsOneZigzagOnPaperAndUnbrokenOnScreen)
{
    const std::vector<EnvelopeColumn> columns{
        {0, 3, 3}, {0.75, 3, 3}, {1.5, 3, 3}, {2.25, 9, 12}, {3, 6, 12}};
    RecordingCanvas paper(Medium::Paper);
    paper.envelope(columns, 0.75);
    EXPECT_EQ(paper.calls.at(0).points,
              (std::vector<QPointF>{{0, 3}, {1.5, 3}, {2.25, 9}, {2.25, 12}, {3, 12}, {3, 6}}));

    QImage screen(6, 20, QImage::Format_RGB32);
    screen.fill(Qt::white);
    {
        QPainter painter(&screen);
        PainterCanvas(painter).envelope(columns, 0.75);
    }
    const std::pair<int, int> covered[]{{4, 4}, {4, 4}, {4, 4}, {4, 16}, {8, 16}, {0, -1}};
    for (int x = 0; x < screen.width(); ++x)
        for (int y = 0; y < screen.height(); ++y)
            EXPECT_EQ(screen.pixelColor(x, y),
                      QColor(y >= covered[x].first && y <= covered[x].second ? Qt::black : Qt::white))
                << x << ' ' << y;
}
