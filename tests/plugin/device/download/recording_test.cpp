#include "gearbase/data/download/oximetry_calculator.h"
#include "plugin/device/download/download_data.h"
#include "tests/support/drawn_recording.h"
#include "tests/support/filed_recordings.h"
#include "tests/support/recording_notifier.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>

namespace
{

constexpr auto algorithm = EventOrigin::Algorithm, device = EventOrigin::Device;

/// A download with hand-drawn channels.
struct Recording : CKestoAutoData {
    using CKestoAutoData::m_ramps;

    explicit Recording(DeviceType type = DeviceType::Auto2700) { SetDeviceType(type); }
    void add(const QString &code, int rate, ChannelSpec::Samples samples)
    {
        addDrawnChannel(GetChannelMgr(), code, rate, std::move(samples));
    }
    const ChannelSpec::Samples &samples(const QString &code)
    {
        return GetChannelMgr().GetChannel(code)->GetDataSignal();
    }
};

} // namespace

TEST(Recording, DetectionByteBecomesNineChannels)
{
    Recording recording;
    EXPECT_FALSE(recording.BuildDetectionsSignals());
    recording.add("DET", 25, {0x45, 255, 0xB8});
    ASSERT_TRUE(recording.BuildDetectionsSignals());
    const std::pair<const char *, ChannelSpec::Samples> expected[] = {
        {"DT0", {64, 255, 0}},  {"DT1", {128, 255, 0}}, {"DT2", {0, 255, 128}},
        {"DT3", {0, 255, 128}}, {"DT4", {0, 255, 128}}, {"DT5", {128, 255, 0}},
        {"DT6", {0, 255, 128}}, {"W00", {128, 255, 0}}, {"SNG", {0, 255, 128}}};
    for (const auto &[code, samples] : expected)
        EXPECT_EQ(recording.samples(code), samples) << code;

    Recording bilevel(DeviceType::Bilevel2710);
    bilevel.add("Y17", 25, {0x11, 255});
    ASSERT_TRUE(bilevel.BuildBilevelIndicators());
    EXPECT_EQ(bilevel.samples("S_F"), (ChannelSpec::Samples{128, 255}));
    EXPECT_EQ(bilevel.samples("RQP"), (ChannelSpec::Samples{128, 255}));
    EXPECT_EQ(bilevel.samples("RMP"), (ChannelSpec::Samples{0, 255}));
}

TEST(Recording, RampsHideInTheLeak)
{
    struct Case {
        const char *name;
        ChannelSpec::Samples leak;
        std::vector<std::pair<float, float>> ramps;
    };
    const Case cases[] = {
        // two samples a second
        {"five samples", drawn(40, {{10, 15, 21}}, 20), {{5.F, 2.F}}},
        {"one sample", drawn(40, {{10, 11, 21}}, 20), {{5.F, 0.F}}},
        {"with lost data inside", drawn(40, {{10, 20, 21}, {12, 14, 255}}, 20), {{5.F, 3.5F}}},
        {"to the end", drawn(40, {{30, 40, 21}}, 20), {{15.F, 4.5F}}},
        {"the last sample", drawn(40, {{39, 40, 21}}, 20), {}},
    };
    for (const Case &c : cases) {
        Recording recording;
        recording.add("LK", 2, c.leak);
        recording.ExtractRampfromLeak();
        std::vector<std::pair<float, float>> ramps;
        for (const Event &ramp : recording.m_ramps)
            ramps.emplace_back(ramp.start, ramp.duration);
        EXPECT_EQ(ramps, c.ramps) << c.name;
        for (const int sample : recording.samples("LK"))
            EXPECT_TRUE(sample == 20 || sample == 255) << c.name;
    }
}

