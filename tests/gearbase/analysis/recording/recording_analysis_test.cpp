#include "common/foundation/files/change_lock.h"
#include "common/foundation/files/stored_file.h"
#include "tests/support/failing_reads.h"
#include "tests/support/full_disk.h"
#include "tests/support/recorded_patient.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/test_home.h"

#include <QDir>
#include <QSignalSpy>
#include <gtest/gtest.h>

#include <thread>

namespace
{

const CMyOleDateTime firstNight(2024, 3, 5, 0, 0, 0), secondNight(2024, 3, 8, 0, 0, 0);

/// An oximetry of 20 minutes; three nights later, after midnight, a polygraphy of 30. SpO2 falls by 11.
std::vector<RecorderCard> twoNights()
{
    return {{.blocks = 120,
             .channels = {{"FLW"}, {"DET"}, {"SPO"}, {"NSD"}},
             .apnoeas = {{100, 20}},
             .desaturations = {{125, 30}, {700, 30}}},
            {.start = CMyOleDateTime(2024, 3, 9, 0, 30, 0),
             .blocks = 180,
             .folder = "DATA0002",
             .apnoeas = {{200, 20}, {600, 24}, {1000, 28}},
             .desaturations = {{225, 30}, {630, 30}, {1030, 30}, {1400, 30}}}};
}

class Recordings : public testing::Test, public TestHome, public RecordedPatient
{
protected:
    explicit Recordings(DeviceType type = DeviceType::Auto2700) : RecordedPatient(type, twoNights()) {}
    ~Recordings() override { RecordingNotifier::restore(); }

    void open(const CMyOleDateTime &night)
    {
        ASSERT_TRUE(analysis->chooseNight(night));
        ASSERT_FALSE(analysis->load());
    }
    int analysedSeconds() { return qRound(figures().GetAnalysisDuration().GetTotalSeconds()); }
    QString desaturations()
    {
        return figures().GetIDOstring() + ' ' + figures().GetDESATIndexString(true).trimmed();
    }
    bool analyse(int depth)
    {
        AlgoAdvParameters parameters = analysis->detectionParameters();
        parameters.setDESATDetector(depth != 0);
        parameters.setDesatValue(depth);
        return analysis->runAutomaticAnalysis(parameters,
                                              [&](const auto &p) { return data->DoAutoAnalysis(p); });
    }
    void setThresholds(std::uint32_t depth, std::uint32_t lowest)
    {
        patient->GetAP().SetOxyAnalyzeParameters({.desaturationOn = depth != 0,
                                                  .desaturation = depth,
                                                  .saturationZoneOn = lowest != 0,
                                                  .saturationZone = lowest});
        analysis->applyThresholds();
    }

    const std::shared_ptr<RecordingNotifier> told = RecordingNotifier::install();
};

struct BilevelRecordings : Recordings {
    BilevelRecordings() : Recordings(DeviceType::Bilevel2710) {}
};

} // namespace

TEST_F(Recordings, TheLatestNightUntilAnotherIsChosen)
{
    patient->param.SetPeriods({{"230101", "220000", true}}); // of another download
    analysis = std::make_shared<RecordingAnalysis>(data, patient);
    EXPECT_FALSE(analysis->load());
    EXPECT_EQ(analysedSeconds(), 1800);
    EXPECT_FALSE(analysis->chooseNight(CMyOleDateTime(2024, 3, 9, 0, 0, 0)));
    EXPECT_TRUE(analysis->chooseNight(secondNight));
    EXPECT_FALSE(analysis->needsLoading());
    EXPECT_TRUE(analysis->chooseNight(firstNight));
    EXPECT_TRUE(analysis->needsLoading());

    restart();
    EXPECT_FALSE(analysis->load());
    EXPECT_EQ(analysedSeconds(), 1200);
    data->SetFilterBounds(secondNight, secondNight);
    EXPECT_FALSE(analysis->chooseNight(firstNight));
    EXPECT_FALSE(analysis->load());
    EXPECT_EQ(analysedSeconds(), 1800);
    data->SetFilterBounds(CMyOleDateTime(2024, 3, 6, 0, 0, 0), CMyOleDateTime(2024, 3, 7, 0, 0, 0));
    EXPECT_EQ(analysis->load(), Txt::NoDataAvailable);
}

