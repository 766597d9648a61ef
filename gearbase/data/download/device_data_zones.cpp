#include "gearbase/data/download/device_data.h"
#include "gearbase/data/recording/channel_set.h"

#include <algorithm>

namespace
{

constexpr EventType zoneType = CChannelSpecManager::zoneType;
constexpr EventSubClass lowSaturationSubClass{2};

bool isManual(const Event &zone)
{
    return zone.origin == EventOrigin::Manual;
}

bool isLowSaturation(const Event &zone)
{
    return zone.origin == EventOrigin::Pc && zone.eventClass == EventClass::Desaturation;
}

bool hides(const Event &other, const Event &zone)
{
    return isLowSaturation(other) && other.start <= zone.start && zone.GetEventEnd() <= other.GetEventEnd();
}

/// What the recorder lost.
bool isGapOrInvalid(const Event &zone)
{
    using Kind = CChannelSpecManager::InvalidZone;
    const auto kind = static_cast<Kind>(zone.eventClass);
    return kind == Kind::Gap || kind == Kind::InvalidData;
}

void mark(std::vector<std::uint8_t> &samples, const Event &zone, int rate)
{
    std::uint32_t first = 0, last = 0;
    zone.GetStartEndPoint(rate, first, last);
    const std::size_t end = std::min<std::size_t>(last, samples.size());
    for (std::size_t i = first; i < end; ++i)
        samples[i] = 1;
}

} // namespace

/// Manual and low-saturation zones that it touches become a part of it. What the recorder lost stands by
/// itself: there is a zone for every piece between.
void CKestoBaseData::SaveZI(int replaceIndex, float duration, float start)
{
    if (replaceIndex != -1)
        EraseZI(replaceIndex);
    double from = start, to = from + duration;
    std::vector<Event> pieces;
    const auto addPiece = [&](double end) {
        Event &piece = pieces.emplace_back();
        piece.type = zoneType;
        piece.start = static_cast<float>(from);
        piece.duration = static_cast<float>(end - from);
    };
    bool isCovered = start == -1 || duration <= 0;
    for (auto zone = m_zones.begin(); zone != m_zones.end() && zone->start <= to && !isCovered;) {
        const double zoneStart = zone->start, zoneEnd = zone->GetEventEnd();
        if (!zone->valid || zoneEnd < from) { // an inactive one lies within another
            ++zone;
            continue;
        }
        if (isGapOrInvalid(*zone)) {
            if (zoneStart > from)
                addPiece(zoneStart);
            from = std::max(from, zoneEnd);
            isCovered = from >= to;
            ++zone;
            continue;
        }
        isCovered = from >= zoneStart && to <= zoneEnd;
        if (isCovered)
            break;
        from = std::min(from, zoneStart);
        to = std::max(to, zoneEnd);
        if (isManual(*zone)) {
            zone = m_zones.erase(zone);
        } else {
            zone->valid = false;
            ++zone;
        }
    }
    if (!isCovered)
        addPiece(to);
    AppendZIList(pieces, false);
    m_modified = true;
}

void CKestoBaseData::EraseZI(int index)
{
    if (index < 0 || index >= std::ssize(m_zones))
        return;
    const Event zone = m_zones[static_cast<std::size_t>(index)];
    m_zones.erase(m_zones.begin() + index);
    m_modified = true;
    ShowZIDesat(zone.start, zone.start + zone.duration, true);
}

bool CKestoBaseData::ShowZIDesat(float from, float to, bool show)
{
    constexpr double rounding = 0.01; // of sums in single precision
    bool hasChanged = false;
    for (Event &zone : m_zones) {
        if (zone.start > to)
            break;
        if (!isLowSaturation(zone) || zone.start < from - rounding || zone.GetEventEnd() > to + rounding ||
            zone.valid == show)
            continue;
        zone.valid = show;
        hasChanged = true;
    }
    return hasChanged;
}

bool CKestoBaseData::GetZIindex(float time, int &index, Event &out) const
{
    const auto zone =
        std::ranges::find_if(m_zones, [&](const Event &candidate) { return candidate.IsOver(time); });
    index = zone == m_zones.end() ? -1 : static_cast<int>(zone - m_zones.begin());
    if (index != -1)
        out = *zone;
    return index != -1;
}

