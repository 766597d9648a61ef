#include "gearbase/data/recording/scored_nights.h"

#include "common/foundation/files/pending_file.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/texts/file_messages.h"
#include "common/foundation/texts/notifier.h"
#include "gearbase/data/recording/older_scoring.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <memory>
#include <ranges>
#include <set>

namespace
{

constexpr QLatin1StringView fileMark("MANU_ALGO");
constexpr QLatin1StringView lineEnd("\r\n"), allBreaths("AllBreaths"), someBreaths("SomeBreaths");
constexpr auto startPattern = "%Y%m%d%H%M%S";
constexpr int partsOfOlderHeader = 3, partsOfRecording = 3, mostDays = 31;

/// Over a day, single precision keeps hundredths of a second and no more.
Event toHundredths(Event event)
{
    event.start = std::round(event.start * 100) / 100;
    return event;
}

double secondsBetween(const CMyOleDateTime &from, const CMyOleDateTime &to)
{
    return (to - from).GetTotalSeconds();
}

ArchiveError damageIn(const Archive &archive)
{
    return {ArchiveError::Cause::BadSchema, archive.fileName()};
}

int countFrom(const QString &text, const Archive &archive)
{
    bool isNumber = false;
    const int count = text.toInt(&isNumber);
    if (!isNumber || count < 0)
        throw damageIn(archive);
    return count;
}

/// Adds so many events of the archive, which must not lie before `start`. False when one is none.
bool readEvents(Archive &archive, int count, double start, std::vector<Event> &events)
{
    bool isSound = true;
    for (; count > 0; --count) {
        Event event;
        event.Serialize(archive);
        if (event.start < start) // a wrong count gives a recording the events of another
            throw damageIn(archive);
        event = toHundredths(moved(event, -start));
        if (std::isfinite(event.start) && std::isfinite(event.duration))
            events.push_back(event);
        else
            isSound = false;
    }
    return isSound;
}

/// None while there is no such file.
std::optional<QByteArray> bytesOf(const QString &path)
{
    try {
        return readWholeFile(path);
    } catch (const FileError &error) {
        if (error.cause == FileError::Cause::Missing)
            return {};
        throw;
    }
}

FileError unread(const QString &path)
{
    return {path, FileError::Cause::Denied, "its events would be lost"};
}

CMyOleDateTime startFrom(const QString &text)
{
    constexpr qsizetype dateLength = 8;
    CMyOleDateTime start;
    CDateTimeTools::StringToDateTime(text.left(dateLength), text.mid(dateLength), start);
    return start;
}

QString storedAnalysis(const Scoring &scoring)
{
    return scoring.analysis.isEmpty() || !scoring.hasAllBreaths
               ? scoring.analysis
               : scoring.analysis + lineEnd + (*scoring.hasAllBreaths ? allBreaths : someBreaths);
}

/// The lines of an analysis all have an end: what stands behind the last one is about the breaths, and
/// vouches for none when it is damaged.
void takeStoredAnalysis(Scoring &scoring, const QString &stored)
{
    const qsizetype end = stored.lastIndexOf(lineEnd);
    const QString breaths = end < 0 ? QString() : stored.mid(end + lineEnd.size());
    scoring.analysis = breaths.isEmpty() ? stored : stored.left(end);
    if (!breaths.isEmpty())
        scoring.hasAllBreaths = breaths == allBreaths;
}

/// The header names the number of events; then the analysis, the start and the number of events of each
/// recording; and how many have none. What follows are copies. Earlier versions read the first number and
/// that many events.
void readParts(Archive &archive, EventFile &file, const CMyOleDateTime &night)
{
    QString header;
    archive &header;
    const QStringList parts = header.split(';');
    if (parts.size() < 2 || parts[0].compare(fileMark, Qt::CaseInsensitive) != 0)
        throw damageIn(archive);
    int left = countFrom(parts[1], archive);
    bool isSound = true;
    const auto read = [&](int count, double start, std::vector<Event> &events) {
        const int own = std::min(count, left); // a wrong count must not reach behind the last event
        left -= own;
        isSound = readEvents(archive, own, start, events) && own == count && isSound;
    };
    if (parts.size() <= partsOfOlderHeader) {
        file.keptAs = ScoredNights::ofEarlierVersion;
        file.older.analysis = parts.value(2);
        read(left, 0, file.older.events);
    } else {
        for (qsizetype i = 2; i + 1 < parts.size(); i += partsOfRecording) {
            const CMyOleDateTime start = startFrom(parts[i + 1]);
            const double days = (start - night).days(); // events that count from another year lose seconds
            if (!start.isSet() || days < 0 || days > mostDays || i + partsOfRecording >= parts.size())
                throw damageIn(archive);
            if (!file.olderStart.isSet())
                file.olderStart = start;
            Scoring &scoring = file.recordings[start];
            read(countFrom(parts[i + 2], archive), secondsBetween(file.olderStart, start), scoring.events);
            takeStoredAnalysis(scoring, parts[i]); // all of it is there
        }
        read(countFrom(parts.back(), archive), 0, file.older.events);
        const CMyOleDateTime end = file.olderStart.GetNCDate() + CMyOleDateTimeSpan(1, 12, 0, 0);
        read(left, secondsBetween(file.olderStart, end), file.copies[end]);
    }
    if (!isSound)
        throw damageIn(archive);
}

/// Behind days of other recordings a time is less exact: an event that was there before keeps its own.
Event ownEvent(const Event &event, const OpenRecording &recording, const std::vector<Event> &before)
{
    Event own = toHundredths(moved(event, -recording.start));
    own.displayChannel -= static_cast<std::uint8_t>(std::ranges::count_if(
        recording.missing, [&](std::uint8_t place) { return place < event.displayChannel; }));
    const auto shownStart = [&](const Event &known) { return moved(known, recording.start).start; };
    const auto known = std::ranges::lower_bound(before, event.start, {}, shownStart);
    if (known != before.end() && shownStart(*known) == event.start)
        own.start = known->start;
    return own;
}

/// What a person has scored joins what there is; what an analysis found gives way.
void join(Scoring &scoring, Scoring older)
{
    const bool isIncomplete = scoring.isIncomplete() || older.isIncomplete();
    if (!scoring.isAnalysed() && (older.isAnalysed() || scoring.events.empty()))
        std::swap(scoring, older);
    for (const Event &mark : older.events) {
        if (mark.origin != EventOrigin::Manual)
            continue;
        std::erase_if(scoring.events, [&](const Event &event) {
            const bool isSame =
                event.eventClass == mark.eventClass && std::abs(event.start - mark.start) < 0.1F;
            return isSame || (event.IsAlgo() && !event.IsDesaturation() &&
                              mark.eventClass != EventClass::Asynchrony && event.OverLap(mark));
        });
        scoring.events.push_back(mark);
    }
    std::ranges::stable_sort(scoring.events, {}, &Event::start);
    if (isIncomplete)
        scoring.analysis.clear();
}

} // namespace

