#include "plugin/device/settings/settings_record.h"

#include "common/foundation/files/shared_names.h"

#include <QStringList>

#include <algorithm>

namespace
{

constexpr std::array maskTypes{Txt::MaskTypeNone, Txt::MaskTypeA, Txt::MaskTypeB, Txt::MaskTypeC};

struct RatioText {
    int code;
    const char *text;
};
constexpr std::array ratios{RatioText{105, "1/0.5 (66%)"}, RatioText{110, "1/1.0 (50%)"},
                            RatioText{115, "1/1.5 (40%)"}, RatioText{120, "1/2.0 (33%)"},
                            RatioText{125, "1/2.5 (28%)"}, RatioText{130, "1/3.0 (25%)"},
                            RatioText{135, "1/3.5 (22%)"}, RatioText{140, "1/4.0 (20%)"}};

QString enabledText(bool on)
{
    return text(on ? Txt::Enabled : Txt::Disabled);
}

QString decreaseText(const CKestoAutoSettings &settings)
{
    return text(settings.GetEnableDisableFlag() & CKestoAutoSettings::slowDecrease ? Txt::Slow : Txt::Fast);
}

QString comfortLevelText(const CKestoAutoSettings &settings)
{
    const QString level = text(Txt::Level) + ' ' + QString::number(settings.GetHCPlusLevel() + 1);
    return settings.IsHCTimeRamp() ? level + '(' + text(Txt::Ramp) + ')' : level;
}

/// A pressure as the settings table shows it: cmH2O, one decimal, no unit.
QString plainPressure(double tenths)
{
    return QString::number(tenths / 10, 'f', 1);
}

QString withUnitIf(bool withUnit, int value, Txt unit)
{
    const QString number = QString::number(value);
    return withUnit ? number + ' ' + text(unit) : number;
}

QString inBrackets(Txt label, const QString &value)
{
    return formatText(QStringLiteral(" [ %s= %s ]"), text(label), value);
}

} // namespace

std::uint32_t CKestoAutoSettings::linkGroups() const
{
    return IsBilevel() ? sharedGroups : sharedGroups | HcPlus | AdvancedAuto;
}

