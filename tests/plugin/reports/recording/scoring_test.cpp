#include "plugin/reports/recording/recording_groups.h"
#include "tests/plugin/reports/groups/written_report.h"
#include "tests/support/recorded_patient.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/simulation/sample_dice.h"
#include "tests/support/simulation/sample_recordings.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

namespace
{

/// Seconds.
struct Part {
    int from = 0, to = 0;

    bool contains(double second) const { return second >= from && second < to; }
};

/// A polygraphy of 40 minutes with four apnoeas, at 8 cmH2O with a leak of 12 l/min. For nine minutes the
/// mask lies beside the pillow, where both read otherwise; a desaturation goes on when it is on again.
RecorderCard polygraphy(Part lowSaturation = {})
{
    RecorderCard night{.blocks = 240,
                       .channels = {},
                       .apnoeas = {{200, 20}, {400, 20}, {600, 20}, {1600, 20}},
                       .desaturations = {{1420, 40}}};
    for (const char *code : {"FLW", "PRE", "LK", "DET", "NSD", "Y17", "SPO", "THO", "ABD", "POS"})
        night.channels.push_back({code});
    night.source = [=, breathing = night](const QString &code) -> RecorderCard::Signal {
        constexpr Part maskOff{900, 1440};
        static const std::map<QString, int> withoutMask{{"FLW", 100}, {"PRE", 12}, {"LK", 190},
                                                        {"DET", 0},   {"NSD", 1},  {"Y17", 0x02}};
        const auto off = withoutMask.find(code);
        return [=](double second) {
            if (code == "SPO" && lowSaturation.contains(second))
                return 40;
            return off != withoutMask.end() && maskOff.contains(second) ? off->second
                                                                        : breathing.sample(code, second);
        };
    };
    return night;
}

struct ScoredNight : TestHome, RecordedPatient {
    explicit ScoredNight(DeviceType type, const RecorderCard &card = polygraphy())
        : ScoredNight(type, std::vector{card})
    {
    }
    ScoredNight(DeviceType type, const std::vector<RecorderCard> &nights) : RecordedPatient(type, nights)
    {
        patient->GetAP().SetOxyAnalyzeParameters({.saturationZoneOn = 1, .saturationZone = 50});
        EXPECT_FALSE(analysis->load());
    }
    bool analyse(const AlgoAdvParameters &parameters = {})
    {
        return analysis->runAutomaticAnalysis(parameters,
                                              [&](const auto &p) { return data->DoAutoAnalysis(p); });
    }
    void mark(EventClass eventClass, float start)
    {
        analysis->addEvent(eventClass, EventSubClass::None, data->GetChannelIndex("FLW"), start, 15);
    }
    void removeMark()
    {
        const std::vector<Event> &events = data->GetAllEvents();
        analysis->removeEvent(*std::ranges::find(events, EventOrigin::Manual, &Event::origin));
    }
    std::string index() const
    {
        return figures().GetAHByPositionString(AllPositions, true).simplified().toStdString();
    }
    /// Both reports, but for the asynchronies.
    std::string report() const
    {
        WrittenReport device, cordix;
        UpdateReportContent(device.writer, cordix.writer, *analysis);
        std::string text;
        for (const WrittenReport *written : {&cordix, &device})
            for (const ReportGroup &group : written->content.reportData().groups)
                if (const QString title = group.title.section(" (", 0, 0); title != "Asynchrony events")
                    text += title.toStdString() + '\n' + written->rows(title) + '\n';
        return text;
    }
};

} // namespace

TEST(Scoring, AnEventByHandTakesThePlaceOfOtherReadingsOfTheSameBreaths)
{
    struct Case {
        EventClass drawn; ///< over three of the four apnoeas, in 31 analysed minutes
        const char *index;
    };
    const Case cases[] = {{EventClass::Apnoea, "3.9 evts/h (2)"},
                          {EventClass::Hypopnoea, "3.9 evts/h (2)"},
                          {EventClass::Asynchrony, "7.7 evts/h (4)"}};
    ScoredNight night(DeviceType::Bilevel2720);
    ASSERT_TRUE(night.analyse());
    const std::string before = night.report();
    ASSERT_EQ(night.index(), "7.7 evts/h (4)");
    for (const Case &c : cases) {
        SCOPED_TRACE(static_cast<int>(c.drawn));
        night.analysis->addEvent(c.drawn, EventSubClass::None, night.data->GetChannelIndex("FLW"), 190, 600);
        EXPECT_EQ(night.index(), c.index);
        EXPECT_EQ(night.report() == before, c.drawn == EventClass::Asynchrony);
        night.removeMark();
        EXPECT_EQ(night.report(), before);
    }
}

