#include "gearbase/data/recording/older_scoring.h"

#include "common/foundation/files/profile_file.h"
#include "common/foundation/storage/file_tools.h"
#include "gearbase/data/recording/channel.h"
#include "gearbase/data/recording/desaturations.h"
#include "gearbase/data/recording/recorder_channel.h"
#include "gearbase/data/recording/scored_nights.h"

#include <QDirIterator>

#include <algorithm>
#include <array>
#include <cmath>
#include <ranges>

namespace
{

constexpr int mostDaysOpen = 10, deepest = 15; // percent

using Starts = std::vector<float>; ///< in seconds, in order
using Events = std::vector<Event>;

/// A recording on the disk, and when its saturation falls, by the depth that is asked for.
struct Recording {
    CMyOleDateTime filed, start;
    double duration = 0; ///< seconds
    std::array<Starts, deepest + 1> falls{};

    double since(const CMyOleDateTime &moment) const { return (start - moment).GetTotalSeconds(); }
    bool isOf(const CMyOleDateTime &night) const { return filed.GetNCDate() == night; }
};

Recording read(const QString &folder, const QString &time, const CMyOleDateTime &filed)
{
    const int saturation = ChannelSpec::GetChanneldefaultProps(ChannelSpec::GetSPOCH_Name());
    const int flow = ChannelSpec::GetChanneldefaultProps(ChannelSpec::GetFlowCH_Name());
    Recording recording{filed, filed};
    for (const int number : {saturation, flow}) {
        COxyChannel channel;
        channel.SetupFromConstant(ProfileFile(folder + '/' + time + ".ini"), number);
        recording.start = channel.GetIniData().start;
        if (channel.Load(findFileNoCase(folder, time + '.' + channel.GetName())) != CHANNEL_RES::Ok)
            continue;
        recording.duration = channel.GetDurationSpan().days() * 86400;
        if (number == flow)
            break;
        ChannelSpec signal = ChannelSpec::DefaultChannelMap().at(saturation);
        channel.CopyChannelBuffer(signal.GetDataSignal(), 0, channel.GetNbBlocks());
        for (std::size_t depth = 1; depth <= deepest; ++depth)
            std::ranges::transform(findDesaturations(signal, static_cast<int>(depth)),
                                   std::back_inserter(recording.falls[depth]), &Event::start);
        break;
    }
    return recording;
}

/// Whether events that count from a recording of that night can lie in the one filed then.
bool canReach(const CMyOleDateTime &filed, const CMyOleDateTime &night, const Events &events)
{
    constexpr double toItsEnd = 1.5; // days: it begins at noon
    const double latest = std::ranges::max(events, {}, &Event::start).start / 86400.0;
    return filed.GetNCDate() >= night &&
           (filed - night).days() < std::min<double>(latest, mostDaysOpen) + toItsEnd;
}

std::vector<Recording> recordingsFrom(const CMyOleDateTime &night, const Events &events,
                                      const QString &folder)
{
    std::vector<Recording> recordings;
    for (QDirIterator files(folder, {"*.ini"}, QDir::Files, QDirIterator::Subdirectories); files.hasNext();) {
        const QFileInfo ini(files.next());
        const QString time = ini.completeBaseName();
        if (CMyOleDateTime filed; CDateTimeTools::StringToDateTime(ini.dir().dirName(), time, filed) &&
                                  canReach(filed, night, events))
            recordings.push_back(read(ini.path(), time, filed));
    }
    std::ranges::sort(recordings, {}, &Recording::filed);
    return recordings;
}

/// The depth whose falls are most like the desaturations, the usual one when several are; and how many of
/// them it explains.
std::pair<std::size_t, int> depthOf(const Recording &recording, const Events &events)
{
    constexpr float atOnce = 2; // seconds
    const auto explained = [&](std::size_t depth) {
        const auto isFall = [&](const Event &event) {
            const Starts &falls = recording.falls[depth];
            const auto next = std::ranges::lower_bound(falls, event.start - atOnce);
            return event.IsDesaturation() && next != falls.end() && *next <= event.start + atOnce;
        };
        return static_cast<int>(std::ranges::count_if(events, isFall));
    };
    const auto likeness = [&](std::size_t depth) {
        return 2 * explained(depth) - std::ssize(recording.falls[depth]);
    };
    auto best = static_cast<std::size_t>(AlgoAdvParameters().getDesatValue());
    for (std::size_t depth = 1; depth <= deepest; ++depth)
        if (likeness(depth) > likeness(best))
            best = depth;
    return {best, explained(best)};
}

/// The events by recordings, in seconds from the start of each, when they count from one moment.
struct Reading {
    CMyOleDateTime start;
    std::vector<std::pair<const Recording *, Events>> shares{};
    Events left{};                        ///< in none of them
    int desaturations = 0, explained = 0; ///< how many could be falls of the saturation, and how many are
};

Reading readFrom(const CMyOleDateTime &start, const Events &events, const std::vector<Recording> &recordings)
{
    const auto take = [&](const Recording &recording, Events &from) {
        const double offset = recording.since(start);
        Events taken;
        std::erase_if(from, [&](const Event &event) {
            const bool isWithin = event.start >= offset && event.start < offset + recording.duration;
            if (isWithin)
                taken.push_back(moved(event, -offset));
            return isWithin;
        });
        return taken;
    };
    // Of two that overlap one is wrongly dated, and was not open.
    std::vector<std::tuple<bool, int, double, const Recording *>> order;
    for (const Recording &recording : recordings) {
        Events all = events;
        const int explained = depthOf(recording, take(recording, all)).second;
        order.emplace_back(recording.since(start) == 0, explained, recording.duration, &recording);
    }
    std::ranges::sort(order, std::greater());

    Reading reading{start};
    reading.left = events;
    for (const auto &[isFirst, explained, duration, recording] : order) {
        const Events &own = reading.shares.emplace_back(recording, take(*recording, reading.left)).second;
        if (recording->falls[1].empty())
            continue;
        reading.desaturations += static_cast<int>(std::ranges::count_if(own, &Event::IsDesaturation));
        reading.explained += depthOf(*recording, own).second;
    }
    return reading;
}

/// The most likely one. Not when the events are those of a recording that has gone.
std::optional<Reading> understand(EventFile &file, const CMyOleDateTime &night,
                                  const std::vector<Recording> &recordings)
{
    std::vector<Reading> readings;
    if (file.olderStart.isSet())
        readings.push_back(readFrom(file.olderStart, file.older.events, recordings));
    for (const Recording &recording : recordings)
        if (recording.isOf(night))
            readings.push_back(readFrom(recording.start, file.older.events, recordings));
    std::erase_if(readings,
                  [](const Reading &reading) { return 4 * reading.explained < reading.desaturations; });
    const auto best = std::ranges::max_element(readings, {}, &Reading::explained);
    if (best == readings.end())
        return {};
    if (!file.olderStart.isSet() && file.keptAs.isEmpty() &&
        std::ranges::count(readings, best->explained, &Reading::explained) > 1)
        file.keptAs = ScoredNights::ambiguous;
    return *best;
}

/// A person alone has looked for no desaturations, unless there are none.
QString analysisOf(const Recording &recording, const Events &events, const QString &stored)
{
    AlgoAdvParameters parameters = Scoring{stored, {}}.parameters();
    const bool isByHand = std::ranges::none_of(events, &Event::IsAlgo);
    const bool hasFound = !isByHand && std::ranges::any_of(events, &Event::IsDesaturation);
    if (hasFound)
        parameters.setDesatValue(static_cast<int>(depthOf(recording, events).first));
    const auto depth = static_cast<std::size_t>(std::clamp(parameters.getDesatValue(), 0, deepest));
    parameters.setDESATDetector(hasFound || recording.falls[depth].empty());
    if (!isByHand)
        return parameters.toLines();
    parameters.setAPNDetector(0);
    parameters.setHYPDetector(0);
    return stored == Scoring::byHand || parameters.getDESATDetector() == 0 ? QString(Scoring::byHand)
                                                                           : parameters.toLines();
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

/// Gives the recordings what the file has from an earlier version.
void shareOut(EventFile &file, const CMyOleDateTime &night, const QString &folder)
{
    const std::vector<Recording> recordings = recordingsFrom(night, file.older.events, folder);
    const std::optional<Reading> reading = understand(file, night, recordings);
    if (!reading)
        return;
    const QString analysis = std::exchange(file.older, {{}, reading->left}).analysis;
    file.olderStart = reading->start;
    const bool isWhole = file.keptAs != ScoredNights::damaged;
    for (const auto &[recording, events] : reading->shares) {
        if (recording->isOf(night))
            file.recordings[recording->filed]; // the times in the file count from the first one
        if (!events.empty())
            join(file.recordings[recording->filed],
                 {isWhole ? analysisOf(*recording, events, analysis) : QString(), events});
    }
}

} // namespace

void shareOutOlderEvents(ScoredNights &nights, const QString &folder)
{
    const CMyOleDateTime last = nights.open().back().filed.GetNCDate();
    for (CMyOleDateTime night = nights.open().front().filed.GetNCDate() - CMyOleDateTimeSpan(mostDaysOpen);
         night <= last; night += CMyOleDateTimeSpan(1)) {
        const bool isKnown = nights.files().contains(night);
        EventFile file = isKnown ? nights.files()[night] : EventFile::read(nights.pathOf(night), night);
        // What later nights have in this file goes to their own when they are opened.
        const auto isToMove = [&](const auto &scored) {
            return !(scored.first.GetNCDate() == night) &&
                   std::ranges::find(nights.open(), scored.first, &OpenRecording::filed) !=
                       nights.open().end();
        };
        const auto hasToMove = [&] { return std::ranges::any_of(file.recordings, isToMove); };
        const auto isReached = [&](const OpenRecording &recording) {
            return canReach(recording.filed, night, file.older.events);
        };
        // It reads many recordings: not for a file that has nothing for the open ones.
        if (!file.older.events.empty() &&
            (isKnown || hasToMove() || std::ranges::any_of(nights.open(), isReached)))
            shareOut(file, night, folder);
        if (!isKnown && !hasToMove())
            continue;
        for (const auto &[filed, scoring] : file.recordings | std::views::filter(isToMove)) {
            EventFile &own = nights.files()[filed.GetNCDate()];
            join(own.recordings[filed], scoring);
            own.isMoving = file.isMoving = true;
        }
        std::erase_if(file.recordings, isToMove);
        nights.files()[night] = std::move(file);
    }
}
