#include "tests/plugin/reports/recording/scored_patient.h"
#include "tests/support/damage.h"

#include <gtest/gtest.h>

namespace
{

using Step = std::function<void(ScoredPatient &)>;

/// Where the finger is colder the saturation is lower, or there is no sensor.
RecorderCard atSaturation(int level, RecorderCard card)
{
    card.source = [=, before = card.source](const QString &code) -> RecorderCard::Signal {
        return [=, signal = before(code)](double second) {
            return signal(second) + (code == "SPO" ? level - 96 : 0);
        };
    };
    return card;
}

RecorderCard withoutSaturation(RecorderCard card)
{
    std::erase_if(card.channels, [](const RecordedChannel &channel) { return channel.code == "SPO"; });
    return card;
}

Step analysis(int depth)
{
    return [=](ScoredPatient &patient) { ASSERT_TRUE(patient.analyse(depth)); };
}

Step marksAt(std::initializer_list<float> starts)
{
    return [starts = std::vector(starts)](ScoredPatient &patient) {
        for (const float start : starts)
            patient.mark(start);
    };
}

/// Earlier versions did not cut it to the recording behind the pause.
void markInPause(ScoredPatient &patient)
{
    patient.data->AddandSaveEvent(scoredEvent(EventClass::Apnoea, EventOrigin::Manual, 1310, 15));
}

/// Takes out all but one, as a doctor does when the sensor was loose.
void keepOneDesaturation(ScoredPatient &patient)
{
    std::vector<Event> events = patient.data->GetAllEvents();
    std::erase_if(events, [](const Event &event) { return !event.IsDesaturation(); });
    for (std::size_t i = 1; i < events.size(); ++i)
        patient.analysis->removeEvent(events[i]);
}

} // namespace

TEST(OlderScoring, OpensAsItWasScored)
{
    const RecorderCard first = polygraphy(morning, 3), second = polygraphy(later(0, 45), 6),
                       next = polygraphy(later(2, 0), 5);
    struct Case {
        const char *name;
        std::vector<RecorderCard> recordings;
        std::vector<std::pair<Choice, std::vector<Step>>> scored; ///< each without knowing of the others
        bool isAnalysisNamed;
        std::vector<std::pair<Choice, std::string>> shown; ///< the first as it was by the earlier version
    };
    const Case cases[] = {
        {"false desaturations taken out",
         {polygraphy(morning, 9)},
         {{{0}, {analysis(3), marksAt({1170}), keepOneDesaturation}}},
         false,
         {{{0}, "30.0 evts/h (10), ODI (3%) 3.0 evts/h (1)"}}},
        {"a lower saturation behind a short pause",
         {atSaturation(97, polygraphy(morning, 1)), atSaturation(93, polygraphy(later(0, 22), 0))},
         {{{0, 1}, {analysis(3), marksAt({1400})}}},
         false,
         {{{0, 1}, "3.0 evts/h (2), ODI (3%) 1.5 evts/h (1)"}}},
        {"a recording without events",
         {first, polygraphy(later(0, 45), 0, 10)},
         {{{0, 1}, {analysis(3)}}},
         false,
         {{{0, 1}, "6.0 evts/h (3), ODI (3%) 6.0 evts/h (3)"},
          {{1}, "0.0 evts/h (0), ODI (3%) 0.0 evts/h (0)"}}},
        {"all marks by hand in one recording of the night",
         {first, second, next},
         {{{0, 1}, {marksAt({2800, 2900})}}},
         false,
         {{{0, 1}, "3.0 evts/h (2), ODI (3%) --"}, {{0, 1, 2}, "--, ODI (3%) --"}}},
        {"nothing found",
         {polygraphy(morning, 0)},
         {{{0}, {analysis(4)}}},
         true,
         {{{0}, "0.0 evts/h (0), ODI (4%) 0.0 evts/h (0)"}}},
        {"analysed at 4 %",
         {first},
         {{{0}, {analysis(4)}}},
         false,
         {{{0}, "9.0 evts/h (3), ODI (4%) 9.0 evts/h (3)"}}},
        {"the second recording alone",
         {first, second},
         {{{1}, {analysis(3)}}},
         false,
         {{{1}, "18.0 evts/h (6), ODI (3%) 18.0 evts/h (6)"},
          {{0}, "--, ODI (3%) --"},
          {{0, 1}, "--, ODI (3%) --"}}},
        {"a wrongly dated test within the night",
         {polygraphy(morning, 1, 60), polygraphy(later(0, 30), 1, 10)},
         {{{0}, {marksAt({200, 1900, 2100})}}},
         false,
         {{{0}, "3.0 evts/h (3), ODI (3%) --"}, {{1}, "--, ODI (3%) --"}}},
        {"marks by hand in the night behind a test, which ended before them",
         {polygraphy(morning, 0, 10), polygraphy(later(0, 40), 1, 60)},
         {{{1}, {marksAt({1900, 2100})}}},
         false,
         {{{1}, "2.0 evts/h (2), ODI (3%) --"}, {{0}, "--, ODI (3%) --"}}},
        {"a mark by hand that begins in the pause",
         {first, polygraphy(later(0, 22), 0, 60)},
         {{{0, 1}, {marksAt({100, 300}), markInPause}}},
         false,
         {{{0, 1}, "2.3 evts/h (3), ODI (3%) --"}}},
        {"two nights by hand, then one more mark in the second",
         {first, next},
         {{{0, 1}, {marksAt({100, 200, 7300, 7400})}}, {{1}, {marksAt({300})}}},
         false,
         {{{0}, "6.0 evts/h (2), ODI (3%) --"},
          {{1}, "9.0 evts/h (3), ODI (3%) --"},
          {{0, 1}, "7.5 evts/h (5), ODI (3%) --"}}},
        {"one of three recordings without saturation",
         {first, withoutSaturation(second), polygraphy(later(1, 10), 5)},
         {{{0, 1, 2}, {analysis(3)}}},
         false,
         {{{0, 1, 2}, "14.0 evts/h (14), ODI (3%) 12.0 evts/h (8)"}}}};
    for (const Case &c : cases) {
        SCOPED_TRACE(c.name);
        ScoredPatient patient(c.recordings);
        std::map<QString, QByteArray> files;
        for (const auto &[choice, steps] : c.scored) {
            ASSERT_TRUE(patient.open(choice));
            for (const Step &step : steps)
                step(patient);
            EXPECT_TRUE(choice != c.shown.front().first || patient.indexes() == c.shown.front().second);
            patient.storeAsEarlierVersion(c.isAnalysisNamed);
            const QString file = patient.data->GetManualEventPathFileName();
            files[file] = readWholeFile(file);
            QFile::remove(file);
        }
        for (const auto &[file, bytes] : files)
            writeWholeFile(file, bytes);
        for (const auto &[choice, indexes] : c.shown) {
            ASSERT_TRUE(patient.open(choice));
            EXPECT_EQ(patient.indexes(), indexes);
        }
    }
}

