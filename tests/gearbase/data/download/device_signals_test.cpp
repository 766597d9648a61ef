#include "gearbase/data/recording/device_marks.h"
#include "tests/support/drawn_recording.h"

#include <gtest/gtest.h>

#include <map>

namespace
{

constexpr int rate = 10, count = 3000;
constexpr auto obstructive = EventSubClass::Obstructive, central = EventSubClass::Central;
constexpr auto device = EventOrigin::Device, pc = EventOrigin::Pc;

/// A recording of five minutes, ten samples a second, with the given marker channels; the others are silent.
struct MarkedRecording : DrawnRecording {
    using DrawnRecording::operator=;
    explicit MarkedRecording(std::map<QString, ChannelSpec::Samples> markers = {},
                             DeviceType type = DeviceType::Auto2700)
    {
        SetDeviceType(type);
        for (const char *code : {"FLW", "DET", "SNG", "W00", "DT0", "DT1", "DT2", "DT3", "DT4", "DT5", "DT6"})
            add(code, rate, markers.contains(code) ? markers.at(code) : drawn(count, {}));
        if (markers.contains("NSD")) {
            add("NSD", rate, markers.at("NSD"));
            GetChannelMgr().GetNSDChannel()->CopyVisuToResult();
        }
    }
};

/// Single marked samples, every other one.
ChannelSpec::Samples pulses(int first, int number, ChannelSpec::Samples samples = drawn(count, {}))
{
    for (int i = 0; i < number; ++i)
        samples[static_cast<std::size_t>(first + 2 * i)] = 128;
    return samples;
}

} // namespace

TEST(DeviceSignals, ApnoeasFromTheirMarks)
{
    struct Case {
        const char *name;
        ChannelSpec::Samples marks;
        std::vector<Scored> expected;
        DeviceType type = DeviceType::Auto2700;
    };
    const auto apnoea = [](EventSubClass kind, float start, float duration) {
        return Scored{EventClass::Apnoea, kind, device, start, duration};
    };
    const Case cases[] = {
        {"15 s after the first ten", drawn(count, {{300, 450, 128}}), {apnoea(obstructive, 20, 25)}},
        {"just over the first ten", drawn(count, {{300, 301, 128}}), {apnoea(obstructive, 20, 10)}},
        {"two minutes and more", drawn(count, {{300, 1600, 128}}), {}},
        {"at the start of the night", drawn(count, {{50, 200, 128}}), {apnoea(obstructive, 5, 25)}},
        {"ended by lost data", drawn(count, {{300, 450, 128}, {450, 460, 200}}), {}},
        {"pulses", pulses(300, 50), {apnoea(central, 20, 20)}},
        {"pulses of a bilevel device",
         pulses(300, 50),
         {apnoea(obstructive, 20, 20)},
         DeviceType::Bilevel2710},
        {"a long mark, then pulses",
         pulses(351, 3, drawn(count, {{300, 350, 128}})),
         {apnoea(obstructive, 20, 15.7F)}},
        {"two, one after lost data",
         drawn(count, {{300, 301, 128}, {301, 400, 255}, {500, 520, 128}}),
         {apnoea(obstructive, 40, 12)}},
    };
    for (const Case &c : cases) {
        MarkedRecording recording({{"DT1", c.marks}}, c.type);
        recording.BuildRespEventFromDeviceDETsignals();
        EXPECT_EQ(scored(recording.GetAllEvents()), c.expected) << c.name;
    }
}

