#pragma once

#include "common/foundation/storage/archive.h"

#include <cstdint>
#include <span>

class XMLPatientFile;

/// Thresholds of the oximetry analysis; the program's own stand in section "Dovozeraro" of the profile.
class OxyAnalyzeParameters
{
public:
    static constexpr std::uint32_t g_Def_Desat = 3, g_Def_TachyRate = 120, g_Def_TachyDur = 2,
                                   g_Def_BradyRate = 30, g_Def_BradyDur = 2, g_Def_SatVal = 50;

    std::int32_t desaturationOn = 1;
    std::uint32_t desaturation = g_Def_Desat;
    std::int32_t tachycardiaOn = 0;
    std::uint32_t tachycardiaRate = g_Def_TachyRate;
    std::uint32_t tachycardiaDuration = g_Def_TachyDur;
    std::int32_t bradycardiaOn = 0;
    std::uint32_t bradycardiaRate = g_Def_BradyRate;
    std::uint32_t bradycardiaDuration = g_Def_BradyDur;
    std::int32_t saturationZoneOn = 0;
    std::uint32_t saturationZone = g_Def_SatVal;

    bool operator==(const OxyAnalyzeParameters &other) const = default;

    bool IsCheckedDesat() const { return desaturationOn != 0; }
    std::uint32_t GetDesat() const { return desaturationOn ? desaturation : 0; }
    bool IsCheckedIZSat() const { return saturationZoneOn != 0; }
    std::uint32_t GetIZSatVal() const { return saturationZoneOn ? saturationZone : 0; }

    void SetupFromAppIni();
    void WriteToAppIni() const;
    void Serialize(Archive &archive);
    /// Only the values that differ between the two.
    void takeChanges(const OxyAnalyzeParameters &before, const OxyAnalyzeParameters &after);
};

/// How compliance is analysed and shown. The defaults stand in the profile; each patient keeps a copy.
class AnalyzeParameters
{
public:
    /// Reads the profile.
    AnalyzeParameters();

    std::uint32_t getDispAllEvents() const { return m_allEvents; }
    void setDispAllEvents(std::uint32_t value) { m_allEvents = value; }
    std::uint32_t getDispWO_HypnoneaCNT() const { return m_withoutCentralHypopnoeas; }
    void setDispWO_HypnoneaCNT(std::uint32_t value) { m_withoutCentralHypopnoeas = value; }
    std::uint32_t getDispWO_ApneaCNT() const { return m_withoutCentralApnoeas; }
    void setDispWO_ApneaCNT(std::uint32_t value) { m_withoutCentralApnoeas = value; }
    std::uint32_t getExcludeEvtInRamp() const { return m_excludeRamp; }
    void setExcludeEvtInRamp(std::uint32_t value) { m_excludeRamp = value; }
    std::uint32_t getObsHours() const { return m_hours; }
    void setObsHours(std::uint32_t value) { m_hours = value; }
    std::uint32_t getPercentOfTimeAtPr() const { return m_pressurePercent; }
    void setPercentOfTimeAtPr(std::uint32_t value) { m_pressurePercent = value; }
    std::uint32_t getPercentOfTimeAtLk() const { return m_leakPercent; }
    void setPercentOfTimeAtLk(std::uint32_t value) { m_leakPercent = value; }
    std::uint32_t getAHIDisplayLowTH() const { return m_ahiLow; }
    void setAHIDisplayLowTH(std::uint32_t value) { m_ahiLow = value; }
    std::uint32_t getAHIDisplayHighTH() const { return m_ahiHigh; }
    void setAHIDisplayHighTH(std::uint32_t value) { m_ahiHigh = value; }
    std::uint32_t getExcludeTimeOverLimitLeak() const { return m_excludeOverLeak; }
    void setExcludeTimeOverLimitLeak(std::uint32_t value) { m_excludeOverLeak = value; }
    std::uint32_t getPCTOVLLLowTH() const { return m_overLeakLow; }
    void setPCTOVLLLowTH(std::uint32_t value) { m_overLeakLow = value; }
    std::uint32_t getPCTOVLLHighTH() const { return m_overLeakHigh; }
    void setPCTOVLLHighTH(std::uint32_t value) { m_overLeakHigh = value; }
    std::uint32_t getLeakDisplay() const { return m_leakDisplay; }
    void setLeakDisplay(std::uint32_t value) { m_leakDisplay = value; }

    const OxyAnalyzeParameters &GetOxyAnalyzeParameters() const { return m_oximetry; }
    void SetOxyAnalyzeParameters(const OxyAnalyzeParameters &parameters) { m_oximetry = parameters; }

    /// Leak thresholds in l/min.
    static constexpr double GetLeakTH1() { return 24.0; }
    static constexpr double GetLeakTH2() { return 36.0; }
    static constexpr double GetLeakTH3() { return 48.0; }
    static constexpr bool DisplayF90_F95(std::uint32_t value) { return value == 1; }

    bool operator==(const AnalyzeParameters &other) const;

    void SetupFromAppIni();
    void WriteToAppIni() const;
    /// Copies the compliance values alone, or the oximetry values alone.
    void GetComplianceAnalysisParam(AnalyzeParameters &target) const;
    void GetOximetryAnalysisParam(AnalyzeParameters &target) const;
    /// Only the values that differ between the two.
    void takeChanges(const AnalyzeParameters &before, const AnalyzeParameters &after);
    /// Replaces every value out of its bounds.
    void CheckValuesBounds();

    /// Some of the values live in the companion, which the caller has read, or saves afterwards.
    void Serialize(Archive &archive, XMLPatientFile *companion = nullptr);
    void readCompanion(const XMLPatientFile &companion);

private:
    struct Value;
    static std::span<const Value> values();
    void writeCompanion(XMLPatientFile &companion) const;

    std::uint32_t m_allEvents = 1, m_withoutCentralHypopnoeas = 0, m_withoutCentralApnoeas = 0,
                  m_excludeRamp = 0;
    std::uint32_t m_hours = 4, m_pressurePercent = 90, m_leakPercent = 90, m_ahiLow = 10, m_ahiHigh = 20;
    std::uint32_t m_excludeOverLeak = 0, m_overLeakLow = 5, m_overLeakHigh = 10, m_leakDisplay = 1;
    OxyAnalyzeParameters m_oximetry;
};
