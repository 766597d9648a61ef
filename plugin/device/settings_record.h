#pragma once

#include "gearbase/data/device_settings.h"

#include <QByteArray>
#include <QString>

#include <array>
#include <cstdint>
#include <utility>
#include <vector>

/// The settings block of the bilevel devices, byte for byte, with the companions that the device reports
/// beside it.
struct stPAIRO_SETTINGS {
    enum Position : std::size_t {
        SetPressure = 0,
        MaskLeak = 1,
        RampStartPressure = 2,
        RampTime = 3,
        MaxRampTime = 4,
        Mode = 5, ///< 0x08 BPAP, 0x10 patient lock
        Epap = 6,
        Ipap = 7,
        BackupFrequency = 8, ///< tenths of breaths a minute
        IeRatio = 9,         ///< code 105 to 140
        InspiratoryTrigger = 10,
        ExpiratoryTrigger = 11,
        RiseTime = 12,
        Calibration = 13,
        PrescriptionEnd = 14, ///< bytes 0 to 13 are the prescription
        Status = 14,
        SessionCount = 15, ///< two bytes, low byte first
        Accessories = 17,
        LcdText = 18, ///< 16 characters
        Defaults = 34,
        LowestPressure = 42,
        HighestPressure = 43,
        HeatedTube = 46,
        Size = 49
    };

    std::array<std::uint8_t, Size> bytes{};

    std::uint8_t operator[](Position position) const { return bytes[position]; }
    std::uint8_t &operator[](Position position) { return bytes[position]; }
    bool operator==(const stPAIRO_SETTINGS &) const = default;
};

/// The bits of an auto-CPAP mode byte stand in one order on the device and in another one in the record.
/// Both conversions drop the bits that are no mode bits.
std::uint8_t modeBitsFromDevice(std::uint8_t deviceByte);
std::uint8_t modeBitsToDevice(int modeWord);

/// One settings record of a device of either family: the prescription, the algorithm's parameters and what
/// the device reports of its accessories. Pressures in tenths of cmH2O, times in minutes. Auto-CPAP devices
/// use the fields, bilevel ones the block, some bytes of which are mirrored in shared fields.
class CKestoAutoSettings : public CKestoBaseSettings
{
public:
    /// The groups of settings that a card or a command programs; also the mask of GetMainSettings().
    enum Group : std::uint32_t {
        PatientInformation = 0x0001,
        NewPatient = 0x0002,
        Pressures = 0x0004,
        HcPlus = 0x0008,
        Circuit = 0x0010,
        PressureUnitGroup = 0x0020,
        Brightness = 0x0040,
        AutoStart = 0x0080,
        Humidifier = 0x0100,
        HeatedTubeGroup = 0x0200,
        BluetoothGroup = 0x0400,
        ModemGroup = 0x0800,
        TimeShiftGroup = 0x1000,
        MaskLeakGroup = 0x2000,
        PatientLock = 0x4000,
        AdvancedAuto = 0x8000
    };

    explicit CKestoAutoSettings(DeviceType type = DeviceType::Auto2700);
    CKestoAutoSettings(const CKestoAutoSettings &other);
    CKestoAutoSettings &operator=(const CKestoAutoSettings &other);

    void Assign(const CPPCSettings &other) override;
    void Serialize(Archive &archive) override;
    void InitMembers() override;
    /// Every setting returns to the defaults of the new type.
    void ChangeDeviceType(DeviceType type);
    std::unique_ptr<TimeStampedElement> clone() const override
    {
        return std::make_unique<CKestoAutoSettings>(*this);
    }

    bool operator==(const CKestoAutoSettings &other) const;
    bool operator==(const CKestoBaseSettings &other) const override;
    /// The prescription alone: what counts when two downloads are merged.
    bool IsContentEqual(const TimeStampedElement &other) const override;
    bool IsSameBilevelSettings(const CKestoAutoSettings &other) const;

