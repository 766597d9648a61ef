#include "gearbase/data/recording/older_scoring.h"

#include "common/foundation/files/folder_entries.h"
#include "common/foundation/files/profile_file.h"
#include "common/foundation/storage/file_tools.h"
#include "gearbase/data/recording/channel.h"
#include "gearbase/data/recording/desaturations.h"
#include "gearbase/data/recording/recorder_channel.h"
#include "gearbase/data/recording/scored_nights.h"

#include <QFileInfo>

#include <algorithm>
#include <cmath>
#include <ranges>

namespace
{

/// A recording on the disk, and its part of the events.
struct Recording {
    CMyOleDateTime filed;
    double start = 0, end = 0; ///< seconds from the beginning of the day on which the first night began
    ChannelSpec saturation{};
    std::vector<Event> events{};

    bool falls(int depth) const { return !findDesaturations(saturation, depth).empty(); }
};
using Recordings = std::vector<Recording>;

Recording read(const QString &device, const CMyOleDateTime &filed, const CMyOleDateTime &night)
{
    Recording recording{filed};
    const QString path = device + filed.Format("/%y%m%d/%H%M%S.");
    const ProfileFile ini(pathIgnoringCase(path + "ini"));
    COxyChannel channel;
    const auto fileOf = [&](QLatin1StringView code) {
        channel.SetupFromConstant(ini, ChannelSpec::GetChanneldefaultProps(code));
        return pathIgnoringCase(path + code);
    };
    int blocks = 0;
    if (channel.Load(fileOf(ChannelSpec::GetSPOCH_Name())) == CHANNEL_RES::Ok) {
        blocks = channel.GetNbBlocks();
        channel.CopyChannelBuffer(recording.saturation.GetDataSignal(), 0, blocks);
    } else {
        const QFileInfo flow(fileOf(ChannelSpec::GetFlowCH_Name()));
        blocks = channel.ComputeNbBlocks(flow.size());
    }
    recording.start = (channel.GetIniData().start - night).GetTotalSeconds();
    recording.end = recording.start + blocks * COxyChannel::BLOCKDURATION;
    return recording;
}

/// A device's recordings of the night, and of later ones as far as events of so many days can reach.
Recordings recordingsOf(const QString &device, const CMyOleDateTime &night, double days)
{
    const CMyOleDateTimeSpan oneDay(1), reach(std::min<double>(days, ScoredNights::mostDaysOpen));
    Recordings recordings;
    CMyOleDateTime last = night;
    for (CMyOleDateTime date = night; date <= last + oneDay; date += oneDay) {
        const QString day = date.Format("%y%m%d");
        for (const auto &entry : entriesOf(device + '/' + day).value_or(std::vector<FolderEntry>())) {
            CMyOleDateTime filed;
            if (entry.isFolder || !entry.name.endsWith(".ini", Qt::CaseInsensitive) ||
                !CDateTimeTools::StringToDateTime(day, entry.name.chopped(4), filed) ||
                filed.GetNCDate() < night || filed.GetNCDate() > last)
                continue;
            recordings.push_back(read(device, filed, night));
            if (filed.GetNCDate() == night)
                last = (filed + reach).GetNCDate();
        }
    }
    return recordings;
}

/// What can have been open together, by the first of them. A recording that begins before the end of the one
/// before it is wrongly dated.
std::vector<Recordings> choicesOf(const QString &folder, const CMyOleDateTime &night, double days)
{
    std::vector<Recordings> choices;
    for (const FolderEntry &device : entriesOf(folder).value_or(std::vector<FolderEntry>())) {
        if (!device.isFolder || device.isHidden())
            continue;
        const Recordings all = recordingsOf(folder + '/' + device.name, night, days);
        for (auto first = all.begin(); first != all.end() && first->filed.GetNCDate() == night; ++first) {
            Recordings &open = choices.emplace_back(1, *first);
            std::copy_if(first + 1, all.end(), std::back_inserter(open),
                         [&](const Recording &next) { return next.start >= open.back().end; });
        }
    }
    std::ranges::sort(choices, {}, [](const Recordings &open) { return open.front().start; });
    return choices;
}

/// A missing value is the last one before it.
int saturationAt(double time, const Recordings &open)
{
    for (const Recording &recording : open | std::views::reverse) {
        const ChannelSpec::Samples &samples = recording.saturation.GetDataSignal();
        for (auto i = std::min<std::ptrdiff_t>(std::lround(time - recording.start), std::ssize(samples) - 1);
             i >= 0; --i)
            if (const int sample = samples[static_cast<std::size_t>(i)]; sample > 0)
                return sample;
    }
    return 0;
}

/// In order, the depths that were asked for: a desaturation names the second in which the saturation had
/// fallen so far.
std::vector<int> depthsOf(const std::vector<Event> &events, const Recordings &open)
{
    std::vector<int> depths;
    for (const Event &event : events | std::views::filter(&Event::IsDesaturation)) {
        const auto fallUntil = [&](float time) {
            const double start = open.front().start;
            return saturationAt(start + event.start, open) - saturationAt(start + time, open);
        };
        const int before = fallUntil(event.value - 1), fall = fallUntil(event.value);
        if (fall > std::max(before, 0))
            depths.push_back(std::clamp(AlgoAdvParameters().getDesatValue(), before + 1, fall));
    }
    std::ranges::sort(depths);
    return depths;
}

/// An unnamed analysis is the usual one, at the depth that most desaturations tell. Without any it sought
/// them only if there are none.
QString analysisOf(const std::vector<Event> &events, const Recordings &open)
{
    if (std::ranges::none_of(events, &Event::IsAlgo))
        return Scoring::byHand;
    AlgoAdvParameters parameters;
    if (const std::vector<int> depths = depthsOf(events, open); !depths.empty())
        parameters.setDesatValue(depths[depths.size() / 2]);
    const auto isMissed = [&](const Recording &recording) {
        return !recording.events.empty() && recording.falls(parameters.getDesatValue());
    };
    parameters.setDESATDetector(std::ranges::any_of(events, &Event::IsDesaturation) ||
                                std::ranges::none_of(open, isMissed));
    return parameters.toLines();
}

/// What was open when somebody scored these events: the desaturations tell, or that no event lies in a gap.
/// Else the first that can have been; nothing without a recording on the disk.
Recordings chooseOpen(const std::vector<Event> &events, const CMyOleDateTime &night, const QString &folder)
{
    std::vector<Recordings> choices =
        choicesOf(folder, night, events.empty() ? 0 : events.back().start / 86400);
    if (choices.empty())
        return {};
    const auto desaturations = std::ranges::count_if(events, &Event::IsDesaturation);
    const auto isLikely = [&](const Recordings &open) {
        return desaturations > 0 && 2 * std::ssize(depthsOf(events, open)) >= desaturations;
    };
    const auto hasAll = [&](const Recordings &open) { // nobody marks a gap alone
        return std::ranges::all_of(events, [&](const Event &event) {
            const double start = open.front().start + event.start, end = start + event.duration;
            return std::ranges::any_of(
                open, [=](const Recording &own) { return own.start <= end && start < own.end; });
        });
    };
    auto likely = std::ranges::find_if(choices, isLikely);
    if (likely == choices.end())
        likely = std::ranges::find_if(choices, hasAll);
    return std::move(likely == choices.end() ? choices.front() : *likely);
}

/// Gives the recordings their events, and answers those of one that has gone.
std::vector<Event> shareOut(const std::vector<Event> &events, Recordings &open)
{
    constexpr double longestPause = 12 * 3600; // behind it they are those of a recording that has gone
    const double start = open.front().start;
    std::vector<Event> left;
    for (const Event &event : events) {
        const double time = start + event.start;
        Recording &own = *std::prev(std::ranges::upper_bound(open, time, {}, &Recording::start));
        if (time > own.end + longestPause)
            left.push_back(event);
        else
            own.events.push_back(moved(event, start - own.start));
    }
    return left;
}

/// Enters the recordings that somebody has looked at, each with its events and the analysis.
void nameAnalysis(EventFile &file, Scoring older, const Recordings &open)
{
    if (older.analysis.isEmpty())
        older.analysis = analysisOf(older.events, open);
    const AlgoAdvParameters sought = older.parameters();
    const int depth = older.isAnalysed() && sought.getDESATDetector() != 0 ? sought.getDesatValue() : 0;
    const bool isWhole = file.keptAs != ScoredNights::damaged;
    CMyOleDateTime last = open.front().filed.GetNCDate();
    for (const Recording &recording : open)
        if (!recording.events.empty())
            last = recording.filed.GetNCDate();
    for (const Recording &recording : open) {
        const bool isMissed = &recording != &open.front() && recording.falls(depth);
        if (recording.filed.GetNCDate() > last || (recording.events.empty() && (isMissed || !isWhole)))
            continue; // nobody has looked at it
        Scoring &scoring = file.recordings[recording.filed];
        scoring = {isWhole ? older.analysis : QString(), recording.events};
        if (isWhole)
            scoring.setByHand(older.hasBreathsOf(EventOrigin::Manual));
    }
}

} // namespace

void shareOutOlderEvents(EventFile &file, const CMyOleDateTime &night, const QString &folder)
{
    Scoring older = file.older;
    if (file.olderStart.isSet() || (older.events.empty() && !older.isAnalysed()))
        return;
    std::ranges::stable_sort(older.events, {}, &Event::start);
    Recordings open = chooseOpen(older.events, night, folder);
    if (open.empty())
        return;
    file.olderStart = night + CMyOleDateTimeSpan::fromSeconds(open.front().start);
    file.recordings[open.front().filed]; // the times in the file count from the first one
    file.older = {{}, shareOut(older.events, open)};
    nameAnalysis(file, older, open);
}