int CKestoAutoSettings::GetMainSettings(std::vector<QString> &lines, std::uint32_t groups) const
{
    const std::size_t before = lines.size();
    const auto add = [&](Txt label, const QString &value) {
        lines.push_back(text(label) + g_LabelSeparator + value);
    };
    if (IsCPAP() && groups & Pressures) {
        if (GetModeAutoCPAP() != 0) {
            add(Txt::Mode, GetPilotModeString());
            add(Txt::MinPressure, FormatPressure(GetMinPressure(), true));
            add(Txt::MaxPressure, FormatPressure(GetMaxPressure(), true));
        } else {
            add(Txt::Mode, text(Txt::CPAP));
            add(Txt::PrescribedPressure, FormatPressure(GetConsPressure(), true));
        }
        add(Txt::Ramp, GetRampTitleString() + ' ' + GetRampeString());
        if (GetMaxRampTime() != 0 || IsAutoRampActivated()) // the patient may begin one that is off
            add(Txt::RampPressure, FormatPressure(GetComfortPressure(), true));
    }
    if (IsCPAP() && groups & AdvancedAuto && GetModeAutoCPAP() != 0) {
        add(Txt::PressureDecrease, decreaseText(*this));
        add(Txt::CommandOnFlowLimitationRun, enabledText(GetModeAutoCPAP() & flowLimitationCommand));
        add(Txt::MaxPressureForCommandOnApnoea, FormatPressure(GetPresMaxCmdPause(), true));
    }
    if (IsBilevel() && groups & Pressures) {
        for (const auto &[label, value] : bilevelPrescriptionStrings())
            lines.push_back(label + g_LabelSeparator + value);
        if (!IsPairoRampOn() && IsPairoMaxRampOn())
            add(Txt::RampPressure, FormatPressure(GetPairoComfortPressure(), true));
    }
    // Up to which the patient may set his ramp: the line of a timed ramp of an auto-CPAP device says it.
    if (groups & Pressures && (IsBilevel() || (!IsAutoRampActivated() && GetRampTime() == 0)))
        add(Txt::MaxRampTime,
            withUnitIf(true, IsBilevel() ? GetPairoMaxRampTime() : static_cast<int>(GetMaxRampTime()),
                       Txt::Min_2284));
    if (groups & Humidifier)
        add(Txt::Humidifier, getHumidifierString());
    if (groups & Circuit)
        add(Txt::PatientCircuit, GetCalibString());
    if (groups & HcPlus)
        add(Txt::HalcyComfort, GetHCPlusString());
    if (groups & AutoStart)
        add(Txt::PressoStart, text(GetAutoOn() ? Txt::EnablingAutoONMode : Txt::DisablingAutoONMode));
    if (groups & PressureUnitGroup)
        add(Txt::PressureUnit, GetPressureUnit() == CPAP_PRESSURE_UNIT::CmH2O ? text(Txt::CmH2O)
                               : GetPressureUnit() == CPAP_PRESSURE_UNIT::HPa ? text(Txt::HPa)
                                                                              : QStringLiteral("???"));
    if (groups & Brightness)
        add(Txt::DisplayBrightness, QString::number(GetLCDContrast()));
    if (groups & HeatedTubeGroup)
        add(Txt::HeatedTube, QString::number(GetHeatedTubeLevel()));
    if (groups & MaskLeakGroup)
        add(Txt::TheoriticalMaskLeak, GetTheoreticalMaskLeakStringLPM());
    if (groups & PatientLock)
        lines.push_back(text(Txt::EditableByThePatient) +
                        (IsLockON() ? g_LabelSeparator + text(Txt::No_2332) : QString()));
    return static_cast<int>(lines.size() - before);
}

std::vector<QString> CKestoAutoSettings::prescriptionChanges(const CKestoBaseSettings *former,
                                                             std::uint32_t groups) const
{
    constexpr int comfortOn = 0x10;
    const auto *known = dynamic_cast<const CKestoAutoSettings *>(former);
    CKestoAutoSettings before = known ? *known : *this;
    before.m_values.modeWord = known ? known->lastAutomaticMode() : 0;
    before.m_values.calibration &= ~comfortOn; // only the level counts
    before.SetPressureUnit(GetPressureUnit()); // a pressure is no other one for being told in another unit
    const Txt mode = IsModeBilevel() ? Txt::BPAP : GetModeAutoCPAP() != 0 ? Txt::APAP : Txt::CPAP;
    const std::vector<QString> was = before.wholePrescription(groups, mode);
    std::vector<QString> lines = wholePrescription(groups, mode);
    std::erase_if(lines, [&](const QString &line) { return std::ranges::count(was, line) != 0; });
    return lines;
}

