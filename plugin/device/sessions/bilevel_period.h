#pragma once

#include "plugin/device/sessions/bilevel_session.h"
#include "plugin/device/sessions/device_period.h"

#include <array>
#include <vector>

namespace Nuvo_bilevel
{

/// The figures of a period under one filter, in the units of CBrivoBilevelAvSession.
struct AVG_BIL_COUNTERS : PeriodFigures {
    std::array<double, rateLevels> RateShare{}; ///< percent
    std::array<double, rateLevels> VolumeByRate{};
    std::array<double, rateLevels> LeakByRate{};
    std::array<double, rateLevels> LimitLeakByRate{};
    double VolumeAvg = 0;
    int VolumeMin = 256, VolumeMax = -256;
    double RateAvg = 0;
    double RateWeight = 0;
    int RateMin = 256, RateMax = -256;
    double SpontaneousAvg = 0;
    int SpontaneousMin = 256, SpontaneousMax = -256;
};

} // namespace Nuvo_bilevel

/// Statistics of a night or a period of a bilevel device. Leaks in hundredths of a litre per second, volumes
/// in tens of millilitres, rates in breaths per minute, spontaneous cycles in percent. Without a minute,
/// minimum and maximum are 256 and -256: show "--".
class CBrivoBilevelAvSession : public DevicePeriod
{
public:
    double DisplayAvgValue() const override { return 4.0; }
    /// Central events are always counted.
    void Update_Events_Counters(bool excludeRamp, bool excludeOverLeak, bool withoutCentralApnoeas,
                                bool withoutCentralHypopnoeas) override;
    /// Leaves `pressure` as it is: initialise it.
    void ProcessPercentiles(unsigned pressurePercent, unsigned leakPercent, double &pressure,
                            double &leak) const override;

    // For the filter chosen
    double GetLeak() const { return current().LeakAvg; }
    double GetMinLeak() const { return current().LeakMin; }
    double GetMaxLeak() const { return current().LeakMax; }
    double GetAvgVolum() const { return m_counters[m_filter].VolumeAvg; }
    double GetMinVolum() const { return m_counters[m_filter].VolumeMin; }
    double GetMaxVolum() const { return m_counters[m_filter].VolumeMax; }
    double GetAvgRespRate() const { return m_counters[m_filter].RateAvg; }
    double GetMinRespRate() const { return m_counters[m_filter].RateMin; }
    double GetMaxRespRate() const { return m_counters[m_filter].RateMax; }
    double GetPercentageCycle() const { return m_counters[m_filter].SpontaneousAvg; }
    double GetMinPercentageCycle() const { return m_counters[m_filter].SpontaneousMin; }
    double GetMaxPercentageCycle() const { return m_counters[m_filter].SpontaneousMax; }
    std::vector<double> GetRespRatesPercentageArray() const { return copy(m_counters[m_filter].RateShare); }
    std::vector<double> GetLeaksPerRespRates() const { return copy(m_counters[m_filter].LeakByRate); }
    std::vector<double> GetLimitLeaksPerRespRates() const
    {
        return copy(m_counters[m_filter].LimitLeakByRate);
    }
    std::vector<double> GetAvgVolumPerRespRate() const { return copy(m_counters[m_filter].VolumeByRate); }

    /// The range of the prescribed backup frequencies, whatever the filter; -1 and 0 without sessions.
    double GetMinBackupRespRate() const { return m_minBackupRate; }
    double GetMaxBackupRespRate() const { return m_maxBackupRate; }

    const CBrivoBilevelSession *GetLastSessionPtr() const;

protected:
    void InitMembers() override;
    bool isOwn(const CKestoBaseSession &session) const override;
    bool isOwn(const CKestoAvgBaseSession &night) const override;
    void add(const CKestoBaseSession &session) override;
    void add(const CKestoAvgBaseSession &night) override;
    void finish(DURATION_FILTER filter, double days) override;
    const PeriodFigures &zone(DURATION_FILTER filter) const override { return m_counters[filter]; }

private:
    using ByRate = std::array<double, Nuvo_bilevel::rateLevels>;
    static std::vector<double> copy(const ByRate &values) { return {values.begin(), values.end()}; }
    void addBackupRate(int lowest, int highest);

    std::array<Nuvo_bilevel::AVG_BIL_COUNTERS, DurationFilterCount> m_counters;
    int m_minBackupRate = -1, m_maxBackupRate = 0;
};
