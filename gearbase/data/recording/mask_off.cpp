#include "gearbase/data/recording/mask_off.h"

#include "gearbase/data/recording/channel_set.h"
#include "gearbase/data/recording/device_marks.h"

namespace
{

/// Samples from the first to before the end.
struct Stretch {
    std::size_t first = 0, end = 0;

    std::size_t length() const { return end - first; }
};

/// What the zones leave of it.
std::vector<Stretch> outside(const std::vector<Stretch> &zones, Stretch whole)
{
    std::vector<Stretch> pieces;
    for (const Stretch &zone : zones) {
        if (zone.end <= whole.first || zone.first >= whole.end)
            continue;
        if (zone.first > whole.first)
            pieces.push_back({whole.first, zone.first});
        whole.first = zone.end;
    }
    if (whole.first < whole.end)
        pieces.push_back(whole);
    return pieces;
}

/// What was lost goes on as "off": it is not analysed anyway, and may hold the start or the end.
std::vector<Stretch> timesOff(std::span<const std::int32_t> marks, std::span<const std::uint8_t> lost,
                              Stretch recording, std::size_t shortest)
{
    std::vector<Stretch> times;
    Stretch time;
    const auto close = [&] {
        if (time.length() >= shortest)
            times.push_back(time);
        time = {};
    };
    for (std::size_t i = recording.first; i < recording.end; ++i) {
        const bool isOff = marks[i] == DeviceMarks::maskOff || (marks[i] == 0 && lost[i]);
        if (isOff && time.end == 0)
            time.first = i;
        if (isOff || (time.end > 0 && marks[i] == DeviceMarks::maskOn)) // the end is reported a sample late
            time.end = i + 1;
        if (!isOff)
            close();
    }
    close();
    return times;
}

} // namespace

std::vector<Event> findMaskOff(std::span<const std::int32_t> marks, std::span<const std::uint8_t> lost,
                               int rate, const std::vector<Event> &zones)
{
    constexpr auto pause = static_cast<EventClass>(CChannelSpecManager::InvalidZone::Gap);
    constexpr std::size_t shortest = 120; // seconds
    std::vector<Stretch> excluded, pauses;
    for (const Event &zone : zones) {
        std::uint32_t first = 0, end = 0;
        zone.GetStartEndPoint(rate, first, end);
        excluded.push_back({first, end});
        if (zone.eventClass == pause)
            pauses.push_back({first, end});
    }

    std::vector<Event> periods;
    for (const Stretch &recording : outside(pauses, {0, marks.size()}))
        for (const Stretch &time :
             timesOff(marks, lost, recording, shortest * static_cast<std::size_t>(rate)))
            for (Stretch piece : outside(excluded, time)) {
                if (piece.end < time.end && !lost[piece.end])
                    ++piece.end; // a zone covers what lies behind its first sample
                if (piece.length() < 2)
                    continue;
                Event &period = periods.emplace_back();
                period.type = EventType::Other;
                period.eventClass = EventClass::MaskDisconnected;
                period.start = static_cast<float>(piece.first) / static_cast<float>(rate);
                period.duration = static_cast<float>(piece.length()) / static_cast<float>(rate);
            }
    return periods;
}