std::vector<QString> CKestoAutoSettings::wholePrescription(std::uint32_t groups, Txt modeInForce) const
{
    std::vector<QString> lines;
    const auto add = [&](Txt mode, const QString &label, const QString &value) {
        const bool isInForce = mode == Txt{} || mode == modeInForce;
        lines.push_back(label + g_LabelSeparator + value + (isInForce ? "" : " (" + text(mode) + ')'));
    };
    const auto addPressure = [&](Txt mode, Txt label, double tenths) {
        add(mode, text(label), FormatPressure(tenths, true));
    };
    if (IsBilevel() && groups & Pressures) {
        addPressure(Txt::CPAP, Txt::PrescribedPressure, GetPairoConsPressure());
        for (const auto &[label, value] : bpapStrings(IsBilevelST()))
            add(Txt::BPAP, label, value);
        addPressure(Txt{}, Txt::RampPressure, GetPairoComfortPressure());
    }
    if (IsCPAP() && groups & Pressures) {
        if (GetModeAutoCPAP() != 0)
            for (const auto &detector : detectors)
                add(Txt{}, text(detector.caption),
                    enabledText(detectorsAtWork(GetModeAutoCPAP()) & detector.bit));
        addPressure(Txt::CPAP, Txt::PrescribedPressure, GetConsPressure());
        addPressure(Txt::APAP, Txt::MinPressure, GetMinPressure());
        addPressure(Txt::APAP, Txt::MaxPressure, GetMaxPressure());
        addPressure(Txt{}, Txt::RampPressure, GetComfortPressure());
    }
    if (IsCPAP() && groups & AdvancedAuto) {
        add(Txt::APAP, text(Txt::PressureDecrease), decreaseText(*this));
        addPressure(Txt::APAP, Txt::MaxPressureForCommandOnApnoea, GetPresMaxCmdPause());
    }
    if (IsCPAP() && groups & HcPlus && IsHCPlusPossible() && !IsHCPlusOn()) // the patient may switch it on
        add(Txt{}, text(Txt::HalcyComfort), comfortLevelText(*this));
    return lines;
}

void CKestoAutoSettings::GetSettingsLabel(QString &out, const QString &separator) const
{
    QStringList labels{text(Txt::Mode), text(Txt::PrescribedPressure)};
    if (IsNuvoAuto())
        labels << text(Txt::MinPressure) << text(Txt::MaxPressure);
    labels << text(Txt::Ramp) << text(Txt::RampTime) << text(Txt::RampPressure) << text(Txt::HalcyComfort);
    out = labels.join(separator);
}

void CKestoAutoSettings::GetSettingsValue(QString &out, const QString &separator) const
{
    // One cell for each label. Bilevel devices keep their prescription in the block.
    const QString none = QStringLiteral("-");
    const bool findsPressure = IsNuvoAuto() && GetModeAutoCPAP() != 0;
    const int pressure = IsBilevel() ? GetPairoConsPressure() : GetConsPressure();
    const unsigned rampTime = IsBilevel() ? static_cast<unsigned>(GetPairoRampTime()) : GetRampTime();
    const unsigned rampStart =
        IsBilevel() ? static_cast<unsigned>(GetPairoComfortPressure()) : GetComfortPressure();

    QStringList values{GetPilotModeString()};
    if (IsModeBilevel())
        values << plainPressure(GetEPAP()) + " / " + plainPressure(GetIPAP());
    else
        values << (findsPressure ? none : plainPressure(pressure));
    if (findsPressure)
        values << plainPressure(GetMinPressure()) << plainPressure(GetMaxPressure());
    else if (IsNuvoAuto())
        values << none << none;
    values << GetRampTitleString();
    values << (IsAutoRampActivated() ? QString() : formatText(QStringLiteral("%umin"), rampTime));
    values << plainPressure(rampStart) << GetHCPlusString();
    out = values.join(separator);
}

QString CKestoAutoSettings::GetPilotModeString() const
{
    if (!IsBilevel()) {
        if (GetModeAutoCPAP() == 0)
            return text(Txt::CPAP);
        return text(Txt::APAP) +
               (GetModeAutoCPAP() & flowLimitationCommand ? '+' + text(Txt::FlowLimitationShort) : QString());
    }
    if (!(GetEnableDisableFlag() & stPAIRO_SETTINGS::bpapMode))
        return text(Txt::CPAP);
    const bool timed = IsBilevelST() && GetBackupFrequency() != 0;
    return text(Txt::BPAP) + (timed ? ' ' + text(Txt::SpontaneousTimedShort) : QString());
}

QString CKestoAutoSettings::GetCalibString() const
{
    if (IsCalibSpecif())
        return text(Txt::CircuitSelect) + g_LabelSeparator +
               text(IsCalibSpecifDefined() ? Txt::Configured : Txt::NotConfigured);
    return text(IsCalibTube15mm() ? Txt::Tube15mm : Txt::Tube22mm);
}

