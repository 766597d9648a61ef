#include "gearbase/analysis/recording/recording_base_groups.h"
#include "tests/plugin/reports/recording/scored_patient.h"
#include "tests/support/damage.h"
#include "tests/support/simulation/sample_dice.h"

#include <gtest/gtest.h>

#include <numeric>

namespace
{

bool isBreath(const Event &event)
{
    return event.eventClass == EventClass::Apnoea || event.eventClass == EventClass::Hypopnoea;
}

/// What a recording must hold, worked out apart from the program. In seconds from its start.
struct Held {
    int depth = 0; ///< of its automatic analysis
    bool wereBreathsSought = false;
    bool isByHand = false; ///< somebody has looked for breaths, and perhaps found none
    std::vector<Event> events;
    std::vector<Event> hidden; ///< under a mark, and known as long as the recording stays open

    std::pair<int, bool> analysis() const { return {depth, wereBreathsSought}; }
    bool isMarked() const
    {
        return std::ranges::any_of(events, [](const Event &event) {
            return event.origin == EventOrigin::Manual && isBreath(event);
        });
    }

    static bool isUnder(const Event &event, const std::vector<Event> &others)
    {
        return event.IsAlgo() && isBreath(event) && std::ranges::any_of(others, [&](const Event &other) {
                   return other.origin == EventOrigin::Manual && isBreath(other) && other.OverLap(event);
               });
    }
    /// Hides what lies under a mark, and brings back what no longer does.
    void settle()
    {
        std::vector<Event> all = events;
        std::ranges::copy(hidden, std::back_inserter(all));
        hidden.clear();
        events.clear();
        for (const Event &event : all)
            (isUnder(event, all) ? hidden : events).push_back(event);
    }
};

/// The recordings of some nights, and two who open and score them in any order.
class ScoringLife
{
public:
    ScoringLife(int seed, const std::vector<RecorderCard> &cards)
        : m_patient(cards), m_dice(seed), m_held(cards.size())
    {
        for (std::size_t recording = 0; recording < cards.size(); ++recording)
            for (const int depth : {3, 5}) {
                EXPECT_TRUE(m_patient.open({recording}) && m_patient.analyse(depth));
                std::ranges::copy_if(m_patient.data->GetAllEvents(),
                                     std::back_inserter(m_found[{recording, depth}]), &Event::IsAlgo);
            }
        for (const QString &file : QDir(m_patient.filed.patient).entryList({"*.evts"}))
            QFile::remove(m_patient.filed.patient + '/' + file);
        openAnother();
        Choice all(cards.size());
        std::iota(all.begin(), all.end(), 0);
        // Of two that overlap its file does not tell which was open.
        if (isPossible(all) && m_dice.happens(0.5)) {
            analyse(5);
            m_patient.storeAsEarlierVersion();
            m_story += " in an earlier version";
            for (const std::size_t recording : m_open)
                m_held[recording].depth = 5;
            openAnother();
        }
    }

    void live()
    {
        const double what = m_dice.between(0, 1);
        if (what < 0.15)
            return openAnother();
        if (what < 0.3)
            return letAnotherScore();
        m_isOutdated = false;
        for (const std::size_t recording : m_open)
            m_held[recording].settle();
        score();
    }

    /// Opens possible choices, as somebody else would.
    void check(double share)
    {
        const auto here = std::tuple(m_patient.patient, m_patient.data, m_patient.analysis);
        for (unsigned bits = 1; bits < 1U << m_held.size(); ++bits) {
            Choice choice;
            for (std::size_t i = 0; i < m_held.size(); ++i)
                if ((bits >> i & 1) != 0)
                    choice.push_back(i);
            if (isPossible(choice) && m_dice.happens(isLong(choice) ? share / 20 : share)) {
                ASSERT_TRUE(m_patient.open(choice, m_dice.happens(0.7)));
                compare(choice);
            }
        }
        std::tie(m_patient.patient, m_patient.data, m_patient.analysis) = here;
        if (!m_isOutdated)
            compare(m_open);
    }

