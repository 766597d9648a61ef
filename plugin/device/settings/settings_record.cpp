#include "plugin/device/settings/settings_record.h"

#include "common/foundation/values/clock.h"

#include <algorithm>
#include <stdexcept>
#include <tuple>

namespace
{

using Block = stPAIRO_SETTINGS;

constexpr int modeBits = 0xBC;
constexpr std::uint8_t patientLock = 0x10;

constexpr std::array<std::uint8_t, Block::PrescriptionEnd> firstPrescription{
    80, 128, 40, 0, 0, patientLock | Block::bpapMode, 50, 150, 100, 120, 5, 5, 3, 0};
constexpr std::array<std::uint8_t, Block::Size - Block::Defaults> firstDefaults{
    7, 40, 100, 10, 80, 20, 40, 200, 30, 250, 0, 2, 6, 1, 5};

int withBits(int word, int bits, bool on)
{
    return on ? word | bits : word & ~bits;
}

int checked(int value, int highest)
{
    if (value < 0 || value > highest)
        throw std::invalid_argument("the value does not fit its place in the settings");
    return value;
}

std::uint8_t byteOf(int value)
{
    return static_cast<std::uint8_t>(checked(value, 0xFF));
}

/// Bits 0x04 and 0x10 stand for each other on the two sides.
int exchanged(int bits)
{
    return (bits & 0xA8) | (bits & 0x04) << 2 | (bits & 0x10) >> 2;
}

} // namespace

std::uint8_t modeBitsFromDevice(std::uint8_t deviceByte)
{
    return static_cast<std::uint8_t>(exchanged(deviceByte));
}

std::uint8_t modeBitsToDevice(int modeWord)
{
    return static_cast<std::uint8_t>(exchanged(modeWord));
}

CKestoAutoSettings::CKestoAutoSettings(DeviceType type)
{
    SetDeviceType(type);
    CKestoAutoSettings::InitMembers();
}

void CKestoAutoSettings::Assign(const CPPCSettings &other)
{
    *this = dynamic_cast<const CKestoAutoSettings &>(other);
}

void CKestoAutoSettings::InitMembers()
{
    CKestoBaseSettings::InitMembers();
    SetAutoOn(false);
    static_cast<AlgorithmParameters &>(*this) = {};
    m_values = {};
    m_values.modeWord = m_values.memoryWord = IsNuvoAuto() ? 60 : 0;
    m_lcd.clear();
    m_languageDefined = m_languageSelected = 0;
    m_configDate = {};
    m_factoryGroups = 0;
    m_seenMode = 0;
    std::ranges::copy(firstPrescription, m_block.bytes.begin());
    std::ranges::copy(firstDefaults, m_block.bytes.begin() + Block::Defaults);
}

void CKestoAutoSettings::ChangeDeviceType(DeviceType type)
{
    SetDeviceType(type);
    InitMembers();
}

bool CKestoAutoSettings::operator==(const CKestoAutoSettings &other) const
{
    return CKestoBaseSettings::operator==(other) && AlgorithmParameters::operator==(other) &&
           m_values == other.m_values && m_block == other.m_block && m_memoryCard == other.m_memoryCard &&
           m_accessoryEnabled == other.m_accessoryEnabled;
}

bool CKestoAutoSettings::operator==(const CKestoBaseSettings &other) const
{
    const auto *settings = dynamic_cast<const CKestoAutoSettings *>(&other);
    return settings && *this == *settings;
}

std::unique_ptr<TimeStampedElement> CKestoAutoSettings::clone() const
{
    return std::make_unique<CKestoAutoSettings>(*this);
}

