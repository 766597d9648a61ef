#include "plugin/settings/rules/advanced_edit.h"

#include "tests/plugin/settings/records.h"

#include <gtest/gtest.h>

#include <functional>

namespace
{

/// Those that the editor has for this device; it refuses the other family's, and numbers that are no value.
std::vector<Value> valuesOf(DeviceType type)
{
    std::vector<Value> values;
    for (int number = 0; number < 200; ++number) {
        SettingsEdit edit{Settings(type), Settings(type)};
        try {
            edit.set(Value(number), 0);
            values.push_back(Value(number));
        } catch (const std::invalid_argument &) {
        }
    }
    return values;
}

/// What is read back from a device that held `before`, once `written` has been sent to it.
Settings readBack(const Settings &before, Settings written)
{
    QByteArray configuration, user, advanced;
    EXPECT_TRUE(written.Get(configuration) && written.GetUserSettings(user) &&
                written.GetAdvancedSettings(advanced, advanced, advanced));
    if (written.IsCPAP()) // the device itself remembers its last automatic mode
        configuration += char(modeBitsToDevice(written.GetAutoCPAPMemory()));
    Settings read = before;
    EXPECT_TRUE(read.SetSettings(configuration) && read.SetUserSettings(user) &&
                read.SetAdvancedSettings(advanced));
    return read;
}

Settings readFromDevice(DeviceType type)
{
    return readBack(prescribed(type), prescribed(type));
}

/// The user sees it in the box before the sending.
bool isConfirmed(const Settings &before, const Settings &edited)
{
    const std::uint32_t groups = before.linkGroups() & 0xFFFF; // the mask of a card has no more bits
    std::vector<QString> linesBefore, lines;
    before.GetMainSettings(linesBefore, groups);
    edited.GetMainSettings(lines, groups);
    return lines != linesBefore ||
           !changedParameters(before, edited, Settings(before.GetDeviceType())).empty();
}

/// False when the edit changed nothing.
bool reachesDevice(const Settings &before, const Settings &edited, bool isShown = true)
{
    Settings held = before;
    EXPECT_TRUE(held.takeChanges(before, edited));
    EXPECT_TRUE(held == edited) << "not taken over: see takeChanges()";
    EXPECT_TRUE(readBack(before, edited) == edited) << "not sent: it stands in no order of a written command";
    if (edited == before)
        return false;
    EXPECT_TRUE(isConfirmed(before, edited) || !isShown)
        << "sent without a word, or in a group that no card has: see linkGroups() and GetMainSettings()";
    return true;
}

QByteArray onCard(Settings record)
{
    QByteArray bytes;
    EXPECT_TRUE(record.GetCardSettings(0xFFFF, bytes));
    return bytes;
}

/// The same for what the editor also offers for a memory card.
bool reachesDeviceAndCard(const Settings &before, const Settings &edited, bool isShown = true)
{
    const bool isChanged = reachesDevice(before, edited, isShown);
    EXPECT_TRUE(!isChanged || onCard(edited) != onCard(before))
        << "ticked for a card and never programmed: see GetCardSettings()";
    return isChanged;
}

/// One step, wherever the value stands.
template <class Edit, class Which>
Settings stepped(Edit edit, const Which &which)
{
    const Settings before = edit.result();
    edit.step(which, 1);
    if (edit.result() == before)
        edit.step(which, -1);
    return edit.result();
}

TEST(SentSettings, EveryValueThatCanBeEditedReachesTheDevice)
{
    for (const DeviceType type : allTypes) {
        const Settings before = readFromDevice(type), defaults(type);
        SCOPED_TRACE(before.GetDeviceTypeLabel().toStdString());
        for (const Value value : valuesOf(type)) {
            SCOPED_TRACE("SettingsEdit::Value " + std::to_string(int(value)));
            const bool isShown = before.IsBilevelST() || (value != Value::Frequency && value != Value::Ratio);
            EXPECT_EQ(reachesDeviceAndCard(before, stepped(SettingsEdit(before, defaults), value), isShown),
                      isShown || value == Value::Ratio);
        }
        const AdvancedEdit advanced(before, defaults);
        for (const AdvancedRow &row : advanced.rows()) {
            SCOPED_TRACE(row.name);
            EXPECT_TRUE(reachesDevice(before, stepped(advanced, row)));
        }
        for (const auto &detector : Settings::detectors) {
            SCOPED_TRACE(detector.name);
            AdvancedEdit edit = advanced;
            edit.setDetector(detector.bit, !edit.isOn(detector.bit));
            EXPECT_EQ(reachesDevice(before, edit.result()), before.IsNuvoAuto());
        }
    }
}

TEST(SentSettings, EveryChoiceReachesTheDevicesThatOfferIt)
{
    using Comfort = SettingsEdit::Comfort;
    const std::pair<const char *, std::function<void(SettingsEdit &)>> choices[] = {
        {"mode", [](SettingsEdit &edit) { edit.setMode(SettingsEdit::Mode::Cpap); }},
        {"backup", [](SettingsEdit &edit) { edit.setBackup(false); }},
        {"longest ramp", [](SettingsEdit &edit) { edit.setRampLimit(45); }},
        {"automatic ramp", [](SettingsEdit &edit) { edit.setRampLimit(SettingsEdit::autoRamp); }},
        {"ramp", [](SettingsEdit &edit) { edit.setRampTime(10); }},
        {"HC+",
         [](SettingsEdit &edit) {
             edit.setComfort({Comfort::EntireSession, 2});
         }},
        {"HC+ off", [](SettingsEdit &edit) { edit.setComfortOn(false); }},
        {"decrease", [](SettingsEdit &edit) { edit.setDecreaseSlow(!edit.isDecreaseSlow()); }},
        {"flow limitation",
         [](SettingsEdit &edit) { edit.setFollowsFlowLimitation(!edit.followsFlowLimitation()); }},
        {"circuit", [](SettingsEdit &edit) { edit.setCircuit(SettingsEdit::Circuit::Tube22mm); }},
        {"mask", [](SettingsEdit &edit) { edit.setMaskType(1); }},
        {"start", [](SettingsEdit &edit) { edit.setPressoStart(true); }},
        {"unit", [](SettingsEdit &edit) { edit.setUnit(CPAP_PRESSURE_UNIT::HPa); }},
        {"lock", [](SettingsEdit &edit) { edit.setLocked(!edit.record().IsLockON()); }},
    };
    for (const auto &[name, choose] : choices) {
        SCOPED_TRACE(name);
        int devices = 0;
        for (const DeviceType type : allTypes) {
            const Settings before = readFromDevice(type);
            SettingsEdit edit(before, Settings(type));
            choose(edit);
            devices += reachesDeviceAndCard(before, edit.result());
        }
        EXPECT_GT(devices, 0);
    }
}

} // namespace
