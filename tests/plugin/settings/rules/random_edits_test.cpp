#include "tests/plugin/settings/records.h"

#include <gtest/gtest.h>

#include <map>
#include <random>
#include <set>

namespace
{

using Mode = SettingsEdit::Mode;
using Comfort = SettingsEdit::Comfort;

enum Block { Pressures, Ramp, Hc, Expert, Circuit, Mask, Humidifier, Tube, Brightness, Unit, Start, Lock };

const std::map<Settings::Group, std::set<Block>> blocksOfGroup{
    {Settings::Pressures, {Pressures, Ramp}}, {Settings::HcPlus, {Hc}},
    {Settings::AdvancedAuto, {Expert}},       {Settings::Circuit, {Circuit}},
    {Settings::MaskLeakGroup, {Mask}},        {Settings::Humidifier, {Humidifier}},
    {Settings::HeatedTubeGroup, {Tube}},      {Settings::Brightness, {Brightness}},
    {Settings::PressureUnitGroup, {Unit}},    {Settings::AutoStart, {Start}},
    {Settings::PatientLock, {Lock}}};

Mode modeOf(const Settings &s)
{
    if (s.IsBilevel())
        return s.IsModeBilevel() ? Mode::Bpap : Mode::Cpap;
    return s.IsNuvoAuto() && s.GetModeAutoCPAP() != 0 ? Mode::Automatic : Mode::Cpap;
}

std::map<Block, std::vector<std::int64_t>> blocksOf(const Settings &s)
{
    const int autoFlags = s.IsBilevel() ? 0 : s.GetEnableDisableFlag();
    return {{Pressures,
             {int(modeOf(s)), s.GetModeAutoCPAP() & ~0x20, s.GetConsPressure(), s.GetMinPressure(),
              s.GetMaxPressure(), s.GetComfortPressure(), s.GetPairoConsPressure(), s.GetEPAP(), s.GetIPAP(),
              s.GetPairoComfortPressure(), s.GetBackupFrequency(), s.GetIERatio(), s.GetRiseTime(),
              s.GetPairoSensibiliteInspi(), s.GetPairoSensibiliteExpi()}},
            {Ramp,
             {s.GetRampTime(), s.GetMaxRampTime(), autoFlags & 0x04, s.GetPairoRampTime(),
              s.GetPairoMaxRampTime()}},
            {Hc, {s.GetCalibrationFlag() & 0xF8}},
            {Expert, {s.GetPresMaxCmdPause(), autoFlags & 0x08}},
            {Circuit, {s.GetCalibrationFlag() & 0x07}},
            {Mask, {s.GetTheoreticalMaskLeak()}},
            {Humidifier, {s.GetHumidifierSetting(), s.IsHumidifierPCB()}},
            {Tube, {s.GetHeatedTubeLevel(), s.GetHeatedTubePlugged()}},
            {Brightness, {s.GetLCDContrast()}},
            {Unit, {int(s.GetPressureUnit())}},
            {Start, {s.GetAutoOn()}},
            {Lock, {s.IsLockON()}}};
}

auto identityOf(const Settings &s)
{
    return std::tuple(s.GetDeviceType(), s.GetSerialNumber(), s.GetPatientReference(), s.GetSoftwareVersion(),
                      s.GetDate().value(), s.GetConfigDateTime().value(), s.GetTimeShift(), s.GetBluetooth(),
                      s.IsModemON(), s.IsOnline(), s.IsRampActivated(), s.IsComplianceActivated(),
                      s.GetSessionCount(), s.IsAccessorySDpresent(), s.IsAccessoryBTpresent());
}

/// One visit to the editor, with a record and defaults made of random bytes.
class Visit
{
public:
    explicit Visit(unsigned seed) : m_random(seed), m_given(randomRecord(allTypes[seed % 4]))
    {
        m_defaults = Settings(m_given.GetDeviceType());
        QByteArray answer = randomBytes();
        const bool bilevel = m_given.IsBilevel();
        answer[bilevel ? 28 : 33] = char(bilevel ? m_lowestBilevel : m_lowest);
        answer[bilevel ? 29 : 34] = char(bilevel ? m_highestBilevel : m_highest);
        EXPECT_TRUE(m_defaults.SetDefaultValues(answer));
        m_defaults.SetLimMiniPressure(m_lowest);
        m_defaults.SetLimMaxiPressure(m_highest);
        if (pick(0, 1))
            m_card.emplace(SDCARD_CARD_TYPE(pick(0, 1)), true);
        m_edit.emplace(m_given, m_defaults, m_card ? &*m_card : nullptr);
    }