QString CKestoAutoSettings::GetHCPlusString() const
{
    const QString possible = enabledText(IsHCPlusPossible());
    if (!IsHCPlusOn())
        return possible + formatText(QStringLiteral(" / %s %s"), text(Txt::Patient), text(Txt::OFF));
    return possible + " /" + comfortLevelText(*this);
}

QString CKestoAutoSettings::getHeatedTubeString() const
{
    if (GetHeatedTubeLevel() == 0)
        return text(Txt::OFF);
    return GetHeatedTubeLevel() == 6 ? text(Txt::Automatic) : QString::number(GetHeatedTubeLevel());
}

QString CKestoAutoSettings::GetTheoreticalMaskLeakStringLPM() const
{
    const int code = GetTheoreticalMaskLeakCode();
    if (code < 0 || code >= std::ssize(maskTypes))
        return {};
    return formatText(QStringLiteral("%s: %d %s"), text(maskTypes[static_cast<std::size_t>(code)]),
                      GetTheoreticalMaskLeakValue(), text(Txt::LitresPerMinute));
}

QString CKestoAutoSettings::GetRampTitleString() const
{
    return text(IsAutoRampActivated() ? Txt::AutoRamp : Txt::TimedRamp);
}

QString CKestoAutoSettings::GetRampeString() const
{
    if (GetMaxRampTime() == 0 || (!IsAutoRampActivated() && GetRampTime() == 0))
        return text(Txt::Disabled);
    if (IsAutoRampActivated())
        return formatText(QStringLiteral("%u min"), GetMaxRampTime());
    return formatText(QStringLiteral(" %u min (MAX %u min)"), GetRampTime(), GetMaxRampTime());
}

QString CKestoAutoSettings::GetBackupFrequencyString(bool withUnit) const
{
    return withUnitIf(withUnit, GetBackupFrequency() / 10, Txt::Bpm);
}

QString CKestoAutoSettings::GetIERatioString(int code)
{
    const auto found = std::ranges::find(ratios, code, &RatioText::code);
    return QString::fromLatin1(found == ratios.end() ? "-/-.- (--%)" : found->text);
}

QString CKestoAutoSettings::GetRiseTimeString() const
{
    return QString::number(GetRiseTime());
}

QString CKestoAutoSettings::GetRespiratoryThresholdString(int value)
{
    return QString::number(value);
}

QString CKestoAutoSettings::GetPairoRampString(bool withUnit) const
{
    return withUnitIf(withUnit, GetPairoRampTime(), Txt::Min_2284);
}

QString CKestoAutoSettings::GetMaxPressureWithPMaxCmdOnAPnea() const
{
    const QString maximum = FormatPressure(GetMaxPressure(), true);
    if (GetPresMaxCmdPause() >= GetMaxPressure())
        return maximum;
    return maximum + '(' + text(Txt::Apnoea) + '/' + FormatPressure(GetPresMaxCmdPause(), true) + ')';
}

std::vector<std::pair<QString, QString>> CKestoAutoSettings::bpapStrings(bool withBackup) const
{
    std::vector<std::pair<QString, QString>> rows;
    const auto add = [&](Txt label, const QString &value, const char *mark) {
        rows.emplace_back(text(label) + mark, value);
    };
    add(Txt::EPAP, FormatPressure(GetEPAP(), true), sEPAP);
    add(Txt::IPAP, FormatPressure(GetIPAP(), true), sIPAP);
    if (withBackup) {
        add(Txt::BackupFrequency, GetBackupFrequencyString(true), sR_R);
        add(Txt::IERatio, GetIERatioString(GetIERatio()), sR_IE);
    }
    add(Txt::PressureRiseTime, GetRiseTimeString(), sRT);
    add(Txt::InspiratorySensitivity, GetRespiratoryThresholdString(GetPairoSensibiliteInspi()), sSI);
    add(Txt::ExpiratorySensitivity, GetRespiratoryThresholdString(GetPairoSensibiliteExpi()), sSE);
    return rows;
}

