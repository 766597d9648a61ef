#include "plugin/device/settings/settings_record.h"

#include <QStringList>

#include <gtest/gtest.h>

#include <functional>

namespace
{

using Settings = CKestoAutoSettings;

Settings storedAndLoaded(Settings settings, Settings into = Settings())
{
    Archive out = Archive::writing("x.kv2");
    settings.Serialize(out);
    Archive in = Archive::reading(out.bytes(), "x.kv2");
    into.Serialize(in);
    EXPECT_EQ(in.bytesLeft(), 0);
    return into;
}

QStringList mainSettings(const Settings &settings, std::uint32_t groups)
{
    std::vector<QString> lines{"before"};
    const int added = settings.GetMainSettings(lines, groups);
    EXPECT_EQ(added, std::ssize(lines) - 1);
    return {lines.begin() + 1, lines.end()};
}

} // namespace

TEST(SettingsRecord, ANewTypeStartsFromItsDefaults)
{
    for (const DeviceType type : {DeviceType::Auto2700, DeviceType::Auto2730, DeviceType::Bilevel2710}) {
        Settings s(DeviceType::Bilevel2720);
        s.SetIPAP(90);
        s.SetPairoModeCPAP();
        s.SetCalibSpecif(true);
        s.SetConsPressure(120);
        s.SetTpsPause(77);
        s.SetClientNumber("4711");
        s.ChangeDeviceType(type);
        EXPECT_TRUE(s == Settings(type));
        EXPECT_EQ(s.GetModeAutoCPAP(), type == DeviceType::Auto2700 ? 60 : 0);
        EXPECT_EQ(s.GetConsPressure(), 80);
        EXPECT_EQ(s.GetHeatedTubeLevel(), 6);
        EXPECT_FALSE(s.GetAutoOn());
    }
}

TEST(SettingsRecord, ModeBitsAreExchangedOnlyForTheDevice)
{
    Settings s;
    s.SetModeAutoCPAP(0x44, true);
    EXPECT_EQ(s.GetModeAutoCPAP(), 0x10);
    s.SetModeAutoCPAP(0x47, false);
    EXPECT_EQ(s.GetModeAutoCPAP(), 0x04);
    s.SetAutoCPAPMemory(0xFF, true);
    EXPECT_EQ(s.GetAutoCPAPMemory(), 0xBC);
    EXPECT_EQ(modeBitsToDevice(0x84), 0x90);
    EXPECT_EQ(modeBitsFromDevice(0x90), 0x84);
}

TEST(SettingsRecord, EqualityAndContent)
{
    struct Case {
        const char *name;
        DeviceType type;
        void (*change)(Settings &);
        bool equal, sameContent;
    };
    constexpr auto automatic = DeviceType::Auto2700, bilevel = DeviceType::Bilevel2710;
    const Case cases[] = {
        {"nothing", automatic, [](Settings &) {}, true, true},
        {"display text", automatic, [](Settings &s) { s.SetLCD("x"); }, true, true},
        {"hour meter", automatic, [](Settings &s) { s.SetTimeCounterHour(1); }, false, true},
        {"parameter", automatic, [](Settings &s) { s.SetDecremFl(1); }, false, true},
        {"brightness", automatic, [](Settings &s) { s.SetLCDContrast(1); }, false, true},
        {"ramp", automatic, [](Settings &s) { s.SetRampTime(1); }, false, false},
        {"lowest pressure", automatic, [](Settings &s) { s.SetMinPressure(60); }, false, false},
        {"automatic ramp", automatic, [](Settings &s) { s.SetEnableDisableFlag(0); }, false, false},
        {"IPAP of an auto-CPAP device", automatic, [](Settings &s) { s.SetIPAP(90); }, false, true},
        {"IPAP", bilevel, [](Settings &s) { s.SetIPAP(90); }, false, false},
        {"heated tube of a bilevel device", bilevel, [](Settings &s) { s.SetHeatedTubeLevel(1); }, false,
         true},
    };
    for (const Case &one : cases) {
        SCOPED_TRACE(one.name);
        const Settings first(one.type);
        Settings second = first;
        one.change(second);
        EXPECT_EQ(first == second, one.equal);
        EXPECT_EQ(first.IsContentEqual(second), one.sameContent);
        Settings copy;
        copy.Assign(second);
        EXPECT_TRUE(copy == second);
    }
}