TEST_F(Recordings, AStopOrADamagedFileLeavesWhatWasShown)
{
    open(firstNight);
    std::stop_source cancel;
    cancel.request_stop();
    analysis->chooseNight(secondNight);
    EXPECT_FALSE(analysis->load(cancel.get_token()));
    EXPECT_FALSE(analysis->needsLoading());

    const QString file = filed.patient + "/P1_SDCard Data/K2700-0042/240309/003000.SPO";
    writeWholeFile(file, readWholeFile(file).chopped(7));
    analysis->chooseNight(secondNight);
    const std::optional<CError> error = analysis->load();
    ASSERT_TRUE(error);
    EXPECT_TRUE(error->GetDesc().contains(file));
    EXPECT_EQ(data->GetRecordDuration(), 1200);
    EXPECT_EQ(desaturations(), "ODI (3%) 6.0 evts/h (2)");
}

TEST_F(Recordings, ZonesStayWithTheirNightAndWithWhoeverDrewThem)
{
    open(firstNight);
    const QSignalSpy changes(analysis.get(), &RecordingAnalysis::changed);
    analysis->addZone(1140, 500); // beyond the end
    analysis->addZone(660, 120);
    analysis->addZone(1200, 10);
    EXPECT_EQ(changes.count(), 2);
    EXPECT_EQ(desaturations(), "ODI (3%) 3.5 evts/h (1)"); // in 17 minutes

    open(secondNight);
    EXPECT_EQ(analysedSeconds(), 1800);
    const std::shared_ptr<RecordingAnalysis> otherComputer = analysis;
    restart();
    open(secondNight);
    otherComputer->addZone(0, 100);
    analysis->addZone(500, 30);
    analysis->addZone(520, 30); // joins the one before
    EXPECT_EQ(analysedSeconds(), 1650);
    otherComputer->removeZone(0);

    restart();
    open(secondNight);
    EXPECT_EQ(analysedSeconds(), 1750);
    open(firstNight);
    EXPECT_EQ(analysedSeconds(), 1020);
    EXPECT_TRUE(told->messages().empty());

    const FullDisk full(10);
    analysis->removeZone(0);
    EXPECT_EQ(told->messages().size(), 1U);
    EXPECT_EQ(analysedSeconds(), 1020);
}

TEST_F(Recordings, TimeWithTheMaskOffInAZoneIsTakenOffOnce)
{
    open(firstNight);
    data->GetChannelMgr().GetNSDChannel()->GetDataSignal() = drawn(25 * 1200, {{25 * 300, 25 * 590, 1}});
    analysis->applyThresholds();
    EXPECT_EQ(analysedSeconds(), 900);
    analysis->addZone(240, 420);
    EXPECT_EQ(analysedSeconds(), 780);
}

TEST_F(Recordings, AnOximetryFollowsThePatientsThresholds)
{
    open(firstNight);
    analysis->addEvent(EventClass::Apnoea, EventSubClass::None, 0, 100, 20);
    const auto isLinked = [&] {
        return std::ranges::count(data->GetAllEvents(), DesaturationLink::With, &Event::desaturation) == 1;
    };
    EXPECT_TRUE(isLinked());
    setThresholds(12, 0);
    EXPECT_FALSE(isLinked());
    EXPECT_EQ(desaturations(), "ODI (12%) 0.0 evts/h (0)");
    EXPECT_TRUE(analyse(4));
    EXPECT_EQ(desaturations(), "ODI (12%) 0.0 evts/h (0)");
    setThresholds(0, 90);
    EXPECT_EQ(desaturations(), "ODI --");
    EXPECT_EQ(analysedSeconds(), 1140);
    setThresholds(5, 0);
    EXPECT_EQ(desaturations(), "ODI (5%) 6.0 evts/h (2)");
}