    void run()
    {
        if (m_given.GetTheoreticalMaskLeakCode() != 0)
            m_touched.insert(Mask);
        if (m_given.GetHeatedTubePlugged())
            m_touched.insert(Tube);
        if (m_touched.empty()) {
            ASSERT_TRUE(isSame(m_edit->result(), m_given));
        }
        for (int count = pick(1, 30); count > 0 && !testing::Test::HasFailure(); --count) {
            const Settings before = m_edit->result();
            m_mayChangeMode = false;
            const std::optional<Block> block = editAtRandom();
            const Settings after = m_edit->result();
            if (block && !(before == after))
                settled({*block});
            expectUntouchedBlocks(after);
            expectRanges(after);
            EXPECT_EQ(m_edit->mode(), modeOf(after));
            EXPECT_TRUE(m_mayChangeMode || modeOf(before) == modeOf(after));
            EXPECT_TRUE(identityOf(after) == identityOf(m_given));
            EXPECT_TRUE(!m_card || m_card->GetMask() == 0);
        }
    }

private:
    int pick(int lowest, int highest) { return std::uniform_int_distribution(lowest, highest)(m_random); }

    QByteArray randomBytes()
    {
        QByteArray bytes(60, 0);
        for (char &byte : bytes)
            byte = char(pick(0, 7) == 0 ? 0 : pick(0, 255));
        return bytes;
    }

    Settings randomRecord(DeviceType type)
    {
        Settings record = prescribed(type);
        EXPECT_TRUE(record.SetCurrentConfiguration(randomBytes()) && record.SetUserSettings(randomBytes()));
        return record;
    }

    void settled(const std::set<Block> &blocks)
    {
        m_touched.insert(blocks.begin(), blocks.end());
        m_settled.insert(blocks.begin(), blocks.end());
    }

    Block moveAtRandom()
    {
        std::vector<std::pair<Value, Block>> values{
            {Value::Pressure, Pressures},    {Value::RampStart, Pressures}, {Value::Brightness, Brightness},
            {Value::Humidifier, Humidifier}, {Value::HeatedTube, Tube},     {Value::MaskLeak, Mask}};
        if (m_given.IsBilevel())
            for (const Value value : {Value::Epap, Value::Ipap, Value::Frequency, Value::Ratio,
                                      Value::RiseTime, Value::InspiratoryTrigger, Value::ExpiratoryTrigger})
                values.emplace_back(value, Pressures);
        else
            values.insert(
                values.end(),
                {{Value::Minimum, Pressures}, {Value::Maximum, Pressures}, {Value::ApnoeaLimit, Expert}});
        const auto [value, block] = values[pick(0, int(values.size()) - 1)];
        if (pick(0, 1))
            m_edit->set(value, pick(-20, 300));
        else
            m_edit->step(value, pick(0, 1) ? 1 : -1);
        return block;
    }

    void tickAtRandom(bool on)
    {
        const auto &[group, blocks] = *std::next(blocksOfGroup.begin(), pick(0, 1) ? 0 : pick(0, 10));
        m_edit->setTicked(group, on);
        if (m_edit->isTicked(group))
            settled(blocks);
    }

    void restoreDefaults()
    {
        m_mayChangeMode = true;
        m_edit->restoreDefaults();
        settled({Start, Mask, Tube, Unit, Brightness, Lock});
        for (const auto &[group, blocks] : blocksOfGroup)
            if (!m_card || m_given.IsBilevel() || m_edit->isTicked(group))
                settled(blocks);
        if (m_edit->isTicked(Settings::Pressures))
            settled({Expert});
    }