TEST(DeviceSignals, HypopnoeasByWhatComesWithThem)
{
    struct Case {
        const char *name;
        std::map<QString, ChannelSpec::Samples> marks; ///< beside the hypopnoea from 30 s to 40 s
        std::vector<Scored> expected;
        DeviceType type = DeviceType::Auto2700;
    };
    const Scored snoring{EventClass::Snoring, EventSubClass::None, device, 35.F, 1.F},
        limited{EventClass::FlowLimitation, EventSubClass::None, device, 25.F, 10.F},
        shortlyLimited{EventClass::FlowLimitation, EventSubClass::None, device, 35.F, 0.1F};
    const auto hypopnoea = [](EventSubClass kind, EventOrigin origin) {
        return Scored{EventClass::Hypopnoea, kind, origin, 20.F, 20.F};
    };
    const Case cases[] = {
        {"alone", {}, {hypopnoea(central, device)}},
        {"on a bilevel device", {}, {hypopnoea(obstructive, device)}, DeviceType::Bilevel2720},
        {"snoring", {{"DT2", drawn(count, {{350, 360, 128}})}}, {hypopnoea(obstructive, pc), snoring}},
        {"flow limitation",
         {{"DT6", drawn(count, {{250, 350, 128}})}},
         {hypopnoea(obstructive, pc), limited}},
        {"one sample of it",
         {{"DT6", drawn(count, {{350, 351, 128}})}},
         {hypopnoea(central, device), shortlyLimited}},
        {"mask off at its end",
         {{"NSD", drawn(count, {{401, 500, 224}})}},
         {hypopnoea(EventSubClass::MaskOff, pc)}},
        {"snoring with the mask off",
         {{"DT2", drawn(count, {{350, 360, 128}})}, {"NSD", drawn(count, {{340, 370, 224}})}},
         {hypopnoea(central, device)}},
    };
    for (Case c : cases) {
        c.marks["DT3"] = drawn(count, {{300, 400, 128}});
        MarkedRecording recording(c.marks, c.type);
        recording.BuildRespEventFromDeviceDETsignals();
        EXPECT_EQ(scored(recording.GetAllEvents()), c.expected) << c.name;
    }
}

TEST(DeviceSignals, BreathsAndTheirRate)
{
    // Breaths of 5 s, 2 s of it breathing in; the device class of the first one is 2.
    const ChannelSpec::Samples breaths = drawn(count, {{100, 120, 128}, {150, 170, 128}, {200, 220, 128}});
    MarkedRecording recording({{"DT0", drawn(count, {{152, 153, 128}})},
                               {"DT1", drawn(count, {{1000, 1100, 128}})},
                               {"DT4", breaths},
                               {"DT5", breaths}});
    recording.add("S_F", rate, drawn(count, {{148, 149, 128}}));
    EXPECT_TRUE(recording.BuildRespEventFromDeviceDETsignals());

    const std::vector<RespiratoryFlowCycle> &rated = recording.flowCycles();
    ASSERT_EQ(rated.size(), 2u);
    EXPECT_EQ(rated[0].start, 99);
    EXPECT_EQ(rated[0].inspiration, 20);
    EXPECT_EQ(rated[0].expiration, 30);
    EXPECT_FALSE(rated[0].isSpontaneous());
    EXPECT_TRUE(rated[1].isSpontaneous());
    ASSERT_EQ(recording.m_cycles.size(), 2u);
    EXPECT_EQ(recording.m_cycles[0].kind, 2);
    EXPECT_EQ(recording.m_cycles[1].kind, 0);
    const ChannelSpec::Samples &marks = recording.GetChannelMgr().GetChannel("FLW")->GetDataResult();
    EXPECT_EQ(marks[119], 192);
    EXPECT_EQ(marks[120], 64);

    recording.BuildRespiratoryRateSignal(recording.GetChannelIndex("DT5"));
    const ChannelSpec &rates = *recording.GetChannelMgr().GetChannel("R_R");
    EXPECT_EQ(rates.GetDataSignal(), drawn(count, {{100, 201, 61}})); // 12 a minute of 50 are 61 of 255
    EXPECT_EQ(rates.GetRealValue(255), 50);
}