TEST(SettingsRecord, ComfortFunction)
{
    Settings s;
    s.SetHCPlusConfig(1, true, 2);
    EXPECT_EQ(s.GetCalibrationFlag(), 0xB9);
    EXPECT_EQ(s.GetStateHC(), 1);
    s.SetHCPlusConfig(2, true, 0);
    EXPECT_EQ(s.GetCalibrationFlag(), 0x19);
    EXPECT_EQ(s.GetStateHC(), 2);
    s.SetHCPlusConfig(0, true, 1);
    EXPECT_EQ(s.GetCalibrationFlag(), 0x41);
    EXPECT_EQ(s.GetStateHC(), 0);
}

TEST(SettingsRecord, InspirationBoundsRatioAndRise)
{
    struct Case {
        int frequency, ratio, bound;
    };
    for (const auto &[frequency, ratio, bound] : {Case{0, 100, 100}, Case{100, 105, 110}, Case{100, 120, 120},
                                                  Case{200, 100, 105}, Case{40, 105, 140}}) {
        Settings s(DeviceType::Bilevel2720);
        s.SetBackupFrequency(frequency);
        EXPECT_EQ(s.CheckIERatioBound(ratio), bound) << frequency;
    }

    Settings s(DeviceType::Bilevel2720);
    EXPECT_TRUE(s.CheckSlope()); // 0.4 s in 2 s
    s.SetBackupFrequency(250);
    s.SetIERatio(140);
    s.SetEPAP(40);
    s.SetIPAP(200);
    s.SetRiseTime(1);
    EXPECT_TRUE(s.CheckSlope()); // 0.32 s in 0.48 s
    s.SetRiseTime(3);
    EXPECT_FALSE(s.CheckSlope()); // 0.64 s
}

TEST(SettingsRecord, StoredFormOfBothFamilies)
{
    Settings automatic(DeviceType::Auto2730);
    automatic.SetClientNumber("4711");
    automatic.SetMinPressure(50);
    automatic.SetMaxPressure(160);
    automatic.SetPresMaxCmdPause(120);
    automatic.SetMaxCmdOnSnoring(9);
    automatic.SetEnableDisableFlag(0x03);
    automatic.SetHumidifierPCBDetected(true);
    automatic.SetHeatedTubePlugged(true);
    automatic.SetCalibrationFlag(0x99);
    automatic.SetConfigDateTime(CMyOleDateTime(2025, 1, 2, 3, 4, 0));
    EXPECT_TRUE(storedAndLoaded(automatic) == automatic);
    EXPECT_EQ(storedAndLoaded(automatic).GetConfigDateTime(), automatic.GetConfigDateTime());

    // The mask is not stored: the one of the loading record stays.
    Settings into;
    into.SetTheoreticalMaskLeak(3, 12);
    automatic.SetTheoreticalMaskLeak(1, 30);
    EXPECT_EQ(storedAndLoaded(automatic, into).GetTheoreticalMaskLeak(), 3 * 64 + 12);

    Settings bilevel(DeviceType::Bilevel2710);
    bilevel.SetIPAP(180);
    bilevel.SetPairoModeCPAP();
    bilevel.SetTheoreticalMaskLeak(1, 30);
    bilevel.SetCalibrationFlag(0x99);
    bilevel.SetHeatedTubeLevel(3);
    bilevel.SetFlowLimit(8);
    EXPECT_TRUE(storedAndLoaded(bilevel, Settings(DeviceType::Bilevel2710)) == bilevel);

    // A group of the block with another length would be written past its place.
    Archive out = Archive::writing("x.kv2");
    bilevel.Serialize(out);
    QByteArray damaged = out.bytes();
    const qsizetype group = damaged.indexOf(QByteArray("\x0E\0\0\0\x50\x5E", 6));
    ASSERT_GT(group, 0);
    damaged[group] = 60;
    Archive in = Archive::reading(damaged, "x.kv2");
    Settings loaded;
    EXPECT_THROW(loaded.Serialize(in), ArchiveError);
}