TEST_F(Recordings, APolygraphyIsScoredByHandOrByTheAutomaticAnalysis)
{
    open(secondNight);
    const auto index = [&] { return figures().GetAHByPositionString(OnBack).simplified(); };
    EXPECT_FALSE(analysis->runAutomaticAnalysis({}, [](const auto &) { return false; }));
    EXPECT_FALSE(QFile::exists(data->GetAlgoFileName()));
    EXPECT_FALSE(areScoredAlike(data->scorings()));
    analysis->addEvent(EventClass::Hypopnoea, EventSubClass::Central, 0, 1390, 15);
    EXPECT_TRUE(areScoredAlike(data->scorings()));
    EXPECT_FALSE(analysis->wereDesaturationsSought());
    EXPECT_TRUE(analyse(4));

    restart();
    open(secondNight);
    EXPECT_EQ(index(), "8.0 (4)");
    EXPECT_EQ(desaturations(), "ODI (4%) 8.0 evts/h (4)");
    const auto linked = [&] {
        return figures().GetDesatLinkedString(EventClass::Apnoea, EventSubClass::All).simplified();
    };
    EXPECT_EQ(linked(), "6.0 (3)");
    const std::vector<Event> &events = data->GetAllEvents();
    analysis->removeEvent(*std::ranges::find(events, EventOrigin::Manual, &Event::origin));
    analysis->removeEvent(*std::ranges::find(events, EventOrigin::Device, &Event::origin));
    analysis->removeEvent(*std::ranges::find_if(events, &Event::IsDesaturation));
    EXPECT_EQ(figures().GetAHTotCpt(), 3);

    restart();
    open(secondNight);
    EXPECT_EQ(index(), "6.0 (3)");
    EXPECT_EQ(linked(), "4.0 (2)");
    EXPECT_EQ(desaturations(), "ODI (4%) 6.0 evts/h (3)");
    QFile::remove(data->GetAlgoFileName());
    QDir().mkdir(data->GetAlgoFileName());
    EXPECT_TRUE(analyse(0));
    EXPECT_EQ(told->messages(), std::vector{"access to file " + data->GetAlgoFileName() + " is denied"});
    EXPECT_EQ(desaturations(), "ODI --");
    EXPECT_EQ(linked(), "--");
}

TEST_F(Recordings, ScoringThatCannotBeStoredIsToldAndNotShown)
{
    open(secondNight);
    EXPECT_TRUE(analyse(4));
    const std::vector<Event> before = data->GetAllEvents();
    const Event found = *std::ranges::find_if(before, &Event::IsAlgo);
    const std::function<void()> changes[] = {
        [&] { analysis->addEvent(EventClass::Apnoea, EventSubClass::None, 0, 50, 15); },
        [&] { analysis->removeEvent(found); }, [&] { EXPECT_FALSE(analyse(12)); }};
    for (std::size_t tries = 0; const std::function<void()> &change : changes) {
        const FullDisk full(10);
        change();
        EXPECT_EQ(told->messages().size(), ++tries);
        EXPECT_EQ(data->GetAllEvents(), before);
        EXPECT_EQ(desaturations(), "ODI (4%) 8.0 evts/h (4)");
    }
    QFile::remove(data->GetManualEventPathFileName());
    analysis->removeEvent(found);
    restart();
    open(secondNight);
    EXPECT_EQ(data->GetAllEvents().size(), before.size() - 1) << "the file has gone, not what was scored";
}

TEST_F(Recordings, AnOximetryKeepsItsThresholdWhenAnAnalysisCannotBeStored)
{
    open(firstNight);
    EXPECT_TRUE(analyse(4));
    setThresholds(12, 0);
    {
        const FullDisk full(10);
        EXPECT_FALSE(analyse(4));
    }
    const std::shared_ptr<RecordingAnalysis> here = analysis;
    restart();
    open(firstNight);
    analysis->addEvent(EventClass::Apnoea, EventSubClass::None, 0, 50, 15);
    here->addEvent(EventClass::Apnoea, EventSubClass::None, 0, 400, 15);
    EXPECT_EQ(here->figures().GetIDOstring() + ' ' + here->figures().GetDESATIndexString(true).trimmed(),
              "ODI (12%) 0.0 evts/h (0)");
}