TEST(DeviceSignals, MissingMarkerChannelChangesNothing)
{
    DrawnRecording recording;
    for (const char *code : {"FLW", "DET", "SNG", "W00", "DT0", "DT1", "DT2", "DT3", "DT4", "DT5"})
        recording.add(code, rate, drawn(count, {}));
    recording.addEvents({scoredEvent(EventClass::Apnoea, device, 10, 10)});
    EXPECT_FALSE(recording.BuildRespEventFromDeviceDETsignals());
    EXPECT_EQ(recording.GetAllEvents().size(), 1u);
}

TEST(DeviceSignals, MaskDisconnections)
{
    struct Case {
        const char *name;
        ChannelSpec::Samples state;
        std::vector<std::pair<float, float>> periods;
        int minutes;
        QString version{};
        std::vector<Event> zones{};
    };
    const auto zone = [](float start, float end, int eventClass = 0) {
        return scoredEvent(static_cast<EventClass>(eventClass), EventOrigin::Manual, start, end - start);
    };
    constexpr int pause = 17, damage = 18;
    const Case cases[] = {
        {"one sample short", drawn(count, {{100, 1298, 1}}), {}, 0},
        {"two minutes", drawn(count, {{100, 1299, 1}}), {{10.F, 120.F}}, 2},
        {"to the end", drawn(count, {{1700, 3000, 2}}), {{170.F, 130.F}}, 3},
        {"cut by an excluded zone",
         drawn(count, {{0, 3000, 1}}),
         {{0.F, 200.1F}, {250.F, 50.F}},
         5,
         {},
         {zone(200, 250)}},
        {"short, also with what is excluded", drawn(count, {{1000, 2100, 1}}), {}, 0, {}, {zone(150, 200)}},
        {"excluded but for its first and its last sample",
         drawn(count, {{1000, 2500, 1}}),
         {},
         0,
         {},
         {zone(100, 250)}},
        {"around a damaged block",
         drawn(count, {{1000, 2200, 1}, {1400, 1500, -1}}),
         {{100.F, 40.F}, {150.F, 70.1F}},
         2,
         {},
         {zone(140, 150, damage)}},
        {"begun while blocks were lost",
         drawn(count, {{1000, 2200, 255}, {2200, 2300, 1}}),
         {{220.F, 10.1F}},
         1,
         {},
         {zone(100, 220, damage)}},
        {"before and after a pause of the recorder",
         drawn(count, {{500, 1500, 1}, {1500, 1600, 255}, {1600, 2600, 1}}),
         {},
         0,
         {},
         {zone(150, 160, pause)}},
        {"only the lowest bit counts", drawn(count, {{0, 1500, 2}}), {}, 0, "VER:S010701"},
        {"ended by lost data", drawn(count, {{100, 1300, 1}, {1300, 3000, -1}}), {{10.F, 120.F}}, 2},
        {"off for a moment before it", drawn(count, {{1000, 1050, 1}, {1050, 3000, -1}}), {}, 0},
        {"in later versions", drawn(count, {{0, 1500, 2}}), {{0.F, 150.1F}}, 3, "VER:S010700"},
    };
    for (const Case &c : cases) {
        MarkedRecording recording({{"NSD", c.state}});
        recording.SetSoftwareVersion(c.version);
        recording.AppendZIList(c.zones, true);
        for (int pass = 0; pass < 2; ++pass) {
            recording.ParseIn01();
            recording.BuildRespEventFromDeviceDETsignals();
        }
        std::vector<std::pair<float, float>> periods;
        for (const Event &event : recording.GetAllEvents())
            periods.emplace_back(event.start, event.duration);
        EXPECT_EQ(periods, c.periods) << c.name;
        EXPECT_EQ(recording.GetdtsinINFO01().GetTotalMinutes(), c.minutes) << c.name;
    }
}