TEST(SettingsRecord, OrderOfTheStoredAutoPrescription)
{
    Settings s;
    s.SetTimeCounterMinute(0x11);
    s.SetConsPressure(0x12);
    s.SetMaxPressure(0x13);
    s.SetMinPressure(0x14);
    s.SetModeAutoCPAP(0x18, false);
    s.SetAutoCPAPMemory(0x1C, false);
    s.SetLimMiniPressure(0x21);
    s.SetLimMaxiPressure(0x22);
    s.SetEnableDisableFlag(0x24);
    s.SetIncrePause(0x31);
    s.SetIncreRonfl(0x32);
    s.SetPresMaxCmdPause(0x33);
    s.SetIncremRonflHyp(0x34);
    s.SetDecremConsSlow(0x35);
    s.SetMaxCmdOnSnoring(0x36);
    s.SetLanguageDefined(0x37);
    Archive out = Archive::writing("x.kv2");
    s.Serialize(out);
    const auto words = [](std::initializer_list<char> values) {
        QByteArray bytes;
        for (const char value : values)
            bytes.append(value).append(3, '\0');
        return bytes;
    };
    EXPECT_TRUE(
        out.bytes().contains(words({0x11, 0x12, 0x13, 0x14, 0x18, 0x1C, 0x21, 0x22, 0x24, 0x31, 0x32})));
    EXPECT_TRUE(out.bytes().contains(words({0x33, 0x34, 0x35, 0x36, 0x37})));
}

TEST(SettingsRecord, MainSettingsOfAnAutoDevice)
{
    Settings s;
    EXPECT_EQ(mainSettings(s, 0), QStringList());
    EXPECT_EQ(mainSettings(s, Settings::Pressures),
              QStringList({"Mode : A-PAP+FL", "Min. pressure : 4.0 cmH2O", "Max. pressure : 20.0 cmH2O",
                           "Ramp : Auto ramp 45 min", "Ramp pressure : 4.0 cmH2O"}));
    EXPECT_EQ(mainSettings(s, Settings::AdvancedAuto),
              QStringList({"Pressure decrease : slow", "Command on Flow Limitation Run : enabled",
                           "Max. pressure for command on Apnoea : 13.0 cmH2O"}));
    s.SetModeAutoCPAP(0, false);
    s.SetAutoRampActivated(false);
    s.SetRampTime(10);
    EXPECT_EQ(mainSettings(s, Settings::Pressures | Settings::AdvancedAuto),
              QStringList({"Mode : CPAP", "Prescribed pressure : 8.0 cmH2O",
                           "Ramp : Timed ramp  10 min (MAX 45 min)", "Ramp pressure : 4.0 cmH2O"}));
    s.SetRampTime(0);
    EXPECT_EQ(
        mainSettings(s, Settings::Pressures).last(3),
        QStringList({"Ramp : Timed ramp disabled", "Ramp pressure : 4.0 cmH2O", "Max ramp time : 45 min."}));
    EXPECT_EQ(
        mainSettings(s, 0x63B8),
        QStringList({"Humidifier : 2", "Patient circuit : Ø15mm", "Halcy Comfort : disabled / Patient OFF",
                     "Presso Start : Disabling Auto ON Mode", "Pressure unit : cmH2O", "Heated tube : 6",
                     "Theoritical mask leak : Type B: 0 lpm", "Editable by the patient"}));
    s.setLockON(true);
    EXPECT_EQ(mainSettings(s, Settings::PatientLock | Settings::Brightness),
              QStringList({"Display brightness : 5", "Editable by the patient : No"}));
}