TEST(Scoring, WhatLayUnderMarksComesBackInWhateverOrderTheyGo)
{
    ScoredNight night(DeviceType::Auto2700);
    ASSERT_TRUE(night.analyse());
    const std::string before = night.report();
    const auto mark = [&](float start) {
        return
            [&, start] { night.analysis->addEvent(EventClass::Apnoea, EventSubClass::None, 0, start, 250); };
    };
    const auto remove = [&](float start) {
        return [&, start] {
            const std::vector<Event> events = night.data->GetAllEvents();
            night.analysis->removeEvent(*std::ranges::find(events, start, &Event::start));
        };
    };
    const auto analyse = [&] { EXPECT_TRUE(night.analyse()); };
    const auto scoreElsewhere = [&] { // the other one sees the marks, and not what lies under them
        const auto here = std::tuple(night.patient, night.data, night.analysis);
        night.restart();
        EXPECT_FALSE(night.analysis->load());
        night.mark(EventClass::Apnoea, 50);
        night.removeMark();
        std::tie(night.patient, night.data, night.analysis) = here;
    };
    const std::vector<std::function<void()>> lives[] = {
        {mark(190), mark(380), remove(190), remove(380)}, // both over the second apnoea
        {mark(190), mark(380), remove(380), remove(190)},
        {mark(190), analyse, remove(190)},
        {mark(190), analyse, mark(380), remove(190), analyse, remove(380)},
        {mark(190), scoreElsewhere, mark(380), remove(380), remove(190)}};
    for (std::size_t life = 0; life < std::size(lives); ++life) {
        SCOPED_TRACE(life);
        for (const std::function<void()> &step : lives[life])
            step();
        EXPECT_EQ(night.report(), before);
    }
}

TEST(Scoring, TwoAnalysesUnderAMarkLeaveWhatTheyLeaveWithoutIt)
{
    RecorderCard card = polygraphy();
    card.source = [before = card.source](const QString &code) -> RecorderCard::Signal {
        return [=, signal = before(code)](double second) { // shallow breaths before and after an apnoea
            const int sample = signal(second);
            return code == "FLW" && Part{180, 250}.contains(second) ? 100 + (sample - 100) / 3 : sample;
        };
    };
    std::string reports[2];
    for (const bool isMarked : {false, true}) {
        ScoredNight night(DeviceType::Auto2700, card);
        if (isMarked)
            night.analysis->addEvent(EventClass::Apnoea, EventSubClass::None, 0, 190, 250);
        for (const bool isForApnoeas : {false, true}) {
            AlgoAdvParameters parameters;
            parameters.setAPNDetector(isForApnoeas);
            parameters.setHYPDetector(!isForApnoeas);
            parameters.setAPNMinDuration(isForApnoeas ? 10 : 30); // the shorter ones are hypopnoeas
            EXPECT_TRUE(night.analyse(parameters));
        }
        if (isMarked)
            night.removeMark();
        reports[isMarked] = night.report();
    }
    EXPECT_EQ(reports[1], reports[0]);
}

TEST(Scoring, OneNightLeavesTheFiguresOfAnotherAsTheyWere)
{
    const auto analysedWith = [](int desaturations, int depth, int linkedFor) {
        AlgoAdvParameters parameters;
        parameters.setDESATDetector(desaturations);
        parameters.setDesatValue(depth);
        parameters.setDurationLinkWDesat(linkedFor);
        return parameters;
    };
    const AlgoAdvParameters others[] = {analysedWith(1, 5, 20), analysedWith(0, 3, 20),
                                        analysedWith(1, 3, 0)};
    RecorderCard first = polygraphy(), second = first;
    first.desaturations.push_back({625, 30}); // after the third apnoea
    first.source = {};
    second.start = first.start + CMyOleDateTimeSpan(1, 0, 0, 0);
    second.folder = "DATA0002";
    ScoredNight night(DeviceType::Auto2700, {first, second});
    const auto open = [&](const RecorderCard &card) {
        return night.analysis->chooseNight(card.start.GetNCDate()) && !night.analysis->load();
    };
    ASSERT_TRUE(open(first) && night.analyse());
    const std::string before = night.report();
    ASSERT_NE(before.find("ODI (3%)|3.0 evts/h (2)"), std::string::npos) << before;
    for (const AlgoAdvParameters &parameters : others) {
        ASSERT_TRUE(open(second) && night.analyse(parameters) && open(first));
        EXPECT_EQ(night.report(), before);
        night.mark(EventClass::Apnoea, 50);
        night.removeMark();
        EXPECT_EQ(night.report(), before);
    }
}