TEST(DeviceSignals, AZoneChangesNotWhetherTheMaskCountsAsOff)
{
    struct Case {
        const char *name;
        ChannelSpec::Samples state;
        bool isOff; ///< at 155 s
    };
    const Case cases[] = {{"for a moment", drawn(count, {{1500, 1600, 1}}), false},
                          {"for two minutes", drawn(count, {{1500, 2700, 1}}), true},
                          {"to the end", drawn(count, {{1500, 3000, 1}}), true}};
    for (const Case &c : cases) {
        MarkedRecording recording({{"NSD", c.state}});
        recording.ParseIn01();
        EXPECT_EQ(recording.isMaskOffAt(155), c.isOff) << c.name;
        recording.SaveZI(-1, 20, 145);
        recording.ParseIn01();
        EXPECT_EQ(recording.isMaskOffAt(155), c.isOff) << c.name << ", in a zone";
    }
}

TEST(DeviceSignals, BreathsAfterAnApnoeaTellItsKind)
{
    // An apnoea to 60 s, then breaths of 4 s; the third one starts at 68.9 s.
    ChannelSpec::Samples breaths = drawn(count, {});
    for (int start = 10; start + 20 < count; start += 40)
        if (start < 350 || start > 600)
            std::fill_n(breaths.begin() + start, 20, 128);
    struct Case {
        const char *name;
        ChannelSpec::Samples commands, mask;
        EventSubClass expected;
    };
    const Case cases[] = {
        {"no command", drawn(count, {}), drawn(count, {}), obstructive},
        {"command taken back", drawn(count, {{600, 700, 128}}), drawn(count, {}), central},
        {"lost data", drawn(count, {{600, 700, 255}}), drawn(count, {}), obstructive},
        {"too late", drawn(count, {{600, 900, 128}}), drawn(count, {}), obstructive},
        {"mask off", drawn(count, {}), drawn(count, {{600, 900, 224}}), EventSubClass::MaskOff},
    };
    for (const Case &c : cases) {
        MarkedRecording recording(
            {{"DT1", drawn(count, {{450, 600, 128}})}, {"DT5", breaths}, {"NSD", c.mask}});
        recording.add("Y17", rate, c.commands);
        recording.BuildRespEventFromDeviceDETsignals();
        recording.ClassifyAPN();
        EXPECT_EQ(scored(recording.GetAllEvents()),
                  (std::vector<Scored>{{EventClass::Apnoea, c.expected, device, 35.F, 25.F}}))
            << c.name;
    }
}

TEST(DeviceSignals, Desaturations)
{
    // From 97 at 59 s below 94 at 62 s; the lowest value lasts to 73 s. Then a sensor that falls off twice.
    ChannelSpec::Samples saturation = drawn(600,
                                            {{0, 5, 0},
                                             {60, 61, 96},
                                             {61, 62, 95},
                                             {62, 63, 94},
                                             {63, 74, 92},
                                             {74, 75, 93},
                                             {200, 300, 0},
                                             {400, 420, -1}},
                                            97);
    DrawnRecording recording;
    recording.add("SPO", 1, saturation);
    const std::vector<Scored> expected{{EventClass::Desaturation, EventSubClass::None, pc, 59.F, 14.F}};
    for (int pass = 0; pass < 2; ++pass) {
        EXPECT_TRUE(recording.DESatDetector(true, 3));
        EXPECT_EQ(scored(recording.GetAllEvents()), expected);
        EXPECT_EQ(recording.GetAllEvents()[0].value, 62);
    }
    for (const auto &[seconds, falls] : {std::pair{299, 2U}, {300, 1U}}) { // behind a long gap it starts anew
        ChannelSpec::Samples &samples = recording.GetChannelMgr().GetChannel("SPO")->GetDataSignal();
        samples = saturation;
        samples.resize(samples.size() + static_cast<std::size_t>(seconds), 0);
        samples.resize(samples.size() + 100, 92);
        EXPECT_TRUE(recording.DESatDetector(true, 3));
        EXPECT_EQ(recording.GetAllEvents().size(), falls) << seconds;
    }
    recording.SetSelectedEvent(recording.GetAllEvents()[0]);
    EXPECT_TRUE(recording.DESatDetector(true, 0));
    EXPECT_TRUE(recording.GetAllEvents().empty());
    EXPECT_EQ(recording.GetSelectedEvent(), nullptr);
    EXPECT_FALSE(DrawnRecording().DESatDetector(true, 3));
}