    const std::string &story() const { return m_story; }

private:
    double startOf(std::size_t recording, const Choice &choice) const
    {
        const CMyOleDateTimeSpan since =
            m_patient.cards[recording].start - m_patient.cards[choice.front()].start;
        return std::round(since.days() * 86400);
    }
    bool isLong(const Choice &choice) const { return startOf(choice.back(), choice) > 10000; }
    bool isPossible(const Choice &choice) const
    {
        for (std::size_t i = 1; i < choice.size(); ++i)
            if (startOf(choice[i], {choice[i - 1]}) < m_patient.cards[choice[i - 1]].blocks * 10)
                return false;
        return !choice.empty();
    }
    bool areOfOneNight(std::size_t one, std::size_t other) const
    {
        return m_patient.cards[one].start.GetNCDate() == m_patient.cards[other].start.GetNCDate();
    }
    template <typename T>
    const T &anyOf(const std::vector<T> &list)
    {
        return list[static_cast<std::size_t>(m_dice.from(0, static_cast<int>(list.size()) - 1))];
    }

    void openAnother()
    {
        for (Held &held : m_held)
            held.hidden.clear();
        do {
            m_open.clear();
            for (std::size_t i = 0; i < m_held.size(); ++i)
                if (m_dice.happens(0.45))
                    m_open.push_back(i);
        } while (!isPossible(m_open) || (isLong(m_open) && m_dice.happens(0.9)));
        ASSERT_TRUE(m_patient.open(m_open, m_dice.happens(0.7)));
        m_isOutdated = false;
        m_story += "\nopen";
        for (const std::size_t recording : m_open)
            m_story += ' ' + std::to_string(recording);
    }

    /// What was hidden here stays known here, unless the recording is analysed in another way.
    void letAnotherScore()
    {
        const auto here = std::tuple(m_patient.patient, m_patient.data, m_patient.analysis);
        const Choice open = m_open;
        const std::vector<Held> before = m_held;
        m_story += "\nanother one:";
        openAnother();
        score();
        std::tie(m_patient.patient, m_patient.data, m_patient.analysis) = here;
        m_open = open;
        for (std::size_t i = 0; i < m_held.size(); ++i) {
            m_held[i].hidden = before[i].hidden;
            if (m_held[i].analysis() != before[i].analysis())
                m_held[i].hidden.clear();
        }
        m_isOutdated = true;
    }

    void score()
    {
        const double what = m_dice.between(0, 1);
        if (what < 0.3)
            analyse(m_dice.happens(0.6) ? 3 : 5, m_dice.happens(0.6));
        else if (what < 0.7)
            mark(anyOf(m_open));
        else
            removeFrom(anyOf(m_open));
    }

    void analyse(int depth, bool withBreaths = true)
    {
        m_story += "\nanalyse " + std::to_string(depth) + (withBreaths ? "" : " desaturations alone");
        ASSERT_TRUE(m_patient.analyse(depth, {withBreaths, withBreaths, true}));
        const auto isSought = [=](const Event &event) {
            return event.IsAlgo() && (withBreaths || event.IsDesaturation());
        };
        for (const std::size_t recording : m_open) {
            Held &held = m_held[recording];
            held.depth = depth;
            held.wereBreathsSought |= withBreaths;
            std::erase_if(held.hidden, isSought);
            std::erase_if(held.events, isSought);
            std::ranges::copy_if(m_found[{recording, depth}], std::back_inserter(held.events), isSought);
            held.settle();
        }
    }

    void mark(std::size_t recording)
    {
        const int length = m_patient.cards[recording].blocks * 10;
        const float start = static_cast<float>(m_dice.from(0, length * 2 - 40)) / 2;
        const float duration =
            std::min(static_cast<float>(m_dice.from(10, 120)), static_cast<float>(length) - start);
        const EventClass kind = m_dice.happens(0.8) ? EventClass::Apnoea : EventClass::Asynchrony;
        m_story += (kind == EventClass::Apnoea ? "\nmark in " : "\nasynchrony in ") +
                   std::to_string(recording) + " at " + std::to_string(start);
        m_patient.mark(static_cast<float>(start + startOf(recording, m_open)), duration, kind);
        const Event event = scoredEvent(kind, EventOrigin::Manual, start, duration);
        Held &held = m_held[recording];
        if (std::ranges::find(held.events, event) == held.events.end())
            held.events.push_back(event);
        held.settle();
        for (const std::size_t other : m_open)
            if (isBreath(event) && areOfOneNight(other, recording))
                m_held[other].isByHand = true;
    }