std::vector<std::pair<QString, QString>> CKestoAutoSettings::bilevelPrescriptionStrings() const
{
    constexpr int longestRamp = 45;
    std::vector<std::pair<QString, QString>> rows;
    const auto add = [&](Txt label, const QString &value) { rows.emplace_back(text(label), value); };
    if (IsModeBilevel()) {
        rows = bpapStrings(IsBilevelST() && GetBackupFrequency() != 0);
        rows.emplace(rows.begin(), text(Txt::Mode), GetPilotModeString());
    } else {
        add(Txt::Mode, text(Txt::CPAP));
        add(Txt::PrescribedPressure, FormatPressure(GetPairoConsPressure(), true));
    }
    if (IsPairoRampOn() && GetPairoRampTime() <= longestRamp) {
        add(Txt::RampTime, GetPairoRampString(true));
        add(Txt::RampPressure, FormatPressure(GetPairoComfortPressure(), true));
    } else {
        add(Txt::Ramp, text(Txt::Disabled));
    }
    return rows;
}

std::vector<std::pair<QString, QString>> CKestoAutoSettings::GetBilevelSettingsStrings() const
{
    auto rows = bilevelPrescriptionStrings();
    rows.emplace_back(text(Txt::PatientCircuit), GetCalibString());
    rows.emplace_back(text(Txt::TheoriticalMaskLeak), GetTheoreticalMaskLeakStringLPM());
    rows.emplace_back(text(Txt::Humidifier),
                      IsHumidifierPCB() ? text(Txt::Level) + ' ' + QString::number(GetHumidifierLevel())
                                        : text(Txt::Missing));
    rows.emplace_back(text(Txt::HeatedTube), text(GetHeatedTubePlugged() ? Txt::Present : Txt::Missing));
    return rows;
}

std::vector<std::pair<QString, QString>> CKestoAutoSettings::recordedBilevelSettingsStrings() const
{
    auto rows = GetBilevelSettingsStrings();
    for (auto &[label, value] : rows)
        if (label == text(Txt::Humidifier) || label == text(Txt::HeatedTube))
            value = g_NoValueText;
    return rows;
}

QString CKestoAutoSettings::PreprogBilevelModeString() const
{
    const QString label = text(Txt::Mode) + g_LabelSeparator;
    if (!IsModeBilevel())
        return label + text(Txt::CPAP);
    return label + text(Txt::BPAP) +
           inBrackets(Txt::InspiratorySensitivity, QString::number(GetPairoSensibiliteInspi())) +
           inBrackets(Txt::ExpiratorySensitivity, QString::number(GetPairoSensibiliteExpi())) +
           (IsBilevelST() ? inBrackets(Txt::BackupFrequency, GetBackupFrequencyString(true)) : QString());
}

QString CKestoAutoSettings::PreprogBilevelPconsString() const
{
    if (!IsModeBilevel())
        return text(Txt::PrescribedPressure) + "= " + FormatPressure(GetPairoConsPressure(), true);
    return inBrackets(Txt::EPAP, FormatPressure(GetEPAP(), true)) +
           inBrackets(Txt::IPAP, FormatPressure(GetIPAP(), true)) +
           inBrackets(Txt::PressureRiseTime, GetRiseTimeString()) +
           (IsBilevelST() ? inBrackets(Txt::IERatio, GetIERatioString(GetIERatio())) : QString());
}

QString CKestoAutoSettings::PreprogBilevelRampString() const
{
    return text(Txt::Ramp) + inBrackets(Txt::RampTime, GetPairoRampString(true)) +
           inBrackets(Txt::RampPressure, FormatPressure(GetPairoComfortPressure(), true));
}
