#include "gearbase/data/recording/device_marks.h"

#include <algorithm>
#include <initializer_list>

namespace
{

constexpr std::int32_t high = 128;

/// Marked samples from `start` to before `end`.
struct Run {
    int start, end;
    bool isClosed;   ///< by a valid sample; only then it counts as an event
    int lastMissing; ///< sample before `start`

    int length() const { return end - start; }
};
using Runs = std::vector<Run>;

std::int32_t at(DeviceMarks::Samples samples, int index)
{
    return samples[static_cast<std::size_t>(index)];
}

Runs runsOf(DeviceMarks::Samples marks)
{
    const int count = static_cast<int>(marks.size());
    Runs runs;
    bool isMarked = false;
    int lastMissing = -2; // none, not even just before the first sample
    for (int i = 0; i < count; ++i) {
        const std::int32_t mark = at(marks, i);
        if (!isMarked && mark == high) {
            isMarked = true;
            runs.push_back({i, count, false, lastMissing});
        } else if (isMarked && (mark < 1 || mark > high)) {
            isMarked = false;
            runs.back().end = i;
            runs.back().isClosed = mark < 1;
        }
        if (mark > high)
            lastMissing = i;
    }
    return runs;
}

bool isMaskOff(const DeviceMarks &marks, int sample)
{
    const int count = static_cast<int>(marks.mask.size());
    if (sample >= count)
        return false;
    const int around = sample < 2 || sample == count - 1 ? 0 : 1;
    for (int i = sample - around; i <= sample + around; ++i)
        if (at(marks.mask, i) == DeviceMarks::maskOff)
            return true;
    return false;
}

void setTimes(Event &event, int start, int end, int rate)
{
    event.start = static_cast<float>(start) / static_cast<float>(rate);
    event.duration = static_cast<float>(end - start) / static_cast<float>(rate);
}

/// The device marks an apnoea or a hypopnoea once it has lasted ten seconds.
void setTimesWithLead(Event &event, int start, int end, int rate)
{
    constexpr float lead = 10;
    setTimes(event, start, end, rate);
    if (event.start > lead)
        event.start -= lead;
    event.duration += lead;
}

/// Where the apnoea ends whose latest mark is `run`; -1 when more marks belong to it.
int endOfApnoea(DeviceMarks::Samples marks, const Run &run, bool isPulsed)
{
    const int count = static_cast<int>(marks.size());
    const auto reads = [&](int from, std::initializer_list<std::int32_t> pattern) {
        return from >= 0 && from + std::ssize(pattern) <= count &&
               std::equal(pattern.begin(), pattern.end(), marks.begin() + from);
    };
    const auto goesOnAfter = [&](int sample) { return reads(sample + 1, {high, 0, high, 0}); };

    if (reads(run.start - 2, {0, 0, high, 0, 0, 0}))
        return run.start;
    if (run.end < count && run.length() > 1 && !goesOnAfter(run.end))
        return run.end;
    const int second = run.end + 1; // unmarked sample in a row
    if (isPulsed && second < count && at(marks, second) != high && !goesOnAfter(second))
        return second;
    return -1;
}

/// An obstructive apnoea is one long mark, a central one a row of marks of one sample each.
void addApnoeas(const DeviceMarks &marks, Event event, std::vector<Event> &events)
{
    constexpr int none = -1;
    const int longest = 120 * marks.rate;
    int start = none, pulses = 0, endOfLastMark = 0;
    for (const Run &run : runsOf(marks.apnoeas)) {
        const int pause = run.start - endOfLastMark;
        endOfLastMark = run.end;
        if (pause > 1 && pulses == 0)
            start = run.start;
        else if (pause == 1 && start != none)
            ++pulses;
        const int end = start == none ? none : endOfApnoea(marks.apnoeas, run, pulses > 0);
        if (end == none)
            continue;
        const int length = end - start;
        const bool isCentral = !marks.isBilevel && pulses > 0 && 2 * pulses + 2 == length;
        event.subClass = isCentral ? EventSubClass::Central : EventSubClass::Obstructive;
        setTimesWithLead(event, start, end, marks.rate);
        if (length < longest && at(marks.apnoeas, end) <= high)
            events.push_back(event);
        start = none;
        pulses = 0;
    }
}

/// Those that come with snoring or flow limitation are obstructive.
void addHypopnoeas(const DeviceMarks &marks, const Runs &snores, const Runs &limited, Event event,
                   std::vector<Event> &events)
{
    const auto hasSnoring = [&](const Run &run) {
        const auto snore = std::ranges::lower_bound(snores, run.start, {}, &Run::start);
        return snore != snores.end() && snore->start < run.end;
    };
    const auto hasLimitedFlow = [&](const Run &run) {
        const auto from = std::ranges::upper_bound(limited, run.start, {}, &Run::end);
        const auto to = std::ranges::lower_bound(limited, run.end, {}, &Run::start);
        return std::any_of(from, to, [&](const Run &other) { // from its second sample on
            return std::max(run.start, other.start + 1) < std::min(run.end, other.end);
        });
    };
    for (const Run &run : runsOf(marks.hypopnoeas)) {
        const bool isObstructive = hasSnoring(run) || hasLimitedFlow(run);
        event.origin = isObstructive ? EventOrigin::Pc : EventOrigin::Device;
        event.subClass =
            isObstructive || marks.isBilevel ? EventSubClass::Obstructive : EventSubClass::Central;
        if (isMaskOff(marks, run.end)) {
            event.origin = EventOrigin::Pc;
            event.subClass = EventSubClass::MaskOff;
        }
        setTimesWithLead(event, run.start, run.end, marks.rate);
        if (run.isClosed)
            events.push_back(event);
    }
}

void addRuns(const Runs &runs, int rate, Event event, std::vector<Event> &events)
{
    for (const Run &run : runs) {
        setTimes(event, run.start, run.end, rate);
        if (run.isClosed)
            events.push_back(event);
    }
}

/// A breath lasts from one mark to the next, if all between was recorded and the first one did not begin
/// unseen. `complete` gets it with the sample at which the next one starts.
template <typename Complete>
std::vector<RespiratoryFlowCycle> breathsOf(DeviceMarks::Samples marks, int rate, Complete complete)
{
    std::vector<RespiratoryFlowCycle> breaths;
    const Runs runs = runsOf(marks);
    for (std::size_t i = 1; i < runs.size(); ++i) {
        const Run &inspiration = runs[i - 1];
        const int next = runs[i].start;
        if (inspiration.lastMissing == inspiration.start - 1 || runs[i].lastMissing >= inspiration.start)
            continue;
        breaths.push_back({std::max(inspiration.start - 1, 0), rate, next - inspiration.start,
                           inspiration.length(), next - inspiration.end});
        complete(breaths.back(), next);
    }
    return breaths;
}

} // namespace

