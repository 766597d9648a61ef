#include "gearbase/analysis/recording/recording_base_groups.h"
#include "tests/plugin/reports/recording/scored_patient.h"
#include "tests/support/recording_notifier.h"

#include <gtest/gtest.h>

TEST(ScoredChoices, ThreeNightsTogetherHaveTheIndexOfTheirEvents)
{
    ScoredPatient patient({polygraphy(morning, 2), polygraphy(later(2, 0), 9), polygraphy(later(26, 0), 5)});
    const char *alone[] = {"6.0 evts/h (2)", "27.0 evts/h (9)", "15.0 evts/h (5)"};
    for (std::size_t night = 0; night < 3; ++night) {
        ASSERT_TRUE(patient.open({night}) && patient.analyse());
        EXPECT_EQ(patient.index(), alone[night]);
        ASSERT_TRUE(patient.open({0, 1}));
        EXPECT_EQ(patient.index(), night == 0 ? "--" : "16.5 evts/h (11)");
    }
    ASSERT_TRUE(patient.open({0, 1, 2}));
    EXPECT_EQ(patient.index(), "16.0 evts/h (16)");
}

TEST(ScoredChoices, RecordingsOfOneNightNeedTheSameAnalysis)
{
    ScoredPatient patient({polygraphy(morning, 3), polygraphy(later(0, 45), 6)});
    const auto expect = [&](const Choice &choice, const char *index) {
        ASSERT_TRUE(patient.open(choice));
        EXPECT_EQ(patient.index(), index);
    };
    ASSERT_TRUE(patient.open({1}) && patient.analyse());
    expect({1}, "18.0 evts/h (6)");
    expect({0}, "--");
    expect({0, 1}, "--");
    patient.mark(200);
    expect({0}, "3.0 evts/h (1)");
    expect({0, 1}, "--");
    ASSERT_TRUE(patient.analyse());
    expect({0, 1}, "13.5 evts/h (9)");
    ASSERT_TRUE(patient.open({0}) && patient.analyse(6));
    expect({0, 1}, "--");
}

TEST(ScoredChoices, WhoMarksEventsHasLookedAtAllOfTheNightThatIsOpen)
{
    struct Case {
        Choice open;
        std::vector<std::string> together; ///< both of the first night; all
    };
    const Case cases[] = {
        {{0}, {"--", "--"}}, {{0, 1}, {"1.5 evts/h (1)", "--"}}, {{0, 1, 2}, {"1.5 evts/h (1)", "--"}}};
    for (const Case &c : cases) {
        ScoredPatient patient(
            {polygraphy(morning, 3), polygraphy(later(0, 45), 6), polygraphy(later(2, 0), 5)});
        ASSERT_TRUE(patient.open(c.open));
        patient.mark(100);
        for (std::size_t i = 0; i < 2; ++i) {
            ASSERT_TRUE(patient.open(i == 0 ? Choice{0, 1} : Choice{0, 1, 2}));
            EXPECT_EQ(patient.index(), c.together[i]) << c.open.size();
        }
    }
}

TEST(ScoredChoices, AsynchroniesHaveAnIndexAsSoonAsThereIsOne)
{
    ScoredPatient patient({polygraphy(morning, 3), polygraphy(later(0, 45), 6)});
    ASSERT_TRUE(patient.open({0, 1}));
    EXPECT_FALSE(patient.figures().GetAsynchronyIndex());
    patient.mark(200, 15, EventClass::Asynchrony); // only a person finds them
    patient.mark(300, 15, EventClass::Asynchrony);
    EXPECT_EQ(patient.figures().GetAsynchronyIndex(), 3);
    EXPECT_EQ(patient.index(), "--");
    const QString file = patient.data->GetManualEventPathFileName();
    writeWholeFile(file, readWholeFile(file).chopped(30));
    ASSERT_TRUE(patient.open({0, 1}));
    EXPECT_FALSE(patient.figures().GetAsynchronyIndex()) << "one is lost";
}