TEST_F(Recordings, AFileOfEventsThatCannotBeReadIsNeverWritten)
{
    open(secondNight);
    const auto mark = [&](float start) {
        analysis->addEvent(EventClass::Apnoea, EventSubClass::None, 0, start, 15);
        return std::ranges::count(data->GetAllEvents(), EventOrigin::Manual, &Event::origin);
    };
    EXPECT_EQ(mark(50), 1);
    {
        const FailingReads locked(data->GetManualEventPathFileName(), 0);
        EXPECT_EQ(mark(400), 1);
        EXPECT_EQ(told->messages().size(), 1U);
        restart();
        open(secondNight);
        EXPECT_EQ(mark(400), 0);
        EXPECT_EQ(told->messages().size(), 3U);
    }
    EXPECT_EQ(mark(800), 2) << "with the one that could not be read";
}

TEST_F(Recordings, TwoComputersScoreOneNightAndKeepEachOthersEvents)
{
    open(secondNight);
    const std::shared_ptr<RecordingAnalysis> otherComputer = analysis;
    restart();
    open(secondNight);
    const auto markedAt = [](const RecordingAnalysis &recording) {
        std::vector<float> starts;
        for (const Event &event : recording.data().GetAllEvents())
            if (event.origin == EventOrigin::Manual)
                starts.push_back(event.start);
        return starts;
    };
    const auto mark = [](RecordingAnalysis &recording, float start) {
        recording.addEvent(EventClass::Hypopnoea, EventSubClass::Central, 0, start, 15);
    };
    mark(*otherComputer, 50);
    mark(*analysis, 400);
    otherComputer->removeEvent(
        *std::ranges::find(otherComputer->data().GetAllEvents(), EventOrigin::Manual, &Event::origin));
    mark(*otherComputer, 800);
    EXPECT_TRUE(analyse(4));

    restart();
    open(secondNight);
    EXPECT_EQ(markedAt(*analysis), (std::vector<float>{400, 800}));
}

TEST_F(Recordings, TwoWhoScoreAtTheSameMomentLoseNoEvent)
{
    constexpr int eventsOfEach = 20;
    const std::shared_ptr<RecordingAnalysis> here = analysis;
    restart();
    const auto score = [](RecordingAnalysis &recording, float first) {
        ASSERT_FALSE(recording.load());
        for (int i = 0; i < eventsOfEach; ++i)
            recording.addEvent(EventClass::Hypopnoea, EventSubClass::Central, 0,
                               first + static_cast<float>(i) * 40, 10);
    };
    std::thread other(score, std::ref(*analysis), 20.F);
    score(*here, 0);
    other.join();

    restart();
    ASSERT_FALSE(analysis->load());
    EXPECT_EQ(std::ranges::count(data->GetAllEvents(), EventOrigin::Manual, &Event::origin),
              2 * eventsOfEach);
}

TEST_F(Recordings, AMessageHoldsNobodyUpWhoScoresTheSameNight)
{
    struct MessageBox : Notifier {
        std::function<void()> whileOpen;
        void tell(const QString &) override { whileOpen(); }
        void tell(const std::vector<CError> &) override {}
        void open(const QString &) override {}
    };
    open(secondNight);
    const std::shared_ptr<RecordingAnalysis> otherComputer = analysis;
    restart();
    open(secondNight);
    const auto mark = [](RecordingAnalysis &recording, float start) {
        recording.addEvent(EventClass::Hypopnoea, EventSubClass::Central, 0, start, 15);
    };
    const ChangeLock::Patience before = ChangeLock::patience();
    ChangeLock::setPatience({.untilRefused = std::chrono::milliseconds(100)});
    auto full = std::make_unique<FullDisk>(10);
    const auto box = std::make_shared<MessageBox>();
    int boxes = 0;
    box->whileOpen = [&] {
        full.reset();
        if (++boxes == 1)
            mark(*otherComputer, 50);
    };
    Notifier::install(box);
    mark(*analysis, 400);
    ChangeLock::setPatience(before);
    EXPECT_EQ(boxes, 1);

    mark(*analysis, 800);
    EXPECT_EQ(std::ranges::count(data->GetAllEvents(), 50.F, &Event::start), 1);
}