TEST(Scoring, AnIndexNeedsSomebodyWhoLookedForApnoeasOrHypopnoeas)
{
    AlgoAdvParameters unusual;
    unusual.setHYPDecreaseAmp(60);
    AlgoAdvParameters desaturations = unusual, hypopnoeas = unusual;
    desaturations.setAPNDetector(0);
    hypopnoeas.setAPNDetector(0);
    desaturations.setHYPDetector(0);
    const std::tuple<const char *, std::function<void(ScoredNight &)>, const char *, bool> cases[] = {
        {"an asynchrony by hand", [](auto &night) { night.mark(EventClass::Asynchrony, 50); }, "--", false},
        {"desaturations alone", [&](auto &night) { night.analyse(desaturations); }, "--", false},
        {"hypopnoeas alone", [&](auto &night) { night.analyse(hypopnoeas); }, "--", true},
        {"apnoeas and hypopnoeas", [&](auto &night) { night.analyse(unusual); }, "7.7 evts/h (4)", true},
        {"and an apnoea by hand",
         [&](auto &night) {
             night.analyse(hypopnoeas);
             night.mark(EventClass::Apnoea, 50);
         },
         "1.9 evts/h (1)", true},
        {"and an apnoea of an analysis before",
         [&](auto &night) {
             night.analyse(hypopnoeas);
             night.data->AddandSaveEvent(scoredEvent(EventClass::Apnoea, EventOrigin::Algorithm, 50, 15));
         },
         "1.9 evts/h (1)", true},
        {"an apnoea by hand", [](auto &night) { night.mark(EventClass::Apnoea, 50); }, "1.9 evts/h (1)",
         false},
        {"which was taken back",
         [](auto &night) {
             night.mark(EventClass::Apnoea, 50);
             night.removeMark();
         },
         "--", false}};
    for (const DeviceType type : {DeviceType::Auto2700, DeviceType::Bilevel2720})
        for (const auto &[name, score, index, isNamed] : cases) {
            SCOPED_TRACE(testing::Message() << name << ", type " << static_cast<int>(type));
            ScoredNight night(type);
            score(night);
            EXPECT_EQ(night.index(), index);
            night.restart();
            EXPECT_FALSE(night.analysis->load());
            EXPECT_EQ(night.index(), index);
            EXPECT_EQ(night.report().find("Hypopnoeas: amplitude decrease 60 %") != std::string::npos,
                      isNamed);
        }
}

TEST(Scoring, AKindThatNobodyHasLookedForHasNoIndexInAnyCell)
{
    AlgoAdvParameters apnoeas;
    apnoeas.setHYPDetector(0);
    ScoredNight night(DeviceType::Auto2700);
    ASSERT_TRUE(night.analyse(apnoeas));
    const std::string report = night.report();
    for (const char *rows : {"AHI total|--|on back AHI|--\nOBS AHI|--|CNT AHI|--\nODI (3%)|0.0 evts/h (0)|",
                             "Apnoeas||0.0 (0)|0.0 (0)|7.7 (4)|0.0 (0)|7.7 (4)\n|with desat\n"
                             "Hypopnoeas||--||--|--|--\n|with desat|--||--|--|--\n"
                             "AHI total||--||--|--|--\n|with desat|--||--|--|--\n",
                             "OBS AH|--|--|--|--|--|--\nCNT AH|--|--|--|--|--|--\n"
                             "Not Q AH|--|--|--|--|--|--\nTot AHI|--|--|--|--|--|--\n",
                             "CNT APN|||||7.7\nCNT HYP|||||--\nNot Q APN|||||0.0\nNot Q HYP|||||--\n"})
        EXPECT_NE(report.find(rows), std::string::npos) << rows;
}