TEST(ScoredChoices, AnEventStaysInTheRecordingInWhichItWasScored)
{
    ScoredPatient patient(
        {polygraphy(morning, 1, 60), polygraphy(later(0, 30), 1, 10)}); // a test, wrongly dated
    const auto starts = [&](const Choice &choice) {
        EXPECT_TRUE(patient.open(choice));
        std::vector<float> list;
        std::ranges::transform(patient.marks(), std::back_inserter(list), &Event::start);
        return list;
    };
    ASSERT_TRUE(patient.open({0}));
    for (const float start : {200.F, 1900.F, 2100.F})
        patient.mark(start);
    EXPECT_EQ(starts({1}), std::vector<float>());
    EXPECT_EQ(starts({0}), (std::vector<float>{200, 1900, 2100}));

    // One from an old card lies before it, and its own start moves.
    ASSERT_TRUE(patient.filed.file(polygraphy(later(-1, 0), 1)));
    const QString ini = patient.filed.patient + "/P1_SDCard Data/K2700-0042/240305/103000.ini";
    writeWholeFile(ini, readWholeFile(ini).replace("Sec=00", "Sec=07"));
    ASSERT_TRUE(patient.open({2}));
    patient.mark(50);
    EXPECT_EQ(starts({0}), (std::vector<float>{200, 1900, 2100}));
    EXPECT_EQ(starts({0, 2}), (std::vector<float>{50, 3807, 5507, 5707}));
}

TEST(ScoredChoices, AnEventStaysOnItsChannelThoughOtherRecordingsHaveMore)
{
    RecorderCard first = polygraphy(morning, 1);
    std::erase_if(first.channels, [](const RecordedChannel &channel) { return channel.code == "PRE"; });
    ScoredPatient patient({first, polygraphy(later(0, 45), 1)});
    for (const Choice &choice : {Choice{0}, Choice{0, 1}}) {
        ASSERT_TRUE(patient.open(choice));
        const int thorax = patient.data->GetChannelIndex("THO");
        patient.analysis->addEvent(EventClass::Apnoea, EventSubClass::None, thorax, choice.size() * 300.F,
                                   15);
        for (const Event &mark : patient.marks())
            EXPECT_EQ(mark.displayChannel, thorax);
    }
}

TEST(ScoredChoices, AnOximetryKeepsTheDesaturationsThatItHasInAPolygraphy)
{
    RecorderCard first = polygraphy(morning, 4);
    first.channels.resize(4); // without position and belts
    for (const bool isTogether : {true, false}) {
        ScoredPatient patient({first, polygraphy(later(0, 45), 6)});
        const auto index = [&](const Choice &choice) {
            EXPECT_TRUE(patient.open(choice));
            return (patient.figures().GetIDOstring() + ' ' + desaturationIndexText(*patient.analysis))
                .trimmed();
        };
        for (const Choice &choice : isTogether ? std::vector<Choice>{{0, 1}} : std::vector<Choice>{{0}, {1}})
            ASSERT_TRUE(patient.open(choice) && patient.analyse(5));
        EXPECT_EQ(index({0, 1}), "ODI (5%) 7.5 evts/h (5)");
        EXPECT_EQ(index({0}), "ODI (3%) 12.0 evts/h (4)") << "by the patient's threshold";
        patient.mark(1000);
        patient.analysis->applyThresholds();
        patient.mark(1100);
        EXPECT_EQ(index({0, 1}), "ODI (5%) 7.5 evts/h (5)");
        EXPECT_EQ(patient.index(), "18.0 evts/h (12)");
    }
}

TEST(ScoredChoices, FilesOfEarlierVersionsHoldWhatTheyHeld)
{
    ScoredPatient patient({polygraphy(morning, 3), polygraphy(later(0, 45), 6), polygraphy(later(2, 0), 5)});
    struct Case {
        Choice scored;
        std::vector<std::pair<Choice, std::string>> shown;
    };
    const Case cases[] = {
        {{1}, {{{0}, "--"}, {{0, 1}, "--"}, {{1}, "18.0 evts/h (6)"}}},
        {{0, 1}, {{{0}, "9.0 evts/h (3)"}, {{1}, "18.0 evts/h (6)"}, {{0, 1}, "13.5 evts/h (9)"}}},
        {{0, 1, 2},
         {{{2}, "15.0 evts/h (5)"}, {{1, 2}, "16.5 evts/h (11)"}, {{0, 1, 2}, "14.0 evts/h (14)"}}}};
    for (const Case &c : cases)
        for (const int depth : {3, 5}) {
            SCOPED_TRACE(testing::Message() << c.scored.size() << " at " << depth << " %");
            ASSERT_TRUE(patient.open(c.scored) && patient.analyse(depth));
            patient.storeAsEarlierVersion();
            for (const auto &[choice, index] : c.shown) {
                ASSERT_TRUE(patient.open(choice));
                EXPECT_EQ(patient.index(), index);
                EXPECT_EQ(patient.figures().GetIDOstring(),
                          QString("ODI (%1%)").arg(index == "--" ? 3 : depth));
            }
            ASSERT_TRUE(patient.open({c.scored.back()}));
            patient.mark(1150, 10);
            ASSERT_TRUE(patient.open(c.scored));
            ASSERT_EQ(patient.marks().size(), 1U);
            patient.analysis->removeEvent(patient.marks().front());
            ASSERT_TRUE(patient.open(c.scored));
            EXPECT_EQ(patient.index(), c.shown.back().second);
        }
}