TEST_F(Recordings, TheAnalysisOfAnotherNightHasNotSoughtTheDesaturationsOfThisOne)
{
    open(firstNight);
    EXPECT_TRUE(analyse(4));
    open(secondNight);
    analysis->addEvent(EventClass::Hypopnoea, EventSubClass::Central, 0, 1390, 15);
    EXPECT_FALSE(analysis->wereDesaturationsSought());
    EXPECT_TRUE(analyse(12));
    EXPECT_TRUE(analysis->wereDesaturationsSought());
    EXPECT_EQ(desaturations(), "ODI (12%) 0.0 evts/h (0)");

    EXPECT_TRUE(analyse(4));
    for (const Event &event : std::vector(data->GetAllEvents()))
        if (event.IsDesaturation())
            analysis->removeEvent(event);
    EXPECT_TRUE(analysis->wereDesaturationsSought()) << "and a person has found that none was one";
}

TEST_F(Recordings, TimeWithoutAnSpO2DoesNotDiluteTheDesaturations)
{
    open(firstNight);
    ChannelSpec::Samples &saturation = data->GetChannelMgr().GetChannel("SPO")->GetDataSignal();
    std::fill(saturation.begin() + 300, saturation.end(), 0); // the sensor has come off
    analysis->applyThresholds();
    EXPECT_EQ(desaturations(), "ODI (3%) 12.0 evts/h (1)");
    EXPECT_EQ(figures().GetAHIString(), "3.0 evts/h");
}

TEST_F(BilevelRecordings, TakeTheirRampsFromTheSessions)
{
    auto session = std::make_unique<PlainSession>(CMyOleDateTime(2024, 3, 5, 22, 25, 0), 60);
    session->SetRampDuration({0, 0, 10, 0});
    data->AddSession(std::move(session));
    open(firstNight);
    EXPECT_EQ(figures().GetAHIString(), "3.0 evts/h");
    patient->GetAP().setExcludeEvtInRamp(1);
    analysis->applyThresholds();
    EXPECT_EQ(figures().GetAHIString(), "0.0 evts/h");
    ASSERT_EQ(data->ramps().size(), 1U);
    EXPECT_EQ(data->ramps()[0].duration, 300);
}

TEST_F(BilevelRecordings, KnowTheDesaturationsOfAnOximetryOnceAnAnalysisHasLooked)
{
    const auto shown = [this] {
        EXPECT_EQ(analysis->wereDesaturationsSought(), figures().hasDesaturationIndex());
        return desaturations();
    };
    open(firstNight);
    EXPECT_EQ(shown(), "ODI --");
    EXPECT_TRUE(analyse(4));
    EXPECT_EQ(shown(), "ODI (4%) 6.0 evts/h (2)");
    setThresholds(12, 0);
    restart();
    open(firstNight);
    EXPECT_EQ(shown(), "ODI (4%) 6.0 evts/h (2)");
}

TEST_F(BilevelRecordings, KeepZonesAndEventsByHand)
{
    open(secondNight);
    analysis->addZone(0, 600);
    analysis->addEvent(EventClass::Asynchrony, EventSubClass::None, 0, 900, 15);
    restart();
    open(secondNight);
    EXPECT_EQ(analysedSeconds(), 1200);
    EXPECT_DOUBLE_EQ(figures().GetAsynchronyIndex().value_or(0), 3);
}