Event moved(Event event, double seconds)
{
    event.start = static_cast<float>(event.start + seconds);
    if (event.IsDesaturation())
        event.value = static_cast<float>(event.value + seconds);
    return event;
}

AlgoAdvParameters Scoring::parameters() const
{
    AlgoAdvParameters parameters;
    if (isAnalysed())
        parameters.setFromLines(analysis);
    return parameters;
}

bool Scoring::hasBreathsOf(EventOrigin origin) const
{
    return std::ranges::any_of(events, [=](const Event &event) {
        return event.origin == origin &&
               (event.eventClass == EventClass::Apnoea || event.eventClass == EventClass::Hypopnoea);
    });
}

bool Scoring::wereBreathsSought() const
{
    const AlgoAdvParameters sought = parameters();
    return isAnalysed() && (sought.getAPNDetector() != 0 || sought.getHYPDetector() != 0);
}

bool Scoring::isByHand() const
{
    return !analysis.isEmpty() && !isIncomplete() &&
           (hasAllBreaths.value_or(false) || hasBreathsOf(EventOrigin::Manual) ||
            (analysis == byHand && events.empty()));
}

void Scoring::setByHand(bool hasLooked)
{
    if (!isAnalysed())
        analysis = hasLooked || !events.empty() ? QString(byHand) : QString();
    hasAllBreaths.reset();
    if (hasLooked && !isByHand() && !wereBreathsSought())
        hasAllBreaths = true;
}

