#include "plugin/settings/rules/settings_edit.h"

#include <algorithm>
#include <array>

// What is chosen from a list, switched or ticked: ramp, HC+, expert values, circuit, mask, groups of a card.

namespace
{

using Settings = CKestoAutoSettings;

constexpr std::array<int, SettingsEdit::maskTypes> presetLeaks{0, 30, 36, 42};

constexpr std::array editedGroups{
    Settings::Pressures,     Settings::HcPlus,      Settings::Circuit,     Settings::PressureUnitGroup,
    Settings::Brightness,    Settings::AutoStart,   Settings::Humidifier,  Settings::HeatedTubeGroup,
    Settings::MaskLeakGroup, Settings::PatientLock, Settings::AdvancedAuto};

int withBit(int word, int bit, bool on)
{
    return on ? word | bit : word & ~bit;
}

/// The entry of a ramp list at or below that time.
int rampEntry(int minutes, int limit)
{
    return std::clamp(minutes, 0, limit) / SettingsEdit::rampStep * SettingsEdit::rampStep;
}

} // namespace

int SettingsEdit::storedRampLimit() const
{
    return m_record.IsBilevel() ? m_record.GetPairoMaxRampTime()
                                : static_cast<int>(m_record.GetMaxRampTime());
}

int SettingsEdit::storedRampTime() const
{
    return m_record.IsBilevel() ? m_record.GetPairoRampTime() : static_cast<int>(m_record.GetRampTime());
}

int SettingsEdit::rampLimit() const
{
    if (!m_record.IsBilevel() && m_record.IsAutoRampActivated())
        return autoRamp;
    return rampEntry(storedRampLimit(), longestRamp);
}

int SettingsEdit::rampTime() const
{
    if (rampLimit() == autoRamp)
        return storedRampLimit() != 0 ? longestRamp : 0;
    return rampEntry(storedRampTime(), rampLimit());
}

void SettingsEdit::setRampLimit(int limit)
{
    if (limit != autoRamp || m_record.IsBilevel())
        limit = rampEntry(limit, longestRamp);
    if (limit != rampLimit())
        storeRamp(limit, limit == autoRamp ? longestRamp : limit);
}

void SettingsEdit::setRampTime(int minutes)
{
    if (rampLimit() == autoRamp)
        minutes = minutes > 0 ? longestRamp : 0;
    else
        minutes = rampEntry(minutes, rampLimit());
    if (minutes != rampTime())
        storeRamp(rampLimit(), minutes);
}

void SettingsEdit::storeRamp(int limit, int time)
{
    if (m_record.IsBilevel()) {
        m_record.SetPairoMaxRampTime(limit);
        m_record.SetPairoRampTime(time);
        return;
    }
    m_record.SetAutoRampActivated(limit == autoRamp);
    m_record.SetMaxRampTime(static_cast<std::uint32_t>(limit == autoRamp ? time : limit));
    m_record.SetRampTime(static_cast<std::uint32_t>(time));
    dropComfortWithoutRamp();
}

void SettingsEdit::settleRamp()
{
    storeRamp(rampLimit(), rampTime());
}

bool SettingsEdit::hasComfortDuringRamp() const
{
    return !m_record.IsBilevel() && m_record.IsHCPlusPossible() && m_record.IsHCTimeRamp();
}

bool SettingsEdit::offersComfortDuringRamp() const
{
    return storedRampLimit() != 0 && (programs(Settings::Pressures) || m_cameWithComfortDuringRamp);
}

void SettingsEdit::dropComfortWithoutRamp()
{
    if (hasComfortDuringRamp() && !offersComfortDuringRamp())
        storeComfort({}, false);
}

SettingsEdit::Comfort SettingsEdit::comfort() const
{
    if (!m_record.IsHCPlusPossible() || (m_record.IsHCTimeRamp() && !offersComfortDuringRamp()))
        return {};
    return {m_record.IsHCTimeRamp() ? Comfort::DuringRamp : Comfort::EntireSession,
            std::clamp(m_record.GetHCPlusLevel(), 0, comfortLevels - 1)};
}

bool SettingsEdit::isComfortOn() const
{
    return comfort().when != Comfort::Never && m_record.IsHCPlusOn();
}

void SettingsEdit::setComfort(Comfort wanted)
{
    wanted.level = wanted.when == Comfort::Never ? 0 : std::clamp(wanted.level, 0, comfortLevels - 1);
    if (wanted != comfort() && (wanted.when != Comfort::DuringRamp || offersComfortDuringRamp()))
        storeComfort(wanted, true);
}

void SettingsEdit::setComfortOn(bool on)
{
    if (comfort().when != Comfort::Never && on != isComfortOn())
        storeComfort(comfort(), on);
}

void SettingsEdit::storeComfort(Comfort choice, bool on)
{
    if (!m_record.IsBilevel())
        m_record.SetHCPlusConfig(choice.when, on, choice.level);
}