bool CKestoAutoSettings::IsContentEqual(const TimeStampedElement &other) const
{
    const auto *settings = dynamic_cast<const CKestoAutoSettings *>(&other);
    if (!settings)
        return false;
    const auto prescription = [](const CKestoAutoSettings &s) {
        return std::tuple(s.GetConsPressure(), s.GetTheoreticalMaskLeak(), s.GetComfortPressure(),
                          s.GetRampTime(), s.GetMaxRampTime(), s.GetEnableDisableFlag(), s.GetMaxPressure(),
                          s.GetMinPressure(), s.GetModeAutoCPAP(), s.GetAutoCPAPMemory(),
                          s.GetPresMaxCmdPause(), s.GetCalibrationFlag());
    };
    return prescription(*this) == prescription(*settings) &&
           (!IsBilevel() || IsSameBilevelSettings(*settings));
}

bool CKestoAutoSettings::IsSameBilevelSettings(const CKestoAutoSettings &other) const
{
    return std::equal(m_block.bytes.begin(), m_block.bytes.begin() + Block::PrescriptionEnd,
                      other.m_block.bytes.begin());
}

bool CKestoAutoSettings::isSamePrescription(const CKestoAutoSettings &other) const
{
    constexpr int accessories = 0x03;
    CKestoAutoSettings same = other;
    same.m_values.flags = (other.m_values.flags & ~accessories) | (m_values.flags & accessories);
    same.m_block[Block::Mode] = static_cast<std::uint8_t>((other.m_block[Block::Mode] & ~accessories) |
                                                          (m_block[Block::Mode] & accessories));
    return IsContentEqual(same);
}

bool CKestoAutoSettings::isSameTherapy(const CKestoAutoSettings &other) const
{
    const auto comfort = [](const CKestoAutoSettings &s) {
        return std::tuple(s.GetPressureUnit(), s.GetHumidifierLevel(), s.GetLCDContrast(), s.GetAutoOn());
    };
    return comfort(*this) == comfort(other) &&
           (IsBilevel() ? IsSameBilevelSettings(other)
                        : IsContentEqual(other) && AlgorithmParameters::operator==(other));
}

QString CKestoAutoSettings::nextPatientReference() const
{
    const CMyOleDateTime now = Clock::now();
    const QString ofTheDay = now.Format("R%d%m%y");
    return GetPatientReference().trimmed() == ofTheDay ? now.Format("R%H%M%S") : ofTheDay;
}

void CKestoAutoSettings::SetPourcentDimAmpPause(int percent)
{
    m_values.pauseDecrease = byteOf(percent);
}

void CKestoAutoSettings::SetConsPressure(int pressure)
{
    if (IsBilevel())
        setBlock(Block::SetPressure, pressure);
    m_values.setPressure = pressure;
}

void CKestoAutoSettings::SetModeAutoCPAP(int value, bool fromDevice)
{
    m_values.modeWord = fromDevice ? exchanged(value) : value & modeBits;
}

void CKestoAutoSettings::SetAutoCPAPMemory(int value, bool fromDevice)
{
    m_values.memoryWord = fromDevice ? exchanged(value) : value & modeBits;
}

int CKestoAutoSettings::detectorsAtWork(int modeWord)
{
    return modeWord & Apnoea ? modeWord : modeWord & ~CardiacOscillations;
}

void CKestoAutoSettings::SetTheoreticalMaskLeak(int word)
{
    if (IsBilevel())
        setBlock(Block::MaskLeak, word);
    m_values.maskLeakWord = word;
}

void CKestoAutoSettings::SetTheoreticalMaskLeak(int code, int litresPerMinute)
{
    SetTheoreticalMaskLeak(checked(code, 3) * 64 + checked(litresPerMinute, 0x3F));
}

void CKestoAutoSettings::SetAutoRampActivated(bool on)
{
    m_values.flags = withBits(m_values.flags, 0x04, on);
}

bool CKestoAutoSettings::IsLockON() const
{
    return ((IsBilevel() ? m_block[Block::Mode] : m_values.flags) & patientLock) != 0;
}

void CKestoAutoSettings::setLockON(bool on)
{
    m_values.flags = withBits(m_values.flags, patientLock, on);
    setBlock(Block::Mode, withBits(m_block[Block::Mode], patientLock, on));
}