    bool IsCPAP() const { return isAutoCpap(GetDeviceType()); }
    bool IsBilevel() const { return isBilevel(GetDeviceType()); }
    bool IsNuvoAuto() const { return GetDeviceType() == DeviceType::Auto2700; }
    bool IsNuvoInfo() const { return GetDeviceType() == DeviceType::Auto2730; }
    bool IsBilevelS() const { return GetDeviceType() == DeviceType::Bilevel2710; }
    bool IsBilevelST() const { return GetDeviceType() == DeviceType::Bilevel2720; }

#define ALGORITHM_PARAMETER(name, initial)                                                                   \
    int Get##name() const                                                                                    \
    {                                                                                                        \
        return m_##name;                                                                                     \
    }                                                                                                        \
    void Set##name(int value)                                                                                \
    {                                                                                                        \
        m_##name = value;                                                                                    \
    }
#include "plugin/device/algorithm_parameters.inc"
#undef ALGORITHM_PARAMETER
    int GetPourcentDimAmpPause() const
    {
        return m_pauseDecrease;
    }
    void SetPourcentDimAmpPause(int percent)
    {
        m_pauseDecrease = static_cast<std::uint8_t>(percent);
    }
    int GetIncremRonflHyp() const
    {
        return m_incremRonflHyp;
    }
    void SetIncremRonflHyp(int value)
    {
        m_incremRonflHyp = value;
    }
    int GetDecremConsSlow() const
    {
        return m_decremConsSlow;
    }
    void SetDecremConsSlow(int value)
    {
        m_decremConsSlow = value;
    }
    int GetMaxCmdOnSnoring() const
    {
        return m_maxCmdOnSnoring;
    }
    void SetMaxCmdOnSnoring(int value)
    {
        m_maxCmdOnSnoring = value;
    }

    // Identity and counters
    const QString &GetClientNumber() const
    {
        return m_clientNumber;
    }
    void SetClientNumber(const QString &number)
    {
        m_clientNumber = number;
    }
    const QString &GetLCD() const
    {
        return m_lcd;
    }
    void SetLCD(const QString &text)
    {
        m_lcd = text;
    }
    const QByteArray &GetRandomCode() const
    {
        return m_randomCode;
    }
    void SetRandomCode(const QString &code)
    {
        m_randomCode = code.toLatin1();
    }
    int GetTimeCounterHour() const
    {
        return m_counterHours;
    }
    void SetTimeCounterHour(int hours)
    {
        m_counterHours = hours;
    }
    int GetTimeCounterMinute() const
    {
        return m_counterMinutes;
    }
    void SetTimeCounterMinute(int minutes)
    {
        m_counterMinutes = minutes;
    }
    std::uint32_t GetLanguageDefined() const
    {
        return m_languageDefined;
    }
    void SetLanguageDefined(std::uint32_t value)
    {
        m_languageDefined = value;
    }
    std::uint32_t GetLanguageSelected() const
    {
        return m_languageSelected;
    }
    void SetLanguageSelected(std::uint32_t value)
    {
        m_languageSelected = value;
    }
    CMyOleDateTime GetConfigDateTime() const
    {
        return m_configDate;
    }
    void SetConfigDateTime(const CMyOleDateTime &date)
    {
        m_configDate = date;
    }

    // Pressures
    int GetConsPressure() const
    {
        return m_setPressure;
    }
    void SetConsPressure(int pressure); ///< on bilevel devices the block's, too
    int GetMaxPressure() const
    {
        return m_maxPressure;
    }
    void SetMaxPressure(int pressure)
    {
        m_maxPressure = pressure;
    }
    int GetMinPressure() const
    {
        return m_minPressure;
    }
    void SetMinPressure(int pressure)
    {
        m_minPressure = pressure;
    }
    int GetLimMiniPressure() const
    {
        return m_lowerLimit;
    }
    void SetLimMiniPressure(int pressure)
    {
        m_lowerLimit = pressure;
    }
    int GetLimMaxiPressure() const
    {
        return m_upperLimit;
    }
    void SetLimMaxiPressure(int pressure)
    {
        m_upperLimit = pressure;
    }

    // Auto-CPAP mode words: 0 is CPAP, bit 0x20 the command on flow-limitation runs
    int GetModeAutoCPAP() const
    {
        return m_modeWord;
    }
    void SetModeAutoCPAP(int value, bool fromDevice);
    int GetAutoCPAPMemory() const
    {
        return m_memoryWord;
    }
    void SetAutoCPAPMemory(int value, bool fromDevice);

    // Theoretical mask leak: bits 6 and 7 the mask type (0 none, 1 A, 2 B, 3 C), the others l/min
    int GetTheoreticalMaskLeak() const
    {
        return m_maskLeakWord;
    }
    void SetTheoreticalMaskLeak(int word); ///< on bilevel devices the block's byte, too
    void SetTheoreticalMaskLeak(int code, int litresPerMinute)
    {
        SetTheoreticalMaskLeak(code * 64 + litresPerMinute);
    }
    int GetTheoreticalMaskLeakCode() const
    {
        return m_maskLeakWord >> 6;
    }
    int GetTheoreticalMaskLeakValue() const override
    {
        return m_maskLeakWord & 0x3F;
    }

