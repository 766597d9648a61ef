#include "common/foundation/texts/texts.h"
#include "gearbase/data/recording/channel.h"
#include "tests/support/recording_notifier.h"

#include <gtest/gtest.h>

namespace
{

/// A channel of the default map with its names, and these samples.
ChannelSpec channelWith(const QString &code, ChannelSpec::Samples samples)
{
    ChannelSpec channel = ChannelSpec::DefaultChannelMap().at(ChannelSpec::GetChanneldefaultProps(code));
    channel.LoadChannelString(code);
    channel.GetDataSignal() = std::move(samples);
    return channel;
}

} // namespace

TEST(Channel, WritesTheValueUnderTheCursor)
{
    const struct {
        const char *code;
        int sample;
        const char *shown;
    } cases[] = {{"SPO", 96, "96%"},      {"SPO", 120, ">100%"},  {"PRE", 80, "8.0cmH2O"},
                 {"FLW", 128, "51l/min"}, {"DET", 0x45, "45(H)"}, {"POS", 64, "Right"},
                 {"POS", 300, "Unknown"}, {"FLW", -1, ""}};
    for (const auto &[code, sample, shown] : cases)
        EXPECT_EQ(channelWith(code, {sample}).ConvertPointValueToString({7, 0}), shown)
            << code << ' ' << sample;
}

TEST(Channel, ScalesAWindowIntoItsRectangle)
{
    const ChannelSpec::Area area{0, 0, 102, 202};
    struct Case {
        const char *what, *code;
        ChannelSpec::Samples samples;
        bool autoGain;
        int low, high, value;
        QPoint expected;
    };
    const std::vector<Case> cases{
        {"raw range", "THO", {0, 255}, false, 0, 0, 255, {1, 1}},
        {"bounds of the view", "PRE", {40, 200}, false, 40, 200, 40, {1, 201}},
        {"a falling signal fills the height", "THO", {90, 60, 30}, true, 0, 0, 90, {1, 1}},
        {"a flat signal lies in the middle", "THO", {60, 60}, true, 0, 0, 60, {1, 101}},
        {"missing samples do not count", "THO", {-1, 60, 90}, true, 0, 0, 60, {1, 201}},
        {"a view without height", "PRE", {40, 40}, false, 80, 80, 40, {1, 101}},
    };
    for (const Case &c : cases) {
        ChannelSpec channel = channelWith(c.code, c.samples);
        if (c.autoGain)
            channel.SetAutoGain();
        channel.SetDisplayCoeff(area, 0, 1, c.low, c.high);
        EXPECT_EQ(channel.GetCurrentPoint(c.value, 0), c.expected) << c.what;
    }

    ChannelSpec flow = channelWith("FLW", ChannelSpec::Samples(100, 40));
    flow.SetDisplayCoeff(area, 1, 2, 0, 0);
    EXPECT_EQ(flow.GetCurrentPoint(40, 75).x(), area.right - 1);
    EXPECT_EQ(flow.ConvertScreentoData(flow.GetCurrentPoint(40, 50)), QPoint(50, 40));
}

TEST(Channel, CondensesANightWithoutLosingAPeak)
{
    constexpr int night = 36000;
    ChannelSpec channel = channelWith("THO", ChannelSpec::Samples(static_cast<std::size_t>(night) * 10, 100));
    channel.SetDataSignalValue(180000, 255);
    channel.SetCondensedCurveData(night, 0, 255);
    const auto &curve = channel.condensedCurve();
    EXPECT_LE(curve.size(), 7202u);
    EXPECT_EQ(curve.back().x(), 3600);
    EXPECT_TRUE(std::ranges::any_of(curve, [](const QPoint &p) { return p.y() == 0 && p.x() == 1800; }));

    channel.SetCondensedCurveData(2 * night, 0, 255);
    EXPECT_EQ(channel.condensedCurve().back(), QPoint(3600, 0)) << "shorter than the window";
    ChannelSpec one = channelWith("SPO", {96});
    one.SetCondensedCurveData(1, 50, 50);
    EXPECT_EQ(one.condensedCurve(), std::vector<QPoint>{QPoint(0, 1024)});
}

TEST(Channel, AnswersForTimesOutsideTheRecording)
{
    const ChannelSpec channel = channelWith("SPO", {90, 80, 95, 70});
    const struct {
        float time, duration;
        int value, minimum;
        std::int64_t sum;
    } cases[] = {{0, 2, 90, 80, 170}, {2, 2, 95, 95, 95}, {3, 1, 0, 0, 0},
                 {9, 5, 0, 0, 0},     {-5, 2, 0, 0, 0},   {1e30F, 1e30F, 0, 0, 0}};
    for (const auto &[time, duration, value, minimum, sum] : cases) {
        EXPECT_EQ(channel.GetValueAtTime(time), value) << time;
        EXPECT_EQ(channel.GetMinValue(time, duration), minimum) << time;
        EXPECT_EQ(channel.GetSigma(time, duration).sum, sum) << time;
    }
}

TEST(Channel, SplitsPositionAndBattery)
{
    ChannelSpec channel = channelWith("POS", {0x01 | 15 << 3, 0x80, 0x05});
    channel.ParsePOSITION_BATT();
    EXPECT_EQ(channel.GetDataSignal(), (ChannelSpec::Samples{32, 255, 160}));
    EXPECT_EQ(channel.GetDataResult(), (ChannelSpec::Samples{15, 255, 0}));
    EXPECT_EQ(ChannelSpec::GetBatteryString(15), " Batt.: 100%");
    EXPECT_EQ(ChannelSpec::GetBatteryString(17), " Batt.: err");
}

TEST(Channel, ListsMarkedStretches)
{
    const auto notifier = RecordingNotifier::install();
    ChannelSpec wave("PTT", 0, 250, 1, 8, 0, OffsetType);
    wave.SetMVEDefault({0, 128, 128, 0, 0, 128, 128}, 1);
    EXPECT_EQ(wave.mveTable().starts, (std::vector<float>{0, 4}));
    EXPECT_EQ(wave.mveTable().durations, (std::vector<float>{3, 2}));
    wave.SetHRTArtefact({0, 32, 32, 0}, 1);
    EXPECT_TRUE(wave.heartArtefacts().starts.empty());
    EXPECT_EQ(notifier->messages(), std::vector<QString>{"Traitement seulement sur HRT!"});
    RecordingNotifier::restore();
}
