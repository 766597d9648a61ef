#include "gearbase/data/recording/recording_periods.h"

#include "common/foundation/patient/oximetry_index.h"
#include "common/foundation/texts/texts.h"
#include "gearbase/data/recording/recorder_channel.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr auto nightKey = "%Y%m%d", periodKey = "%Y%m%d%H%M%S";

/// A night lasts from noon to a minute before the next noon.
const CMyOleDateTimeSpan toNoon(0, 12, 0, 0), toNightsEnd(1, 11, 59, 0);

CMyOleDateTime dateOf(const QString &night)
{
    CMyOleDateTime date;
    CDateTimeTools::StringToDate(night, date);
    return date;
}

bool isNoDate(const CMyOleDateTime &date)
{
    return date.isValid() && std::abs(date.value()) < halfSecond;
}

/// A damaged index can hold any number.
bool isPossible(const CMyOleDateTimeSpan &duration)
{
    constexpr double longestDays = 366;
    return duration.isValid() && duration.days() >= 0 && duration.days() <= longestDays;
}

} // namespace

std::vector<QString> COxyAnalysisPeriodsDataHandler::PeriodData::columns() const
{
    const auto hours = static_cast<int>((duration.days() + halfSecond) * 24);
    return {start.FormatDateTime(false),
            end.FormatDateTime(false),
            {},
            formatText("%02d:", hours) + duration.Format("%M")};
}

void COxyAnalysisPeriodsDataHandler::SetPeriods(const std::vector<CSLDataPatientAnalysisPeriod> &periods)
{
    m_periods.clear();
    std::ranges::copy_if(periods, std::back_inserter(m_periods), &CSLDataPatientAnalysisPeriod::selected);
}

void COxyAnalysisPeriodsDataHandler::SetFilterBounds(const CMyOleDateTime &from, const CMyOleDateTime &to)
{
    if (isNoDate(from))
        return;
    m_filterStart = from + toNoon;
    m_filterEnd = to + toNightsEnd;
}

QString COxyAnalysisPeriodsDataHandler::filterWarning() const
{
    const auto isHidden = [this](const auto &period) {
        const PeriodData &data = period.second;
        return data.hasData && (data.start < m_filterStart || data.start > m_filterEnd);
    };
    const bool hidesAny = !isNoDate(m_filterStart) && std::ranges::any_of(m_nights, [&](const auto &night) {
        return std::ranges::any_of(night.second, isHidden);
    });
    return hidesAny ? formatText(Txt::WarningTheGlobalAnalysisPeriodYouHave,
                                 m_filterStart.FormatDateTime(false), m_filterEnd.FormatDateTime(false))
                    : QString();
}

bool COxyAnalysisPeriodsDataHandler::ReadData()
{
    m_nights.clear();
    if (!m_index)
        return false;
    bool complete = true;
    for (const auto &[date, sets] : m_index->GetIndex()) {
        for (const auto &[time, channels] : sets) {
            CMyOleDateTimeSpan longest;
            bool hasData = false;
            for (const auto &[code, channel] : channels) {
                if (!isPossible(channel.duration) || channel.duration <= longest)
                    continue;
                longest = channel.duration;
                hasData =
                    hasData || !COxyChannel::IsInvalidStatus(static_cast<ChannelStatus>(channel.status));
            }
            complete = AddPeriod(date, time, longest, hasData) && complete;
        }
    }
    return complete;
}

bool COxyAnalysisPeriodsDataHandler::AddPeriod(const QString &date, const QString &time,
                                               const CMyOleDateTimeSpan &duration, bool hasData)
{
    CMyOleDateTime start;
    if (!isPossible(duration) || !CDateTimeTools::StringToDateTime(date, time, start))
        return false;
    const CMyOleDateTime night = start.GetNCDate();
    m_nights[night.Format(nightKey)][start.Format(periodKey)] = {
        {date, time, false},
        start,
        start + duration,
        duration,
        hasData,
        m_index->GetDayExtra(night.Format("%y%m%d"), true)};
    return true;
}