void CKestoAutoSettings::SetTitrationFlag(bool on)
{
    m_values.flags = withBits(m_values.flags, 0x80, on);
}

void CKestoAutoSettings::SetCalibrationFlag(int word)
{
    if (IsBilevel())
        setBlock(Block::Calibration, word);
    m_values.calibration = word;
}

void CKestoAutoSettings::SetCalibTube15mm(bool on)
{
    SetCalibrationFlag(withBits(m_values.calibration, 0x01, on));
}

void CKestoAutoSettings::SetCalibSpecif(bool on)
{
    SetCalibrationFlag(withBits(m_values.calibration, 0x06, on));
}

void CKestoAutoSettings::SetHCPlusConfig(int mode, bool on, int level)
{
    int word = m_values.calibration & 0x07;
    if (mode != 0)
        word |= 0x08 | (on ? 0x10 : 0) | (mode == 1 ? 0x20 : 0);
    SetCalibrationFlag(word | checked(level, 3) << 6);
}

int CKestoAutoSettings::GetStateHC() const
{
    if (!IsHCPlusPossible())
        return 0;
    return IsHCTimeRamp() ? 2 : 1;
}

void CKestoAutoSettings::SetHeatedTubeLevel(int level)
{
    setBlock(Block::HeatedTube, level);
    m_values.heatedTubeLevel = level;
}

void CKestoAutoSettings::SetLedButtonState(std::uint8_t state)
{
    SetButtonFeedbackPressed(state & 0x01);
    SetButtonOnOffPressed(state & 0x02);
    SetButtonSettingsPressed(state & 0x04);
    SetButtonRampPressed(state & 0x08);
    SetHumidifierPCBDetected(!(state & 0x10));
}

void CKestoAutoSettings::SetAccessoryState(std::uint8_t state)
{
    m_memoryCard = state & 0x01;
    m_values.bluetoothModule = state & 0x02;
    m_values.modemModule = state & 0x04;
    m_values.wifiModule = state & 0x08;
    SetHumidifierPCBDetected(state & 0x10);
    m_values.heatedTubePlugged = state & 0x20;
}

void CKestoAutoSettings::SetPairoModeBilevel()
{
    m_block[Block::Mode] |= Block::bpapMode;
    m_values.flags = m_block[Block::Mode];
}

void CKestoAutoSettings::SetPairoModeCPAP()
{
    m_block[Block::Mode] &= static_cast<std::uint8_t>(~Block::bpapMode);
    m_values.flags = m_block[Block::Mode];
}

int CKestoAutoSettings::CheckIERatioBound(int ratio) const
{
    // An inspiration takes 1000 / share thousandths of a breath and has to end within three seconds.
    const int breathsPerMinute = GetBackupFrequency() / 10;
    if (breathsPerMinute == 0)
        return ratio;
    const int breath = 600 / breathsPerMinute; // tenths of a second
    int share = 15;
    while (breath * (1000 / share) >= 3010)
        share += 5;
    return std::max(ratio, share + 90);
}

bool CKestoAutoSettings::CheckSlope() const
{
    constexpr std::array rises{0.2F, 0.3F, 0.4F, 0.5F};
    const int riseTime = GetRiseTime();
    const float rise = riseTime >= 1 && riseTime <= 4 ? rises[static_cast<std::size_t>(riseTime - 1)] : 0.6F;
    const float breath = static_cast<float>(GetIERatio() - 100) / 10 + 1; // in inspirations
    const float inspiration = 600 / (breath * static_cast<float>(GetBackupFrequency()));
    return static_cast<float>(GetIPAP() - GetEPAP()) * rise / 100 <= inspiration;
}

void CKestoAutoSettings::setBlock(Block::Position position, int value)
{
    m_block[position] = byteOf(value);
}

void CKestoAutoSettings::mirrorBlock()
{
    m_values.flags = m_block[Block::Mode];
    m_values.maskLeakWord = m_block[Block::MaskLeak];
    m_values.calibration = m_block[Block::Calibration];
}