TEST(SettingsRecord, BilevelRows)
{
    Settings s(DeviceType::Bilevel2720);
    s.SetHumidifierPCBDetected(true);
    const QStringList prescription{"Mode : BPAP ST",
                                   "EPAP [EXP] : 5.0 cmH2O",
                                   "IPAP [INSP] : 15.0 cmH2O",
                                   "Backup frequency [FRE] : 10 bpm",
                                   "I/E ratio [IE] : 1/2.0 (33%)",
                                   "Pressure rise time [RT] : 3",
                                   "Inspiratory Sensitivity [IT] : 5",
                                   "Expiratory Sensitivity [ET] : 5",
                                   "Ramp : disabled"};
    EXPECT_EQ(mainSettings(s, Settings::Pressures | Settings::AdvancedAuto),
              prescription + QStringList("Max ramp time : 0 min."));
    EXPECT_EQ(mainSettings(s, s.linkGroups()),
              prescription +
                  QStringList({"Max ramp time : 0 min.", "Humidifier : 2", "Patient circuit : Ø15mm",
                               "Presso Start : Disabling Auto ON Mode", "Pressure unit : cmH2O",
                               "Display brightness : 5", "Heated tube : 6",
                               "Theoritical mask leak : Type B: 0 lpm", "Editable by the patient : No"}));
    QStringList rows;
    for (const auto &[label, value] : s.GetBilevelSettingsStrings())
        rows += label + " : " + value;
    EXPECT_EQ(rows,
              prescription + QStringList({"Patient circuit : Ø15mm", "Theoritical mask leak : Type B: 0 lpm",
                                          "Humidifier : Level 2", "Heated tube : missing"}));
    EXPECT_EQ(s.PreprogBilevelModeString(), "Mode : BPAP [ Inspiratory Sensitivity= 5 ] [ Expiratory "
                                            "Sensitivity= 5 ] [ Backup frequency= 10 bpm ]");
    EXPECT_EQ(s.PreprogBilevelPconsString(),
              " [ EPAP= 5.0 cmH2O ] [ IPAP= 15.0 cmH2O ] [ Pressure rise time= 3 ]"
              " [ I/E ratio= 1/2.0 (33%) ]");
    EXPECT_EQ(s.PreprogBilevelRampString(), "Ramp [ Ramp time= 0 min. ] [ Ramp pressure= 4.0 cmH2O ]");

    s.SetPairoModeCPAP();
    s.SetPairoMaxRampTime(45);
    EXPECT_EQ(mainSettings(s, Settings::Pressures).last(3),
              QStringList({"Ramp : disabled", "Ramp pressure : 4.0 cmH2O", "Max ramp time : 45 min."}));
    s.SetPairoRampTime(45);
    EXPECT_EQ(mainSettings(s, Settings::Pressures).first(4),
              QStringList({"Mode : CPAP", "Prescribed pressure : 8.0 cmH2O", "Ramp time : 45 min.",
                           "Ramp pressure : 4.0 cmH2O"}));
    EXPECT_EQ(s.PreprogBilevelModeString(), "Mode : CPAP");
    EXPECT_EQ(s.PreprogBilevelPconsString(), "Prescribed pressure= 8.0 cmH2O");
}

