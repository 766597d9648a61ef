#include "plugin/analysis/session_facts.h"

#include "plugin/device/sessions/auto_session.h"
#include "plugin/device/sessions/bilevel_session.h"
#include "plugin/reports/figures/period_analysis.h"

namespace
{

bool hasMinutes(const DeviceSession &session)
{
    return session.Get_nbPointByDurationDFilter(AllMinutes) > 0;
}

ReportRows meanRows(const DeviceSession &session, const CKestoAutoSettings &present)
{
    const auto measured = [&](double mean) { return hasMinutes(session) ? Figure(mean) : std::nullopt; };
    const ReportRow leak{text(Txt::AverageLeaks),
                         leakText(measured(session.Get_FuiteMoyenneSeance(AllMinutes)))};
    if (const auto *bilevel = dynamic_cast<const CBrivoBilevelSession *>(&session)) {
        const double rate = bilevel->Get_AllCounters()[AllMinutes].RateAvg;
        return {{text(Txt::AverageRespiratoryRate), rateText(measured(rate))}, leak};
    }
    const COUNTERS &counters = dynamic_cast<const CKestoAutoSession &>(session).Get_AllCounters()[AllMinutes];
    return {{text(Txt::AveragePressure), pressureText(present, measured(meanOf(counters.PressureHistogram)))},
            leak};
}

} // namespace

const DeviceSession *sessionAt(const PeriodAnalysis &analysis, const CMyOleDateTime &time)
{
    // From the newest: where two touch, the later one has begun.
    const auto &nights = analysis.nights();
    for (auto night = nights.rbegin(); night != nights.rend(); ++night)
        for (int i = night->figures->GetSessionCount() - 1; i >= 0; --i) {
            const DeviceSession *session = night->figures->GetSessionPtrAt(i);
            if (session->GetDateTime() <= time)
                return time <= session->GetDateTime() + session->GetGlobalDuration() ? session : nullptr;
        }
    return nullptr;
}

ReportRows sessionRows(const DeviceSession &session, const CKestoAutoSettings &present)
{
    ReportRows rows{{text(Txt::Start), session.GetDateTime().Format(text(Txt::DateTimePattern))},
                    {text(Txt::DeviceONDuration), hoursText(wholeMinutes(session.GetGlobalDuration()))},
                    {text(Txt::UsageTime), hoursText(wholeMinutes(session.GetUsageDuration()))},
                    {text(Txt::TimeInRamp), hoursText(static_cast<int>(session.GetTimeInRampe()))},
                    {text(Txt::MaskDisconnected), hoursText(static_cast<int>(session.GetTempsEnInfo01()))},
                    {text(Txt::State), session.SessionStateToString()}};
    for (const ReportRow &row : meanRows(session, present))
        rows.push_back(row);

    constexpr std::pair<Txt, SESSION_EVT_TYPE> events[] = {
        {Txt::OBSApnoeas, ObstructiveApnoeas}, {Txt::OBSHypopnoeas, ObstructiveHypopnoeas},
        {Txt::CNTApnoeas, CentralApnoeas},     {Txt::CNTHypopnoeas, CentralHypopnoeas},
        {Txt::Snorings, SnoreEvents},          {Txt::FLRuns, RunEvents}};
    for (const auto &[caption, type] : events)
        rows.push_back(
            {text(caption), QString::number(session.Get_AllEvents().Get_EventsByZone(type, AllMinutes))});
    return rows;
}

TimeShares timeShares(const DeviceSession &session)
{
    const auto measured = [&](const auto &shares) {
        return hasMinutes(session) ? std::vector<double>(shares.begin(), shares.end())
                                   : std::vector<double>();
    };
    if (const auto *bilevel = dynamic_cast<const CBrivoBilevelSession *>(&session))
        return {text(Txt::RespiratoryRateBpm), 4, measured(bilevel->Get_AllCounters()[AllMinutes].RateShare)};
    const COUNTERS &counters = dynamic_cast<const CKestoAutoSession &>(session).Get_AllCounters()[AllMinutes];
    return {text(Txt::PressureCmH2O), 3, measured(counters.PressureShare)};
}
