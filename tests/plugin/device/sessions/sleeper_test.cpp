#include "tests/support/simulation/device_commands.h"

#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace
{

DeviceDescription sleeping(DeviceType type)
{
    DeviceDescription device = describeNights(type, 2, {2024, 3, 9});
    putToSleep(device, 3);
    return device;
}

} // namespace

TEST(Sleeper, BreathesHalfALitreBetweenTheTwoPressures)
{
    const Sleeper sleeper{DeviceType::Bilevel2720};
    double in = 0, out = 0;
    for (auto time = 0ms; time < 4s; time += 10ms) {
        const SleeperSignals now = sleeper.at(time);
        (now.flow > 0 ? in : out) += now.flow / 10.0;
        EXPECT_EQ(now.setPressure, time < 1334ms ? 150 : 50);
    }
    EXPECT_NEAR(in, 500, 10);
    EXPECT_NEAR(out, -500, 10);
    EXPECT_EQ(sleeper.at(29s).breaths, 10) << "the backup rate, in an apnoea";
    EXPECT_EQ(Sleeper{DeviceType::Bilevel2710}.at(29s).flow, 0);
}

TEST(Sleeper, HisSessionGrowsRoundTheRingAndIsStoredInStandBy)
{
    DeviceDescription description = sleeping(DeviceType::Auto2700);
    const MemoryImage unwrapped(description);
    description.ringStart = description.ringWords - (unwrapped.writePosition - unwrapped.ring.address) - 60;
    DeviceCommands device(description);
    device.time.hold();
    device.time.advance(10min + 59s);
    EXPECT_EQ(device.answer("@#" + configurationBlock(device.settings, false).first(11).toHex()), "@#");

    for (int minute = 3; minute < 13; ++minute)
        description.running->minutes.push_back(device.sleeper().minute(minute));
    description.sessions.push_back(*std::exchange(description.running, {}));
    const MemoryImage expected(description);
    EXPECT_LT(expected.writePosition, expected.newestSession);
    EXPECT_EQ(device.memory.writePosition, expected.writePosition);
    EXPECT_TRUE(device.memory.bytes() == expected.bytes());
}
