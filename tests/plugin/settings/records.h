#pragma once

#include "common/foundation/files/profile_file.h"
#include "plugin/device/settings/card_file.h"
#include "plugin/settings/rules/settings_edit.h"

#include <array>

using Settings = CKestoAutoSettings;
using Value = SettingsEdit::Value;

inline constexpr std::array allTypes{DeviceType::Auto2700, DeviceType::Auto2730, DeviceType::Bilevel2710,
                                     DeviceType::Bilevel2720};

/// A prescription in which everything is in range and on a step, and no two pressures are equal.
inline Settings prescribed(DeviceType type)
{
    Settings record(type);
    record.SetSerialNumber("SN-4711");
    record.SetPatientReference("R0000123");
    record.SetDate({2024, 3, 1, 22, 30, 0});
    record.SetConfigDateTime({2024, 3, 2, 8, 15, 0});
    record.SetTheoreticalMaskLeak(2, 36);
    record.SetHumidifierPCBDetected(true);
    record.SetHumidifierLevel(4);
    record.SetHeatedTubePlugged(true);
    record.SetHeatedTubeLevel(3);
    record.SetLCDContrast(7);
    if (record.IsBilevel()) {
        record.SetPairoModeBilevel();
        record.SetPairoConsPressure(90);
        record.SetEPAP(70);
        record.SetIPAP(140);
        record.SetPairoComfortPressure(50);
        record.SetPairoMaxRampTime(30);
        record.SetPairoRampTime(20);
        record.SetBackupFrequency(record.IsBilevelST() ? 120 : 0);
        return record;
    }
    record.SetConsPressure(90);
    record.SetMinPressure(70);
    record.SetMaxPressure(140);
    record.SetComfortPressure(50);
    record.SetAutoRampActivated(false);
    record.SetMaxRampTime(30);
    record.SetRampTime(20);
    record.SetHCPlusConfig(2, true, 1);
    return record;
}

/// What all encoders make of the record, and its dates.
inline QByteArray bytesOf(Settings record)
{
    QByteArray bytes, bilevel;
    const std::array fits{record.Get(bytes),
                          record.GetUserSettings(bytes),
                          record.GetAdvancedSettings(bytes, bytes, bytes),
                          record.GetProgrammedSet(1, bytes, bytes),
                          record.GetCardSettings(0xFFFF, bytes),
                          record.Get_PreprogBilevelConfig(bilevel)};
    for (const bool fit : fits)
        bytes += fit ? '+' : '-';
    return (bytes + bilevel).toHex() + record.GetSettingsStringFromProtocole() +
           record.GetDate().FormatDateTime(true).toUtf8();
}

inline bool isSame(const Settings &one, const Settings &other)
{
    return one == other && bytesOf(one) == bytesOf(other);
}

inline void useStep(int step)
{
    appProfile().setNumber("Settings", "Increment", step);
}