TEST(SettingsRecord, NoChangeOfThePrescriptionGoesUntold)
{
    constexpr auto automatic = DeviceType::Auto2700, bilevel = DeviceType::Bilevel2720;
    const auto inCpap = [](Settings &s) {
        s.IsBilevel() ? s.SetPairoModeCPAP() : s.SetModeAutoCPAP(0, false);
    };
    const auto withoutBackup = [](Settings &s) { s.SetBackupFrequency(0); };
    const auto rampOff = [](Settings &s) {
        s.SetMaxRampTime(0);
        s.SetRampTime(0);
    };
    const struct {
        DeviceType type;
        std::function<void(Settings &)> given, change;
        QStringList told;
    } cases[] = {
        {automatic, {}, [](Settings &s) { s.SetMaxPressure(150); }, {"Max. pressure : 15.0 cmH2O"}},
        {automatic,
         {},
         [](Settings &s) { s.SetConsPressure(90); },
         {"Prescribed pressure : 9.0 cmH2O (CPAP)"}},
        {automatic, inCpap, [](Settings &s) { s.SetMinPressure(50); }, {"Min. pressure : 5.0 cmH2O (A-PAP)"}},
        {automatic,
         inCpap,
         [](Settings &s) { s.SetPresMaxCmdPause(90); },
         {"Max. pressure for command on Apnoea : 9.0 cmH2O (A-PAP)"}},
        {automatic, rampOff, [](Settings &s) { s.SetComfortPressure(60); }, {"Ramp pressure : 6.0 cmH2O"}},
        {automatic,
         [&](Settings &s) {
             rampOff(s);
             s.SetAutoRampActivated(false);
         },
         [](Settings &s) { s.SetComfortPressure(60); },
         {"Ramp pressure : 6.0 cmH2O"}},
        {automatic,
         {},
         [](Settings &s) { s.SetModeAutoCPAP(0x34, false); },
         {"Vibrations acoustiques : disabled"}},
        {automatic,
         inCpap,
         [](Settings &s) { s.SetModeAutoCPAP(0x14, false); },
         {"Mode : A-PAP", "Min. pressure : 4.0 cmH2O", "Max. pressure : 20.0 cmH2O",
          "Pressure decrease : slow", "Command on Flow Limitation Run : disabled",
          "Max. pressure for command on Apnoea : 13.0 cmH2O", "Pause : enabled",
          "Pause+oscillations cardiaques : disabled", "Hypopnée : enabled",
          "Vibrations acoustiques : disabled"}},
        {automatic,
         [](Settings &s) { s.SetHCPlusConfig(2, false, 2); },
         [](Settings &s) { s.SetHCPlusConfig(1, false, 0); },
         {"Halcy Comfort : Level 1"}},
        {bilevel,
         {},
         [](Settings &s) { s.SetPairoConsPressure(90); },
         {"Prescribed pressure : 9.0 cmH2O (CPAP)"}},
        {bilevel, inCpap, [](Settings &s) { s.SetEPAP(60); }, {"EPAP [EXP] : 6.0 cmH2O (BPAP)"}},
        {bilevel, withoutBackup, [](Settings &s) { s.SetIERatio(130); }, {"I/E ratio [IE] : 1/3.0 (25%)"}},
        {bilevel, {}, [](Settings &s) { s.SetPairoComfortPressure(50); }, {"Ramp pressure : 5.0 cmH2O"}},
    };
    for (const auto &[type, given, change, told] : cases) {
        Settings before(type);
        if (given)
            given(before);
        Settings after = before;
        change(after);
        QStringList lines = mainSettings(after, after.linkGroups());
        for (const QString &line : mainSettings(before, before.linkGroups()))
            lines.removeAll(line);
        for (const QString &line : after.prescriptionChanges(&before, after.linkGroups()))
            if (!lines.contains(line))
                lines += line;
        EXPECT_EQ(lines, told) << lines.join('|').toStdString();

        after = before;
        after.SetPressureUnit(CPAP_PRESSURE_UNIT::HPa);
        EXPECT_TRUE(after.prescriptionChanges(&before, ~0U).empty());
    }
}