    // Enable/disable word: 0x04 auto ramp, 0x08 slow decrease (BPAP on bilevel devices), 0x10 lock, 0x80
    // titration
    int GetEnableDisableFlag() const
    {
        return m_flags;
    }
    void SetEnableDisableFlag(int word)
    {
        m_flags = word;
    }
    bool IsAutoRampActivated() const
    {
        return (m_flags & 0x04) != 0;
    }
    void SetAutoRampActivated(bool on);
    bool IsRampEnabled() const
    {
        return (IsAutoRampActivated() ? GetMaxRampTime() : GetRampTime()) != 0;
    }
    bool IsLockON() const;
    void setLockON(bool on);
    bool IsTitrationEnabled() const
    {
        return (m_flags & 0x80) != 0;
    }
    void SetTitrationFlag(bool on);

    // Calibration word: 0x01 15 mm tube, 0x02 and 0x04 specific circuit, 0x08 to 0xC0 HC+
    int GetCalibrationFlag() const
    {
        return m_calibration;
    }
    void SetCalibrationFlag(int word); ///< on bilevel devices the block's byte, too
    bool IsCalibTube15mm() const
    {
        return (m_calibration & 0x01) != 0;
    }
    void SetCalibTube15mm(bool on);
    bool IsCalibSpecif() const
    {
        return (m_calibration & 0x02) != 0;
    }
    bool IsCalibSpecifDefined() const
    {
        return (m_calibration & 0x04) != 0;
    }
    void SetCalibSpecif(bool on);
    bool IsHCPlusPossible() const
    {
        return (m_calibration & 0x08) != 0;
    }
    bool IsHCPlusOn() const
    {
        return (m_calibration & 0x10) != 0;
    }
    bool IsHCTimeRamp() const
    {
        return (m_calibration & 0x20) == 0;
    }
    int GetHCPlusLevel() const
    {
        return m_calibration >> 6;
    }
    void SetHCPlusConfig(int mode, bool on, int level);
    int GetStateHC() const; ///< 0 not possible, 1 by itself, 2 with the ramp

    // Heated tube: 0 off, 6 automatic
    int GetHeatedTubeLevel() const
    {
        return m_heatedTubeLevel;
    }
    void SetHeatedTubeLevel(int level);
    bool GetHeatedTubePlugged() const
    {
        return m_heatedTubePlugged;
    }
    void SetHeatedTubePlugged(bool plugged)
    {
        m_heatedTubePlugged = plugged;
    }

    // Accessories as the device reports them
    void SetLedButtonState(std::uint8_t state);
    void SetAccessoryState(std::uint8_t state);
    bool IsAccessorySDpresent() const
    {
        return m_memoryCard;
    }
    bool IsAccessoryEnabled() const
    {
        return m_accessoryEnabled;
    }
    void EnableAccessory(bool on)
    {
        m_accessoryEnabled = on;
    }
    bool IsAccessoryBTpresent() const
    {
        return m_bluetoothModule;
    }
    bool IsAccessoryMODEMpresent() const
    {
        return m_modemModule;
    }
    bool IsAccessoryWIFIpresent() const
    {
        return m_wifiModule;
    }

    // Bilevel block
    const stPAIRO_SETTINGS &GetBileveSettings() const
    {
        return m_block;
    }
#define BLOCK_BYTE(getter, setter, position)                                                                 \
    int getter() const                                                                                       \
    {                                                                                                        \
        return m_block[stPAIRO_SETTINGS::position];                                                          \
    }                                                                                                        \
    void setter(int value)                                                                                   \
    {                                                                                                        \
        m_block[stPAIRO_SETTINGS::position] = static_cast<std::uint8_t>(value);                              \
    }
    BLOCK_BYTE(GetPairoConsPressure, SetPairoConsPressure, SetPressure)
    BLOCK_BYTE(GetPairoComfortPressure, SetPairoComfortPressure, RampStartPressure)
    BLOCK_BYTE(GetPairoRampTime, SetPairoRampTime, RampTime)
    BLOCK_BYTE(GetPairoMaxRampTime, SetPairoMaxRampTime, MaxRampTime)
    BLOCK_BYTE(GetEPAP, SetEPAP, Epap)
    BLOCK_BYTE(GetIPAP, SetIPAP, Ipap)
    BLOCK_BYTE(GetBackupFrequency, SetBackupFrequency, BackupFrequency)
    BLOCK_BYTE(GetIERatio, SetIERatio, IeRatio)
    BLOCK_BYTE(GetPairoSensibiliteInspi, SetPairoSensibiliteInspi, InspiratoryTrigger)
    BLOCK_BYTE(GetPairoSensibiliteExpi, SetPairoSensibiliteExpi, ExpiratoryTrigger)
    BLOCK_BYTE(GetRiseTime, SetRiseTime, RiseTime)
#undef BLOCK_BYTE
    bool IsPairoRampOn() const
    {
        return GetPairoRampTime() != 0;
    }
    bool IsPairoMaxRampOn() const
    {
        return GetPairoMaxRampTime() != 0;
    }
    bool IsPairoRampActivated() const
    {
        return m_block[stPAIRO_SETTINGS::Status] != 0;
    }
    int GetPairoLowestPr() const
    {
        return m_block[stPAIRO_SETTINGS::LowestPressure];
    }
    int GetPairoHighestPr() const
    {
        return m_block[stPAIRO_SETTINGS::HighestPressure];
    }
    int GetBilevelLowestPressure() const
    {
        return GetPairoLowestPr();
    }
    int GetBilevelHighestPressure() const
    {
        return GetPairoHighestPr();
    }
    bool IsModeBilevel() const
    {
        return IsBilevel() && (m_block[stPAIRO_SETTINGS::Mode] & 0x08) != 0;
    }
    void SetPairoModeBilevel();
    void SetPairoModeCPAP();
    /// The lowest I:E code that the backup frequency allows, or `ratio` when it is higher.
    int CheckIERatioBound(int ratio) const;
    /// The pressure can rise within one inspiration.
    bool CheckSlope() const;

