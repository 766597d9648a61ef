#include "plugin/settings/sets/set_list.h"

#include <algorithm>
#include <stdexcept>

namespace
{

CMyOleDateTime minuteOf(const CMyOleDateTime &date)
{
    return date.GetTruncate('M');
}

CMyOleDateTime dateOf(const ConfigSet &set)
{
    return minuteOf(set.settings.GetConfigDateTime());
}

} // namespace

bool ConfigSet::operator==(const ConfigSet &other) const
{
    return number == other.number && settings == other.settings && dateOf(*this) == dateOf(other);
}

SetList::SetList(const CKestoAutoSettings &current, const std::vector<ConfigSet> &stored, int places)
    : m_places(std::clamp(places, 1, mostPlaces))
{
    insert(current);
    // The stored base set is no planned change, even if a clock that was put back makes it lie ahead.
    for (const ConfigSet &set : stored)
        if (set.number != 0 && dateOf(set) > dateOf(m_sets.front()) && !isFull())
            insert(set.settings);
    renumber();
}

Txt SetList::refusal(const CMyOleDateTime &date) const
{
    const CMyOleDateTime minute = minuteOf(date);
    if (!date.isSet() || minute < dateOf(m_sets.front()))
        return Txt::DateBeforeTheCurrentDate;
    const bool isTaken =
        std::ranges::any_of(m_sets, [&](const ConfigSet &set) { return dateOf(set) == minute; });
    return isTaken ? Txt::DateStillProgrammed : Txt{};
}

CKestoAutoSettings SetList::draft(const CMyOleDateTime &date) const
{
    const bool latestGivesWay = isFull() && hasPlaceForChanges();
    CKestoAutoSettings settings = m_sets[m_sets.size() - (latestGivesWay ? 2 : 1)].settings;
    settings.SetConfigDateTime(minuteOf(date));
    return settings;
}

void SetList::add(const CKestoAutoSettings &settings)
{
    if (!hasPlaceForChanges() || refusal(settings.GetConfigDateTime()) != Txt{})
        throw std::invalid_argument("the device cannot keep a change of its settings for that time");
    if (isFull())
        removeLatest();
    insert(settings);
    renumber();
}

void SetList::change(int number, const CKestoAutoSettings &settings)
{
    if (number < 1 || number >= std::ssize(m_sets))
        throw std::invalid_argument("there is no change of the settings with that number");
    ConfigSet &set = m_sets[static_cast<std::size_t>(number)];
    const CMyOleDateTime date = dateOf(set);
    set.settings = settings;
    set.settings.SetConfigDateTime(date);
}

void SetList::removeLatest()
{
    if (m_sets.size() > 1)
        m_sets.pop_back();
}

void SetList::insert(CKestoAutoSettings settings)
{
    const CMyOleDateTime date = minuteOf(settings.GetConfigDateTime());
    settings.SetConfigDateTime(date);
    const auto later = std::ranges::find_if(m_sets, [&](const ConfigSet &set) { return dateOf(set) > date; });
    m_sets.insert(later, {0, std::move(settings)});
}

void SetList::renumber()
{
    int number = 0;
    for (ConfigSet &set : m_sets)
        set.number = number++;
}

SetDescription describeSet(const CKestoAutoSettings &settings)
{
    if (settings.IsBilevel())
        return {settings.PreprogBilevelModeString(), settings.PreprogBilevelPconsString(),
                settings.PreprogBilevelRampString()};

    const auto pressure = [&](double tenths) {
        return settings.FormatPressure(tenths, false) + settings.GetPressureUnitString();
    };
    const bool findsPressure = settings.GetModeAutoCPAP() != 0;
    SetDescription lines;
    if (settings.IsNuvoAuto())
        lines.mode = text(Txt::Mode) + " : ";
    if (settings.IsNuvoAuto() || findsPressure)
        lines.mode += settings.GetPilotModeString();
    lines.pressure = findsPressure
                         ? text(Txt::MaxPressure) + '=' + pressure(settings.GetMaxPressure()) + '-' +
                               text(Txt::MinPressure) + '=' + pressure(settings.GetMinPressure())
                         : text(Txt::PrescribedPressure) + " :  " + pressure(settings.GetConsPressure());
    lines.pressure += " [" + text(Txt::HalcyComfort) + " : " + settings.GetHCPlusString() + ']';
    lines.ramp = text(Txt::RampTime) +
                 formatText(Txt::SetRampTimes, settings.GetRampTime(), settings.GetMaxRampTime()) +
                 text(Txt::RampPressure) + ':' + pressure(settings.GetComfortPressure()) + ']';
    return lines;
}
