#pragma once

#include "common/foundation/patient/analysis_thresholds.h"
#include "common/foundation/therapy/respiratory_event.h"
#include "common/foundation/values/date_time.h"

#include <QString>

#include <array>
#include <cstdint>

class CKestoBaseData;

/// Minimum, maximum, sum and count of whole numbers.
struct CIntStatPres {
    std::int32_t minimum = 0;
    std::int32_t maximum = 0;
    std::int64_t sum = 0;
    std::int32_t count = 0;

    void Reset() { *this = CIntStatPres(); }
    void AddValue(std::int32_t value);
    /// The rounded mean, 0 without a value, in a pattern with one %d.
    QString GetAvgString(const QString &pattern) const;
};

/// Takes in only values up to a limit; those above are just counted.
struct CIntStatPresWithLimit : CIntStatPres {
    std::int32_t limit = 0;
    std::int32_t overLimit = 0;
};

/// Computes the figures of one recording that the oximetry and polygraphy reports show.
/// The device families add theirs. Times in excluded zones never count, and those with the mask off only for
/// the oximeter.
class CKestoOxyReportSrcCalculator
{
public:
    static constexpr int HRT_CHANNEL_VAL_UPPER_LIMIT = 250;

    /// The data set owns the calculator and outlives it.
    explicit CKestoOxyReportSrcCalculator(CKestoBaseData *data);
    virtual ~CKestoOxyReportSrcCalculator() = default;

    /// Everything that does not depend on the thresholds.
    virtual void ComputeAll() = 0;
    /// Percentiles and events.
    virtual void ApplyAnalyzeParameters(const AnalyzeParameters &parameters) = 0;

    bool HasCORDIX() const { return m_hasCordix; }
    bool HasSPO2() const { return m_hasSpO2; }
    bool HasSat() const { return m_hasSaturation; }
    /// Minimum and maximum are -1 without a sample.
    const CIntStatPres &GetSat() const { return m_saturation; }
    bool HasHrt() const { return m_hasHeartRate; }
    const CIntStatPresWithLimit &GetHrt() const { return m_heartRate; }
    bool HasEvents() const { return m_hasEvents; }
    bool HasLeak() const { return m_hasLeak; }
    const CFloatStatPres &GetLeak() const { return m_leak; }      ///< hundredths of l/s
    double GetLeakPercentile() const { return m_leakPercentile; } ///< hundredths of l/s

    unsigned GetPercentOfTimeAtPr() const;
    unsigned GetPercentOfTimeAtLk() const;
    bool GetIgnoreRamp() const;
    bool GetIgnoreCntApn() const;
    bool GetIgnoreCntHyp() const;
    /// The desaturation threshold in percent, 0 when that analysis is off.
    unsigned GetAnalyseValDesat() const;

    CMyOleDateTime GetRecordStart() const { return m_start; }
    CMyOleDateTime GetRecordEnd() const { return m_end; }
    int GetRecordDurationInMin() const { return m_recordMinutes; }
    int GetExcludedZoneCount() const { return m_excludedZones; }
    /// Recording without excluded zones and INFO01 periods.
    CMyOleDateTimeSpan GetAnalysisDuration() const { return m_analysisDuration; }
    int GetAnalysisDurationInMin() const { return m_analysisMinutes; }

    /// Apnoeas and hypopnoeas scored by the device: all, obstructive, central.
    int GetAHTotCpt() const { return m_allCount; }
    int GetAHObsCpt() const { return m_obstructiveCount; }
    float GetAHObsInd() const { return m_obstructiveIndex; }
    int GetAHCntCpt() const { return m_centralCount; }
    float GetAHCntInd() const { return m_centralIndex; }
    /// Turns a count of the device's events into events per hour.
    double GetIndexCoef() const { return m_indexCoefficient; }
    /// False without the device's marks in the analysed time: a count of 0 then says nothing.
    bool hasIndexes() const { return m_indexCoefficient > 0; }

    bool hasDesaturationIndex() const
    {
        return hasIndexes() && m_saturationMinutes > 0 && GetAnalyseValDesat() != 0;
    }
    int GetNbDesat() const { return m_desaturations; }
    /// Per hour of analysed time with an SpO2.
    double GetDESATndexEvts() const { return m_desaturationIndex; }
    CMyOleDateTimeSpan GetLongestDesat() const { return m_longestDesaturation; }
    double GetDESATTpsInf90() const { return m_timeBelow90; } ///< percent of time

    QString GetIDOstring() const;
    QString GetDESATIndexString(bool withCount) const;
    QString GetAvgSatString() const;
    QString GetMinSatString() const;

protected:
    virtual void LeakAnalysis();
    virtual void EventAnalysisReset();
    /// Hands every event that does not lie wholly outside the analysed time to HandleEvent().
    virtual void EventAnalysis();
    virtual void HandleEvent(Event &event);
    /// Events scored by hand or by the program's own analysis.
    virtual void HandleCDXRespEvent(Event &) {}
    virtual void CountDeviceEvent(Event &event) = 0;
    virtual void HandleDesatEvent(Event &event);

    void ComputeDurations();
    void SaturationAnalysis();
    /// True on the first call, or when they differ from the last ones.
    bool StoreAnalyzeParameters(const AnalyzeParameters &parameters);

    CKestoBaseData *const m_data;
    AnalyzeParameters m_parameters;
    bool m_hasParameters = false;

    bool m_hasCordix = false, m_hasSpO2 = false, m_hasSaturation = false, m_hasHeartRate = false;
    bool m_hasEvents = false, m_hasLeak = false;
    CIntStatPres m_saturation;
    std::array<int, 101> m_saturationDistribution{};
    CIntStatPresWithLimit m_heartRate;
    CFloatStatPres m_leak;
    std::array<int, 256> m_leakHistogram{};
    double m_leakPercentile = 0;

    CMyOleDateTime m_start, m_end;
    int m_recordMinutes = 0, m_excludedZones = 0, m_analysisMinutes = 0;
    int m_saturationMinutes = 0; ///< with the mask on
    double m_analysedSeconds = 0;
    CMyOleDateTimeSpan m_analysisDuration;

    int m_allCount = 0, m_obstructiveCount = 0, m_centralCount = 0, m_desaturations = 0;
    float m_obstructiveIndex = 0, m_centralIndex = 0;
    double m_indexCoefficient = 0, m_desaturationIndex = 0, m_timeBelow90 = 0;
    double m_scoredCoefficient = 0; ///< for scored events; 0 without analysed time
    CMyOleDateTimeSpan m_longestDesaturation;

private:
    void findIndexCoefficients();
};