TEST(LostBlocks, AreExcludedWhereNoChannelHasASignal)
{
    const TestHome home;
    RecorderCard night{.blocks = 120, .channels = {}, .apnoeas = {{100, 20}}};
    for (const char *code : {"FLW", "DET", "NSD", "SPO"}) {
        night.channels.push_back({code});
        for (int block = 30; block < 60; ++block)
            night.channels.back().missingBlocks.insert(block);
    }
    night.channels.back().missingBlocks.insert({60, 90}); // the oximeter alone
    for (const DeviceType type : {DeviceType::Auto2700, DeviceType::Bilevel2710}) {
        const RecordedPatient recorded(type, {night});
        ASSERT_FALSE(recorded.analysis->load());
        EXPECT_EQ(recorded.figures().GetAHIString(), "4.0 evts/h"); // in 15 minutes
        ASSERT_EQ(recorded.data->zones().size(), 1U);
        EXPECT_EQ(recorded.data->zones()[0].start, 300);
        EXPECT_EQ(recorded.data->GetdtsinINFO01().GetTotalSeconds(), 0);
    }
}

TEST(TwoRecordingsOfANight, EventsScoredInTheSecondDoNotCountForTheFirstAlone)
{
    const TestHome home;
    const RecordedPatient recorded(
        DeviceType::Auto2700,
        {{.blocks = 120}, {.start = {2024, 3, 5, 23, 0, 0}, .blocks = 60, .folder = "DATA0002"}});
    RecordingAnalysis &night = *recorded.analysis;
    ASSERT_FALSE(night.load());
    for (const float start : {100.F, 1900.F, 2000.F})
        night.addEvent(EventClass::Apnoea, EventSubClass::Central, 0, start, 15);
    EXPECT_EQ(recorded.figures().GetApTotString().simplified(), "6.0 (3)");

    ASSERT_TRUE(night.choose({night.periods().front()}) && !night.load());
    EXPECT_EQ(recorded.figures().GetApTotString().simplified(), "3.0 (1)");
}

TEST(TwoRecordingsOfANight, AnalysingTheFirstAloneKeepsWhatWasFoundInTheSecond)
{
    const TestHome home;
    const std::vector<RecordedChannel> withBelts{{"FLW"}, {"PRE"}, {"DET"}, {"SPO"},
                                                 {"POS"}, {"THO"}, {"ABD"}};
    const RecordedPatient recorded(
        DeviceType::Auto2700,
        {{.blocks = 120, .channels = withBelts, .apnoeas = {{200, 20}}, .desaturations = {{225, 30}}},
         {.start = {2024, 3, 5, 23, 0, 0},
          .blocks = 60,
          .folder = "DATA0002",
          .channels = withBelts,
          .apnoeas = {{200, 20}, {400, 20}},
          .desaturations = {{225, 30}, {425, 30}}}});
    RecordingAnalysis &night = *recorded.analysis;
    const auto analyse = [&] {
        return !night.load() && night.runAutomaticAnalysis(night.detectionParameters(), [&](const auto &p) {
            return recorded.data->DoAutoAnalysis(p);
        });
    };
    ASSERT_TRUE(analyse());
    const auto both = night.periods();
    const int desaturations = recorded.figures().GetNbDesat();
    ASSERT_EQ(desaturations, 3);
    const QString apnoeas = recorded.figures().GetApTotString();

    ASSERT_TRUE(night.choose({both.front()}) && analyse());
    ASSERT_TRUE(night.choose(both) && !night.load());
    EXPECT_EQ(recorded.figures().GetNbDesat(), desaturations);
    EXPECT_EQ(recorded.figures().GetApTotString(), apnoeas);
    const auto isCentral = [](const Event &event) {
        return event.IsAlgo() && event.eventClass == EventClass::Apnoea &&
               event.subClass == EventSubClass::Central;
    };
    EXPECT_EQ(std::ranges::count_if(recorded.data->GetAllEvents(), isCentral), 3) << "the belts rest in each";
}
