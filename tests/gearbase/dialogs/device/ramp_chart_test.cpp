#include "gearbase/dialogs/device/ramp_chart.h"

#include <QImage>
#include <gtest/gtest.h>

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
    const auto passes = [&](int minutes, int pressure) {
        const QColor colour = chart.grab().toImage().pixelColor(chart.pointOf(minutes, pressure));
        return colour.red() > colour.green() + 60;
    };
    EXPECT_TRUE(passes(10, 80) && passes(40, 120));
    EXPECT_FALSE(passes(26, 80));
    chart.SetAutoRamp(true); // one unit a minute, up to the maximum ramp time
    EXPECT_TRUE(passes(26, 80) && passes(40, 120));
    EXPECT_FALSE(passes(10, 80) || passes(40, 140));
    chart.SetDeltaPressure(160);
    EXPECT_TRUE(passes(40, 140));
}