bool areScoredAlike(const std::vector<Scoring> &scorings)
{
    const auto analysisOfBreaths = [](const Scoring &scoring) {
        return scoring.wereBreathsSought() ? scoring.analysis : QString(Scoring::byHand);
    };
    return std::ranges::all_of(scorings, [&](const Scoring &scoring) {
        return !scoring.analysis.isEmpty() && !scoring.isIncomplete() &&
               analysisOfBreaths(scoring) == analysisOfBreaths(scorings.front());
    });
}

EventFile EventFile::read(const QString &path, const CMyOleDateTime &night)
{
    EventFile file;
    try {
        file.stored = readWholeFile(path);
        Archive archive = Archive::reading(*file.stored, path);
        readParts(archive, file, night);
    } catch (const ArchiveError &error) {
        file.keptAs = ScoredNights::damaged;
        file.isChanged = true;
        if (error.cause != ArchiveError::Cause::EndOfFile) // the counts may be wrong
            for (auto &[start, scoring] : file.recordings)
                scoring.analysis.clear();
    } catch (const FileError &error) {
        file.isUnread = error.cause != FileError::Cause::Missing;
    }
    return file;
}

QByteArray EventFile::bytes() const
{
    std::vector<Event> events;
    const CMyOleDateTime start = recordings.begin()->first;
    const auto append = [&](const std::vector<Event> &own, const CMyOleDateTime &ownStart) {
        for (const Event &event : own)
            events.push_back(moved(event, secondsBetween(start, ownStart)));
        return ';' + QString::number(own.size());
    };
    QString parts;
    for (const auto &[filed, scoring] : recordings)
        parts +=
            ';' + storedAnalysis(scoring) + ';' + filed.Format(startPattern) + append(scoring.events, filed);
    parts += append(older.events, olderStart.isSet() ? olderStart : start);
    for (const auto &[from, copied] : copies)
        append(copied, from);

    Archive archive = Archive::writing({});
    QString header = fileMark + ';' + QString::number(events.size()) + parts;
    archive &header;
    for (Event &event : events)
        event.Serialize(archive);
    return archive.bytes();
}

ScoredNights::ScoredNights(QString prefix, std::vector<OpenRecording> open)
    : m_prefix(std::move(prefix)), m_open(std::move(open))
{
    readFiles();
}

/// An earlier version kept what was open together in the file of its first night. Such files are understood
/// anew only when their bytes have changed.
void ScoredNights::readFiles()
{
    const CMyOleDateTime first = m_open.front().filed.GetNCDate() - CMyOleDateTimeSpan(mostDaysOpen);
    for (CMyOleDateTime night = m_open.back().filed.GetNCDate(); !m_prefix.isEmpty() && night >= first;
         night -= CMyOleDateTimeSpan(1)) {
        EventFile &known = m_read[night];
        if (EventFile now = EventFile::read(pathOf(night), night);
            !now.stored || now.stored != known.stored) {
            shareOutOlderEvents(now, night,
                                m_prefix.chopped(g_PatientFolderSuffix.size()) + g_RecordingsFolderSuffix);
            known = std::move(now);
        }
        EventFile file = known;
        bool isOpen = false;
        for (const OpenRecording &recording : m_open) {
            const CMyOleDateTime ownNight = recording.filed.GetNCDate();
            isOpen |= ownNight == night;
            if (ownNight == night || !file.recordings.contains(recording.filed))
                continue;
            EventFile &own = m_files[ownNight];
            join(own.recordings[recording.filed], file.recordings.extract(recording.filed).mapped());
            own.isMoving = file.isMoving = true;
        }
        if (isOpen || file.isMoving)
            m_files[night] = std::move(file);
    }
    for (const OpenRecording &recording : m_open)
        scoringOf(recording);
}

