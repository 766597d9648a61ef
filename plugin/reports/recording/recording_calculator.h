#pragma once

#include "gearbase/data/download/oximetry_calculator.h"
#include "plugin/device/sessions/auto_period.h"
#include "plugin/reports/figures/report_texts.h"

#include <array>
#include <initializer_list>
#include <optional>
#include <vector>

class ChannelSpec;
class CKestoAutoData;

/// The events that a person or the automatic analysis scores.
enum class ScoredKind {
    UnqualifiedApnoea,
    ObstructiveApnoea,
    CentralApnoea,
    MixedApnoea,
    UnqualifiedHypopnoea,
    ObstructiveHypopnoea,
    CentralHypopnoea,
    Other ///< apnoeas and hypopnoeas that count in the total alone
};

/// The figures of one recording of an auto-CPAP or bilevel device. Where no sample, breath or analysed time
/// lies behind one, it has no value, its list is empty and its text reads "--".
class CKestoAutoOxyReportSrcCalculator : public CKestoOxyReportSrcCalculator
{
public:
    static constexpr std::size_t pressureClasses = 19; ///< 3 to 21 cmH2O
    /// Empty for a pressure that the recording never reached.
    using CountsByPressure = std::array<std::optional<int>, pressureClasses>;

    explicit CKestoAutoOxyReportSrcCalculator(CKestoAutoData *data);
    /// From now on the data sets of these families make one of these.
    static void install();

    void ComputeAll() override;
    void ApplyAnalyzeParameters(const AnalyzeParameters &parameters) override;

    // Pressure in tenths of cmH2O, of the means of whole minutes; leaks in hundredths of l/s
    bool HasPressure() const { return m_signals.hasPressure; }
    const CFloatStatPres &GetPressure() const { return m_signals.pressure; }
    Figure GetPressurePercentile() const { return m_pressurePercentile; }
    Spread pressureSpread() const;
    const std::vector<double> &GetPressureDistribution() const { return m_signals.pressureShares; }
    Spread leakSpread() const;
    const std::vector<double> &GetLeakByPressure() const { return m_signals.leakByPressure; }
    Figure GetLeakOverLimitPercent() const { return m_signals.overLimitPercent; }
    std::optional<int> GetTimeUnderLeakLimit() const { return m_signals.secondsUnderLimit; }

    // Bilevel devices. Volumes in tens of millilitres, of the means of whole minutes
    const CFloatStatPres &GetVTI() const { return m_signals.volume; }
    Spread volumeSpread() const;
    /// For 4 to 31 breaths a minute.
    const std::vector<double> &GetVTIByRespRate() const { return m_signals.volumeByRate; }
    const CIntStatPres &GetRespRate() const { return m_signals.rate; }
    Spread rateSpread() const;
    /// Percent of the samples, for 2 to 29 breaths a minute.
    const std::vector<double> &GetRespRateDistribution() const { return m_signals.rateShares; }
    Figure GetSpontCyclesShare() const { return m_signals.spontaneousShare; } ///< 0 to 1
    QString GetVTIAvgString() const;
    QString GetRespRateAvgString() const;
    QString GetSpontCyclesString() const;

    // Events of the device: durations in seconds, and events an hour
    const CFloatStatPres &GetApObsStat() const { return m_events.obstructiveApnoeas; }
    const CFloatStatPres &GetHypObsStat() const { return m_events.obstructiveHypopnoeas; }
    const CFloatStatPres &GetApCntStat() const { return m_events.centralApnoeas; }
    const CFloatStatPres &GetHypCntStat() const { return m_events.centralHypopnoeas; }
    int GetSnoringCpt() const { return m_events.snoring; }
    int GetFLRunsCpt() const { return m_events.flowLimitation; }
    Figure perHour(int count) const;
    Figure GetApObsInd() const { return perHour(GetApObsStat().count); }
    Figure GetHypObsInd() const { return perHour(GetHypObsStat().count); }
    Figure GetApCntInd() const { return perHour(GetApCntStat().count); }
    Figure GetHypCntInd() const { return perHour(GetHypCntStat().count); }
    Figure GetSnoringInd() const { return perHour(GetSnoringCpt()); }
    Figure GetFLRunsInd() const { return perHour(GetFLRunsCpt()); }
    const CKestoAutoAvSession::EventsByLevel &GetDevEvtByPressure() const
    {
        return m_events.deviceByPressure;
    }
    /// Without the central events that the thresholds leave out.
    Figure deviceIndex() const;
    QString GetAHIString() const;
    /// With all central events, and with their number.
    QString wholeIndexString() const;

