#pragma once

#include "plugin/device/sessions/device_session.h"

#include <QString>

#include <array>
#include <cstdint>
#include <utility>
#include <vector>

namespace Nuvo_bilevel
{

/// Respiratory-rate levels: 4 breaths per minute and less, 5 to 30, 31 and more.
inline constexpr std::size_t rateLevels = 28;

/// What one filter keeps of a bilevel session. Rates in breaths per minute, volumes in tens of millilitres,
/// spontaneous cycles in percent. Lowest and highest values are 256 and -256 while there is no minute.
struct COUNTERS_BIL : ZoneFigures {
    std::array<double, rateLevels> RateShare{};       ///< percent of these minutes
    std::array<double, rateLevels> VolumeByRate{};    ///< mean
    std::array<double, rateLevels> LeakByRate{};      ///< mean
    std::array<double, rateLevels> LimitLeakByRate{}; ///< mean
    double SpontaneousAvg = 0;
    int SpontaneousMin = 256, SpontaneousMax = -256;
    double VolumeAvg = 0;
    int VolumeMin = 256, VolumeMax = -256;
    double RateAvg = 0; ///< each breath counts, not each minute
    int RateSum = 0;    ///< the breaths of these minutes: the weight of RateAvg
    int RateMin = 256, RateMax = -256;
    /// Sums over 60 of these minutes; none after the 24th hour.
    struct Hour {
        int minutes = 0, rate = 0, squaredRate = 0, leak = 0, spontaneous = 0;
    };
    std::array<Hour, 24> Hours{};
};

} // namespace Nuvo_bilevel

/// One therapy session of a bilevel device, decoded from the record that the device keeps of it.
class CBrivoBilevelSession : public DeviceSession
{
public:
    static constexpr unsigned BIL_NB_CURVES_1MIN = 8;

    CBrivoBilevelSession();
    /// The arguments are those of CKestoAutoSession.
    CBrivoBilevelSession(int number, QByteArrayView record, int headerWords, DeviceType type,
                         const QString &softwareVersion, COMPLIANCE_ORIGIN origin,
                         std::uint32_t currentSessionSize);

    std::unique_ptr<TimeStampedElement> clone() const override;
    /// As with CKestoAutoSession, but without the figures of the header.
    bool operator==(const CBrivoBilevelSession &other) const;
    bool operator==(const CKestoBaseSession &other) const override;

    static std::uint32_t ExtractPreviousPointer(QByteArrayView record);
    static unsigned GetOneMinCurveIndex() { return 56; } ///< where a record keeps the count of its minutes
    /// 0 respiratory rate, 1 spontaneous cycles, 2 leak, 3 events, 4 runs and marks, 5 snores and ramp, 6
    /// upper airway, 7 volume; behind them 8, the limit leak
    static unsigned GetCurvesCount() { return BIL_NB_CURVES_1MIN; }

    // The header's own figures
    int GetFrequenceMoyenne() const { return byte(23); }
    int GetISurERatioMoyenSeance() const { return byte(25); }
    int GetPourcentCycleSponSeance() const { return byte(27); }
    double Get_SessionPourcentageCycles() const { return byte(27); }
    unsigned GetNombreTotalceCycles() const { return word(28); }
    unsigned GetTimeWithoutCycle() const { return word(58); } ///< minutes
    std::uint32_t GetSommeFrequenceSnc() const { return doubleWord(120); }
    std::uint32_t GetSommeRatioIsurESnc() const { return doubleWord(124); }
    unsigned GetCompteurCycleSpontaneTotal() const { return word(128); }

    // One minute
    int GetSampleRespRate(unsigned minute) const { return GetCurveData(0, minute); }
    int GetSamplePercSpont(unsigned minute) const { return GetCurveData(1, minute); }
    int GetSampleLeak(unsigned minute) const { return GetCurveData(2, minute); }
    int GetSampleAOBS(unsigned minute) const { return sampleEvents(minute, ObstructiveApnoeas); }
    int GetSampleACNT(unsigned minute) const { return sampleEvents(minute, CentralApnoeas); }
    int GetSampleHOBS(unsigned minute) const { return sampleEvents(minute, ObstructiveHypopnoeas); }
    int GetSampleHCNT(unsigned minute) const { return sampleEvents(minute, CentralHypopnoeas); }
    int GetSampleAHEvents(unsigned minute) const
    {
        return sampleEvents(minute, ObstructiveEvents) + sampleEvents(minute, CentralEvents);
    }
    int GetSampleRUNs(unsigned minute) const { return GetCurveData(4, minute) & 0x1F; }
    int GetSampleSettingsChange(unsigned minute) const
    {
        return GetCurveData(4, minute) & 0x80;
    }                                                                                         ///< 0 or 128
    int GetSample2minWOResp(unsigned minute) const { return GetCurveData(4, minute) & 0x40; } ///< 0 or 64
    int GetSampleMaskOFF(unsigned minute) const { return GetCurveData(4, minute) & 0x20; }    ///< 0 or 32
    int GetSampleSNGs(unsigned minute) const { return GetCurveData(5, minute) & 0x7F; }
    int GetSampleRamp(unsigned minute) const { return GetCurveData(5, minute) & 0x80; } ///< 0 or 128
    int GetSampleUAW(unsigned minute) const { return GetCurveData(6, minute); }
    int GetSampleVolum(unsigned minute) const { return GetCurveData(7, minute); }
    int GetSampleLimitLeak(unsigned minute) const { return GetCurveData(8, minute); }