    // Device codecs. A decoder that is given too few bytes changes nothing and answers false.
    using Bytes = std::vector<std::uint8_t>;
    bool SetSettings(const Bytes &block);
    /// Appends the block to `out`.
    void Get(Bytes &out);
    /// The answer to the configuration query, behind its two echo bytes.
    bool SetCurrentConfiguration(const Bytes &payload);
    /// The whole answer to the query for the defaults.
    bool SetDefaultValues(const Bytes &answer);
    bool SetPairoAdvancedSettings(const Bytes &parameters);
    void GetPairoAdvancedSettings(Bytes &out) const;
    void Get_PreprogBilevelConfig(Bytes &out);
    bool Set_FromPreprogBilevelConfig(const Bytes &bytes, std::size_t start);
    std::uint8_t Get_ChecksumAuto() const;
    std::uint8_t Get_ChecksumBilevel();
    /// For the data server, two hexadecimal digits a byte.
    QByteArray GetSettingsStringFromProtocole() const;
    QByteArray GetUserParams() const;

    // Texts
    int GetMainSettings(std::vector<QString> &lines, std::uint32_t groups) const override;
    void GetSettingsLabel(QString &out, const QString &separator) const override;
    void GetSettingsValue(QString &out, const QString &separator) const override;
    QString GetPilotModeString() const;
    QString GetCalibString() const;
    QString GetHCPlusString() const;
    virtual QString getHeatedTubeString() const;
    QString GetTheoreticalMaskLeakStringLPM() const;
    QString GetRampTitleString() const;
    QString GetRampeString() const;
    QString GetBackupFrequencyString(bool withUnit) const;
    static QString GetIERatioString(int code);
    QString GetRiseTimeString() const;
    static QString GetRespiratoryThresholdString(int value);
    QString GetPairoRampString(bool withUnit) const;
    QString GetMaxPressureWithPMaxCmdOnAPnea() const;
    /// Labels and values.
    std::vector<std::pair<QString, QString>> GetBilevelSettingsStrings() const;
    QString PreprogBilevelModeString() const;
    QString PreprogBilevelPconsString() const;
    QString PreprogBilevelRampString() const;

    static constexpr const char *sIPAP = " [INSP]", *sEPAP = " [EXP]", *sRT = " [RT]", *sR_R = " [FRE]",
                                *sR_IE = " [IE]", *sSI = " [IT]", *sSE = " [ET]";

private:
    void serializeAuto(Archive &archive);
    void SerializeBilevel(Archive &archive);

    bool m_memoryCard = false, m_accessoryEnabled = false;
    bool m_bluetoothModule = false, m_modemModule = false, m_wifiModule = false;
    QString m_clientNumber, m_lcd;
    int m_counterHours = 0, m_counterMinutes = 0;
    int m_maskLeakWord = 128;
    int m_setPressure = 80, m_maxPressure = 200, m_minPressure = 40;
    int m_modeWord = 0, m_memoryWord = 0;
    int m_lowerLimit = 40, m_upperLimit = 200;
    int m_flags = 0x0C;
    QByteArray m_randomCode;
    int m_incremRonflHyp = 0, m_decremConsSlow = 0, m_maxCmdOnSnoring = 0;
    std::uint32_t m_languageDefined = 0, m_languageSelected = 0;
    CMyOleDateTime m_configDate;
    int m_calibration = 1;
    bool m_autoRampCopy = true;
    int m_heatedTubeLevel = 6;
    bool m_heatedTubePlugged = false;
#define ALGORITHM_PARAMETER(name, initial) int m_##name = initial;
#include "plugin/device/algorithm_parameters.inc"
#undef ALGORITHM_PARAMETER
    std::uint8_t m_pauseDecrease = 80;
    stPAIRO_SETTINGS m_block;
};