    // Scored events: an index counts the time in that position, and is followed by its count. While nobody
    // has looked for any there is none
    Figure scoredPerHour(int count) const;
    Figure GetPositionIndexCoef(POSITION_FILTER key = AllPositions) const;
    QString GetPositionTimeString(POSITION_FILTER key) const;
    const std::array<CFloatStatPres, 9> &GetCDXEvtDurations(ScoredKind kind) const;
    const CountsByPressure &GetCDXEvtByPressure(ScoredKind kind) const;
    /// Of those classes that were reached; empty when none was.
    QString indexAtPressuresString(ScoredKind kind, std::size_t firstClass, std::size_t lastClass) const;
    const Event::StatisticsByKind &GetDesatLinkedEvents() const { return m_events.withDesaturation; }
    QString GetAHByPositionString(POSITION_FILTER key, bool withUnit = false) const;
    QString GetObsAHString(bool withUnit = false) const;
    QString GetObsAHByPositionString(POSITION_FILTER key) const;
    QString GetCntAHByPositionString(POSITION_FILTER key, bool withUnit = false) const;
    QString GetNotQAHByPositionString(POSITION_FILTER key) const;
    QString GetApNotQString() const;
    QString GetApObsString(POSITION_FILTER key) const;
    QString GetApCntString(POSITION_FILTER key) const;
    QString GetApMixString() const;
    QString GetApTotString() const;
    QString GetHypNotQString() const;
    QString GetHypObsString() const;
    QString GetHypCntString() const;
    QString GetHypTotString() const;
    /// A blank while no event at all is linked. Class Desaturation: apnoeas and hypopnoeas together.
    QString GetDesatLinkedString(EventClass eventClass, EventSubClass subClass) const;

    Figure GetAsynchronyIndex() const { return scoredPerHour(m_events.asynchronies.count); }
    CMyOleDateTimeSpan GetLongestAsynchrony() const;
    /// Events an hour by whole tens of l/min: below 10, from 10, ... from 100, and from 110 on.
    std::vector<double> GetAsynchronyByLeak() const;

protected:
    void LeakAnalysis() override;
    void EventAnalysisReset() override;
    void EventAnalysis() override;
    void HandleCDXRespEvent(Event &event) override;
    void CountDeviceEvent(Event &event) override;

private:
    static constexpr std::size_t scoredKinds = 8, leakClasses = 12;

    struct SignalFigures {
        bool hasPressure = false;
        CFloatStatPres pressure, volume;
        CIntStatPres rate;
        std::array<int, 256> pressureHistogram{};
        std::vector<double> pressureShares, leakByPressure, volumeByRate, rateShares;
        Figure overLimitPercent, spontaneousShare;
        std::optional<int> secondsUnderLimit;
        std::array<double, 9> positionSeconds{}; ///< by POSITION_FILTER
    };
    struct EventFigures {
        CFloatStatPres obstructiveApnoeas, obstructiveHypopnoeas, centralApnoeas, centralHypopnoeas;
        int snoring = 0, flowLimitation = 0;
        CKestoAutoAvSession::EventsByLevel deviceByPressure{};
        std::array<std::array<CFloatStatPres, 9>, scoredKinds> scoredByPosition{};
        std::array<CountsByPressure, scoredKinds> scoredByPressure{};
        Event::StatisticsByKind withDesaturation;
        CFloatStatPres asynchronies;
        std::array<int, leakClasses> asynchroniesByLeak{};
    };

    static std::size_t classOfSample(int pressure);
    /// Null for one without samples, too.
    const ChannelSpec *channel(QLatin1StringView code) const;
    void PressureAnalysis();
    void PositionAnalysis();
    void heartRateAnalysis();
    void TidalVolumeAnalysis();
    void RespRateAnalysis();
    void countAsynchrony(const Event &event);
    QString scoredText(std::initializer_list<ScoredKind> kinds, POSITION_FILTER key = AllPositions,
                       bool withUnit = false) const;

    CKestoAutoData &m_recording;
    SignalFigures m_signals;
    EventFigures m_events;
    Figure m_pressurePercentile;
    bool m_isScored = false;
    bool m_hasScoredBreathing = false;          ///< by an analysis that had all breaths, or by hand
    EventClass m_missedKind = EventClass::None; ///< apnoeas or hypopnoeas, when only the others were scored
    bool m_wereDesaturationsSought = false;
};