    const std::array<Nuvo_bilevel::COUNTERS_BIL, DurationFilterCount> &Get_AllCounters() const
    {
        return m_counters;
    }

    // By respiratory-rate level, for the filter set before
    static std::size_t Get_Frequency_Table_Index(int rate);
    double GetPcTmpsSncParFreq(unsigned level) const
    {
        return entryAt(m_counters[m_filter].RateShare, level);
    }
    double GetVolumeParFreq(unsigned level) const
    {
        return entryAt(m_counters[m_filter].VolumeByRate, level);
    }

    // Means by hour of valid minutes, for 24 hours
    int Get_FreqMoyHparH(unsigned hour) const { return Get_FreqCounterHparH(AllMinutes, hour); }
    int Get_LeaksMoyHparH(unsigned hour) const;
    int Get_SpontCycHparH(unsigned hour) const;
    int Get_FreqCounterHparH(DURATION_FILTER filter, unsigned hour) const;

    // The whole session
    int GetMinSessionRR() const { return m_counters[AllMinutes].RateMin; }
    int GetMaxSessionRR() const { return m_counters[AllMinutes].RateMax; }
    int GetMinSessionVol() const { return m_counters[AllMinutes].VolumeMin; }
    int GetMaxSessionVol() const { return m_counters[AllMinutes].VolumeMax; }
    int GetMinSessionLeak() const { return m_counters[AllMinutes].LeakMin; }
    int GetMaxSessionLeak() const { return m_counters[AllMinutes].LeakMax; }
    void SetMinSessionLeak(int leak) { m_counters[AllMinutes].LeakMin = leak; }
    void SetMaxSessionLeak(int leak) { m_counters[AllMinutes].LeakMax = leak; }
    int GetSessionLeak90() const; ///< 90th percentile
    /// Mean share of spontaneous cycles of the minutes at or over the limit leak.
    double Get_SessionPourcentageCyclesOverLimitLeak() const;
    /// Mean rate of the part of the session between two dates; 0 without a breath.
    double GetAverageRespRate(const CMyOleDateTime &from, const CMyOleDateTime &to) const;

    // Texts
    QString Get_PressionmoyenneSeanceString() const;
    QString Get_FrequencemoyenneSeanceString(bool withUnit) const;
    QString Get_CycleSpontMoyenString() const;
    QString Get_RatioIEMoyenSeanceString() const;
    QString Get_FuiteMoyenneSeanceLSString() const;
    QString Get_FuiteMoyenneSeanceLMString() const;
    QString Get_PilotModeString() const;
    /// Labels and values.
    std::vector<std::pair<QString, QString>> Get_SettingsStrings() const;
    static QString Get_S0CounterString(std::uint32_t value) { return QString::number(value); }
    QString Get_LeakSampleSumString() const { return Get_S0CounterString(GetLeakSampleSumSnc()); }
    QString Get_SommeFrequenceSncString() const { return Get_S0CounterString(GetSommeFrequenceSnc()); }
    QString Get_SommeRatioIESncString() const { return Get_S0CounterString(GetSommeRatioIsurESnc()); }
    QString Get_SommeAllPressureString() const { return Get_S0CounterString(GetSommeAllPressure()); }
    QString Get_LeakSampleCounterSncString() const { return Get_S0CounterString(GetLeakSampleCounterSnc()); }
    QString Get_ComptEchToutePressSansInfo1String() const
    {
        return Get_S0CounterString(GetComptEchToutePressSansInfo1());
    }
    QString Get_NombreCycleNormalString() const { return Get_S0CounterString(GetNombreCycleNormal()); }
    QString Get_NombreCycleIntermediaireString() const
    {
        return Get_S0CounterString(GetNombreCycleIntermediaire());
    }
    QString Get_NombreCycleFlowLimiteString() const
    {
        return Get_S0CounterString(GetNombreCycleFlowLimite());
    }
    QString Get_NombreCycleNonValideString() const { return Get_S0CounterString(GetNombreCycleNonValide()); }
    QString Get_NombreCyclesSpontTotalSncString() const
    {
        return Get_S0CounterString(GetCompteurCycleSpontaneTotal());
    }
    QString Get_NombreCyclesTotalSncString() const { return Get_S0CounterString(GetNombreTotalceCycles()); }

private:
    struct Minute;

    const ZoneFigures &zone(DURATION_FILTER filter) const override { return entryAt(m_counters, filter); }
    int sampleEvents(unsigned minute, SESSION_EVT_TYPE type) const;
    void readRunningMeans();
    void readMinutes(QByteArrayView minutes);
    void FillCounters(const Minute &minute);
    static void addMinute(Nuvo_bilevel::COUNTERS_BIL &counters, const Minute &minute);
    void ProcessPercentage();

    std::array<Nuvo_bilevel::COUNTERS_BIL, DurationFilterCount> m_counters;
    double m_spontaneousOverLimit = 0; ///< sum over the minutes at or over the limit leak
};
