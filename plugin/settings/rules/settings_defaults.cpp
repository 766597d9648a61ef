#include "plugin/settings/rules/settings_edit.h"

#include "common/foundation/texts/notifier.h"

// What the button "Default" does. It takes values one by one: the record's identity, dates and states stay.

void SettingsEdit::restoreDefaults()
{
    const bool bilevel = m_record.IsBilevel();
    if (bilevel && !restoreBilevelPrescription()) {
        Notifier::current().tell(text(Txt::BadDeviceSettings));
        return;
    }
    if (!bilevel && programs(Group::Pressures))
        restoreAutoPressures();
    if (!bilevel && programs(Group::HcPlus))
        storeComfort({}, false);
    if (bilevel || programs(Group::Humidifier))
        restoreHumidifier();
    if (bilevel || programs(Group::Circuit))
        restoreCircuit();

    setPressoStart(m_defaults.GetAutoOn());
    setUnit(m_defaults.GetPressureUnit());
    setLocked(m_defaults.IsLockON());
    m_record.SetTheoreticalMaskLeak(m_defaults.GetTheoreticalMaskLeak());
    settleMaskLeak();
    store(Value::HeatedTube, m_defaults.GetHeatedTubeLevel());
    settle(Value::HeatedTube);
    store(Value::Brightness, m_defaults.GetLCDContrast());
    settle(Value::Brightness);
}

void SettingsEdit::restoreAutoPressures()
{
    m_pressureStep = fineStep;
    m_record.SetLimMiniPressure(m_defaults.GetLimMiniPressure());
    m_record.SetLimMaxiPressure(m_defaults.GetLimMaxiPressure());
    m_record.SetModeAutoCPAP(m_defaults.GetModeAutoCPAP(), false);
    m_record.SetAutoCPAPMemory(m_defaults.GetAutoCPAPMemory(), false);
    m_automaticWord = m_record.GetAutoCPAPMemory();
    m_record.SetConsPressure(m_defaults.GetConsPressure());
    m_record.SetMinPressure(m_defaults.GetMinPressure());
    m_record.SetMaxPressure(m_defaults.GetMaxPressure());
    m_record.SetComfortPressure(m_defaults.GetComfortPressure());
    settlePressures();

    m_record.SetAutoRampActivated(m_defaults.IsAutoRampActivated());
    m_record.SetMaxRampTime(m_defaults.GetMaxRampTime());
    m_record.SetRampTime(m_defaults.GetRampTime());
    settleRamp();

    setDecreaseSlow((m_defaults.GetEnableDisableFlag() & CKestoAutoSettings::slowDecrease) != 0);
    m_record.SetPresMaxCmdPause(m_defaults.GetPresMaxCmdPause());
    settle(Value::ApnoeaLimit);
}

bool SettingsEdit::restoreBilevelPrescription()
{
    QByteArray prescription;
    if (!m_defaults.Get_PreprogBilevelConfig(prescription))
        return false;
    const int frequency = value(Value::Frequency);
    if (!m_record.Set_FromPreprogBilevelConfig(prescription, 0))
        return false;
    m_lastFrequency = frequency;
    settlePressures();
    settleRamp();
    return true;
}

void SettingsEdit::restoreHumidifier()
{
    constexpr std::uint8_t flagsAsTheyAre = 255;
    m_record.SetHumidifierSetting(m_defaults.GetHumidifierSetting(), flagsAsTheyAre);
    settle(Value::Humidifier);
}

void SettingsEdit::restoreCircuit()
{
    m_record.SetCalibTube15mm(m_defaults.IsCalibTube15mm());
    m_record.SetCalibSpecif(m_defaults.IsCalibSpecif());
}