TEST(Recording, ResidualLeak)
{
    Recording recording;
    auto settings = std::make_unique<CKestoAutoSettings>();
    settings->SetTheoreticalMaskLeak(0, 30);
    settings->SetDate(CMyOleDateTime(2024, 3, 1, 12, 0, 0));
    recording.AddSettings(std::move(settings));
    // At 12 cmH2O a mask of 30 l/min leaks 0.5 l/s; at 3 cmH2O half of it.
    recording.add("PRE", 5, drawn(25, {{5, 10, 30}, {12, 13, 255}}, 120));
    recording.add("LK", 1, {80, 80, 80, 0, 255, 80});
    recording.ProcessResidualLeak();
    EXPECT_EQ(recording.samples("LK"), (ChannelSpec::Samples{30, 55, -1, 0, -1, -1}));
    // The device copes with (120 x 25 + 50 x 100) / 60 = 133, less the mask's 50.
    EXPECT_EQ(recording.GetChannelMgr().GetChannel("LK")->GetDataResult(),
              (ChannelSpec::Samples{83, 71, -1, 255, -1, -1}));

    Recording slow;
    slow.AddSettings(std::make_unique<CKestoAutoSettings>());
    slow.add("PRE", 1, {120, 120});
    slow.add("LK", 5, {80, 80});
    slow.ProcessResidualLeak();
    EXPECT_EQ(slow.samples("LK"), (ChannelSpec::Samples{80, 80}));
}

TEST(Recording, BeltsOfEarlyFirmwareAreExchanged)
{
    struct Case {
        DeviceType type;
        const char *version;
        int thorax;
    };
    const Case cases[] = {{DeviceType::Auto2700, "VER: S010800", 2},
                          {DeviceType::Auto2700, "VER: S010801", 1},
                          {DeviceType::Auto2730, "VER: S010800", 1},
                          {DeviceType::Auto2700, "", 1}};
    for (const Case &c : cases) {
        Recording recording(c.type);
        recording.SetSoftwareVersion(c.version);
        recording.add("THO", 10, {1});
        recording.add("ABD", 10, {2});
        recording.Invert_THO_ABD();
        EXPECT_EQ(recording.samples("THO")[0], c.thorax) << c.version;
    }
}

namespace
{

/// Ten minutes with a breath every four seconds, and what a device and its accessory record of them.
struct BreathingNight : Recording {
    static constexpr int seconds = 600;

    bool isQuiet(double second) const { return second >= 100 && second < 130; }
    bool isShallow(double second) const { return second >= 300 && second < 324; }

    ChannelSpec::Samples belt(int rate, bool stops, double shallow = 1) const
    {
        ChannelSpec::Samples samples;
        for (int i = 0; i < seconds * rate; ++i) {
            const double second = static_cast<double>(i) / rate;
            const double height = stops && isQuiet(second) ? 0 : isShallow(second) ? 60 * shallow : 60;
            samples.push_back(
                100 + static_cast<int>(std::lround(height * std::sin(std::numbers::pi * second / 2))));
        }
        return samples;
    }
    ChannelSpec::Samples detections() const
    {
        constexpr int apnoea = 0x04, cycle = 0x20, inspiration = 0x40;
        ChannelSpec::Samples samples;
        for (int i = 0; i < seconds * 25; ++i) {
            const double second = i / 25.0;
            const bool breathesIn = std::fmod(second, 4) < 2 && !isQuiet(second);
            samples.push_back((second >= 110 && second < 130 ? apnoea : 0) |
                              (breathesIn ? cycle | inspiration : 0));
        }
        return samples;
    }

    explicit BreathingNight(DeviceType type = DeviceType::Auto2700) : Recording(type)
    {
        add("FLW", 25, belt(25, true, 0.5));
        add("PRE", 5, drawn(seconds * 5, {}, 80));
        add("LK", 1, drawn(seconds, {{0, 60, 21}}, 20));
        add("DET", 25, detections());
        add("SPO", 1, drawn(seconds, {{120, 150, 88}}, 96));
        add("POS", 1, drawn(seconds, {}, 1));
        add("Y17", 25, drawn(seconds * 25, {}));
        add("NSD", 25, drawn(seconds * 25, {}));
    }
};

AnalyzeParameters thresholds()
{
    AnalyzeParameters parameters;
    OxyAnalyzeParameters oximetry;
    oximetry.desaturationOn = 1;
    oximetry.desaturation = 4;
    parameters.SetOxyAnalyzeParameters(oximetry);
    return parameters;
}

} // namespace

