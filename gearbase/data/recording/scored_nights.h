#pragma once

#include "common/foundation/therapy/detection_parameters.h"
#include "common/foundation/therapy/respiratory_event.h"
#include "gearbase/data/recording/open_recording.h"

#include <QByteArray>
#include <QString>

#include <map>
#include <optional>
#include <vector>

/// The same event by another clock. A desaturation also names the moment from which the saturation fell.
Event moved(Event event, double seconds);

/// What was scored in one recording. Its "breaths" are apnoeas and hypopnoeas.
/// Of these lines the first that fits tells what it means, and which index a report shows:
///
/// analysis        events          hasAllBreaths  what it means                           index of breaths
/// empty           none                           nobody has looked                       --
/// empty           some                           others are lost with a part of the file --
/// any             some            false          the same, and not all were sought anew  --
/// sought breaths  any                            an analysis has looked for them         of all, also 0 (1)
/// any             marked breaths                 a person has scored them                of the marks
/// any             any             true           a person has looked and found none      -- (2)
/// byHand          none                           the same                                -- (2)
/// any             any                            nobody has looked for breaths           --
///
/// (1) "--" while one of the two kinds was not sought and has no event; without marks also while the flow has
/// a hole. (2) Beside a recording in which he has marked some, it counts with 0.
struct Scoring {
    static constexpr QLatin1StringView byHand{"NONE"};

    QString analysis; ///< its parameters, or byHand; empty while nobody has looked, and when a part is lost
    std::vector<Event> events; ///< in seconds from the start of the recording, in order
    /// Said only where the rest does not tell it: a person has found them all, or some are lost.
    std::optional<bool> hasAllBreaths{};

    // What was sought by an automatic analysis
    bool isAnalysed() const { return !analysis.isEmpty() && analysis != byHand; }
    /// The usual ones without an automatic analysis.
    AlgoAdvParameters parameters() const;
    bool wereBreathsSought() const;

    /// Whether a person has looked for all breaths, and perhaps found none.
    bool isByHand() const;
    void setByHand(bool hasLooked);

    /// Events that nobody vouches for any more, since others have been lost with a part of their file.
    bool isIncomplete() const
    {
        return !events.empty() && (analysis.isEmpty() || !hasAllBreaths.value_or(true));
    }

    bool hasBreathsOf(EventOrigin origin) const;
    bool operator==(const Scoring &other) const = default;
};

/// Whether all was scored, and its breaths in the same way: by one automatic analysis, or by hand.
bool areScoredAlike(const std::vector<Scoring> &scorings);

/// The file with the events of one night.
struct EventFile {
    /// By the times under which the recordings are listed. What a file of an earlier version had for later
    /// nights waits here until they are opened.
    std::map<CMyOleDateTime, Scoring> recordings;
    /// From files of earlier versions: events that no recording has yet, in seconds from `olderStart`, or
    /// from an unknown moment while that is not set.
    Scoring older;
    CMyOleDateTime olderStart;
    /// Of later nights, by the moment from which they count: earlier versions look for them here.
    std::map<CMyOleDateTime, std::vector<Event>> copies;

    std::optional<QByteArray> stored; ///< as it was last read or written; none while there is no such file
    bool isUnread = false;            ///< there, but it could not be read
    QString keptAs;                   ///< before the first change it is kept with this added to its name
    bool isChanged = false;           ///< since it was read
    bool isMoving = false; ///< some events come from or go to another night: both are stored together

    static EventFile read(const QString &path, const CMyOleDateTime &night);
    QByteArray bytes() const;
};

/// The scored events in a patient's folder, in one file for each night and there by recordings: so every
/// choice of recordings finds its own, whatever was open when somebody scored them.
class ScoredNights
{
public:
    static constexpr QLatin1StringView damaged{".bad"}, ofEarlierVersion{".old"};
    static constexpr int mostDaysOpen = 10;

    /// `prefix` is how the files begin; without it nothing is read or stored.
    explicit ScoredNights(QString prefix = {}, std::vector<OpenRecording> open = {OpenRecording()});

    static QString pathOf(const QString &prefix, const CMyOleDateTime &night);
    QString pathOf(const CMyOleDateTime &night) const { return pathOf(m_prefix, night); }
    std::map<CMyOleDateTime, EventFile> &files() { return m_files; } ///< by nights
    const std::vector<OpenRecording> &open() const { return m_open; }

    /// Those of the open recordings, in seconds from the start of the first one.
    std::vector<Event> events() const;
    /// What each open recording has.
    std::vector<Scoring> scorings() const;
    /// The open recordings take what is to be stored of these events, which are in order. With `keepFound`
    /// the desaturations that an analysis has found stay as they are.
    void setEvents(const std::vector<Event> &events, bool keepFound);
    /// Who marks breaths in a recording has looked at all of its night that is open.
    void setByHand(const OpenRecording &marked);
    /// All that is open has been analysed. Apnoeas and hypopnoeas that were not looked for this time stay
    /// those of the time before. So do desaturations, but they have no index until they are looked for again.
    void setAnalysis(const AlgoAdvParameters &parameters);

    /// Whether somebody else has stored one of the files since it was read here. Throws FileError when one
    /// cannot be read.
    bool isOutdated();
    /// Takes what others have stored. A file that has gone since leaves its events here.
    void readAgain();
    /// False when a file could not be written; the user has been told.
    bool store();

private:
    Scoring &scoringOf(const OpenRecording &recording);
    void readFiles();
    void copyLaterNights();

    QString m_prefix;
    std::vector<OpenRecording> m_open;
    std::map<CMyOleDateTime, EventFile> m_files;
    std::map<CMyOleDateTime, EventFile> m_read; ///< all that can hold some of theirs, as they were read
};
