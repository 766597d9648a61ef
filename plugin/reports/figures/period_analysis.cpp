#include "plugin/reports/figures/period_analysis.h"

#include "common/foundation/files/profile_settings.h"
#include "common/foundation/patient/patient_record.h"
#include "common/foundation/values/device_values.h"
#include "plugin/device/sessions/auto_period.h"
#include "plugin/device/sessions/bilevel_period.h"
#include "plugin/reports/figures/report_texts.h"

#include <algorithm>
#include <cmath>

namespace
{

/// Days are compared by their numbers: comparing dates works out their calendar fields.
int dayNumber(const CMyOleDateTime &date)
{
    return wholeNumber(std::floor(date.value() + halfSecond));
}

int dayOf(const PeriodAnalysis::Night &night)
{
    return dayNumber(night.figures->GetDateTime());
}

Days daysBetween(int first, int last)
{
    Days days;
    for (int day = first; day <= last; ++day)
        days.emplace_back(static_cast<double>(day));
    return days;
}

/// For how many minutes of a day, which runs from noon to noon, a session from before had the mask on; 0
/// unless it did so beyond midnight.
int minutesFromBefore(const CKestoBaseSession &session, int day, unsigned leakCurve)
{
    const int noon = wholeMinutes(CMyOleDateTime(day + 0.5) - session.GetDateTime());
    const int end = std::min(noon + 24 * 60, static_cast<int>(session.Get1mnBlocNumber()));
    const auto wornFrom = [&](int minute) {
        int worn = 0;
        for (; minute < end; ++minute)
            worn += session.GetCurveData(leakCurve, static_cast<unsigned>(minute)) != noLeakValue;
        return worn;
    };
    return wornFrom(noon + 12 * 60) > 0 ? wornFrom(noon) : 0;
}

} // namespace

PeriodAnalysis::PeriodAnalysis(std::shared_ptr<CKestoAutoData> data, std::shared_ptr<CSLDataPatient> patient)
    : m_data(std::move(data)), m_patient(std::move(patient))
{
    if (!m_data)
        throw std::invalid_argument("an analysis needs a data set");
    if (m_patient)
        m_parameters = m_patient->GetAP();
    m_period = newPeriod();
    buildNights();
    countNights();
    buildDays();
    m_selectedDays = m_chosenDays = m_daysInUse;
    buildSelection();
}

std::unique_ptr<DevicePeriod> PeriodAnalysis::newPeriod() const
{
    if (isBilevel())
        return std::make_unique<CBrivoBilevelAvSession>();
    return std::make_unique<CKestoAutoAvSession>();
}

void PeriodAnalysis::buildNights()
{
    const auto &all = m_data->sessions();
    for (int next = 0; next < all.GetViewCount();) {
        const int day = dayNumber(all.GetAt(next)->GetNCDate());
        std::vector<const CKestoBaseSession *> sessions;
        while (next < all.GetViewCount() && dayNumber(all.GetAt(next)->GetNCDate()) == day)
            sessions.push_back(all.GetAt(next++));

        const CMyOleDateTime noon(day + 0.5);
        Night night{newPeriod()};
        if (night.figures->ProcessAverageSession(sessions, noon, noon + CMyOleDateTimeSpan(0, 23, 59, 59)))
            m_nights.push_back(std::move(night));
    }
}

void PeriodAnalysis::buildDays()
{
    if (CMyOleDateTime from, to; m_data->GetFilterBounds(from, to)) {
        m_allDays = m_daysInUse = daysBetween(dayNumber(from), dayNumber(to));
        return;
    }
    const auto used = m_data->nightsInUse();
    if (m_nights.empty() || !used)
        return;
    const int firstUsed = dayNumber(used->first);
    int lastUsed = dayNumber(used->last);
    if (CIniMgr::AnalysisPeriodEndIsDLDDate() && m_data->GetDownloadDateTime().isSet())
        lastUsed = std::max(lastUsed, dayNumber(m_data->nightBeforeDownload()));
    m_allDays =
        daysBetween(std::min(dayOf(m_nights.front()), firstUsed), std::max(dayOf(m_nights.back()), lastUsed));
    m_daysInUse = daysBetween(firstUsed, lastUsed);
}

