#include "gearbase/data/recording/signal_tools.h"
#include "tests/support/drawn_recording.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

namespace
{

using Found = std::vector<std::pair<int, int>>;
using Samples = std::vector<std::int32_t>;

Found pairs(const EVENT_DATA &data)
{
    Found found;
    for (std::size_t i = 0; i < data.starts.size(); ++i)
        found.emplace_back(data.starts[i], data.lengths[i]);
    return found;
}

constexpr int rate = 10, breathSamples = 4 * rate;

/// A flow with a breath every four seconds, each of the given height, and the marks of their inspirations.
struct Breathing {
    Samples flow, marks;

    void breathe(int count, int height)
    {
        for (int i = 0; i < count * breathSamples; ++i) {
            const double phase = 2 * std::numbers::pi * (i % breathSamples) / breathSamples;
            flow.push_back(100 + static_cast<int>(std::lround(height * std::sin(phase) / 2)));
            marks.push_back(phase < std::numbers::pi ? ET3Tools::breath : ET3Tools::noBreath);
        }
    }
    void pause(int seconds, int flowValue = 100, int mark = ET3Tools::noBreath)
    {
        flow.insert(flow.end(), static_cast<std::size_t>(seconds * rate), flowValue);
        marks.insert(marks.end(), static_cast<std::size_t>(seconds * rate), mark);
    }
};

} // namespace

TEST(SignalTools, ApnoeaIsAPauseOfTheMarkedBreaths)
{
    Breathing night;
    night.breathe(5, 100); // to 20 s, the last inspiration to 18 s
    night.pause(7);        // 9 s without a breath
    night.breathe(5, 100); // 27 s to 47 s, to 45 s
    night.pause(8);        // 10 s: an apnoea
    night.breathe(2, 100); // 55 s to 63 s
    night.pause(60, 255);  // no signal
    night.breathe(2, 100);
    EVENT_DATA found;
    Samples output(night.flow.size());
    ET3Tools(rate, night.flow).ApneaDet(night.marks, output, 10, found);
    EXPECT_EQ(pairs(found), (Found{{450, 100}}));
    EXPECT_EQ(std::ranges::count(output, ET3Tools::inEvent), 100);
    EXPECT_EQ(output[450], ET3Tools::inEvent);
}

TEST(SignalTools, HypopnoeaIsARunOfShallowBreaths)
{
    struct Case {
        const char *name;
        void (*draw)(Breathing &);
        Found expected;
    };
    const Case cases[] = {
        {"three breaths of 60 %", [](Breathing &night) { night.breathe(3, 60); }, {{400, 120}}},
        {"of 80 %", [](Breathing &night) { night.breathe(3, 80); }, {}},
        {"two breaths are too short", [](Breathing &night) { night.breathe(2, 60); }, {}},
        {"with an apnoea inside",
         [](Breathing &night) {
             night.breathe(3, 60);
             night.pause(12);
             night.breathe(2, 60);
         },
         {}},
        {"without a signal", [](Breathing &night) { night.pause(20, 255, ET3Tools::breath); }, {}},
        {"a new way of breathing", [](Breathing &night) { night.breathe(60, 60); }, {}},
    };
    for (const Case &c : cases) {
        Breathing night;
        night.breathe(10, 100);
        c.draw(night);
        night.breathe(10, 100);
        EVENT_DATA found;
        Samples output(night.flow.size());
        ET3Tools(rate, night.flow).HypopneaDet(night.marks, output, 10, 30, 10, found);
        EXPECT_EQ(pairs(found), c.expected) << c.name;
    }
}