QString ScoredNights::pathOf(const QString &prefix, const CMyOleDateTime &night)
{
    return prefix + night.Format("_%Y%m%d") + g_ExtManualEvents;
}

Scoring &ScoredNights::scoringOf(const OpenRecording &recording)
{
    return m_files[recording.filed.GetNCDate()].recordings[recording.filed];
}

std::vector<Scoring> ScoredNights::scorings() const
{
    std::vector<Scoring> scorings;
    for (const OpenRecording &recording : m_open)
        scorings.push_back(m_files.at(recording.filed.GetNCDate()).recordings.at(recording.filed));
    return scorings;
}

std::vector<Event> ScoredNights::events() const
{
    std::vector<Event> events;
    for (std::size_t i = 0; const Scoring &scoring : scorings()) {
        const OpenRecording &recording = m_open[i++];
        for (const Event &own : scoring.events) {
            Event &event = events.emplace_back(moved(own, recording.start));
            for (const std::uint8_t place : recording.missing)
                event.displayChannel += place <= event.displayChannel;
        }
    }
    return events;
}

void ScoredNights::setEvents(const std::vector<Event> &events, bool keepFound)
{
    std::set<CMyOleDateTime> unmarked, marked; // nights
    auto next = events.begin();
    for (std::size_t i = 0; i < m_open.size(); ++i) {
        const CMyOleDateTime night = m_open[i].filed.GetNCDate();
        Scoring &scoring = scoringOf(m_open[i]);
        const std::vector<Event> &before = scoring.events;
        Scoring now{scoring.analysis, {}, scoring.hasAllBreaths};
        const bool keepsFound = keepFound && scoring.isAnalysed();
        const auto isHere = [&](const Event &event) {
            return i + 1 == m_open.size() || event.start < static_cast<float>(m_open[i + 1].start);
        };
        for (; next != events.end() && isHere(*next); ++next)
            if (next->IsDesaturation() ? !keepsFound : next->IsManualOrAlgo())
                now.events.push_back(ownEvent(*next, m_open[i], before));
        if (keepsFound)
            std::ranges::copy_if(before, std::back_inserter(now.events), &Event::IsDesaturation);
        std::ranges::stable_sort(now.events, {}, &Event::start);
        if (!scoring.isAnalysed() && std::ranges::none_of(now.events, &Event::IsManualOrAlgo))
            now.events.clear(); // the desaturations belong to nobody's scoring
        if (!scoring.isIncomplete())
            now.setByHand(scoring.isByHand());

        if (now.hasBreathsOf(EventOrigin::Manual))
            marked.insert(night);
        else if (scoring.hasBreathsOf(EventOrigin::Manual) && !scoring.wereBreathsSought())
            unmarked.insert(night);
        m_files[night].isChanged |= now != scoring;
        scoring = std::move(now);
    }
    // Who has taken back all his marks has not looked at the rest of the night either.
    for (const CMyOleDateTime &night : unmarked)
        if (!marked.contains(night))
            for (Scoring &scoring : m_files[night].recordings | std::views::values)
                if (!scoring.isIncomplete())
                    scoring.setByHand(false);
}

void ScoredNights::setByHand(const OpenRecording &marked)
{
    const CMyOleDateTime night = marked.filed.GetNCDate();
    for (const OpenRecording &recording : m_open) {
        Scoring &scoring = scoringOf(recording);
        if (!(recording.filed.GetNCDate() == night) || scoring.isIncomplete())
            continue;
        const Scoring before = scoring;
        scoring.setByHand(true);
        m_files[night].isChanged |= scoring != before;
    }
}