void PeriodAnalysis::buildSelection()
{
    m_selectedNights.clear();
    std::vector<const CKestoAvgBaseSession *> figures;
    for (const Night &night : m_nights)
        if (std::ranges::binary_search(m_selectedDays, dayOf(night), {}, dayNumber)) {
            m_selectedNights.push_back(&night);
            figures.push_back(night.figures.get());
        }
    m_period->ProcessAverageSession(figures);
    countSelection();
}

void PeriodAnalysis::countNights()
{
    std::vector<std::uint32_t> counts;
    std::vector<double> indices;
    for (Night &night : m_nights) {
        night.figures->Update_Events_Counters(false, false, excludesCentralApnoeas(),
                                              excludesCentralHypopnoeas());
        night.figures->Get_EventCountersAndIndex(counts, indices);
        night.index = indices.at(AllApnoeasHypopnoeas);
        double pressure = 0;
        night.figures->ProcessPercentiles(m_parameters.getPercentOfTimeAtPr(),
                                          m_parameters.getPercentOfTimeAtLk(), pressure,
                                          night.leakPercentile);
    }
}

void PeriodAnalysis::countSelection()
{
    m_period->Update_Events_Counters(excludesRamp(), excludesOverLimitLeak(), excludesCentralApnoeas(),
                                     excludesCentralHypopnoeas());
    m_period->ProcessPercentiles(m_parameters.getPercentOfTimeAtPr(), m_parameters.getPercentOfTimeAtLk(),
                                 m_pressurePercentile, m_leakPercentile);
}

void PeriodAnalysis::setParameters(const AnalyzeParameters &parameters)
{
    m_parameters = parameters;
    countNights();
    countSelection();
    emit changed();
}

bool PeriodAnalysis::select(Days days, By whom)
{
    std::erase_if(days, [this](const CMyOleDateTime &day) {
        return !day.isValid() || !std::ranges::binary_search(m_allDays, dayNumber(day), {}, dayNumber);
    });
    for (CMyOleDateTime &day : days)
        day = CMyOleDateTime(static_cast<double>(dayNumber(day)));
    std::ranges::sort(days, {}, dayNumber);
    days.erase(std::ranges::unique(days, {}, dayNumber).begin(), days.end());
    if (whom == By::User)
        m_chosenDays = days;
    if (std::ranges::equal(days, m_selectedDays, {}, dayNumber, dayNumber))
        return false;

    m_selectedDays = std::move(days);
    buildSelection();
    emit changed();
    return true;
}

bool PeriodAnalysis::select(const CMyOleDateTime &first, const CMyOleDateTime &last, By whom)
{
    if (m_allDays.empty() || !first.isValid() || !last.isValid() || dayNumber(first) > dayNumber(last))
        return false;
    return select(daysBetween(std::max(dayNumber(first), dayNumber(m_allDays.front())),
                              std::min(dayNumber(last), dayNumber(m_allDays.back()))),
                  whom);
}

int PeriodAnalysis::daysOfUse(int leastMinutes) const
{
    const auto &sessions = m_data->sessions().elements(); // the one from before may lie outside the period
    const unsigned leakCurve = isBilevel() ? 2 : 1;
    auto next = sessions.begin();
    const CKestoBaseSession *before = nullptr;
    auto night = m_selectedNights.begin();
    int count = 0;
    for (const CMyOleDateTime &date : m_selectedDays) {
        const int day = dayNumber(date);
        for (; next != sessions.end() && dayNumber((*next)->GetNCDate()) < day; ++next)
            before = next->get();
        const bool hasOwn = night != m_selectedNights.end() && dayOf(**night) == day;
        const int minutes = (hasOwn ? wholeMinutes((*night++)->figures->GetUsageDuration()) : 0) +
                            (before ? minutesFromBefore(*before, day, leakCurve) : 0);
        count += minutes >= leastMinutes;
    }
    return count;
}

std::vector<const DeviceSession *> PeriodAnalysis::selectedSessions() const
{
    std::vector<const DeviceSession *> sessions;
    for (int i = 0; i < m_period->GetSessionCount(); ++i)
        sessions.push_back(m_period->GetSessionPtrAt(i));
    return sessions;
}

const CKestoAutoSettings *PeriodAnalysis::latestSettings() const
{
    const int sessions = m_period->GetSessionCount();
    return sessions > 0 ? &m_period->GetSessionPtrAt(sessions - 1)->GetSettings() : nullptr;
}

QString PeriodAnalysis::GetIAHTypeString() const
{
    return indexPartsText(isBilevel(), excludesCentralApnoeas(), excludesCentralHypopnoeas());
}
