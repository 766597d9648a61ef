#include "gearbase/dialogs/device/ramp_chart.h"

#include <QImage>
#include <gtest/gtest.h>

#include <algorithm>
#include <array>

TEST(RampChart, DrawsTheCurveOfItsKindOfRamp)
{
    Rampe chart;
    chart.resize(500, 300);
    chart.SetMaxRampTimeLimit(45);
    chart.SetMaxPressureLimit(200);
    chart.SetInitPressure(40);
    chart.SetPressure(120);
    chart.SetRampTime(20);
    chart.SetMaxRampTime(30);
    // Within a pixel: how a slope is rounded depends on the margins, and these on the machine's font.
    const auto passes = [&](int minutes, int pressure) {
        const QImage picture = chart.grab().toImage();
        return std::ranges::any_of(std::array{-1, 0, 1}, [&](int below) {
            const QColor colour = picture.pixelColor(chart.pointOf(minutes, pressure) + QPoint(0, below));
            return colour.red() > colour.green() + 60;
        });
    };
    EXPECT_TRUE(passes(10, 80) && passes(40, 120));
    EXPECT_FALSE(passes(26, 80));
    chart.SetAutoRamp(true); // one unit a minute, up to the maximum ramp time
    EXPECT_TRUE(passes(26, 80) && passes(40, 120));
    EXPECT_FALSE(passes(10, 80) || passes(40, 140));
    chart.SetDeltaPressure(160);
    EXPECT_TRUE(passes(40, 140));
}
