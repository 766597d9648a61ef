#include "tests/plugin/settings/records.h"

#include <gtest/gtest.h>

#include <functional>

namespace
{

using Mode = SettingsEdit::Mode;
using Comfort = SettingsEdit::Comfort;
using Edit = SettingsEdit;
constexpr auto auto2700 = DeviceType::Auto2700, cpap2730 = DeviceType::Auto2730;
constexpr auto bilevel2710 = DeviceType::Bilevel2710, bilevel2720 = DeviceType::Bilevel2720;

/// Whatever `expected` does not name must come back as it was given.
struct Case {
    const char *name;
    DeviceType type;
    std::function<void(Settings &)> given;
    std::function<void(Edit &)> edit;
    std::function<void(Settings &)> expected;
};

void asIs(Settings &) {}

void expectResults(const std::vector<Case> &cases, const CDeviceSDcard *card = nullptr)
{
    for (const Case &row : cases) {
        Settings record = prescribed(row.type);
        row.given(record);
        Edit edit(record, Settings(row.type), card);
        row.edit(edit);
        row.expected(record);
        EXPECT_EQ(bytesOf(edit.result()).toStdString(), bytesOf(record).toStdString()) << row.name;
        EXPECT_TRUE(edit.result() == record) << row.name;
    }
}

// clang-format off
TEST(SettingsEdit, PressuresBoundOneAnother)
{
    useStep(10);
    expectResults({
        {"the maximum pulls minimum and ramp start, which do not come back", auto2700, asIs,
         [](Edit &e) { e.set(Value::Maximum, 47); e.set(Value::Maximum, 120); },
         [](Settings &s) { s.SetMaxPressure(120); s.SetMinPressure(40); s.SetComfortPressure(40); }},
        {"the minimum pushes the maximum, not the apnoea limit", auto2700, asIs,
         [](Edit &e) { e.set(Value::Minimum, 999); },
         [](Settings &s) { s.SetMaxPressure(200); s.SetMinPressure(200); }},
        {"a pressure that did not move is not rounded", auto2700,
         [](Settings &s) { s.SetMinPressure(73); s.SetMaxPressure(145); s.SetConsPressure(250); },
         [](Edit &e) { e.step(Value::Maximum, -1); },
         [](Settings &s) { s.SetMaxPressure(140); s.SetConsPressure(200); }},
        {"an arrow at the end of the range settles nothing", auto2700,
         [](Settings &s) { s.SetMaxPressure(200); s.SetConsPressure(250); },
         [](Edit &e) { e.step(Value::Maximum, 1); }, asIs},
        {"the ramp start steps by 5 below a pressure off the step, up to it", cpap2730,
         [](Settings &s) { s.SetConsPressure(57); s.SetModeAutoCPAP(0x3C, false); },
         [](Edit &e) { e.step(Value::RampStart, 1); EXPECT_EQ(e.value(Value::RampStart), 55);
                       e.step(Value::RampStart, 1); e.setMode(Mode::Automatic); },
         [](Settings &s) { s.SetComfortPressure(57); }},
        {"CPAP brings the ramp start down", auto2700, [](Settings &s) { s.SetComfortPressure(120); },
         [](Edit &e) { e.setMode(Mode::Cpap); },
         [](Settings &s) { s.SetModeAutoCPAP(0, false); s.SetComfortPressure(90); }},
        {"no A-PAP with an empty memory word", auto2700,
         [](Settings &s) { s.SetModeAutoCPAP(0, false); s.SetAutoCPAPMemory(0, false); s.SetMinPressure(1); },
         [](Edit &e) { e.setMode(Mode::Automatic); EXPECT_EQ(e.mode(), Mode::Cpap); }, asIs},
        {"CPAP and back keep the detectors at work, also beside another memory word", auto2700,
         [](Settings &s) { s.SetModeAutoCPAP(0x0C, false); },
         [](Edit &e) { e.setMode(Mode::Cpap); e.setMode(Mode::Automatic); }, asIs},
        {"also one that has just been switched off", auto2700, asIs,
         [](Edit &e) { e.setFollowsFlowLimitation(false); e.setMode(Mode::Cpap); e.setMode(Mode::Automatic); },
         [](Settings &s) { s.SetModeAutoCPAP(0x1C, false); s.SetAutoCPAPMemory(0x1C, false); }},
        {"the last detector stays", auto2700, [](Settings &s) { s.SetModeAutoCPAP(0x20, false); },
         [](Edit &e) { e.setFollowsFlowLimitation(false); }, asIs},
        {"a changed mode word is remembered, and the apnoea limit settles with it", auto2700,
         [](Settings &s) { s.SetPresMaxCmdPause(60); },
         [](Edit &e) { e.setFollowsFlowLimitation(false); },
         [](Settings &s) { s.SetModeAutoCPAP(0x1C, false); s.SetAutoCPAPMemory(0x1C, false);
                           s.SetPresMaxCmdPause(70); }},
        {"IPAP pulls EPAP and the ramp start", bilevel2720, asIs, [](Edit &e) { e.set(Value::Ipap, 0); },
         [](Settings &s) { s.SetIPAP(30); s.SetEPAP(30); s.SetPairoComfortPressure(30); }},
        {"EPAP pushes IPAP and ends at the highest CPAP pressure", bilevel2710,
         [](Settings &s) { s.SetBackupFrequency(100); }, [](Edit &e) { e.set(Value::Epap, 250); },
         [](Settings &s) { s.SetIPAP(200); s.SetEPAP(200); s.SetBackupFrequency(0); }},
        {"a first backup frequency bounds I:E", bilevel2720, [](Settings &s) { s.SetBackupFrequency(0); },
         [](Edit &e) { e.setBackup(true); },
         [](Settings &s) { s.SetBackupFrequency(40); s.SetIERatio(140); }},
        {"the frequency is remembered while off", bilevel2720, asIs,
         [](Edit &e) { e.setBackup(false); e.step(Value::Frequency, 1);
                       EXPECT_EQ(e.result().GetBackupFrequency(), 0); e.setBackup(true); },
         [](Settings &s) { s.SetBackupFrequency(130); }},
        {"frequency and I:E settle onto their steps", bilevel2720,
         [](Settings &s) { s.SetBackupFrequency(127); s.SetIERatio(121); s.SetRiseTime(0); },
         [](Edit &e) { e.setMode(Mode::Cpap); },
         [](Settings &s) { s.SetPairoModeCPAP(); s.SetBackupFrequency(120); s.SetIERatio(120); s.SetRiseTime(1); }},
    });
}

TEST(SettingsEdit, EachValueReachesItsLimitsAndNoMore)
{
    useStep(10); // hardly a limit of a pressure lies on it
    const struct { DeviceType type; Value value; int lowest, highest; } limits[] = {
        {cpap2730, Value::Pressure, 43, 197},            {auto2700, Value::Minimum, 43, 197},
        {auto2700, Value::Maximum, 43, 197},             {auto2700, Value::RampStart, 43, 140},
        {auto2700, Value::ApnoeaLimit, 70, 197},         {auto2700, Value::Brightness, 1, 10},
        {auto2700, Value::Humidifier, 0, 10},            {auto2700, Value::HeatedTube, 0, 6},
        {auto2700, Value::MaskLeak, 20, 60},             {bilevel2710, Value::Epap, 30, 197},
        {bilevel2710, Value::Ipap, 30, 250},             {bilevel2710, Value::RampStart, 30, 70},
        {bilevel2720, Value::Frequency, 40, 250},        {bilevel2720, Value::RiseTime, 1, 5},
        {bilevel2720, Value::InspiratoryTrigger, 1, 10}, {bilevel2720, Value::ExpiratoryTrigger, 1, 10}};
    for (const auto &[type, value, lowest, highest] : limits) {
        Settings defaults(type);
        defaults.SetLimMiniPressure(43);
        defaults.SetLimMaxiPressure(197);
        Edit edit(prescribed(type), defaults);
        edit.setMaskType(0);
        edit.set(value, highest);
        EXPECT_EQ(edit.value(value), highest) << int(value);
        edit.step(value, 1);
        EXPECT_EQ(edit.value(value), highest) << int(value);
        edit.set(value, lowest);
        edit.step(value, -1);
        EXPECT_EQ(edit.value(value), lowest) << int(value);
    }
}

TEST(SettingsEdit, RampComfortAndAccessoriesFollowTheirLists)
{
    expectResults({
        {"no ramp, no HC+ during it", auto2700, asIs, [](Edit &e) { e.setRampLimit(0); },
         [](Settings &s) { s.SetMaxRampTime(0); s.SetRampTime(0); s.SetHCPlusConfig(0, false, 0); }},
        {"Auto ramp", auto2700, asIs, [](Edit &e) { e.setRampLimit(Edit::autoRamp); },
         [](Settings &s) { s.SetAutoRampActivated(true); s.SetMaxRampTime(45); s.SetRampTime(45); }},
        {"Auto ramp switched off by the patient", auto2700, [](Settings &s) { s.SetAutoRampActivated(true); },
         [](Edit &e) { e.setRampTime(0); EXPECT_EQ(e.rampLimit(), Edit::autoRamp); },
         [](Settings &s) { s.SetMaxRampTime(0); s.SetRampTime(0); s.SetHCPlusConfig(0, false, 0); }},
        {"a ramp without an entry", bilevel2720, [](Settings &s) { s.SetPairoMaxRampTime(23); },
         [](Edit &e) { e.setRampTime(10); },
         [](Settings &s) { s.SetPairoMaxRampTime(20); s.SetPairoRampTime(10); }},
        {"a new HC+ choice is on", cpap2730, [](Settings &s) { s.SetHCPlusConfig(2, false, 0); },
         [](Edit &e) { e.setComfort({Comfort::EntireSession, 2}); },
         [](Settings &s) { s.SetCalibrationFlag(0xB9); }},
        {"a tube replaces the specific circuit", bilevel2710, [](Settings &s) { s.SetCalibrationFlag(0x07); },
         [](Edit &e) { e.setCircuit(Edit::Circuit::Tube22mm); }, [](Settings &s) { s.SetCalibrationFlag(0); }},
        {"the narrow tube", auto2700, [](Settings &s) { s.SetCalibTube15mm(false); },
         [](Edit &e) { e.setCircuit(Edit::Circuit::Tube15mm); }, [](Settings &s) { s.SetCalibTube15mm(true); }},
        {"a mask type brings its leak", auto2700, asIs, [](Edit &e) { e.setMaskType(1); },
         [](Settings &s) { s.SetTheoreticalMaskLeak(1, 30); }},
        {"typing under a mask type is undone", auto2700, asIs, [](Edit &e) { e.set(Value::MaskLeak, 40); }, asIs},
        {"an arrow leaves the mask type", bilevel2720, asIs, [](Edit &e) { e.step(Value::MaskLeak, 1); },
         [](Settings &s) { s.SetTheoreticalMaskLeak(0, 38); }},
        {"a typed leak is not rounded, but bounded", auto2700, asIs,
         [](Edit &e) { e.setLeakOfChosenMask(33); EXPECT_EQ(e.value(Value::MaskLeak), 33);
                       e.set(Value::MaskLeak, 75); },
         [](Settings &s) { s.SetTheoreticalMaskLeak(0, 60); }},
        {"preset leak and plugged tube are stored as shown", auto2700,
         [](Settings &s) { s.SetTheoreticalMaskLeak(3, 0); s.SetHeatedTubeLevel(6); s.SetHumidifierPCBDetected(false); },
         [](Edit &) {}, [](Settings &s) { s.SetTheoreticalMaskLeak(3, 42); s.SetHeatedTubeLevel(1); }},
    });
}

TEST(SettingsEdit, TickingAGroupSettlesWhatItShows)
{
    const CKestoAutoSDCard card(SDCARD_CARD_TYPE::Maintenance, true);
    expectResults({
        {"pressures and ramp", auto2700, [](Settings &s) { s.SetAutoRampActivated(true); s.SetMinPressure(190); },
         [](Edit &e) { e.setTicked(Settings::Pressures, true); },
         [](Settings &s) { s.SetMaxRampTime(45); s.SetRampTime(45); s.SetMinPressure(140); }},
        {"one accessory", bilevel2720,
         [](Settings &s) { s.SetHumidifierPCBDetected(false); s.SetHeatedTubePlugged(false); s.SetHumidifierLevel(15); },
         [](Edit &e) { e.setTicked(Settings::Humidifier, true); },
         [](Settings &s) { s.SetHumidifierPCBDetected(true); s.SetHumidifierLevel(10); }},
        {"the other accessory", auto2700, [](Settings &s) { s.SetHeatedTubePlugged(false); s.SetHeatedTubeLevel(9); },
         [](Edit &e) { e.setTicked(Settings::HeatedTubeGroup, true); },
         [](Settings &s) { s.SetHeatedTubePlugged(true); s.SetHeatedTubeLevel(6); }},
        {"brightness", auto2700, [](Settings &s) { s.SetLCDContrast(11); },
         [](Edit &e) { e.setTicked(Settings::Brightness, true); }, [](Settings &s) { s.SetLCDContrast(5); }},
        {"HC+ during the ramp goes with the tick", auto2700, [](Settings &s) { s.SetHCPlusConfig(1, true, 0); },
         [](Edit &e) { e.setTicked(Settings::Pressures, true); e.setComfort({Comfort::DuringRamp, 1});
                       e.setTicked(Settings::Pressures, false); },
         [](Settings &s) { s.SetHCPlusConfig(0, false, 0); }},
        {"but not when the record came with it", auto2700, asIs,
         [](Edit &e) { e.setTicked(Settings::Pressures, true); e.setTicked(Settings::Pressures, false); }, asIs},
    }, &card);
}

void generalDefaults(Settings &s)
{
    s.SetHeatedTubeLevel(6);
    s.SetLCDContrast(5);
}

TEST(SettingsEdit, DefaultTakesThePrescriptionAndNothingOfTheDevice)
{
    const auto restore = [](Edit &e) { e.restoreDefaults(); };
    const auto autoPressures = [](Settings &s) {
        s.SetConsPressure(80); s.SetMinPressure(40); s.SetMaxPressure(200); s.SetComfortPressure(40);
        s.SetAutoRampActivated(true); s.SetMaxRampTime(45); s.SetRampTime(45);
    };
    const auto bilevel = [](Settings &s) {
        s.SetPairoConsPressure(80); s.SetEPAP(50); s.SetIPAP(150); s.SetPairoComfortPressure(40);
        s.SetPairoMaxRampTime(0); s.SetPairoRampTime(0); s.SetBackupFrequency(s.IsBilevelST() ? 100 : 0);
        s.SetCalibrationFlag(1); s.SetHumidifierLevel(2); generalDefaults(s);
    };
    expectResults({
        {"auto", auto2700, asIs,
         [](Edit &e) { e.setDecreaseSlow(false); e.set(Value::ApnoeaLimit, 200); e.setMode(Mode::Cpap);
                       e.setLocked(true); e.setPressoStart(true); e.setUnit(CPAP_PRESSURE_UNIT::HPa);
                       e.setCircuit(Edit::Circuit::Tube22mm); e.setMaskType(1); e.restoreDefaults(); },
         [&](Settings &s) { autoPressures(s); generalDefaults(s); s.SetHCPlusConfig(0, false, 0);
                            s.SetHumidifierLevel(2); s.setLockON(false); }},
        {"bilevel with backup", bilevel2720, asIs, restore, bilevel},
        {"bilevel without", bilevel2710, asIs, restore, bilevel},
    });
    const CKestoAutoSDCard card(SDCARD_CARD_TYPE::Patient, true);
    expectResults({
        {"auto card, nothing ticked", auto2700, [](Settings &s) { s.SetCalibTube15mm(false); }, restore, generalDefaults},
        {"auto card, pressures ticked", auto2700, asIs,
         [](Edit &e) { e.setTicked(Settings::Pressures, true); e.restoreDefaults(); },
         [&](Settings &s) { autoPressures(s); generalDefaults(s); }},
        {"auto card, a specific circuit ticked", auto2700, [](Settings &s) { s.SetCalibSpecif(true); },
         [](Edit &e) { e.setTicked(Settings::Circuit, true); e.restoreDefaults(); },
         [](Settings &s) { s.SetCalibSpecif(false); generalDefaults(s); }},
        {"bilevel card, nothing ticked", bilevel2720, asIs, restore, bilevel},
    }, &card);
}

TEST(SettingsEdit, TheHintComesAndGoesWithEachOfItsCauses)
{
    struct Cause { Value value; int failing, passing; Txt hint; };
    // 20 bpm at 1/2.0 breathe in for one second, in which 18 cmH2O can rise at 0.5 s for each 10.
    Settings record = prescribed(bilevel2720);
    record.SetBackupFrequency(200); record.SetRiseTime(4); record.SetEPAP(60); record.SetIPAP(240);
    for (const Cause &cause : {Cause{Value::Frequency, 250, 200, Txt::NewBackupFValueTooHigh},
                               Cause{Value::Ratio, 125, 120, Txt::NewIERatioTooLow},
                               Cause{Value::RiseTime, 5, 4, Txt::NewRiseTimeTooHigh},
                               Cause{Value::Epap, 30, 60, Txt::NewDeltaPressureTooHigh}}) {
        Edit edit(record, record);
        edit.set(cause.value, cause.failing);
        edit.step(Value::InspiratoryTrigger, 1);
        EXPECT_EQ(edit.slopeHint(), cause.hint);
        edit.set(cause.value, cause.passing);
        EXPECT_EQ(edit.slopeHint(), Txt{});
    }

    record.SetRiseTime(5);
    const CKestoAutoSDCard card(SDCARD_CARD_TYPE::Patient, true);
    EXPECT_EQ(Edit(record, record).slopeHint(), Txt{}) << "as long as the pressures stay as they came";
    Edit edit(record, record, &card);
    const std::vector<std::pair<std::function<void()>, Txt>> steps{
        {[&] { edit.setTicked(Settings::Pressures, true); }, Txt::NewDeltaPressureTooHigh},
        {[&] { edit.setMode(Mode::Cpap); }, {}},
        {[&] { edit.setMode(Mode::Bpap); }, Txt::NewDeltaPressureTooHigh},
        {[&] { edit.setBackup(false); }, {}},
        {[&] { edit.setBackup(true); }, Txt::NewBackupFValueTooHigh},
        {[&] { edit.set(Value::Ipap, 200); }, {}},
        {[&] { edit.set(Value::Ipap, 250); }, Txt::NewDeltaPressureTooHigh},
        {[&] { edit.setTicked(Settings::Pressures, false); }, {}}};
    for (std::size_t i = 0; i < steps.size(); ++i) {
        steps[i].first();
        EXPECT_EQ(edit.slopeHint(), steps[i].second) << "step " << i;
    }
}
// clang-format on

TEST(SettingsEdit, LimitsThatMakeNoRangeLeaveTheValueAndASenselessStepCountsAsAbsent)
{
    const Settings record = prescribed(auto2700);
    Settings defaults(auto2700);
    for (const int step : {1000, 15, -5, 0}) {
        useStep(step);
        EXPECT_EQ(Edit(record, defaults).range(Value::Maximum).step, 5) << step;
    }
    defaults.SetLimMaxiPressure(0);
    Edit edit(record, defaults);
    edit.set(Value::Maximum, 100);
    edit.step(Value::Minimum, 1);
    EXPECT_TRUE(isSame(edit.result(), record));
}

} // namespace