TEST(OlderScoring, OpensAsItWasScoredWhateverWasOpen)
{
    for (int seed = 0; seed < damageRounds(12); ++seed) {
        SCOPED_TRACE(seed);
        Dice dice(seed);
        std::vector<RecorderCard> cards;
        Choice choice;
        std::vector<float> marks;
        for (int night = 0, minute = 0; night < 2; ++night, minute = 120)
            for (int recording = 0, count = dice.from(1, 3); recording < count; ++recording) {
                const int minutes = dice.from(5, 30);
                const RecorderCard card =
                    polygraphy(later(0, minute), dice.from(0, minutes * 2 / 5), minutes);
                minute += minutes + dice.from(1, 15);
                if (recording == 0 || dice.happens(0.7))
                    choice.push_back(cards.size());
                if (recording == 0) // nothing tells that a night without events was open
                    marks.push_back(static_cast<float>((card.start - morning).GetTotalSeconds()) + 20);
                cards.push_back(dice.happens(0.1) ? withoutSaturation(card)
                                                  : atSaturation(dice.from(92, 97), card));
            }
        ScoredPatient patient(cards);
        ASSERT_TRUE(patient.open(choice));
        const bool isAnalysed = dice.happens(0.75);
        ASSERT_TRUE(!isAnalysed || patient.analyse(dice.from(3, 6)));
        for (const float start : marks)
            patient.mark(start);
        if (dice.happens(0.3))
            keepOneDesaturation(patient);
        const std::string before = patient.indexes();
        const bool hasDesaturations =
            std::ranges::any_of(patient.data->GetAllEvents(), &Event::IsDesaturation);
        patient.storeAsEarlierVersion(!hasDesaturations || dice.happens(0.5)); // they tell the depth
        ASSERT_TRUE(patient.open(choice));
        EXPECT_EQ(patient.indexes(), before);
    }
}