    std::optional<Block> editAtRandom()
    {
        SettingsEdit &edit = *m_edit;
        const bool on = pick(0, 1);
        // clang-format off
        switch (pick(0, 22)) {
        case 0: m_mayChangeMode = true; edit.setMode(Mode(pick(0, 2))); return Pressures;
        case 1: edit.setBackup(on); return Pressures;
        case 2: edit.setRampLimit(on ? SettingsEdit::autoRamp : 5 * pick(0, 9)); return Ramp;
        case 3: edit.setRampTime(on ? 0 : 5 * pick(0, 9)); return Ramp;
        case 4: edit.setComfort({Comfort::When(pick(0, 2)), pick(0, 2)}); return Hc;
        case 5: edit.setComfortOn(on); return Hc;
        case 6: edit.setDecreaseSlow(on); return Expert;
        case 7: edit.setFollowsFlowLimitation(on); return Expert;
        case 8: edit.setCircuit(SettingsEdit::Circuit(pick(0, 2))); return Circuit;
        case 9: edit.setMaskType(pick(0, 3)); return Mask;
        case 10: edit.setUnit(CPAP_PRESSURE_UNIT(on)); return Unit;
        case 11: edit.setPressoStart(on); return Start;
        case 12: edit.setLocked(on); return Lock;
        case 13: case 14: tickAtRandom(on); return {};
        case 15: restoreDefaults(); return {};
        default: return moveAtRandom();
        }
        // clang-format on
    }

    void expectUntouchedBlocks(const Settings &result) const
    {
        auto given = blocksOf(m_given);
        const bool lostItsRamp =
            m_settled.contains(Ramp) && m_given.GetStateHC() == 2 && !result.GetStateHC();
        for (const auto &[block, values] : blocksOf(result))
            EXPECT_TRUE(m_touched.contains(block) || (block == Hc && lostItsRamp) || values == given[block])
                << "block " << block;
    }

    void expectRanges(const Settings &s) const
    {
        const auto rises = [](std::initializer_list<int> values) { return std::ranges::is_sorted(values); };
        const bool bilevel = s.IsBilevel();
        const int pressure = bilevel ? s.GetPairoConsPressure() : s.GetConsPressure();
        const int start = bilevel ? s.GetPairoComfortPressure() : int(s.GetComfortPressure());
        if (m_settled.contains(Pressures)) {
            EXPECT_TRUE(rises({m_lowest, pressure, m_highest}));
            EXPECT_TRUE(bilevel ? rises({m_lowestBilevel, s.GetEPAP(), s.GetIPAP(), m_highestBilevel})
                                : rises({m_lowest, s.GetMinPressure(), s.GetMaxPressure(), m_highest}));
            EXPECT_TRUE(
                modeOf(s) == Mode::Bpap
                    ? rises({m_lowestBilevel, start, s.GetEPAP(), m_highest})
                    : rises({m_lowest, start, modeOf(s) == Mode::Cpap ? pressure : s.GetMaxPressure()}));
            EXPECT_TRUE(!bilevel || rises({s.CheckIERatioBound(105), s.GetIERatio(), 140}));
            EXPECT_TRUE(!s.IsBilevelS() || s.GetBackupFrequency() == 0);
        }
        const int time = bilevel ? s.GetPairoRampTime() : int(s.GetRampTime());
        const int limit = bilevel ? s.GetPairoMaxRampTime() : int(s.GetMaxRampTime());
        EXPECT_TRUE(!m_settled.contains(Ramp) ||
                    (rises({time, limit, 45}) && time % 5 == 0 && limit % 5 == 0));
        const bool comfortCounts = !bilevel && (m_settled.contains(Ramp) || m_settled.contains(Hc));
        EXPECT_TRUE(!comfortCounts || s.GetStateHC() != 2 || limit != 0);
    }

    std::mt19937 m_random;
    const int m_lowest = pick(30, 60), m_highest = pick(150, 220);
    const int m_lowestBilevel = pick(30, 60), m_highestBilevel = pick(150, 255);
    Settings m_given, m_defaults;
    std::optional<CKestoAutoSDCard> m_card;
    std::optional<SettingsEdit> m_edit;
    std::set<Block> m_touched, m_settled;
    bool m_mayChangeMode = false;
};

TEST(SettingsEdit, NoSequenceOfEditsLeavesTheRangesOrTouchesAnotherBlock)
{
    for (unsigned seed = 0; seed < 3000 && !HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        if (seed % 1000 == 0)
            useStep(std::array{5, 10, 7}[seed / 1000]);
        Visit(seed).run();
    }
}

} // namespace