TEST(Recording, PreparesANightOfBothFamilies)
{
    BreathingNight night;
    ASSERT_TRUE(night.ProcessHDData(thresholds()));
    EXPECT_TRUE(night.IsPVarnDataReady());
    EXPECT_EQ(
        scored(night.GetAllEvents()),
        (std::vector<Scored>{{EventClass::Apnoea, EventSubClass::Obstructive, device, 100.F, 30.F},
                             {EventClass::Desaturation, EventSubClass::None, EventOrigin::Pc, 119.F, 30.F}}));
    EXPECT_EQ(night.m_ramps.size(), 1u);
    EXPECT_EQ(night.GetChannelIndex("R_R"), -1);

    BreathingNight bilevel(DeviceType::Bilevel2720);
    ASSERT_TRUE(bilevel.ProcessHDData(thresholds()));
    EXPECT_EQ(bilevel.GetAllEvents().size(), 1u);
    EXPECT_EQ(bilevel.samples("R_R")[25 * 50], 77); // 15 a minute of 50 are 77 of 255
    EXPECT_EQ(bilevel.ProcessSpontaneaousCycles(), 1);
    bilevel.SaveZI(-1, 1000, 0);
    EXPECT_EQ(bilevel.ProcessSpontaneaousCycles(), -1);
}

TEST(Recording, ShowsThePatientsOwnBreathsOfABilevelNight)
{
    BreathingNight night(DeviceType::Bilevel2710);
    // A breath of the patient's own, one that the device started, no mask, both, the ramp, a lost sample.
    const ChannelSpec::Samples indicators{0, 0x10, 0x02, 0x12, 0x08, 255};
    std::ranges::copy(indicators, night.GetChannelMgr().GetCmdChannel()->GetDataSignal().begin());
    ASSERT_TRUE(night.ProcessHDData(thresholds()));
    ChannelSpec::Samples shares = night.samples("S_F");
    shares.resize(indicators.size());
    EXPECT_EQ(shares, (ChannelSpec::Samples{254, 0, 0, 0, 254, 255})); // 254 of 255 read as 100 %
}

TEST(Recording, ChannelsOfAnyLengthAndContent)
{
    std::mt19937 random(1);
    for (int pass = 0; pass < 40; ++pass) {
        BreathingNight night(pass % 2 ? DeviceType::Auto2700 : DeviceType::Bilevel2710);
        night.add("THO", 10, night.belt(10, true));
        night.add("ABD", 10, night.belt(10, true));
        for (ChannelSpec &channel : night.GetChannelMgr().GetChannelList()) {
            ChannelSpec::Samples &samples = channel.GetDataSignal();
            samples.resize(random() % 3 == 0 ? random() % (samples.size() + 1) : samples.size());
            for (int i = 0; i < 200 && !samples.empty(); ++i)
                samples[random() % samples.size()] = static_cast<int>(random() % 257) - 1;
        }
        if (!night.ProcessHDData(thresholds()))
            continue;
        EXPECT_TRUE(night.DoAutoAnalysis({}));
        for (const Event &event : night.GetAllEvents())
            EXPECT_TRUE(event.start >= 0 && event.GetEventEnd() <= BreathingNight::seconds + 10) << pass;
    }
}

namespace
{

/// A night with the polygraphy accessory.
class AutomaticAnalysis : public testing::Test
{
protected:
    FiledRecordings filed;
    const BreathingNight breathing;