TEST(ScoredChoices, AFileOfAnEarlierVersionIsKeptBeforeItsFirstChange)
{
    const auto told = RecordingNotifier::install();
    ScoredPatient patient({polygraphy(morning, 3)});
    ASSERT_TRUE(patient.open({0}) && patient.analyse());
    patient.storeAsEarlierVersion();
    const QString file = patient.data->GetManualEventPathFileName();
    const QByteArray before = readWholeFile(file);
    ASSERT_TRUE(patient.open({0}));
    EXPECT_FALSE(QFile::exists(file + ".old"));
    patient.mark(500);
    EXPECT_EQ(readWholeFile(file + ".old"), before);
    EXPECT_TRUE(told->messages().empty());
    RecordingNotifier::restore();
}

TEST(ScoredChoices, OnlyWhoTakesBackAllHisMarksHasNotLookedAtTheNight)
{
    ScoredPatient patient({polygraphy(morning, 3), polygraphy(later(0, 45), 6)});
    ASSERT_TRUE(patient.open({0, 1}));
    patient.mark(100);
    patient.mark(3000);
    patient.analysis->removeEvent(patient.marks().back());
    EXPECT_EQ(patient.index(), "1.5 evts/h (1)");
    patient.analysis->removeEvent(patient.marks().front());
    EXPECT_EQ(patient.index(), "--");
    ASSERT_TRUE(patient.open({0}));
    patient.mark(200);
    EXPECT_EQ(patient.index(), "3.0 evts/h (1)");
    ASSERT_TRUE(patient.open({0, 1}));
    EXPECT_EQ(patient.index(), "--");
}

TEST(ScoredChoices, OfTwoRecordingsThoseCountAtWhoseBreathsSomebodyHasLooked)
{
    using Steps = std::vector<std::function<void(ScoredPatient &)>>;
    const auto open = [](const Choice &choice) {
        return [=](ScoredPatient &patient) { ASSERT_TRUE(patient.open(choice)); };
    };
    const auto mark = [](float start, EventClass eventClass) {
        return [=](ScoredPatient &patient) { patient.mark(start, 15, eventClass); };
    };
    const auto first = open({0}), second = open({1}), both = open({0, 1});
    const auto apnoea = mark(100, EventClass::Apnoea), late = mark(3000, EventClass::Asynchrony),
               asynchrony = mark(500, EventClass::Asynchrony);
    const auto desaturations = [](ScoredPatient &patient) {
        ASSERT_TRUE(patient.analyse(3, {.apnoeas = false, .hypopnoeas = false}));
    };
    const auto removeLast = [](ScoredPatient &patient) {
        patient.analysis->removeEvent(patient.marks().back());
    };
    const char *const known = "1.5 evts/h (1)", *const unknown = "--";
    const std::tuple<const char *, Steps, const char *> cases[] = {
        {"desaturations last", {both, apnoea, desaturations}, known},
        {"desaturations first", {both, desaturations, apnoea}, known},
        {"desaturations of one alone", {both, apnoea, second, desaturations}, known},
        {"an asynchrony", {both, apnoea, late}, known},
        {"which was taken back", {both, apnoea, late, removeLast}, known},
        {"and desaturations", {both, apnoea, late, desaturations}, known},
        {"all marks taken back", {both, apnoea, desaturations, removeLast, first, apnoea}, unknown},
        {"one looked at", {first, apnoea, both, desaturations}, unknown},
        {"an asynchrony in the other", {second, asynchrony, first, apnoea}, unknown},
        {"taken back beside a mark", {second, asynchrony, first, apnoea, both, removeLast}, unknown}};
    for (const auto &[name, steps, index] : cases) {
        SCOPED_TRACE(name);
        ScoredPatient patient({polygraphy(morning, 3), polygraphy(later(0, 45), 6)});
        for (const auto &step : steps)
            step(patient);
        for (int i = 0; i < 2; ++i) {
            ASSERT_TRUE(patient.open({0, 1}));
            EXPECT_EQ(patient.index(), index);
            patient.mark(3100, 15, EventClass::Asynchrony); // stores it once more
        }
    }
}