int CKestoBaseData::GetInvalidZoneCount(double &totalSeconds) const
{
    int count = 0;
    totalSeconds = 0;
    for (const Event &zone : m_zones) {
        if (!zone.valid)
            continue;
        totalSeconds += zone.duration;
        ++count;
    }
    return count;
}

std::vector<std::uint8_t> CKestoBaseData::FillZIBuffer(std::size_t sampleCount, int rate,
                                                       bool gapAndInvalidOnly, bool withRamps) const
{
    std::vector<std::uint8_t> excluded(sampleCount);
    for (const Event &zone : m_zones)
        if (zone.valid && (!gapAndInvalidOnly || isGapOrInvalid(zone)))
            mark(excluded, zone, rate);
    if (withRamps)
        for (const Event &ramp : m_ramps)
            mark(excluded, ramp, rate);
    return excluded;
}

std::vector<std::uint8_t> CKestoBaseData::timeNotAnalysed(std::size_t sampleCount, int rate,
                                                          bool withRamps) const
{
    std::vector<std::uint8_t> excluded = FillZIBuffer(sampleCount, rate, false, withRamps);
    for (const Event &event : m_events)
        if (event.eventClass == EventClass::MaskDisconnected)
            mark(excluded, event, rate);
    return excluded;
}

std::vector<Event> CKestoBaseData::GetZIToStore() const
{
    std::vector<Event> zones;
    std::ranges::copy_if(m_zones, std::back_inserter(zones), isManual);
    return zones;
}

void CKestoBaseData::AppendZIList(const std::vector<Event> &zones, bool replace)
{
    std::vector<Event> list = replace ? std::vector<Event>() : m_zones;
    list.insert(list.end(), zones.begin(), zones.end());
    std::ranges::stable_sort(list, {}, &Event::start);
    m_zones = std::move(list);
}

void CKestoBaseData::ProcessZIDesat(bool force, int threshold)
{
    if (!force && threshold == m_lastZoneThreshold)
        return;
    m_lastZoneThreshold = threshold;
    for (Event &zone : m_zones)
        if (std::ranges::any_of(m_zones, [&](const Event &other) { return hides(other, zone); }))
            zone.valid = true; // what hid it goes; one outside the period stays inactive
    if (std::erase_if(m_zones, isLowSaturation) > 0)
        m_modified = true;
    const ChannelSpec *saturation = channel(ChannelSpec::GetSPOCH_Name());
    if (threshold == 0 || !saturation)
        return;

    Event zone;
    zone.type = zoneType;
    zone.eventClass = EventClass::Desaturation;
    zone.subClass = lowSaturationSubClass;
    zone.origin = EventOrigin::Pc;
    const ChannelSpec::Samples &samples = saturation->GetDataSignal();
    std::vector<std::uint8_t> missing = FillZIBuffer(samples.size(), saturation->rate(), true, false);
    for (const auto &[first, end] : saturation->absences)
        std::fill(missing.begin() + static_cast<std::ptrdiff_t>(first),
                  missing.begin() + static_cast<std::ptrdiff_t>(end), 1);
    const auto rate = static_cast<float>(saturation->rate());
    std::vector<Event> found;
    for (std::size_t i = 0; i < samples.size(); ++i) {
        const std::size_t start = i;
        while (i < samples.size() && !missing[i] && samples[i] < threshold)
            ++i;
        if (i == start)
            continue;
        zone.start = static_cast<float>(start) / rate;
        zone.duration = static_cast<float>(i - start) / rate;
        found.push_back(zone);
    }
    if (found.empty())
        return;
    AppendZIList(found, false);
    m_modified = true;
    ZICleaning();
}

/// Lets manual zones absorb the low-saturation zones that they overlap. One that lies within such a zone is
/// kept for the time when that zone goes.
void CKestoBaseData::ZICleaning()
{
    std::vector<Event> manual = GetZIToStore();
    std::erase_if(m_zones, isManual);
    for (Event &zone : manual) {
        zone.valid = zone.valid && std::ranges::none_of(m_zones, [&](const Event &other) {
                         return other.valid && hides(other, zone);
                     });
        if (zone.valid) {
            SaveZI(-1, zone.duration, zone.start);
        } else {
            m_zones.push_back(zone);
            std::ranges::stable_sort(m_zones, {}, &Event::start);
        }
    }
}
