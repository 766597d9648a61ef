#pragma once

#include "plugin/device/sessions/auto_session.h"
#include "plugin/device/sessions/device_period.h"

#include <array>
#include <cstdint>

/// Statistics of a night or a period of an auto-CPAP device. Pressures in tenths of cmH2O, leaks in
/// hundredths of a litre per second. Without a minute, minimum and maximum are 256 and -256: show "--".
class CKestoAutoAvSession : public DevicePeriod
{
public:
    static constexpr std::size_t levels = COUNTERS::levels;
    using ByPressure = std::array<double, levels>;
    using EventsByLevel = std::array<std::array<std::uint32_t, levels>, SessionEventTypeCount>;

    struct AVG_COUNTERS : PeriodFigures {
        ByPressure PressureShare{}; ///< percent
        ByPressure LeakByPressure{};
        ByPressure LimitLeakByPressure{};
        EventsByLevel EventsByPressure{};
        std::array<int, 256> PressureHistogram{}; ///< minutes for each value
        double PressureAvg = 0;
        int PressureMin = 256;
        int PressureMax = -256;
    };

    double DisplayAvgValue() const override { return GetPressureAvg(); }
    void Update_Events_Counters(bool excludeRamp, bool excludeOverLeak, bool withoutCentralApnoeas,
                                bool withoutCentralHypopnoeas) override;
    /// Values below which the pressure and the leak stayed for so many percent of the time.
    void ProcessPercentiles(unsigned pressurePercent, unsigned leakPercent, double &pressure,
                            double &leak) const override;

    // For the filter chosen
    double GetPressureAvg() const { return m_counters[m_filter].PressureAvg; }
    double GetMinPressure() const { return m_counters[m_filter].PressureMin; }
    double GetMaxPressure() const { return m_counters[m_filter].PressureMax; }
    double GetLeakAvg() const { return current().LeakAvg; }
    double GetMinLeak() const { return current().LeakMin; }
    double GetMaxLeak() const { return current().LeakMax; }
    const ByPressure &GetPressuresPercentageArray() const { return m_counters[m_filter].PressureShare; }
    const ByPressure &GetAvLeakPressPerPressArray() const { return m_counters[m_filter].LeakByPressure; }
    const ByPressure &GetAvgLimitLeakPerPressArray() const
    {
        return m_counters[m_filter].LimitLeakByPressure;
    }
    const EventsByLevel &GetIndexEvtByPressureArray() const { return m_counters[m_filter].EventsByPressure; }

    /// The range of the prescribed pressures.
    double GetMinSetPressure() const { return m_minSetPressure; }
    double GetMaxSetPressure() const { return m_maxSetPressure; }

    const CKestoAutoSession *GetLastSessionPtr() const;

protected:
    void InitMembers() override;
    bool isOwn(const CKestoBaseSession &session) const override;
    bool isOwn(const CKestoAvgBaseSession &night) const override;
    void add(const CKestoBaseSession &session) override;
    void add(const CKestoAvgBaseSession &night) override;
    void finish(DURATION_FILTER filter, double days) override;
    const PeriodFigures &zone(DURATION_FILTER filter) const override { return m_counters[filter]; }

private:
    void addPrescription(int lowest, int highest);

    std::array<AVG_COUNTERS, DurationFilterCount> m_counters;
    int m_minSetPressure = 0, m_maxSetPressure = 0;
};