QString COxyAnalysisPeriodsDataHandler::nightLabel(const QString &night, const Periods &periods)
{
    const CMyOleDateTime date = dateOf(night);
    const QString sources = periods.empty() ? QString() : periods.begin()->second.nightText;
    return formatText("%s %s %s %s    %s", text(Txt::From_2893), (date + toNoon).FormatDateTime(false),
                      text(Txt::To), (date + toNightsEnd).FormatDateTime(false), sources);
}

bool COxyAnalysisPeriodsDataHandler::HasPeriod(const CSLDataPatientAnalysisPeriod &period) const
{
    return std::ranges::any_of(m_periods, [&](const auto &chosen) {
        return chosen.date == period.date && chosen.time == period.time;
    });
}

void COxyAnalysisPeriodsDataHandler::SetSelected(const QString &night, const QString &period, bool selected)
{
    const auto foundNight = m_nights.find(night);
    if (foundNight == m_nights.end())
        return;
    if (const auto found = foundNight->second.find(period); found != foundNight->second.end())
        found->second.period.selected = selected;
}

std::vector<CSLDataPatientAnalysisPeriod> COxyAnalysisPeriodsDataHandler::GetResults(bool all) const
{
    std::vector<CSLDataPatientAnalysisPeriod> results;
    for (const auto &[night, periods] : m_nights)
        for (const auto &[key, data] : periods)
            if (all || data.period.selected)
                results.push_back(data.period);
    return results;
}

unsigned COxyAnalysisPeriodsDataHandler::Checkresult() const
{
    CMyOleDateTimeSpan total;
    std::vector<CMyOleDateTime> nights;
    for (const auto &[night, periods] : m_nights) {
        for (const auto &[key, data] : periods) {
            if (!data.period.selected)
                continue;
            total += data.duration;
            if (nights.empty() || nights.back() != dateOf(night))
                nights.push_back(dateOf(night));
        }
    }
    if (static_cast<std::int64_t>(total.GetTotalMinutes()) == 0)
        return DHRES_EMPTY;

    unsigned result = DHRES_OK;
    const auto apart = [](const CMyOleDateTime &a, const CMyOleDateTime &b) { return (b - a).GetDays() > 1; };
    if (std::ranges::adjacent_find(nights, apart) != nights.end())
        result |= DHRES_CONTIGUITY;
    if (total.GetDays() > static_cast<int>(m_maximumDays))
        result |= DHRES_DURATION;
    if (GetResults(false) == m_periods)
        result |= DHRES_UNCHANGED;
    return result;
}

namespace
{

/// The first night with data behind one of the present choice, in the direction of the iterators.
template <typename Iterator>
Iterator nightBehindChoice(Iterator night, Iterator end, const COxyAnalysisPeriodsDataHandler &handler)
{
    bool wasChosen = false;
    for (; night != end; ++night) {
        const auto &firstPeriod = night->second.begin()->second;
        if (handler.HasPeriod(firstPeriod.period))
            wasChosen = true;
        else if (wasChosen && firstPeriod.hasData)
            break;
    }
    return night;
}

} // namespace

bool COxyAnalysisPeriodsDataHandler::SelectNextPeriod(QString &night)
{
    if (!ReadData())
        return false;
    const auto found = nightBehindChoice(m_nights.cbegin(), m_nights.cend(), *this);
    if (found == m_nights.cend())
        return false;
    night = found->first;
    return selectNight(night);
}

bool COxyAnalysisPeriodsDataHandler::SelectPreviousPeriod(QString &night)
{
    if (!ReadData())
        return false;
    const auto found = nightBehindChoice(m_nights.crbegin(), m_nights.crend(), *this);
    if (found == m_nights.crend())
        return false;
    night = found->first;
    return selectNight(night);
}

bool COxyAnalysisPeriodsDataHandler::SelectPeriod(const QString &night,
                                                  std::vector<CSLDataPatientAnalysisPeriod> &out)
{
    if (!ReadData() || !selectNight(night))
        return false;
    out = GetResults(false);
    return true;
}

bool COxyAnalysisPeriodsDataHandler::selectNight(const QString &night)
{
    const auto found = m_nights.find(night);
    if (found == m_nights.end())
        return false;
    for (auto &[key, data] : found->second)
        data.period.selected = true;
    return true;
}