bool SettingsEdit::isDecreaseSlow() const
{
    return (m_record.GetEnableDisableFlag() & Settings::slowDecrease) != 0;
}

void SettingsEdit::setDecreaseSlow(bool slow)
{
    if (m_record.IsBilevel() || slow == isDecreaseSlow()) // there the bit is the mode
        return;
    m_record.SetEnableDisableFlag(withBit(m_record.GetEnableDisableFlag(), Settings::slowDecrease, slow));
    settle(Value::ApnoeaLimit);
}

bool SettingsEdit::followsFlowLimitation() const
{
    return (m_record.GetModeAutoCPAP() & Settings::flowLimitationCommand) != 0;
}

void SettingsEdit::setFollowsFlowLimitation(bool on)
{
    const int word = withBit(m_record.GetModeAutoCPAP(), Settings::flowLimitationCommand, on);
    if (mode() != Mode::Automatic || on == followsFlowLimitation() || word == 0)
        return;
    m_record.SetModeAutoCPAP(word, false);
    settle(Value::ApnoeaLimit);
}

SettingsEdit::Circuit SettingsEdit::circuit() const
{
    if (m_record.IsCalibSpecif())
        return Circuit::Specific;
    return m_record.IsCalibTube15mm() ? Circuit::Tube15mm : Circuit::Tube22mm;
}

void SettingsEdit::setCircuit(Circuit wanted)
{
    if (wanted == circuit() || wanted == Circuit::Specific)
        return;
    m_record.SetCalibSpecif(false);
    m_record.SetCalibTube15mm(wanted == Circuit::Tube15mm);
}

int SettingsEdit::maskType() const
{
    const int code = m_record.GetTheoreticalMaskLeakCode();
    return code > 0 && code < maskTypes ? code : 0;
}

void SettingsEdit::setMaskType(int type)
{
    if (type == maskType())
        return;
    m_record.SetTheoreticalMaskLeak(type, stored(Value::MaskLeak));
    settleMaskLeak();
}

void SettingsEdit::setLeakOfChosenMask(int litresPerMinute)
{
    setMaskType(0);
    set(Value::MaskLeak, litresPerMinute);
}

void SettingsEdit::settleMaskLeak()
{
    if (maskType() == 0)
        settle(Value::MaskLeak);
    else
        store(Value::MaskLeak, presetLeaks.at(static_cast<std::size_t>(maskType())));
}

bool SettingsEdit::offersHumidifier() const
{
    return m_record.IsHumidifierPCB() || offersAllAccessories();
}

bool SettingsEdit::offersHeatedTube() const
{
    return m_record.GetHeatedTubePlugged() || offersAllAccessories();
}

void SettingsEdit::setLocked(bool locked)
{
    if (locked != m_record.IsLockON())
        m_record.setLockON(locked);
}

void SettingsEdit::takeTicks(std::uint16_t mask)
{
    for (const Group group : editedGroups)
        if (mask & group)
            m_ticks |= group;
    if (m_record.IsBilevel())
        m_ticks &= ~(Settings::HcPlus | Settings::AdvancedAuto);
    // What a ticked group shows is what gets programmed. The expert values are not shown yet.
    for (const Group group : editedGroups)
        if (isTicked(group) && group != Settings::AdvancedAuto)
            settleGroup(group);
}

void SettingsEdit::setTicked(Group group, bool ticked)
{
    const bool isAutoOnly = group == Settings::HcPlus || group == Settings::AdvancedAuto;
    if (!isForCard() || ticked == isTicked(group) || (isAutoOnly && m_record.IsBilevel()))
        return;
    m_ticks ^= group;
    if (ticked)
        settleGroup(group);
    else if (group == Settings::Pressures)
        dropComfortWithoutRamp();
}

void SettingsEdit::settleGroup(Group group)
{
    switch (group) {
    case Settings::Pressures:
        settlePressures();
        return settleRamp();
    case Settings::HcPlus:
        return storeComfort(comfort(), isComfortOn());
    case Settings::AdvancedAuto:
        return settle(Value::ApnoeaLimit);
    case Settings::Brightness:
        return settle(Value::Brightness);
    case Settings::MaskLeakGroup:
        return settleMaskLeak();
    case Settings::Humidifier:
        m_record.SetHumidifierPCBDetected(offersHumidifier());
        return settle(Value::Humidifier);
    case Settings::HeatedTubeGroup:
        m_record.SetHeatedTubePlugged(offersHeatedTube());
        return settle(Value::HeatedTube);
    default:
        return; // switches have no range
    }
}

void SettingsEdit::writeTicks(CDeviceSDcard &card) const
{
    for (const Group group : editedGroups) {
        if (isTicked(group))
            card.SetMask(static_cast<std::uint16_t>(group));
        else
            card.ClearMask(static_cast<std::uint16_t>(group));
    }
    // At a fixed pressure neither the page nor the confirmation shows the expert values.
    if (mode() != Mode::Automatic)
        card.ClearMask(Settings::AdvancedAuto);
}
