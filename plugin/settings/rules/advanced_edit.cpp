#include "plugin/settings/rules/advanced_edit.h"

#include "common/foundation/files/shared_names.h"
#include "plugin/settings/rules/settings_edit.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace
{

using Settings = CKestoAutoSettings;
using Scale = AdvancedRow::Scale;

constexpr int tenths = 10;
constexpr int allDetectors =
    Settings::Apnoea | Settings::Snoring | Settings::Hypopnoea | Settings::CardiacOscillations;

// clang-format off
#define ROW(name, group, lead, caption, ...)                                                                 \
    AdvancedRow{#name, Txt::group, lead, Txt::caption, [](const Settings &s) { return s.Get##name(); },      \
                [](Settings &s, int value) { s.Set##name(value); }, __VA_ARGS__}

constexpr Txt none{};
constexpr std::array autoRows{
    ROW(TpsPause,              AdvancedApnoea,       Txt::TimeApnoea,       AdvancedInSeconds, 5, 100),
    ROW(IncrePause,            AdvancedApnoea,       Txt::IncApnoea,        AdvancedInTenthsOfPressure, 1, 100),
    ROW(SeuilDetPauseCentrale, AdvancedApnoea,       none,                  AdvancedCentralApnoeaThreshold, 0, 100),
    ROW(DeltaTpsAug,           AdvancedApnoea,       Txt::DeltaTimeInc,     AdvancedInSeconds, 0, 60),
    ROW(TpsAttenteRonfl,       AdvancedSnoring,      Txt::TWaitSng,         AdvancedInSeconds, 1, 90),
    ROW(TempsMiniRonfHaut,     AdvancedSnoring,      Txt::TimeMiniSnrgHigh, AdvancedInHundredthsOfCycle, 0, 100),
    ROW(IncreRonfl,            AdvancedSnoring,      Txt::IncSnrg,          AdvancedInTenthsOfPressure, 1, 100),
    ROW(MaxCmdOnSnoring,       AdvancedSnoring,      none,                  AdvancedHighestSnoringCommand, 1, 100),
    ROW(IncremHypop,           AdvancedHypopnoea,    Txt::IncHypop,         AdvancedInTenthsOfPressure, 1, 100),
    ROW(PourcentDimAmplHypop,  AdvancedHypopnoea,    Txt::PercentDecAmpl,   AdvancedInPercent, 1, 100),
    ROW(TpsMiniHypop,          AdvancedHypopnoea,    Txt::TimeMiniHypop,    AdvancedInTenthsOfSecond, 10, 250),
    ROW(IncremRonflHyp,        AdvancedHypopnoea,    none,                  AdvancedSnoringHypopnoeaRise, 1, 100),
    ROW(DeltaTpsDim,           AdvancedDecrease,     Txt::DeltaTimeDec,     AdvancedInMinutes, 0, 30),
    ROW(DecremConsigne,        AdvancedDecrease,     none,                  AdvancedFastDecrement, 1, 100),
    ROW(DecremConsSlow,        AdvancedDecrease,     none,                  AdvancedSlowDecrement, 1, 100),
    ROW(DeltaTmpEvent,         AdvancedDecrease,     none,                  AdvancedDecreaseAfterEvent, 1, 30),
    ROW(MaskPressureLimit,     AdvancedHighPressure, none,                  AdvancedMaskPressureLimit, 0, 0, Scale::WholePressure),
    ROW(DureePressionHaute,    AdvancedHighPressure, none,                  AdvancedHighPressureDuration, 1, 100),
    ROW(PressionHauteMaxi,     AdvancedHighPressure, none,                  AdvancedHighPressureMaximum, 0, 0, Scale::Pressure),
    ROW(NormalLimit,           AdvancedFlowLimit,    none,                  AdvancedNormalLimitRow, 45, 100, Scale::SquareRoot),
    ROW(FlowLimit,             AdvancedFlowLimit,    none,                  AdvancedFlowLimitRow, 0, 100),
    ROW(ExpertLimit,           AdvancedFlowLimit,    none,                  AdvancedExpertLimitRow, 0, 100),
    ROW(SurfaceLimit,          AdvancedFlowLimit,    none,                  AdvancedSurfaceLimitRow, 0, 100),
    ROW(IncremFl,              AdvancedFlowLimit,    none,                  AdvancedFlowLimitationRise, 0, 100),
    ROW(RunRefractoryPeriode,  AdvancedFlowLimit,    none,                  AdvancedRunRefractoryPeriod, 1, 255),
    ROW(CmdSurXiemeRun,        AdvancedFlowLimit,    none,                  AdvancedCommandOnNthRun, 1, 100),
    ROW(CmdSurNiemeCycleEnRun, AdvancedFlowLimit,    none,                  AdvancedCommandOnNthCycle, 1, 100),
    ROW(NbreCycleMaxRunBas,    AdvancedFlowLimit,    none,                  AdvancedLongestLowRun, 1, 255),
    ROW(Coefficient_A_fuite,   AdvancedLeak,         none,                  AdvancedLeakCoefficientA, 0, 100),
    ROW(Coefficient_B_fuite,   AdvancedLeak,         none,                  AdvancedLeakCoefficientB, 0, 100),
    ROW(SensibiliteInspi,      AdvancedSensitivity,  none,                  AdvancedInspirationSensitivity, 0, 10),
    ROW(SensibiliteExpi,       AdvancedSensitivity,  none,                  AdvancedExpirationSensitivity, 0, 10)};

constexpr std::array bilevelRows{
    ROW(TpsPause,              AdvancedApnoea,       Txt::TimeApnoea,       AdvancedInSeconds, 5, 100),
    ROW(PourcentDimAmpPause,   AdvancedApnoea,       none,                  AdvancedApnoeaAmplitudeDrop, 1, 100),
    ROW(SeuilDetPauseCentrale, AdvancedApnoea,       none,                  AdvancedCentralApnoeaThreshold, 0, 100),
    ROW(TempsMiniRonfHaut,     AdvancedSnoring,      Txt::TimeMiniSnrgHigh, AdvancedInHundredthsOfCycle, 0, 100),
    ROW(PourcentDimAmplHypop,  AdvancedHypopnoea,    none,                  AdvancedHypopnoeaAmplitudeDrop, 1, 100),
    ROW(TpsMiniHypop,          AdvancedHypopnoea,    Txt::TimeMiniHypop,    AdvancedInTenthsOfSecond, 10, 250),
    ROW(NormalLimit,           AdvancedFlowLimit,    none,                  AdvancedNormalLimitRow, 45, 100, Scale::SquareRoot),
    ROW(FlowLimit,             AdvancedFlowLimit,    none,                  AdvancedFlowLimitRow, 0, 100),
    ROW(ExpertLimit,           AdvancedFlowLimit,    none,                  AdvancedExpertLimitRow, 0, 100),
    ROW(SurfaceLimit,          AdvancedFlowLimit,    none,                  AdvancedSurfaceLimitRow, 0, 100)};
#undef ROW
// clang-format on

bool isPressure(const AdvancedRow &row)
{
    return row.scale == Scale::Pressure || row.scale == Scale::WholePressure;
}

} // namespace

AdvancedEdit::AdvancedEdit(const Settings &edited, const Settings &defaults)
    : m_record(edited), m_defaults(defaults), m_modeWord(edited.GetModeAutoCPAP()),
      m_dragStep(profileStep(10))
{
}

Settings AdvancedEdit::result() const
{
    Settings result = m_record;
    if (m_modeWord != m_record.GetModeAutoCPAP() && mayBeAccepted())
        result.SetModeAutoCPAP(m_modeWord, false);
    return result;
}

void AdvancedEdit::restoreDefaults()
{
    for (const AdvancedRow &row : rows())
        row.set(m_record, row.get(m_defaults));
    if (maySwitch(Settings::Apnoea))
        m_modeWord = (m_modeWord & ~allDetectors) |
                     (Settings::detectorsAtWork(m_defaults.GetAutoCPAPMemory()) & allDetectors);
}

std::span<const AdvancedRow> AdvancedEdit::rows() const
{
    if (m_record.IsBilevel())
        return bilevelRows;
    return autoRows;
}

QString AdvancedEdit::caption(const AdvancedRow &row) const
{
    // These are the device's own numbers, whatever unit it shows.
    return text(row.lead) + formatText(row.caption, text(Txt::CmH2O));
}

QString AdvancedEdit::valueText(const AdvancedRow &row) const
{
    return QString::number(row.scale == Scale::WholePressure ? position(row) / tenths : position(row));
}

int AdvancedEdit::position(const AdvancedRow &row) const
{
    const int number = row.get(m_record);
    if (row.scale == Scale::SquareRoot)
        return static_cast<int>(std::lround(10 * std::sqrt(std::max(number, 0))));
    return number;
}

int AdvancedEdit::lowest(const AdvancedRow &row) const
{
    return isPressure(row) ? m_defaults.GetLimMiniPressure() : row.lowest;
}

int AdvancedEdit::highest(const AdvancedRow &row) const
{
    return isPressure(row) ? m_defaults.GetLimMaxiPressure() : row.highest;
}

void AdvancedEdit::drag(const AdvancedRow &row, int to)
{
    move(row, to >= highest(row) ? to : to / m_dragStep * m_dragStep);
}

void AdvancedEdit::step(const AdvancedRow &row, int direction)
{
    move(row, position(row) + direction * (row.scale == Scale::WholePressure ? tenths : 1));
}

void AdvancedEdit::move(const AdvancedRow &row, int to)
{
    if (lowest(row) > highest(row))
        return;
    to = std::clamp(to, lowest(row), highest(row));
    if (to != position(row))
        row.set(m_record,
                row.scale == Scale::SquareRoot ? static_cast<int>(std::lround(to * to / 100.0)) : to);
}

bool AdvancedEdit::maySwitch(Detector detector) const
{
    return hasDetectors() && m_record.GetModeAutoCPAP() != 0 &&
           (detector != Settings::CardiacOscillations || isOn(Settings::Apnoea));
}

bool AdvancedEdit::isOn(Detector detector) const
{
    return (Settings::detectorsAtWork(m_modeWord) & detector) != 0;
}

void AdvancedEdit::setDetector(Detector detector, bool on)
{
    if (!maySwitch(detector) || on == isOn(detector))
        return;
    m_modeWord = on ? m_modeWord | detector : m_modeWord & ~detector;
    if (detector == Settings::Apnoea)
        m_modeWord &= ~Settings::CardiacOscillations; // its box is empty, whichever way this one went
}

bool AdvancedEdit::mayBeAccepted() const
{
    return m_modeWord == m_record.GetModeAutoCPAP() || Settings::detectorsAtWork(m_modeWord) != 0;
}

std::vector<QString> changedParameters(const Settings &before, const Settings &after,
                                       const Settings &defaults)
{
    std::vector<QString> lines = after.prescriptionChanges(&before, after.linkGroups());
    const AdvancedEdit edit(after, defaults);
    for (const AdvancedRow &row : edit.rows())
        if (row.get(before) != row.get(after))
            lines.push_back(edit.caption(row) + g_LabelSeparator + edit.valueText(row));
    return lines;
}