    std::unique_ptr<Recording> open(const std::vector<RecordedChannel> &channels)
    {
        const bool isFiled = !filed.periods.empty() || filed.file({.blocks = 60, .channels = channels});
        EXPECT_TRUE(isFiled);
        auto recording = std::make_unique<Recording>();
        EXPECT_TRUE(filed.open(*recording));
        for (const char *code : {"FLW", "DET", "SPO"})
            recording->GetChannelMgr().GetChannel(code)->GetDataSignal() =
                breathing.GetChannelMgr().GetChannel(code)->GetDataSignal();
        return recording;
    }
    static std::vector<Scored> analyse(Recording &recording, const AlgoAdvParameters &parameters = {})
    {
        EXPECT_TRUE(recording.DoAutoAnalysis(parameters));
        std::vector<Event> found;
        std::ranges::copy_if(recording.GetAllEvents(), std::back_inserter(found), &Event::IsAlgo);
        return scored(found);
    }
};

} // namespace

TEST_F(AutomaticAnalysis, FindsEventsOnceAndKeepsThem)
{
    const std::vector<RecordedChannel> all{{"FLW"}, {"DET"}, {"SPO"}, {"POS"}, {"THO"}, {"ABD"}};
    const std::vector<Scored> expected{
        {EventClass::Apnoea, EventSubClass::Central, algorithm, 98.F, 34.F}, // between two inspirations
        {EventClass::Desaturation, EventSubClass::None, algorithm, 119.F, 30.F},
        {EventClass::Hypopnoea, EventSubClass::Central, algorithm, 300.F, 24.F}};
    auto recording = open(all);
    ASSERT_TRUE(recording->ProcessHDData(thresholds()));
    EXPECT_EQ(recording->GetAllEvents().size(), 1u); // the device's apnoea

    for (const char *belt : {"THO", "ABD"})
        recording->GetChannelMgr().GetChannel(belt)->GetDataSignal() = breathing.belt(10, true);
    EXPECT_EQ(analyse(*recording), expected);
    EXPECT_EQ(analyse(*recording), expected);
    EXPECT_EQ(recording->GetAllEvents()[0].desaturation, DesaturationLink::With);
    EXPECT_EQ(recording->GetAllEvents()[0].position, BodyPosition::Back);

    const std::vector<Event> kept = recording->GetAllEvents();
    recording = open(all);
    ASSERT_TRUE(recording->ProcessHDData(thresholds()));
    EXPECT_EQ(recording->GetAllEvents(), kept);
}