TEST(SettingsRecord, TextsOfSingleSettings)
{
    struct Case {
        void (*change)(Settings &);
        QString (*text)(const Settings &);
        const char *expected;
        DeviceType type = DeviceType::Auto2700;
    };
    const auto mode = [](const Settings &s) { return s.GetPilotModeString(); };
    const auto comfort = [](const Settings &s) { return s.GetHCPlusString(); };
    const auto circuit = [](const Settings &s) { return s.GetCalibString(); };
    const auto ramp = [](const Settings &s) { return s.GetRampeString(); };
    const auto tube = [](const Settings &s) { return s.getHeatedTubeString(); };
    const auto mask = [](const Settings &s) { return s.GetTheoreticalMaskLeakStringLPM(); };
    const auto maximum = [](const Settings &s) { return s.GetMaxPressureWithPMaxCmdOnAPnea(); };
    const auto values = [](const Settings &s) {
        QString row;
        s.GetSettingsValue(row, ":");
        return row;
    };
    const auto labels = [](const Settings &s) {
        QString row;
        s.GetSettingsLabel(row, ":");
        return row;
    };
    const Case cases[] = {
        {[](Settings &s) { s.SetModeAutoCPAP(0x04, false); }, mode, "A-PAP"},
        {[](Settings &s) { s.SetBackupFrequency(0); }, mode, "BPAP", DeviceType::Bilevel2720},
        {[](Settings &) {}, mode, "BPAP", DeviceType::Bilevel2710},
        {[](Settings &s) { s.SetCalibrationFlag(0x98); }, comfort, "enabled /Level 3(Ramp)"},
        {[](Settings &s) { s.SetCalibrationFlag(0x38); }, comfort, "enabled /Level 1"},
        {[](Settings &s) { s.SetCalibrationFlag(0x08); }, comfort, "enabled / Patient OFF"},
        {[](Settings &s) { s.SetCalibrationFlag(0x02); }, circuit, "circuit select : not configured"},
        {[](Settings &s) { s.SetCalibSpecif(true); }, circuit, "circuit select : configured"},
        {[](Settings &s) { s.SetCalibTube15mm(false); }, circuit, "Ø22mm"},
        {[](Settings &s) { s.SetMaxRampTime(0); }, ramp, "disabled"},
        {[](Settings &s) { s.SetRampTime(0); }, ramp, "45 min"},
        {[](Settings &) {}, tube, "auto"},
        {[](Settings &s) { s.SetHeatedTubeLevel(0); }, tube, "OFF"},
        {[](Settings &s) { s.SetTheoreticalMaskLeak(0, 25); }, mask, "Type --: 25 lpm"},
        {[](Settings &s) { s.SetTheoreticalMaskLeak(256); }, mask, ""},
        {[](Settings &) {}, maximum, "20.0 cmH2O(Apnoea/13.0 cmH2O)"},
        {[](Settings &s) { s.SetMaxPressure(130); }, maximum, "13.0 cmH2O"},
        {[](Settings &) {}, labels,
         "Mode:Prescribed pressure:Min. pressure:Max. pressure:Ramp:Ramp time:Ramp pressure:Halcy Comfort"},
        {[](Settings &) {}, values, "A-PAP+FL:-:4.0:20.0:Auto ramp::4.0:disabled / Patient OFF"},
        {[](Settings &s) { s.SetModeAutoCPAP(0, false); }, values,
         "CPAP:8.0:-:-:Auto ramp::4.0:disabled / Patient OFF"},
        {[](Settings &s) { s.SetAutoRampActivated(false); }, values,
         "CPAP:8.0:Timed ramp:15min:4.0:disabled / Patient OFF", DeviceType::Auto2730},
        {[](Settings &s) {
             s.SetPairoModeCPAP();
             s.SetPairoConsPressure(90);
             s.SetPairoRampTime(20);
             s.SetPairoComfortPressure(50);
         },
         values, "CPAP:9.0:Timed ramp:20min:5.0:disabled / Patient OFF", DeviceType::Bilevel2720},
    };
    for (const Case &one : cases) {
        Settings s(one.type);
        one.change(s);
        EXPECT_EQ(one.text(s), QString::fromUtf8(one.expected));
    }
    EXPECT_EQ(Settings::GetIERatioString(140), "1/4.0 (20%)");
    EXPECT_EQ(Settings::GetIERatioString(107), "-/-.- (--%)");
}