TEST(SignalTools, BeltShowsEveryBreathAndNoneInAPause)
{
    Breathing night;
    night.breathe(10, 60);
    night.pause(30);
    night.breathe(10, 60);
    night.pause(20, 255);
    night.breathe(5, 60);
    for (std::size_t i = 0; i < night.flow.size(); ++i) { // a belt that slowly slips, with some noise
        if (night.flow[i] != 255)
            night.flow[i] += static_cast<int>(i / 100) - 10 + static_cast<int>(i % 2);
    }
    std::vector<RespiratoryFlowCycle> cycles;
    ET3Tools(rate, night.flow).THO_ABD_BreathDetection(1, 3, cycles);
    std::vector<int> seconds;
    for (const RespiratoryFlowCycle &cycle : cycles) {
        EXPECT_NEAR(cycle.length, breathSamples, 6);
        EXPECT_EQ(cycle.inspiration + cycle.expiration, cycle.length);
        seconds.push_back(static_cast<int>(std::lround(cycle.startTime())));
    }
    // The last breath before a pause has no end, the first one after lost data no start.
    EXPECT_EQ(seconds, (std::vector<int>{0,  4,  8,  12, 16, 20, 24,  28,  32,  70, 74,
                                         78, 82, 86, 90, 94, 98, 102, 134, 138, 142}));
}

TEST(SignalTools, RatesFollowTheFlow)
{
    Breathing night;
    night.breathe(10, 100);
    std::vector<RespiratoryFlowCycle> cycles;
    Samples rates(night.flow.size());
    ET3Tools(rate, night.flow).FlowRate(2, 0, cycles, rates);
    EXPECT_EQ(rates[200], 77); // 15 breaths a minute
    EXPECT_EQ(rates[0], 0);
}

TEST(SignalTools, DesaturationFallsFromTheLastMaximum)
{
    struct Case {
        const char *name;
        Samples samples;
        std::vector<std::array<int, 3>> expected; ///< start, reference, end
    };
    // One value a second; a fall by 3 within 300 s that lasts 10 s.
    const Case cases[] = {
        {"down to 90 for 20 s", drawn(200, {{100, 105, 95}, {105, 125, 90}}, 97), {{99, 105, 125}}},
        {"only by 2", drawn(200, {{100, 125, 95}}, 97), {}},
        {"too short", drawn(200, {{100, 108, 90}}, 97), {}},
        {"never recovers", drawn(1000, {{100, 1000, 90}}, 97), {{99, 100, 399}}},
        {"slower than the window", drawn(1000, {{100, 500, 95}, {500, 1000, 93}}, 97), {}},
        {"twice", drawn(200, {{50, 70, 90}, {100, 120, 92}}, 97), {{49, 50, 70}, {99, 100, 120}}},
    };
    for (const Case &c : cases) {
        AROUSAL_DATA data;
        data.window = 300;
        data.minimum = 10;
        EXPECT_EQ(ET3Tools(1, c.samples).PTTArousal(data), std::ssize(c.expected)) << c.name;
        std::vector<std::array<int, 3>> found;
        for (std::size_t i = 0; i < data.starts.size(); ++i)
            found.push_back({data.starts[i], data.references[i], data.ends[i]});
        EXPECT_EQ(found, c.expected) << c.name;
    }
}

TEST(SignalTools, FlowLimitationNeedsFourFlatBreaths)
{
    Samples flow;
    std::vector<RespiratoryFlowCycle> cycles;
    const auto breathe = [&](int count, bool isFlat) {
        for (int i = 0; i < count; ++i) {
            cycles.push_back({static_cast<int>(flow.size()), rate, 40, 20, 20});
            for (int k = 0; k < 40; ++k)
                flow.push_back(k >= 20 || k == 0 ? 100 : isFlat ? 140 : 100 + 40 * std::min(k, 20 - k) / 10);
        }
    };
    breathe(3, true);
    breathe(2, false);
    breathe(4, true);
    breathe(1, false);
    FLOWLIM_DATA data{cycles, flow, {}, {}};
    CalculFlowLimitation(data).ProcessFL();
    EXPECT_EQ(data.starts, (Samples{200}));
    EXPECT_EQ(data.ends, (Samples{360}));
}