    void removeFrom(std::size_t recording)
    {
        Held &held = m_held[recording];
        if (held.events.empty())
            return mark(recording);
        const Event gone = anyOf(held.events);
        m_story += "\nremove from " + std::to_string(recording) + " at " + std::to_string(gone.start);
        const double start = gone.start + startOf(recording, m_open);
        const auto isIt = [&](const Event &event) {
            return event.eventClass == gone.eventClass && event.origin == gone.origin &&
                   event.duration == gone.duration && std::abs(event.start - start) < 0.05;
        };
        Event shown = gone;
        shown.start = static_cast<float>(start);
        if (const auto found = std::ranges::find_if(m_patient.data->GetAllEvents(), isIt);
            found != m_patient.data->GetAllEvents().end())
            shown = *found;
        m_patient.analysis->removeEvent(shown);
        held.events.erase(std::ranges::find(held.events, gone));
        held.settle();
        const auto isMarked = [&](std::size_t other) {
            return areOfOneNight(other, recording) && m_held[other].isMarked();
        };
        if (!held.wereBreathsSought && isBreath(gone) && std::ranges::none_of(m_open, isMarked))
            for (std::size_t other = 0; other < m_held.size(); ++other)
                if (areOfOneNight(other, recording) && !m_held[other].isMarked())
                    m_held[other].isByHand = false;
    }

    void compare(const Choice &choice)
    {
        std::vector<std::string> expected, shown;
        const auto text = [](const Event &event, double start) {
            return QStringLiteral("%1 %2 %3 %4")
                .arg(std::round((event.start + start) * 5) / 5, 9, 'f', 1)
                .arg(static_cast<int>(event.eventClass))
                .arg(static_cast<int>(event.origin))
                .arg(event.duration)
                .toStdString();
        };
        int breaths = 0, desaturations = 0, minutes = 0;
        const Held &first = m_held[choice.front()];
        bool isAlike = true, areBreathsAlike = true, isByHand = true;
        for (const std::size_t recording : choice) {
            const Held &held = m_held[recording];
            for (const Event &event : held.events) {
                expected.push_back(text(event, startOf(recording, choice)));
                breaths += isBreath(event);
                desaturations += event.IsDesaturation();
            }
            minutes += m_patient.cards[recording].blocks / 6;
            isAlike = isAlike && held.analysis() == first.analysis();
            areBreathsAlike = areBreathsAlike && held.wereBreathsSought == first.wereBreathsSought &&
                              (!first.wereBreathsSought || held.depth == first.depth);
            isByHand = isByHand && held.isByHand;
        }
        for (const Event &event : m_patient.data->GetAllEvents())
            if (event.IsManualOrAlgo())
                shown.push_back(text(event, 0));
        std::ranges::sort(expected);
        std::ranges::sort(shown);
        EXPECT_EQ(shown, expected);
        const auto index = [&](int count, bool isKnown) {
            const double perHour = std::round(count * 600.0 / minutes) / 10;
            return isKnown ? QStringLiteral("%1 evts/h (%2)").arg(perHour, 0, 'f', 1).arg(count)
                           : QStringLiteral("--");
        };
        const bool isKnown = areBreathsAlike && (first.wereBreathsSought || (isByHand && breaths > 0));
        EXPECT_EQ(m_patient.index(), index(breaths, isKnown).toStdString());
        EXPECT_EQ(desaturationIndexText(*m_patient.analysis).trimmed(),
                  index(desaturations, isAlike && first.depth != 0));
    }

    ScoredPatient m_patient;
    Dice m_dice;
    std::vector<Held> m_held;
    std::map<std::pair<std::size_t, int>, std::vector<Event>> m_found; ///< by a recording alone and a depth
    Choice m_open;
    bool m_isOutdated = false; ///< somebody else has scored: it shows with the next change
    std::string m_story;
};

} // namespace

TEST(ScoringLife, EveryChoiceShowsWhatItsRecordingsHad)
{
    for (int seed = 0; seed < damageRounds(2) && !HasFailure(); ++seed) {
        Dice dice(seed);
        std::vector<RecorderCard> cards;
        // Nights end at noon: two of them are close together.
        for (const CMyOleDateTime &start : {later(0, 30), later(1, 40), later(25, 40)}) {
            const int minutes = dice.from(5, 9);
            cards.push_back(polygraphy(start, dice.from(1, minutes / 2), minutes));
            if (dice.happens(0.6)) // after it, or within it when a clock was put right
                cards.push_back(polygraphy(
                    start + CMyOleDateTimeSpan(0, 0, dice.happens(0.3) ? 2 : 10 * dice.from(1, 3), 0),
                    dice.from(1, 2), 5));
        }
        ScoringLife life(seed, cards);
        for (int step = 0; step < 10 && !HasFailure(); ++step) {
            life.live();
            life.check(0.15);
        }
        EXPECT_FALSE(HasFailure()) << "seed " << seed << life.story();
    }
}