TEST(ScoredChoices, LostBreathsAreMissedUntilBothKindsAreSoughtAnew)
{
    ScoredPatient patient({polygraphy(morning, 9)});
    ASSERT_TRUE(patient.open({0}) && patient.analyse());
    const std::string whole = patient.index();
    const QString file = patient.data->GetManualEventPathFileName();
    writeWholeFile(file, readWholeFile(file).chopped(200));
    const std::tuple<ScoredPatient::Sought, std::string, const char *> searches[] = {
        {{false, false, true}, "--", "27.0 evts/h (9)"},
        {{false, true, false}, "--", "--"},
        {{true, false, true}, whole, "27.0 evts/h (9)"}};
    for (const auto &[sought, breaths, desaturations] : searches) {
        ASSERT_TRUE(patient.open({0}));
        EXPECT_EQ(patient.index(), "--");
        ASSERT_TRUE(patient.analyse(3, sought));
        patient.mark(1180, 10, EventClass::Asynchrony);
        for (int i = 0; i < 2; ++i) {
            EXPECT_EQ(patient.index(), breaths);
            EXPECT_EQ(desaturationIndexText(*patient.analysis).trimmed(), desaturations);
            ASSERT_TRUE(patient.open({0}));
        }
    }
}

TEST(ScoredChoices, EventsWhoseFileHasGoneStayWhenAnotherNightIsReadAgain)
{
    ScoredPatient patient({polygraphy(morning, 3), polygraphy(later(2, 0), 5)});
    ASSERT_TRUE(patient.open({0, 1}) && patient.analyse());
    const auto here = std::tuple(patient.patient, patient.data, patient.analysis);
    ASSERT_TRUE(patient.open({1}));
    patient.mark(1100);
    std::tie(patient.patient, patient.data, patient.analysis) = here;
    QFile::remove(patient.data->GetManualEventPathFileName());
    patient.mark(1100);
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(patient.index(), "15.0 evts/h (10)");
        ASSERT_TRUE(patient.open({0, 1}));
    }
}

TEST(ScoredChoices, ALaterNightKnowsThatAPartOfAnOlderFileIsLost)
{
    const std::tuple<int, qsizetype, std::size_t> cases[] = {{3, 0, 0}, {3, 26, 0}, {0, 26, 1}};
    for (const auto &[apnoeas, lost, marked] : cases) {
        ScoredPatient patient({polygraphy(morning, apnoeas), polygraphy(later(2, 0), 5)});
        ASSERT_TRUE(patient.open({0, 1}) && patient.analyse());
        patient.storeAsEarlierVersion();
        const QString file = patient.data->GetManualEventPathFileName();
        writeWholeFile(file, readWholeFile(file).chopped(lost));
        ASSERT_TRUE(patient.open({marked}, false));
        patient.mark(1150, 10);
        EXPECT_TRUE(EventFile::read(file, morning.GetNCDate()).keptAs.isEmpty()) << "it is whole again";
        ASSERT_TRUE(patient.open({1}));
        EXPECT_EQ(patient.index(), lost == 0 ? "15.0 evts/h (5)" : "--");
    }
}

TEST(ScoredChoices, AWrongTimeInAnOlderFileCostsNoOtherEvent)
{
    constexpr int days = 40;
    ScoredPatient patient({polygraphy(morning, 3), polygraphy(later(24 * days, 0), 5)});
    ASSERT_TRUE(patient.open({0}));
    patient.mark(100);
    patient.mark(700);
    patient.storeAsEarlierVersion();
    const QString file = patient.data->GetManualEventPathFileName();
    const auto inFile = [](float start) {
        return QByteArray(reinterpret_cast<const char *>(&start), sizeof start);
    };
    writeWholeFile(file, readWholeFile(file).replace(inFile(700), inFile(700 + days * 86400)));
    ASSERT_TRUE(patient.open({0}));
    patient.mark(500);
    ASSERT_TRUE(patient.open({0}));
    EXPECT_EQ(patient.index(), "6.0 evts/h (2)");
    EXPECT_EQ(EventFile::read(file, morning.GetNCDate()).older.events.size(), 1U) << "it belongs to none";
}

TEST(ScoredChoices, OlderEventsStayWithTheDeviceThatRecordedThem)
{
    RecorderCard second = polygraphy(later(0, 45), 6);
    second.serialNumber = "K2700-0043";
    ScoredPatient patient({polygraphy(morning, 3), second});
    ASSERT_TRUE(patient.open({0}));
    patient.mark(100);
    patient.storeAsEarlierVersion();

    patient.restart();
    patient.data->SetSerialNumber(second.serialNumber);
    ASSERT_TRUE(patient.analysis->choose({patient.filed.periods[1]}) && !patient.analysis->load());
    EXPECT_EQ(patient.marks().size(), 0U);
    patient.mark(500);
    ASSERT_TRUE(patient.open({0}));
    ASSERT_EQ(patient.marks().size(), 1U);
    EXPECT_EQ(patient.marks().front().start, 100);
}
