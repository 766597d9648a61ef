#pragma once

#include "plugin/device/sessions/device_session.h"

#include <QString>

#include <array>
#include <cstdint>
#include <vector>

/// What one filter keeps of an auto-CPAP session. The 19 pressure levels: below 4 cmH2O, 4 to 20, above 20.
struct COUNTERS : ZoneFigures {
    static constexpr std::size_t levels = 19;

    std::array<double, levels> PressureShare{};    ///< percent of all minutes of the session
    std::array<int, levels> LeakByPressure{};      ///< mean
    std::array<int, levels> LimitLeakByPressure{}; ///< mean
    std::array<std::array<std::uint32_t, levels>, SessionEventTypeCount> EventsByPressure{};
    Histogram PressureHistogram{};
    int PressureMin = 256; ///< 256 and -256 while there is no minute
    int PressureMax = -256;
};

/// One therapy session of an auto-CPAP device, decoded from the record that the device keeps of it.
class CKestoAutoSession : public DeviceSession
{
public:
    static constexpr unsigned NB_CURVES_1MIN = 7;

    CKestoAutoSession();
    /// `record`: the header, then the one-minute blocks. `currentSessionSize`: 0 for a stored record, else
    /// the size of the area that the device keeps for the session in progress. Number 0 reads the header
    /// alone.
    CKestoAutoSession(int number, QByteArrayView record, int headerWords, DeviceType type,
                      const QString &softwareVersion, COMPLIANCE_ORIGIN origin,
                      std::uint32_t currentSessionSize);

    std::unique_ptr<TimeStampedElement> clone() const override;
    /// Curves, statistics and sum do not count, nor does the software of the device: it may have been updated
    /// between two downloads.
    bool operator==(const CKestoAutoSession &other) const;
    bool operator==(const CKestoBaseSession &other) const override;

    static std::uint32_t ExtractPreviousPointer(QByteArrayView record);
    static unsigned GetOneMinCurveIndex() { return 46; } ///< where a record keeps the count of its minutes
    /// 0 pressure, 1 leak, 2 events, 3 runs and settings change, 4 snores and ramp, 5 upper airway,
    /// 6 limit leak
    static unsigned GetCurvesCount() { return NB_CURVES_1MIN; }

    int GetPressionMaxi() const { return byte(69); }
    int GetPressionMini() const { return byte(71); }
    int GetFonctionAutoCPAP() const { return m_settings.GetModeAutoCPAP(); } ///< 0: constant pressure
    int GetPressionMaxCmdPause() const { return byte(77); }

    // Apnoeas and hypopnoeas, and events per hour of usage
    unsigned GetAH_OBSNumber() const { return GetNombrePauseSncObs() + GetNombreHypopneeSncObs(); }
    unsigned GetAH_CNTNumber() const { return GetNombrePauseSncCent() + GetNombreHypopneeSncCent(); }
    unsigned GetAHNumber() const { return GetAH_OBSNumber() + GetAH_CNTNumber(); }
    double GetApneasOBSIndex() const { return perHour(GetNombrePauseSncObs()); }
    double GetApneasCAIndex() const { return perHour(GetNombrePauseSncCent()); }
    double GetHypopneasOBSIndex() const { return perHour(GetNombreHypopneeSncObs()); }
    double GetHypopneasCAIndex() const { return perHour(GetNombreHypopneeSncCent()); }
    double GetSnoringsIndex() const { return perHour(GetNombreRonflementSnc()); }
    double GetRunsIndex() const { return perHour(GetNombreRunSnc()); }
    double GetIAH_OBS() const { return perHour(GetAH_OBSNumber()); }
    double GetIAH_CNT() const { return perHour(GetAH_CNTNumber()); }
    double GetIAH() const { return perHour(GetAHNumber()); }

    const std::array<COUNTERS, DurationFilterCount> &Get_AllCounters() const { return m_counters; }
    /// Counts and indices of the event table for the minutes that the two flags keep.
    void Update_Events_Counters(bool excludeRamp, bool excludeOverLeak, bool withoutCentralApnoeas,
                                bool withoutCentralHypopnoeas);

    // By pressure level; the first three for the filter set before
    static std::size_t Get_Pressure_Table_Index(int pressure);
    static std::vector<QString> Get_All_Pressure_Table_Index_Strings();
    double Get_PcTmpsSncParPress(unsigned level) const;
    int Get_AvLeakPressParPress(unsigned level) const;
    int Get_AvLimitLeakPressParPress(unsigned level) const;
    unsigned GetIndexByPressLevel(DURATION_FILTER filter, unsigned type, unsigned level) const;
    unsigned GetIndexByPressLevel(unsigned type, unsigned level) const
    {
        return GetIndexByPressLevel(AllMinutes, type, level);
    }
    unsigned GetIndexByPressLevelHR(unsigned type, unsigned level) const
    {
        return GetIndexByPressLevel(OutsideRamp, type, level);
    }
    unsigned GetIndexByPressLevelBELOW_LEAK(unsigned type, unsigned level) const
    {
        return GetIndexByPressLevel(UnderLimitLeak, type, level);
    }
    unsigned GetIndexByPressLevelHR_BLK(unsigned type, unsigned level) const
    {
        return GetIndexByPressLevel(OutsideRampUnderLimitLeak, type, level);
    }

    // Histograms
    int Get_MinutesByPressure(DURATION_FILTER filter, unsigned pressure) const;
    double Get_Pressure_PctOfTime(unsigned percent, DURATION_FILTER filter) const;
    double Get_Leak_PctOfTime(unsigned percent, DURATION_FILTER filter) const;
    double Get_PressionMoyenneSeance(DURATION_FILTER filter) const;

    // By hour of valid minutes, for 24 hours
    int Get_PressionMoyHparH(unsigned hour) const; ///< whole cmH2O; -1 after the 24th hour
    int Get_LeaksMoyHparH(unsigned hour) const;
    /// The sum behind the hour's mean, whatever the filter.
    int Get_PressionCounterHparH(DURATION_FILTER, unsigned hour) const
    {
        return entryAt(m_hourlyPressure, hour);
    }

    /// Append the percentile, the minimum and the maximum.
    void Get_P90_PrMin_Prmax_strings(std::vector<QString> &out, unsigned percent,
                                     DURATION_FILTER filter) const;
    void Get_L90_Lkmin_Lkmax_strings(std::vector<QString> &out, unsigned percent,
                                     DURATION_FILTER filter) const;

    /// Mean pressure of the part of the session between two dates; 0 without a minute.
    double GetAveragePressure(const CMyOleDateTime &from, const CMyOleDateTime &to) const;

private:
    struct Minute;

    const ZoneFigures &zone(DURATION_FILTER filter) const override { return entryAt(m_counters, filter); }
    double perHour(unsigned count) const;
    void readRunningMeans();
    void readMinutes(QByteArrayView minutes);
    void FillCounters(const Minute &minute);
    void ProcessPercentage();
    int hourlyMean(const std::array<int, 24> &sums, unsigned hour, int scale) const;

    std::array<COUNTERS, DurationFilterCount> m_counters;
    std::array<int, 24> m_hourlyPressure{}, m_hourlyLeak{};
};
