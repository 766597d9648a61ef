#include "plugin/device/sessions/bilevel_period.h"

#include <algorithm>

using Nuvo_bilevel::AVG_BIL_COUNTERS;
using Nuvo_bilevel::COUNTERS_BIL;

namespace
{

/// Adds what a session or a night has of one filter but for the mean rate.
template <typename Figures>
void addFigures(AVG_BIL_COUNTERS &sum, const Figures &figures, double days)
{
    sum.ZoneFigures::operator+=(figures);
    for (std::size_t level = 0; level < Nuvo_bilevel::rateLevels; ++level) {
        const double weight = figures.RateShare[level] / 100 * days;
        sum.RateShare[level] += weight;
        sum.VolumeByRate[level] += figures.VolumeByRate[level] * weight;
        sum.LeakByRate[level] += figures.LeakByRate[level] * weight;
        sum.LimitLeakByRate[level] += figures.LimitLeakByRate[level] * weight;
    }
    sum.VolumeAvg += figures.VolumeAvg * days;
    sum.VolumeMin = std::min(sum.VolumeMin, figures.VolumeMin);
    sum.VolumeMax = std::max(sum.VolumeMax, figures.VolumeMax);
    sum.SpontaneousAvg += figures.SpontaneousAvg * days;
    sum.SpontaneousMin = std::min(sum.SpontaneousMin, figures.SpontaneousMin);
    sum.SpontaneousMax = std::max(sum.SpontaneousMax, figures.SpontaneousMax);
    sum.RateMin = std::min(sum.RateMin, figures.RateMin);
    sum.RateMax = std::max(sum.RateMax, figures.RateMax);
}

} // namespace

void CBrivoBilevelAvSession::InitMembers()
{
    DevicePeriod::InitMembers();
    m_counters = {};
    m_minBackupRate = -1;
    m_maxBackupRate = 0;
}

bool CBrivoBilevelAvSession::isOwn(const CKestoBaseSession &session) const
{
    return dynamic_cast<const CBrivoBilevelSession *>(&session) != nullptr;
}

bool CBrivoBilevelAvSession::isOwn(const CKestoAvgBaseSession &night) const
{
    return dynamic_cast<const CBrivoBilevelAvSession *>(&night) != nullptr;
}

void CBrivoBilevelAvSession::addBackupRate(int lowest, int highest)
{
    if (lowest >= 0)
        m_minBackupRate = m_minBackupRate < 0 ? lowest : std::min(m_minBackupRate, lowest);
    m_maxBackupRate = std::max(m_maxBackupRate, highest);
}

void CBrivoBilevelAvSession::add(const CKestoBaseSession &element)
{
    const auto &session = static_cast<const CBrivoBilevelSession &>(element);
    const int backupRate = session.GetSettings().GetBackupFrequency();
    addBackupRate(backupRate, backupRate);
    for (std::size_t i = 0; i < m_counters.size(); ++i) {
        const COUNTERS_BIL &figures = session.Get_AllCounters()[i];
        AVG_BIL_COUNTERS &sum = m_counters[i];
        const double days = inDays(figures.ZoneMinutes);
        addFigures(sum, figures, days);
        sum.LeakAvg += session.Get_FuiteMoyenneSeance(static_cast<DURATION_FILTER>(i)) * days;
        sum.RateAvg += figures.RateAvg * figures.RateSum;
        sum.RateWeight += figures.RateSum;
        for (std::size_t type = 0; type < sum.OverLimitEvents.size(); ++type)
            sum.OverLimitEvents[type] +=
                session.Get_Events_OverLimitLeak(static_cast<SESSION_EVT_TYPE>(type));
    }
}

void CBrivoBilevelAvSession::add(const CKestoAvgBaseSession &element)
{
    const auto &night = static_cast<const CBrivoBilevelAvSession &>(element);
    addBackupRate(night.m_minBackupRate, night.m_maxBackupRate);
    for (std::size_t i = 0; i < m_counters.size(); ++i) {
        const AVG_BIL_COUNTERS &figures = night.m_counters[i];
        AVG_BIL_COUNTERS &sum = m_counters[i];
        const double days = inDays(figures.ZoneMinutes);
        addFigures(sum, figures, days);
        sum.LeakAvg += figures.LeakAvg * days;
        // A night weighs by its own mean rate.
        sum.RateAvg += figures.RateAvg * figures.RateAvg;
        sum.RateWeight += figures.RateAvg;
        for (std::size_t type = 0; type < sum.OverLimitEvents.size(); ++type)
            sum.OverLimitEvents[type] += figures.OverLimitEvents[type];
    }
}

void CBrivoBilevelAvSession::finish(DURATION_FILTER filter, double days)
{
    AVG_BIL_COUNTERS &counters = m_counters[filter];
    counters.VolumeAvg /= days;
    counters.LeakAvg /= days;
    counters.SpontaneousAvg /= days;
    counters.RateAvg /= counters.RateWeight > 0 ? counters.RateWeight : 1;
    if (counters.RateMax >= 0)
        counters.RateAvg = std::min<double>(counters.RateAvg, counters.RateMax);
    for (std::size_t level = 0; level < Nuvo_bilevel::rateLevels; ++level) {
        double &share = counters.RateShare[level];
        if (share <= 0)
            continue;
        counters.VolumeByRate[level] /= share;
        counters.LeakByRate[level] /= share;
        counters.LimitLeakByRate[level] /= share;
        share = share * 100 / days;
    }
}

void CBrivoBilevelAvSession::Update_Events_Counters(bool excludeRamp, bool excludeOverLeak, bool, bool)
{
    Set_DurationFilter(excludeRamp, excludeOverLeak);
    m_events.Get_EventCounters(excludeRamp, excludeOverLeak);
    m_events.ProcessIndex(current().ZoneMinutes);
}

void CBrivoBilevelAvSession::ProcessPercentiles(unsigned, unsigned leakPercent, double &, double &leak) const
{
    leak = current().leakPercentile(leakPercent);
}

const CBrivoBilevelSession *CBrivoBilevelAvSession::GetLastSessionPtr() const
{
    return static_cast<const CBrivoBilevelSession *>(GetSessionPtrAt(GetSessionCount() - 1));
}
