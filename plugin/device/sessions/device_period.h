#pragma once

#include "plugin/device/sessions/device_session.h"

#include <array>
#include <cstdint>
#include <vector>

/// What both families compute of the minutes that one filter keeps of a night or a period.
struct PeriodFigures : ZoneFigures {
    double LeakAvg = 0;
    EventCounts OverLimitEvents{}; ///< in time at or over the limit leak
};

/// Statistics of a night, made of sessions, or of a period, made of nights, as both families need them. The
/// sessions belong to the data set, which must outlive the statistics. Every figure exists for every filter:
/// choosing another one computes nothing anew.
class DevicePeriod : public CKestoAvgBaseSession
{
public:
    /// All answer 1, or 0 with empty statistics when there is nothing or the first element is of the other
    /// family. With dates: what starts between them, both included; 0 with nothing changed when they are in
    /// the wrong order.
    int ProcessAverageSession(const std::vector<const CKestoAvgBaseSession *> &nights,
                              const CMyOleDateTime &from, const CMyOleDateTime &to) override;
    /// The date becomes `from` and the longest session the whole window.
    int ProcessAverageSession(const std::vector<const CKestoBaseSession *> &sessions,
                              const CMyOleDateTime &from, const CMyOleDateTime &to) override;
    int ProcessAverageSession(const std::vector<const CKestoAvgBaseSession *> &nights) override;
    int ProcessAverageSession(const std::vector<const CKestoBaseSession *> &sessions) override;

    void Set_DurationFilter(bool excludeRamp, bool excludeOverLeak) override
    {
        m_filter = durationFilter(excludeRamp, excludeOverLeak);
    }
    static DURATION_FILTER Get_DurationFilter(bool excludeRamp, bool excludeOverLeak)
    {
        return durationFilter(excludeRamp, excludeOverLeak);
    }
    /// As counted by Update_Events_Counters(), one entry for each SESSION_EVT_TYPE; empty before.
    void Get_EventCountersAndIndex(std::vector<std::uint32_t> &counts, std::vector<double> &indices) const
    {
        m_events.Get_EventCountersAndIndex(counts, indices);
    }

    // Time over the limit leak, for the filter chosen unless stated; minutes
    double GetLeakOverflowPct() const { return current().overflowPercent(); }
    double GetLeakOverflowPctOnAllAnalysisDuration() const { return zone(AllMinutes).overflowPercent(); }
    unsigned GetLeakOverflowCount() const { return static_cast<unsigned>(current().LeakOverflowMinutes); }
    /// For each day; all of it for 0 days.
    unsigned GetLeakOverLLKByUtilDayInMin(unsigned days) const;
    CMyOleDateTimeSpan GetUsageUnderLimitLeak() const override; ///< whatever the filter
    /// 0 for a type that does not exist.
    unsigned Get_Event_OverLimitLeak(int type) const;
    /// Apnoeas and hypopnoeas of the kinds that Update_Events_Counters() has counted.
    unsigned Get_AH_OVLK() const override;

    /// Nights, or sessions of a night, used for at least so many whole hours; 1 to 23. Reports show
    /// PeriodAnalysis::daysOfUse(), which also knows the sessions from before.
    unsigned GetDaysMinUsageDuration(unsigned hours) const override;
    int Get_Index_Denominator(bool excludeRamp, bool excludeOverLeak) const
    {
        return zone(durationFilter(excludeRamp, excludeOverLeak)).ZoneMinutes;
    }
    unsigned Get_Current_Index_Denominator() const { return static_cast<unsigned>(current().ZoneMinutes); }

    CMyOleDateTimeSpan GetTimeInRamp() const override { return m_timeInRamp; }
    CMyOleDateTimeSpan GetAverageTimeInRamp() const; ///< of the sessions or nights that had a ramp
    CMyOleDateTimeSpan GetINFO1Duration() const override { return m_maskOff; } ///< with the mask off

    // Mean length of an event, in seconds; 0 without events
    double Get_AverageDurationApnea() const;
    double Get_AverageDurationHypopnea() const;
    double Get_AverageDurationApneaIncludingRampe() const;
    double Get_AverageDurationHypopneaIncludingRampe() const;
    unsigned GetSecondInApneaCounter() const { return m_apnoeaSeconds; }
    unsigned GetSecondInHypopneaCounter() const { return m_hypopnoeaSeconds; }
    unsigned GetSecondInApneaCounterJustInRampe() const { return m_apnoeaSecondsInRamp; }
    unsigned GetSecondInHypopneaCounterJustInRampe() const { return m_hypopnoeaSecondsInRamp; }

    unsigned GetDatesChangeSettingsCount() const override
    {
        return static_cast<unsigned>(m_settingsChanges.size());
    }
    unsigned GetSettingsChanges() const override { return GetDatesChangeSettingsCount(); }
    /// Those of the last session of a night; a period has none of its own.
    const CKestoBaseSettings *GetLastsettingsOnAVSession() const override { return &m_lastSettings; }
    int GetSessionCount() const override { return static_cast<int>(m_sessions.size()); }
    const DeviceSession *GetSessionPtrAt(int index) const override;

protected:
    virtual void InitMembers();
    virtual bool isOwn(const CKestoBaseSession &session) const = 0;
    virtual bool isOwn(const CKestoAvgBaseSession &night) const = 0;
    /// Add what only the family knows; the element is an own one.
    virtual void add(const CKestoBaseSession &session) = 0;
    virtual void add(const CKestoAvgBaseSession &night) = 0;
    /// From sums to means. `days`: of a filter's minutes, or of all sessions when it has none.
    virtual void finish(DURATION_FILTER filter, double days) = 0;
    virtual const PeriodFigures &zone(DURATION_FILTER filter) const = 0;
    const PeriodFigures &current() const { return zone(m_filter); }

    static double inDays(int minutes) { return minutes / 1440.0; }

    CEventsTable m_events;
    DURATION_FILTER m_filter = AllMinutes;
    bool m_withoutCentralApnoeas = false, m_withoutCentralHypopnoeas = false;

private:
    template <typename Element>
    int build(const std::vector<const Element *> &elements);
    void addDurations(const CMyOleDateTimeSpan &global, const CMyOleDateTimeSpan &usage);
    void addCommon(const CKestoBaseSession &session);
    void addCommon(const CKestoAvgBaseSession &night);

    CMyOleDateTimeSpan m_maskOff, m_timeInRamp;
    unsigned m_rampCount = 0;                             ///< sessions or nights with a ramp
    unsigned m_apnoeaSeconds = 0, m_hypopnoeaSeconds = 0; ///< outside the ramp
    unsigned m_apnoeaSecondsInRamp = 0, m_hypopnoeaSecondsInRamp = 0;
    std::array<unsigned, 24> m_usageHours{}; ///< sessions or nights by whole hours of usage
    std::vector<CMyOleDateTime> m_settingsChanges;
    std::vector<const DeviceSession *> m_sessions;
    CKestoAutoSettings m_lastSettings;
};