void ScoredNights::setAnalysis(const AlgoAdvParameters &parameters)
{
    for (const OpenRecording &recording : m_open) {
        Scoring &scoring = scoringOf(recording);
        const AlgoAdvParameters before = scoring.isAnalysed() ? scoring.parameters() : parameters;
        AlgoAdvParameters found = parameters;
        if (parameters.getAPNDetector() == 0 && before.getAPNDetector() != 0) {
            found.setAPNDetector(before.getAPNDetector());
            found.setAPNMinDuration(before.getAPNMinDuration());
        }
        if (parameters.getHYPDetector() == 0 && before.getHYPDetector() != 0) {
            found.setHYPDetector(before.getHYPDetector());
            found.setHYPDecreaseAmp(before.getHYPDecreaseAmp());
            found.setHYPMinDuration(before.getHYPMinDuration());
        }
        const bool isIncomplete = scoring.isIncomplete(), isByHand = scoring.isByHand();
        scoring.analysis = found.toLines();
        scoring.setByHand(isByHand);
        if (isIncomplete && (found.getAPNDetector() == 0 || found.getHYPDetector() == 0))
            scoring.hasAllBreaths = false;
        m_files[recording.filed.GetNCDate()].isChanged = true;
    }
}

bool ScoredNights::isOutdated()
{
    if (m_prefix.isEmpty())
        return false;
    bool isOutdated = false;
    for (auto &[night, file] : m_files) {
        const std::optional<QByteArray> now = bytesOf(pathOf(night));
        isOutdated |= file.isUnread || (now && now != file.stored);
        if (file.stored && !now) { // its events are here alone
            file.stored.reset();
            file.isChanged = true;
        }
    }
    return isOutdated;
}

void ScoredNights::readAgain()
{
    std::map<CMyOleDateTime, EventFile> before = std::exchange(m_files, {});
    readFiles();
    for (auto &[night, file] : m_files)
        if (EventFile &known = before[night];
            known.isChanged && !known.stored && !file.stored && !file.isUnread)
            file = std::move(known);
}

/// Earlier versions look in the file of the first open night for what all of them have.
void ScoredNights::copyLaterNights()
{
    const CMyOleDateTime night = m_open.front().filed.GetNCDate();
    if (m_open.back().filed.GetNCDate() == night)
        return;
    EventFile &first = m_files[night];
    first.copies.clear();
    for (const OpenRecording &recording : m_open)
        if (!(recording.filed.GetNCDate() == night))
            first.copies[recording.filed] = scoringOf(recording).events;
    first.isChanged = true;
}

bool ScoredNights::store()
{
    struct Change {
        EventFile *file;
        QString path;
        QByteArray bytes;
        std::unique_ptr<PendingFile> pending;
    };
    if (m_prefix.isEmpty())
        return true;
    const bool isAnyChanged =
        std::ranges::any_of(m_files, [](const auto &file) { return file.second.isChanged; });
    if (isAnyChanged)
        copyLaterNights();
    std::vector<Change> changes;
    try {
        // The last night first: an event that goes to another one is rather in both than in none.
        for (auto &[night, file] : m_files | std::views::reverse) {
            const QString path = pathOf(night);
            if (file.isUnread)
                throw unread(path);
            if (!file.isChanged && !(file.isMoving && isAnyChanged))
                continue;
            const QByteArray bytes = file.bytes();
            changes.push_back({&file, path, bytes, std::make_unique<PendingFile>(path, bytes)});
        }
        for (const Change &change : changes)
            if (const EventFile &file = *change.file;
                !file.keptAs.isEmpty() && file.stored && !copyAside(change.path, file.keptAs))
                throw unread(change.path);
        for (auto &[file, path, bytes, pending] : changes) {
            pending->commit();
            file->stored = bytes;
            file->keptAs.clear();
            file->isChanged = file->isMoving = false;
        }
    } catch (const FileError &error) {
        Notifier::current().tell(notWritten(error));
        return false;
    }
    return true;
}