TEST(DeviceSignals, LinkWithTheDesaturationThatFollows)
{
    const auto manual = EventOrigin::Manual;
    struct Case {
        const char *name;
        Event event;
        float desaturation; ///< its start
        DesaturationLink expected;
    };
    const Case cases[] = {
        // an event from 100 s to 120 s, linked up to 20 s after its end
        {"in its first quarter", scoredEvent(EventClass::Apnoea, manual, 100, 20), 104,
         DesaturationLink::Without},
        {"after it", scoredEvent(EventClass::Apnoea, manual, 100, 20), 105, DesaturationLink::With},
        {"at the limit", scoredEvent(EventClass::Hypopnoea, EventOrigin::Algorithm, 100, 20), 140,
         DesaturationLink::With},
        {"too late", scoredEvent(EventClass::Apnoea, manual, 100, 20), 141, DesaturationLink::Without},
        {"snoring", scoredEvent(EventClass::Snoring, manual, 100, 20), 110, DesaturationLink::Without},
        {"from the device", scoredEvent(EventClass::Apnoea, device, 100, 20), 110,
         DesaturationLink::NotDetermined},
    };
    for (const Case &c : cases) {
        DrawnRecording recording;
        recording.addEvents({scoredEvent(EventClass::Desaturation, pc, c.desaturation, 15), c.event,
                             scoredEvent(EventClass::Snoring, device, 106, 1)});
        recording.DoEvtConnectionWithDesat(AlgoAdvParameters());
        EXPECT_EQ(recording.GetAllEvents()[0].desaturation, c.expected) << c.name;
    }
}

TEST(DeviceSignals, OverlappingEvents)
{
    DrawnRecording recording;
    recording.add("FLW", rate, {});
    recording.add("SPO", 1, {});
    const auto event = [](EventOrigin origin, float start, float duration, std::uint8_t channel = 0) {
        return scoredEvent(channel == 1 ? EventClass::Desaturation : EventClass::Apnoea, origin, start,
                           duration, channel);
    };
    constexpr auto manual = EventOrigin::Manual, automatic = EventOrigin::Algorithm;
    recording.addEvents(
        {event(automatic, 10, 20), event(automatic, 15, 5, 1), event(automatic, 20, 20), // the first stays
         event(automatic, 100, 20), event(manual, 110, 20), event(manual, 115, 20),      // both manual ones
         event(device, 200, 20), event(automatic, 210, 20), event(manual, 220, 5, 1),    // all
         event(automatic, 230, 5),                                                       // touches only
         event(automatic, 300.04F, 20.2F), event(automatic, 320.24F, 10),                // as rounded
         scoredEvent(EventClass::Asynchrony, manual, 5, 300)});                          // accompanies them
    recording.FilterEventOverLap();
    std::vector<float> starts;
    for (const Event &left : recording.GetAllEvents())
        starts.push_back(left.start);
    EXPECT_EQ(starts, (std::vector<float>{5, 10, 15, 110, 115, 200, 210, 220, 230, 300.04F, 320.24F}));
}

TEST(DeviceSignals, PeriodsThatTouchDoNotIntersect)
{
    const CMyOleDateTime one(2024, 3, 5, 22, 0, 0), two(2024, 3, 5, 23, 0, 0), three(2024, 3, 6, 0, 0, 0),
        four(2024, 3, 6, 1, 0, 0);
    CKestoBaseData::Period part;
    EXPECT_FALSE(CKestoBaseData::GetPeriodsIntersection({one, two}, {two, three}, part));
    ASSERT_TRUE(CKestoBaseData::GetPeriodsIntersection({one, three}, {two, four}, part));
    EXPECT_TRUE(part.first == two && part.second == three);
}
