#include "plugin/device/sessions/auto_period.h"

#include "gearbase/data/download/leak_tools.h"

#include <algorithm>

namespace
{

void addEvents(CKestoAutoAvSession::EventsByLevel &sum, const CKestoAutoAvSession::EventsByLevel &events)
{
    for (std::size_t type = 0; type < sum.size(); ++type)
        for (std::size_t level = 0; level < sum[type].size(); ++level)
            sum[type][level] += events[type][level];
}

/// Adds what a session or a night has of one filter but for the means. `days`: the time that its shares by
/// pressure refer to.
template <typename Figures>
void addFigures(CKestoAutoAvSession::AVG_COUNTERS &sum, const Figures &figures, double days)
{
    sum.ZoneFigures::operator+=(figures);
    addHistogram(sum.PressureHistogram, figures.PressureHistogram);
    sum.PressureMin = std::min(sum.PressureMin, figures.PressureMin);
    sum.PressureMax = std::max(sum.PressureMax, figures.PressureMax);
    addEvents(sum.EventsByPressure, figures.EventsByPressure);
    for (std::size_t level = 0; level < COUNTERS::levels; ++level) {
        const double weight = figures.PressureShare[level] * days;
        sum.PressureShare[level] += weight;
        sum.LeakByPressure[level] += weight / 100 * figures.LeakByPressure[level];
        sum.LimitLeakByPressure[level] += weight / 100 * figures.LimitLeakByPressure[level];
    }
}

} // namespace

void CKestoAutoAvSession::InitMembers()
{
    DevicePeriod::InitMembers();
    m_counters = {};
    m_minSetPressure = m_maxSetPressure = 0;
}

bool CKestoAutoAvSession::isOwn(const CKestoBaseSession &session) const
{
    return dynamic_cast<const CKestoAutoSession *>(&session) != nullptr;
}

bool CKestoAutoAvSession::isOwn(const CKestoAvgBaseSession &night) const
{
    return dynamic_cast<const CKestoAutoAvSession *>(&night) != nullptr;
}

void CKestoAutoAvSession::addPrescription(int lowest, int highest)
{
    if (highest == 0)
        return; // a night without sessions
    m_minSetPressure = m_maxSetPressure == 0 ? lowest : std::min(m_minSetPressure, lowest);
    m_maxSetPressure = std::max(m_maxSetPressure, highest);
}

void CKestoAutoAvSession::add(const CKestoBaseSession &element)
{
    const auto &session = static_cast<const CKestoAutoSession &>(element);
    const CKestoAutoSettings &settings = session.GetSettings();
    if (session.GetFonctionAutoCPAP() == 0)
        addPrescription(settings.GetConsPressure(), settings.GetConsPressure());
    else
        addPrescription(settings.GetMinPressure(), settings.GetMaxPressure());

    for (std::size_t i = 0; i < m_counters.size(); ++i) {
        const auto filter = static_cast<DURATION_FILTER>(i);
        const COUNTERS &figures = session.Get_AllCounters()[i];
        AVG_COUNTERS &sum = m_counters[i];
        // A session's shares are those of all its minutes, whatever the filter.
        addFigures(sum, figures, inDays(static_cast<int>(session.Get1mnBlocNumber())));
        const double days = inDays(figures.ZoneMinutes);
        sum.PressureAvg += session.Get_PressionMoyenneSeance(filter) * days;
        sum.LeakAvg += session.Get_FuiteMoyenneSeance(filter) * days;
        for (std::size_t type = 0; type < sum.OverLimitEvents.size(); ++type) {
            const auto kind = static_cast<SESSION_EVT_TYPE>(type);
            sum.OverLimitEvents[type] += session.Get_Events_OverLimitLeak(kind);
            if (filter != OutsideRamp)
                sum.OverLimitEvents[type] += session.Get_Events_InRampAndOverLimitLeak(kind);
        }
    }
}

void CKestoAutoAvSession::add(const CKestoAvgBaseSession &element)
{
    const auto &night = static_cast<const CKestoAutoAvSession &>(element);
    addPrescription(night.m_minSetPressure, night.m_maxSetPressure);
    for (std::size_t i = 0; i < m_counters.size(); ++i) {
        const AVG_COUNTERS &figures = night.m_counters[i];
        AVG_COUNTERS &sum = m_counters[i];
        const double days = inDays(figures.ZoneMinutes);
        addFigures(sum, figures, days);
        sum.PressureAvg += figures.PressureAvg * days;
        sum.LeakAvg += figures.LeakAvg * days;
        for (std::size_t type = 0; type < sum.OverLimitEvents.size(); ++type)
            sum.OverLimitEvents[type] += figures.OverLimitEvents[type];
    }
}

void CKestoAutoAvSession::finish(DURATION_FILTER filter, double days)
{
    AVG_COUNTERS &counters = m_counters[filter];
    for (std::size_t level = 0; level < levels; ++level) {
        double &share = counters.PressureShare[level];
        if (share != 0) {
            counters.LeakByPressure[level] /= share / 100;
            counters.LimitLeakByPressure[level] /= share / 100;
        }
        share /= days;
    }
    counters.PressureAvg /= days;
    counters.LeakAvg /= days;
}

void CKestoAutoAvSession::Update_Events_Counters(bool excludeRamp, bool excludeOverLeak,
                                                 bool withoutCentralApnoeas, bool withoutCentralHypopnoeas)
{
    Set_DurationFilter(excludeRamp, excludeOverLeak);
    m_withoutCentralApnoeas = withoutCentralApnoeas;
    m_withoutCentralHypopnoeas = withoutCentralHypopnoeas;
    m_events.Get_EventCounters(excludeRamp, excludeOverLeak);
    m_events.TakeOffCentralEvts(withoutCentralApnoeas, withoutCentralHypopnoeas);
    m_events.ProcessIndex(current().ZoneMinutes);
}

void CKestoAutoAvSession::ProcessPercentiles(unsigned pressurePercent, unsigned leakPercent, double &pressure,
                                             double &leak) const
{
    pressure = CDeviceDataManipulation::ComputePercentile(m_counters[m_filter].PressureHistogram,
                                                          Get_Current_Index_Denominator(), pressurePercent);
    leak = current().leakPercentile(leakPercent);
}

const CKestoAutoSession *CKestoAutoAvSession::GetLastSessionPtr() const
{
    return static_cast<const CKestoAutoSession *>(GetSessionPtrAt(GetSessionCount() - 1));
}