TEST_F(AutomaticAnalysis, RefusesANightWhoseBreathsAreLost)
{
    struct Case {
        const char *name;
        std::vector<RecordedChannel> channels; ///< beside the position
        const char *lostFrom;                  ///< empty: it runs
        Event excluded{};
        std::vector<RecordedChannel> second{}; ///< of another recording
        int pause = 50;                        ///< minutes between both
    };
    const auto fromHalf = scoredEvent(EventClass::None, EventOrigin::Manual, 300, 300),
               longerHole = scoredEvent(EventClass::None, EventOrigin::Manual, 400, 41);
    const std::vector<RecordedChannel> twoHoles{{"FLW"}, {"DET", 0, -1, {9, 10, 11, 40, 41, 42, 43}}},
        fiftySeconds{{"FLW", 5}, {"DET"}};
    const Case cases[] = {
        {"no marks of the device", {{"FLW"}}, "22:30:00"},
        {"no flow", {{"DET"}}, "22:30:00"},
        {"the marks end half-way", {{"FLW"}, {"DET", 0, 30}}, "22:35:00"},
        {"the flow begins half-way", {{"FLW", 30}, {"DET"}}, "22:30:00"},
        {"what is lost is excluded", {{"FLW"}, {"DET", 0, 30}}, "", fromHalf},
        {"a minute less of each", {{"FLW", 3}, {"DET", 0, 57}}, ""},
        {"two holes", twoHoles, "22:36:40 and 05/03/2024 22:37:20"},
        {"the longer one is excluded", twoHoles, "", longerHole},
        {"less than a minute of each recording", fiftySeconds, "", {}, fiftySeconds},
        {"the same without a pause", fiftySeconds, "", {}, fiftySeconds, 0},
        {"a minute of one recording", fiftySeconds, "23:36:40 and 05/03/2024 23:37:20", {}, twoHoles},
    };
    const auto told = RecordingNotifier::install();
    for (const Case &c : cases) {
        SCOPED_TRACE(c.name);
        FiledRecordings own;
        std::vector<RecordedChannel> channels = c.channels;
        channels.push_back({"POS"});
        ASSERT_TRUE(own.file({.blocks = 60, .channels = channels, .apnoeas = {{100, 30}}}));
        if (!c.second.empty()) {
            ASSERT_TRUE(own.file({.start = {2024, 3, 5, 22 + (40 + c.pause) / 60, (40 + c.pause) % 60, 0},
                                  .blocks = 60,
                                  .folder = "DATA0002",
                                  .channels = c.second}));
        }
        Recording recording;
        ASSERT_TRUE(own.open(recording) && recording.ProcessHDData(thresholds()));
        recording.SaveZI(-1, c.excluded.duration, c.excluded.start);
        recording.AddandSaveEvent(scoredEvent(EventClass::Apnoea, algorithm, 400, 20));
        const std::vector<Event> before = recording.GetAllEvents();
        const std::size_t messages = told->messages().size();
        AlgoAdvParameters parameters;
        EXPECT_EQ(recording.DoAutoAnalysis(parameters), *c.lostFrom == 0);
        if (*c.lostFrom == 0)
            continue;
        EXPECT_EQ(recording.GetAllEvents(), before);
        ASSERT_EQ(told->messages().size(), messages + 1);
        EXPECT_TRUE(told->messages().back().contains(c.lostFrom)) << told->messages().back().toStdString();

        parameters.setAPNDetector(0);
        parameters.setHYPDetector(0);
        EXPECT_TRUE(recording.DoAutoAnalysis(parameters)) << "desaturations need no breath";
    }
    RecordingNotifier::restore();
}

TEST_F(AutomaticAnalysis, BeltsTellTheKindOfAnApnoea)
{
    struct Case {
        const char *name;
        ChannelSpec::Samples thorax, abdomen;
        EventSubClass expected;
    };
    ChannelSpec::Samples interrupted = breathing.belt(10, true);
    std::fill_n(interrupted.begin() + 900, 600, 255);
    const Case cases[] = {
        {"no breathing", breathing.belt(10, true), breathing.belt(10, true), EventSubClass::Central},
        {"the abdomen moves", breathing.belt(10, true), breathing.belt(10, false),
         EventSubClass::Obstructive},
        {"no signal", interrupted, interrupted, EventSubClass::None},
    };
    for (const Case &c : cases) {
        const auto recording = open({{"FLW"}, {"DET"}, {"SPO"}, {"POS"}, {"THO"}, {"ABD"}});
        recording->GetChannelMgr().GetChannel("THO")->GetDataSignal() = c.thorax;
        recording->GetChannelMgr().GetChannel("ABD")->GetDataSignal() = c.abdomen;
        ASSERT_TRUE(recording->ProcessHDData(thresholds()));
        EXPECT_EQ(std::get<EventSubClass>(analyse(*recording)[0]), c.expected) << c.name;
    }
}

TEST_F(AutomaticAnalysis, OneBeltTellsNothing)
{
    const auto recording = open({{"FLW"}, {"DET"}, {"SPO"}, {"POS"}, {"THO"}});
    ASSERT_TRUE(recording->ProcessHDData(thresholds()));
    EXPECT_EQ(std::get<EventSubClass>(analyse(*recording)[0]), EventSubClass::None);
}