TEST(Scoring, WhatAZoneLeavesOfTheTimeWithTheMaskOffEntersNoFigure)
{
    enum class Zone { ByHand, LowSaturation, DamagedBlocks, LostBlocks };
    struct Case {
        const char *name;
        Part excluded;
        int analysedSeconds;
    };
    const Case cases[] = {{"its beginning", {840, 1380}, 1800},
                          {"its end", {960, 1440}, 1860},
                          {"its middle", {960, 1380}, 1860},
                          {"all of it", {840, 1500}, 1740}};
    for (const DeviceType type : {DeviceType::Auto2700, DeviceType::Bilevel2720})
        for (const Zone zone : {Zone::ByHand, Zone::LowSaturation, Zone::DamagedBlocks, Zone::LostBlocks})
            for (const Case &c : cases) {
                SCOPED_TRACE(testing::Message() << c.name << ", zone " << static_cast<int>(zone) << ", type "
                                                << static_cast<int>(type));
                RecorderCard card = polygraphy(zone == Zone::LowSaturation ? c.excluded : Part());
                for (RecordedChannel &channel : card.channels)
                    for (int block = c.excluded.from / 10; block < c.excluded.to / 10; ++block)
                        if (zone == Zone::LostBlocks)
                            channel.missingBlocks.insert(block);
                        else if (zone == Zone::DamagedBlocks)
                            channel.badBlocks.insert(block);
                ScoredNight night(type, card);
                if (zone == Zone::ByHand)
                    night.analysis->addZone(static_cast<float>(c.excluded.from),
                                            static_cast<float>(c.excluded.to - c.excluded.from));
                EXPECT_TRUE(night.analyse());
                const CKestoAutoOxyReportSrcCalculator &figures = night.figures();
                EXPECT_EQ(figures.GetAnalysisDuration().GetTotalSeconds(), c.analysedSeconds);
                EXPECT_EQ(figures.GetPressure().minimum, 80);
                EXPECT_EQ(figures.GetLeak().maximum, 20);
                EXPECT_EQ(figures.GetAHTotCpt(), 4);
                EXPECT_TRUE(zone != Zone::ByHand || figures.GetNbDesat() == 0);
                EXPECT_EQ(figures.GetCDXEvtDurations(ScoredKind::CentralApnoea)[AllPositions].count, 4);
            }
}

TEST(Scoring, WithoutTheDevicesMarksOfTheBreathsThereIsAnIndexByHandAlone)
{
    constexpr DeviceType types[] = {DeviceType::Auto2700, DeviceType::Bilevel2710, DeviceType::Auto2730,
                                    DeviceType::Bilevel2720};
    const auto told = RecordingNotifier::install();
    for (int seed = 0; seed < 20; ++seed) {
        SCOPED_TRACE(seed);
        Dice dice(seed);
        DeviceDescription device;
        device.type = types[seed % 4];
        device.serialNumber = RecorderCard().serialNumber.toLatin1();
        TherapySession session{.start = {2024, 3, 5, 22, 30, 0}, .minutes = {}};
        for (int i = 0; i < 30; ++i) {
            TherapyMinute &minute = session.minutes.emplace_back();
            (dice.happens(0.5) ? minute.apnoeaSeconds : minute.hypopnoeaSeconds) =
                dice.happens(0.5) ? dice.from(11, 30) : 0;
        }
        RecorderCard card = sampleRecording(device, session, Sensors::Polygraph).card;
        const auto marks = std::ranges::find(card.channels, "DET", &RecordedChannel::code);
        if (dice.happens(0.5))
            marks->blocks = card.blocks / 2;
        else
            card.channels.erase(marks);

        ScoredNight night(device.type, card);
        // What an analysis found that did not look whether the marks are there.
        night.data->AddandSaveEvent(scoredEvent(EventClass::Apnoea, EventOrigin::Algorithm, 100, 15));
        EXPECT_FALSE(night.analyse());
        EXPECT_EQ(std::ssize(told->messages()), seed + 1);
        EXPECT_EQ(night.index(), "--");
        night.analysis->addEvent(EventClass::Hypopnoea, EventSubClass::None, 0, 300, 15);
        EXPECT_NE(night.index(), "--");
    }
    RecordingNotifier::restore();
}
