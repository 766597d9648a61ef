#pragma once

#include "common/foundation/files/stored_file.h"
#include "gearbase/analysis/recording/recording_base_groups.h"
#include "tests/support/recorded_patient.h"
#include "tests/support/simulation/sample_dice.h"
#include "tests/support/test_home.h"

#include <QDir>

using Choice = std::vector<std::size_t>; ///< places in the list of the patient's recordings

/// A night ends at noon: one that begins two hours later is the next one, and both open together in no time.
inline const CMyOleDateTime morning(2024, 3, 5, 10, 30, 0);

inline CMyOleDateTime later(int hours, int minutes)
{
    return morning + CMyOleDateTimeSpan(0, hours, minutes, 0);
}

/// With so many apnoeas, at other moments in each recording. After them the saturation falls by 1 % a second,
/// in turn by 11 % and by 4 %.
inline RecorderCard polygraphy(const CMyOleDateTime &start, int apnoeas, int minutes = 20)
{
    RecorderCard card{
        .start = start, .blocks = minutes * 6, .folder = start.Format("D%d%H%M%S"), .channels = {}};
    for (const char *code : {"FLW", "PRE", "DET", "SPO", "POS", "THO", "ABD"})
        card.channels.push_back({code});
    Dice dice(start.GetDay() * 1440 + start.GetHour() * 60 + start.GetMinute());
    for (int i = 0; i < apnoeas; ++i) {
        const int later = i == 0 ? (start.GetDay() * 11 + start.GetMinute()) * 3 % 41 : dice.from(0, 30);
        card.apnoeas.push_back({60 + i * 100 + later, 20});
        card.desaturations.push_back({card.apnoeas.back().start + 25, 30});
    }
    card.source = [breathing = card](const QString &code) -> RecorderCard::Signal {
        return [=](double second) {
            if (code != "SPO")
                return breathing.sample(code, second);
            int depth = 0;
            for (int deepest = 11; const Stretch &fall : breathing.desaturations) {
                const int since = static_cast<int>(second) - fall.start;
                if (since >= 0 && since < fall.duration)
                    depth = std::min(since, deepest);
                deepest = 15 - deepest;
            }
            return 96 - depth;
        };
    };
    return card;
}

struct ScoredPatient : TestHome, RecordedPatient {
    explicit ScoredPatient(const std::vector<RecorderCard> &recordings)
        : RecordedPatient(DeviceType::Auto2700, recordings), cards(recordings)
    {
    }

    /// As after a new start of the program. A download can list the chosen recordings alone.
    bool open(const Choice &choice, bool isWholeIndex = true)
    {
        restart();
        RecordingAnalysis::Periods periods;
        for (const std::size_t place : choice)
            periods.push_back(filed.periods[place]);
        if (!isWholeIndex)
            for (auto &[date, sets] : data->GetOxyIndex()->GetIndex())
                std::erase_if(sets, [&](const auto &set) {
                    const CSLDataPatientAnalysisPeriod period{date, set.first, true};
                    return std::ranges::find(periods, period) == periods.end();
                });
        return analysis->choose(periods) && !analysis->load();
    }
    struct Sought {
        bool apnoeas = true, hypopnoeas = true, desaturations = true;
    };
    bool analyse(int depth = 3) { return analyse(depth, Sought()); }
    bool analyse(int depth, const Sought &sought)
    {
        AlgoAdvParameters parameters;
        parameters.setAPNDetector(sought.apnoeas);
        parameters.setHYPDetector(sought.hypopnoeas);
        parameters.setDESATDetector(sought.desaturations);
        parameters.setDesatValue(depth);
        return analysis->runAutomaticAnalysis(parameters,
                                              [&](const auto &p) { return data->DoAutoAnalysis(p); });
    }
    void mark(float start, float duration = 15, EventClass eventClass = EventClass::Apnoea)
    {
        analysis->addEvent(eventClass, EventSubClass::None, data->GetChannelIndex("FLW"), start, duration);
    }
    std::string index() const
    {
        return figures().GetAHByPositionString(AllPositions, true).simplified().toStdString();
    }
    std::vector<Event> marks() const
    {
        std::vector<Event> list;
        std::ranges::copy_if(data->GetAllEvents(), std::back_inserter(list),
                             [](const Event &event) { return event.origin == EventOrigin::Manual; });
        return list;
    }
    /// AHI and ODI, with the name of the latter.
    std::string indexes() const
    {
        const QString desaturations = figures().GetIDOstring() + ' ' + desaturationIndexText(*analysis);
        return index() + ", " + desaturations.simplified().toStdString();
    }
    /// What is open, in the form in which earlier versions kept it. The last of them named the analysis.
    void storeAsEarlierVersion(bool isAnalysisNamed = false)
    {
        std::vector<Event> events;
        std::ranges::copy_if(data->GetAllEvents(), std::back_inserter(events), [](const Event &event) {
            return event.IsManualOrAlgo() || event.IsDesaturation();
        });
        Archive archive = Archive::writing({});
        QString header = "MANU_ALGO;" + QString::number(events.size()) + ';';
        if (isAnalysisNamed)
            header += data->scorings().front().analysis;
        archive &header;
        for (Event &event : events)
            event.Serialize(archive);
        for (const QString &file : QDir(filed.patient).entryList({"*.evts"}))
            QFile::remove(filed.patient + '/' + file);
        writeWholeFile(data->GetManualEventPathFileName(), archive.bytes());
    }

    std::vector<RecorderCard> cards;
};