std::vector<Event> DeviceMarks::findEvents(std::uint8_t eventChannel, std::uint8_t snoringChannel) const
{
    const auto blank = [](EventClass eventClass, std::uint8_t channel) {
        Event event;
        event.type = EventType::Respiratory;
        event.eventClass = eventClass;
        event.origin = EventOrigin::Device;
        event.displayChannel = channel;
        return event;
    };
    Runs snores = runsOf(snoring), limited = runsOf(flowLimitation);
    std::erase_if(snores, [&](const Run &run) { return isMaskOff(*this, run.start); });

    std::vector<Event> events;
    addApnoeas(*this, blank(EventClass::Apnoea, eventChannel), events);
    addHypopnoeas(*this, snores, limited, blank(EventClass::Hypopnoea, eventChannel), events);
    addRuns(snores, rate, blank(EventClass::Snoring, eventChannel), events);
    std::erase_if(limited, [&](const Run &run) { return run.start == 0 || isMaskOff(*this, run.start); });
    addRuns(limited, rate, blank(EventClass::FlowLimitation, snoringChannel), events);
    return events;
}

std::vector<RespiratoryFlowCycle> DeviceMarks::findCycles() const
{
    const int count = static_cast<int>(cycleKinds.size());
    return breathsOf(cycles, rate, [&](RespiratoryFlowCycle &breath, int next) {
        const int sample = next + 2 < count ? next + 2 : next;
        breath.kind = static_cast<std::uint8_t>(at(cycleKinds, sample) >> 6 & 3);
    });
}

std::vector<RespiratoryFlowCycle> DeviceMarks::findRatedCycles(std::span<std::int32_t> rates) const
{
    constexpr std::uint8_t withoutKind = 255;
    return breathsOf(ratedCycles, rate, [&](RespiratoryFlowCycle &breath, int next) {
        if (next - 2 < std::ssize(drivenBreaths) && at(drivenBreaths, next - 2) <= high)
            breath.flags = at(drivenBreaths, next - 2) != 0 ? RespiratoryFlowCycle::driven
                                                            : RespiratoryFlowCycle::spontaneous;
        breath.kind = withoutKind;
        const int from = next - breath.length, to = std::min<int>(next + 1, static_cast<int>(rates.size()));
        std::fill(rates.begin() + from, rates.begin() + to, breath.rateCode());
    });
}
