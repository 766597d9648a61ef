#pragma once

#include "gearbase/data/download/device_settings.h"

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
        Mode = 5, ///< bpapMode, 0x10 patient lock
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

    static constexpr std::uint8_t bpapMode = 0x08;

    std::array<std::uint8_t, Size> bytes{};

    std::uint8_t operator[](Position position) const { return bytes[position]; }
    std::uint8_t &operator[](Position position) { return bytes[position]; }
    bool operator==(const stPAIRO_SETTINGS &) const = default;
};

/// The bits of an auto-CPAP mode byte stand in one order on the device and in another one in the record.
/// Both conversions drop the bits that are no mode bits.
std::uint8_t modeBitsFromDevice(std::uint8_t deviceByte);
std::uint8_t modeBitsToDevice(int modeWord);

/// The parameters of the algorithm that finds the pressure: a getter and a setter for each name in the list.
class AlgorithmParameters
{
public:
#define ALGORITHM_PARAMETER(name, initial)                                                                   \
    int Get##name() const                                                                                    \
    {                                                                                                        \
        return m_##name;                                                                                     \
    }                                                                                                        \
    void Set##name(int value)                                                                                \
    {                                                                                                        \
        m_##name = value;                                                                                    \
    }
#include "plugin/device/settings/algorithm_parameters.inc"
#undef ALGORITHM_PARAMETER

    bool operator==(const AlgorithmParameters &) const = default;

protected:
#define ALGORITHM_PARAMETER(name, initial) int m_##name = initial;
#include "plugin/device/settings/algorithm_parameters.inc"
#undef ALGORITHM_PARAMETER
};

/// One settings record of a device of either family: the prescription, the algorithm's parameters and what
/// the device reports of its accessories. Pressures in tenths of cmH2O, times in minutes. Auto-CPAP devices
/// use the fields, bilevel ones the block, some bytes of which are mirrored in shared fields.
/// Setters that write a byte of the block, a part of a word or the pause's decrease refuse what does not
/// fit with std::invalid_argument. The others take any value, and leave the refusal to the encoders.
class CKestoAutoSettings : public CKestoBaseSettings, public AlgorithmParameters
{
public:
    /// Those that a write over the link programs.
    std::uint32_t linkGroups() const;

    explicit CKestoAutoSettings(DeviceType type = DeviceType::Auto2700);

    void Assign(const CPPCSettings &other) override;
    void Serialize(Archive &archive) override;
    /// Keeps whether a memory card is present and accessories are enabled.
    void InitMembers() override;
    /// Every setting returns to the defaults of the new type.
    void ChangeDeviceType(DeviceType type);
    std::unique_ptr<TimeStampedElement> clone() const override;

    /// Everything but dates, languages and the text on the device's display.
    bool operator==(const CKestoAutoSettings &other) const;
    bool operator==(const CKestoBaseSettings &other) const override;
    /// The prescription alone: what counts when two downloads are merged.
    bool IsContentEqual(const TimeStampedElement &other) const override;
    bool IsSameBilevelSettings(const CKestoAutoSettings &other) const;
    /// IsContentEqual(), whatever accessories were plugged in.
    bool isSamePrescription(const CKestoAutoSettings &other) const;
    /// Everything that a patient notices: the prescription with the device's own parameters and comfort.
    bool isSameTherapy(const CKestoAutoSettings &other) const;

    bool IsCPAP() const { return isAutoCpap(GetDeviceType()); }
    bool IsBilevel() const { return isBilevel(GetDeviceType()); }
    bool IsNuvoAuto() const { return GetDeviceType() == DeviceType::Auto2700; }
    bool IsNuvoInfo() const { return GetDeviceType() == DeviceType::Auto2730; }
    bool IsBilevelS() const { return GetDeviceType() == DeviceType::Bilevel2710; }
    bool IsBilevelST() const { return GetDeviceType() == DeviceType::Bilevel2720; }

    /// The record stands for a device, but its source did not tell this group. Neither stored nor compared.
    bool holdsFactoryValues(Group group) const { return (m_factoryGroups & group) != 0; }
    void markAllAsFactoryValues() { m_factoryGroups = ~0U; }

    int GetPourcentDimAmpPause() const { return m_values.pauseDecrease; }
    void SetPourcentDimAmpPause(int percent);

    // Identity and counters
    /// Proposed for the next patient: the day's, or the time's where the device has that already. With the
    /// former one's reference the next nights would pass for his.
    QString nextPatientReference() const;
    const QString &GetClientNumber() const { return m_values.clientNumber; }
    void SetClientNumber(const QString &number) { m_values.clientNumber = number; }
    const QString &GetLCD() const { return m_lcd; }
    void SetLCD(const QString &text) { m_lcd = text; }
    const QByteArray &GetRandomCode() const { return m_values.randomCode; }
    void SetRandomCode(const QString &code) { m_values.randomCode = code.toLatin1(); }
    int GetTimeCounterHour() const { return m_values.counterHours; }
    void SetTimeCounterHour(int hours) { m_values.counterHours = hours; }
    int GetTimeCounterMinute() const { return m_values.counterMinutes; }
    void SetTimeCounterMinute(int minutes) { m_values.counterMinutes = minutes; }
    std::uint32_t GetLanguageDefined() const { return m_languageDefined; }
    void SetLanguageDefined(std::uint32_t value) { m_languageDefined = value; }
    std::uint32_t GetLanguageSelected() const { return m_languageSelected; }
    void SetLanguageSelected(std::uint32_t value) { m_languageSelected = value; }
    CMyOleDateTime GetConfigDateTime() const { return m_configDate; }
    void SetConfigDateTime(const CMyOleDateTime &date) { m_configDate = date; }

    // Pressures
    int GetConsPressure() const { return m_values.setPressure; }
    void SetConsPressure(int pressure); ///< on bilevel devices the block's, too
    int GetMaxPressure() const { return m_values.maxPressure; }
    void SetMaxPressure(int pressure) { m_values.maxPressure = pressure; }
    int GetMinPressure() const { return m_values.minPressure; }
    void SetMinPressure(int pressure) { m_values.minPressure = pressure; }
    int GetLimMiniPressure() const { return m_values.lowerLimit; }
    void SetLimMiniPressure(int pressure) { m_values.lowerLimit = pressure; }
    int GetLimMaxiPressure() const { return m_values.upperLimit; }
    void SetLimMaxiPressure(int pressure) { m_values.upperLimit = pressure; }

    // Auto-CPAP mode words: 0 is CPAP
    int GetModeAutoCPAP() const { return m_values.modeWord; }
    void SetModeAutoCPAP(int value, bool fromDevice);
    int GetAutoCPAPMemory() const { return m_values.memoryWord; }
    void SetAutoCPAPMemory(int value, bool fromDevice);
    static constexpr int flowLimitationCommand = 0x20; ///< their bit for the command on flow-limitation runs
    /// The other bits: what makes the automatic mode raise the pressure.
    enum Detector { Apnoea = 0x04, Snoring = 0x08, Hypopnoea = 0x10, CardiacOscillations = 0x80 };
    static constexpr struct {
        Detector bit;
        Txt caption;
        const char *name;
    } detectors[] = {{Apnoea, Txt::AdvancedApnoea, "apnoea"},
                     {CardiacOscillations, Txt::AdvancedOscillations, "oscillations"},
                     {Hypopnoea, Txt::AdvancedHypopnoea, "hypopnoea"},
                     {Snoring, Txt::AdvancedSnoring, "snoring"}};
    /// Cardiac oscillations are only looked for during an apnoea.
    static int detectorsAtWork(int modeWord);
    /// The word with which the automatic mode runs, or with which a connected device was last seen to run
    /// it; 0: not known. Neither stored nor compared.
    int lastAutomaticMode() const { return m_values.modeWord != 0 ? m_values.modeWord : m_seenMode; }
    /// Before another device is read.
    void forgetAutomaticMode() { m_seenMode = 0; }

    // Theoretical mask leak: bits 6 and 7 the mask type (0 none, 1 A, 2 B, 3 C), the others l/min
    int GetTheoreticalMaskLeak() const { return m_values.maskLeakWord; }
    void SetTheoreticalMaskLeak(int word); ///< on bilevel devices the block's byte, too
    void SetTheoreticalMaskLeak(int code, int litresPerMinute);
    int GetTheoreticalMaskLeakCode() const { return m_values.maskLeakWord >> 6; }
    int GetTheoreticalMaskLeakValue() const override { return m_values.maskLeakWord & 0x3F; }

    // Enable/disable word: 0x04 auto ramp, 0x10 lock, 0x80 titration; on bilevel devices the block's mode
    static constexpr int slowDecrease = 0x08; ///< its bit on auto-CPAP devices
    int GetEnableDisableFlag() const { return m_values.flags; }
    void SetEnableDisableFlag(int word) { m_values.flags = word; }
    bool IsAutoRampActivated() const { return (m_values.flags & 0x04) != 0; }
    void SetAutoRampActivated(bool on);
    bool IsRampEnabled() const { return (IsAutoRampActivated() ? GetMaxRampTime() : GetRampTime()) != 0; }
    bool IsLockON() const;
    void setLockON(bool on);
    bool IsTitrationEnabled() const { return (m_values.flags & 0x80) != 0; }
    void SetTitrationFlag(bool on);

    // Calibration word: 0x01 15 mm tube, 0x02 and 0x04 specific circuit, 0x08 to 0xC0 HC+
    int GetCalibrationFlag() const { return m_values.calibration; }
    void SetCalibrationFlag(int word); ///< on bilevel devices the block's byte, too
    bool IsCalibTube15mm() const { return (m_values.calibration & 0x01) != 0; }
    void SetCalibTube15mm(bool on);
    bool IsCalibSpecif() const { return (m_values.calibration & 0x02) != 0; }
    bool IsCalibSpecifDefined() const { return (m_values.calibration & 0x04) != 0; }
    void SetCalibSpecif(bool on);
    bool IsHCPlusPossible() const { return (m_values.calibration & 0x08) != 0; }
    bool IsHCPlusOn() const { return (m_values.calibration & 0x10) != 0; }
    bool IsHCTimeRamp() const { return (m_values.calibration & 0x20) == 0; }
    int GetHCPlusLevel() const { return m_values.calibration >> 6; }
    void SetHCPlusConfig(int mode, bool on, int level);
    int GetStateHC() const; ///< 0 not possible, 1 by itself, 2 with the ramp

    // Heated tube: 0 off, 6 automatic
    int GetHeatedTubeLevel() const { return m_values.heatedTubeLevel; }
    void SetHeatedTubeLevel(int level);
    bool GetHeatedTubePlugged() const { return m_values.heatedTubePlugged; }
    void SetHeatedTubePlugged(bool plugged) { m_values.heatedTubePlugged = plugged; }

    // Accessories as the device reports them
    void SetLedButtonState(std::uint8_t state);
    void SetAccessoryState(std::uint8_t state);
    bool IsAccessorySDpresent() const { return m_memoryCard; }
    bool IsAccessoryEnabled() const { return m_accessoryEnabled; }
    void EnableAccessory(bool on) { m_accessoryEnabled = on; }
    bool IsAccessoryBTpresent() const { return m_values.bluetoothModule; }
    bool IsAccessoryMODEMpresent() const { return m_values.modemModule; }
    bool IsAccessoryWIFIpresent() const { return m_values.wifiModule; }

    // Bilevel block
    const stPAIRO_SETTINGS &GetBileveSettings() const { return m_block; }
    int GetPairoConsPressure() const { return m_block[stPAIRO_SETTINGS::SetPressure]; }
    void SetPairoConsPressure(int pressure) { setBlock(stPAIRO_SETTINGS::SetPressure, pressure); }
    int GetPairoComfortPressure() const { return m_block[stPAIRO_SETTINGS::RampStartPressure]; }
    void SetPairoComfortPressure(int pressure) { setBlock(stPAIRO_SETTINGS::RampStartPressure, pressure); }
    int GetPairoRampTime() const { return m_block[stPAIRO_SETTINGS::RampTime]; }
    void SetPairoRampTime(int minutes) { setBlock(stPAIRO_SETTINGS::RampTime, minutes); }
    int GetPairoMaxRampTime() const { return m_block[stPAIRO_SETTINGS::MaxRampTime]; }
    void SetPairoMaxRampTime(int minutes) { setBlock(stPAIRO_SETTINGS::MaxRampTime, minutes); }
    int GetEPAP() const { return m_block[stPAIRO_SETTINGS::Epap]; }
    void SetEPAP(int pressure) { setBlock(stPAIRO_SETTINGS::Epap, pressure); }
    int GetIPAP() const { return m_block[stPAIRO_SETTINGS::Ipap]; }
    void SetIPAP(int pressure) { setBlock(stPAIRO_SETTINGS::Ipap, pressure); }
    int GetBackupFrequency() const { return m_block[stPAIRO_SETTINGS::BackupFrequency]; }
    void SetBackupFrequency(int frequency) { setBlock(stPAIRO_SETTINGS::BackupFrequency, frequency); }
    int GetIERatio() const { return m_block[stPAIRO_SETTINGS::IeRatio]; }
    void SetIERatio(int code) { setBlock(stPAIRO_SETTINGS::IeRatio, code); }
    int GetPairoSensibiliteInspi() const { return m_block[stPAIRO_SETTINGS::InspiratoryTrigger]; }
    void SetPairoSensibiliteInspi(int value) { setBlock(stPAIRO_SETTINGS::InspiratoryTrigger, value); }
    int GetPairoSensibiliteExpi() const { return m_block[stPAIRO_SETTINGS::ExpiratoryTrigger]; }
    void SetPairoSensibiliteExpi(int value) { setBlock(stPAIRO_SETTINGS::ExpiratoryTrigger, value); }
    int GetRiseTime() const { return m_block[stPAIRO_SETTINGS::RiseTime]; }
    void SetRiseTime(int value) { setBlock(stPAIRO_SETTINGS::RiseTime, value); }
    bool IsPairoRampOn() const { return GetPairoRampTime() != 0; }
    bool IsPairoMaxRampOn() const { return GetPairoMaxRampTime() != 0; }
    bool IsPairoRampActivated() const { return m_block[stPAIRO_SETTINGS::Status] != 0; }
    int GetPairoLowestPr() const { return m_block[stPAIRO_SETTINGS::LowestPressure]; }
    int GetPairoHighestPr() const { return m_block[stPAIRO_SETTINGS::HighestPressure]; }
    int GetBilevelLowestPressure() const { return GetPairoLowestPr(); }
    int GetBilevelHighestPressure() const { return GetPairoHighestPr(); }
    bool IsModeBilevel() const
    {
        return IsBilevel() && (m_block[stPAIRO_SETTINGS::Mode] & stPAIRO_SETTINGS::bpapMode) != 0;
    }
    void SetPairoModeBilevel();
    void SetPairoModeCPAP();
    /// The lowest I:E code that the backup frequency allows, or `ratio` when it is higher.
    int CheckIERatioBound(int ratio) const;
    /// The pressure can rise within one inspiration.
    bool CheckSlope() const;

    // What devices send. Too few bytes change nothing and answer false.

    /// The settings block without its session count, accessories and display text.
    bool SetSettings(QByteArrayView block);
    /// The answer to "@!", behind its two echo bytes.
    bool SetCurrentConfiguration(QByteArrayView payload);
    /// The whole answer to "@t".
    bool SetDefaultValues(QByteArrayView answer);
    /// The answer to "@d", behind its two echo bytes.
    bool SetUserSettings(QByteArrayView payload);
    /// The payloads of "@O", "@r" and, of an auto-CPAP device, "@u", one behind the other.
    bool SetAdvancedSettings(QByteArrayView parameters);
    bool SetPairoAdvancedSettings(QByteArrayView parameters);
    /// An entry of the device's settings stack: the low bytes of its words.
    bool SetStackEntry(QByteArrayView entry);
    /// What the header of a stored session says of the settings in force.
    bool SetSessionEcho(QByteArrayView header);
    /// A programmed set as the device keeps it, from the byte behind its date on.
    bool SetProgrammedSet(QByteArrayView settings);
    bool Set_FromPreprogBilevelConfig(QByteArrayView bytes, qsizetype start);

    /// Settings that were changed between `before` and `after` go over those of this record. Some belong
    /// together, as all pressures do: with one of them all are taken. The states of the device stay. False,
    /// with the record as it was, when a changed value does not fit its byte.
    [[nodiscard]] bool takeChanges(const CKestoAutoSettings &before, const CKestoAutoSettings &after);

    // What is sent to devices: bytes, two hexadecimal digits each in the command. A value that does not fit
    // its byte is refused: the answer is false and nothing is written. Bytes are appended.

    /// "@#"
    [[nodiscard]] bool Get(QByteArray &out);
    /// "@c"
    [[nodiscard]] bool GetUserSettings(QByteArray &out) const;
    /// "@P", "@s" and "@v"; bilevel devices have no "@v", its block stays empty.
    [[nodiscard]] bool GetAdvancedSettings(QByteArray &advanced, QByteArray &flowLimitation,
                                           QByteArray &titration) const;
    [[nodiscard]] bool GetPairoAdvancedSettings(QByteArray &out) const;
    /// "@]A" and "@]B", from the set's number on, with the date at which it takes effect; refused without
    /// one. The mode words go out as they are: to program a set, put both into the device's order first.
    [[nodiscard]] bool GetProgrammedSet(int number, QByteArray &first, QByteArray &second) const;
    /// Replaces the content of `out`.
    [[nodiscard]] bool Get_PreprogBilevelConfig(QByteArray &out) const;
    std::uint8_t Get_ChecksumAuto() const;
    std::uint8_t Get_ChecksumBilevel() const;
    /// The settings in the file of a memory card; `groups` is the mask of the groups to program.
    [[nodiscard]] bool GetCardSettings(std::uint32_t groups, QByteArray &out);

    // For the data server: hexadecimal digits, none when a value does not fit its byte.
    QByteArray GetSettingsStringFromProtocole() const;
    QByteArray GetUserParams() const;

    // Texts
    int GetMainSettings(std::vector<QString> &lines, std::uint32_t groups) const override;
    std::vector<QString> prescriptionChanges(const CKestoBaseSettings *former,
                                             std::uint32_t groups) const override;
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
    /// Those of them that only the group of pressures programs.
    std::vector<std::pair<QString, QString>> bilevelPrescriptionStrings() const;
    /// All, for the settings of a session or of the past, which do not record the accessories.
    std::vector<std::pair<QString, QString>> recordedBilevelSettingsStrings() const;
    QString PreprogBilevelModeString() const;
    QString PreprogBilevelPconsString() const;
    QString PreprogBilevelRampString() const;

    static constexpr const char *sIPAP = " [INSP]", *sEPAP = " [EXP]", *sRT = " [RT]", *sR_R = " [FRE]",
                                *sR_IE = " [IE]", *sSI = " [IT]", *sSE = " [ET]";

private:
    struct Values {
        QString clientNumber;
        QByteArray randomCode;
        int counterHours = 0, counterMinutes = 0;
        int setPressure = 80, maxPressure = 200, minPressure = 40, lowerLimit = 40, upperLimit = 200;
        int modeWord = 0, memoryWord = 0, flags = 0x0C, calibration = 1, maskLeakWord = 128;
        int heatedTubeLevel = 6;
        bool heatedTubePlugged = false;
        bool bluetoothModule = false, modemModule = false, wifiModule = false;
        std::uint8_t pauseDecrease = 80;

        bool operator==(const Values &) const = default;
    };

    /// Also what `modeInForce` does not use: its lines name the mode that does.
    std::vector<QString> wholePrescription(std::uint32_t groups, Txt modeInForce) const;
    std::vector<std::pair<QString, QString>> bpapStrings(bool withBackup) const;

    void setBlock(stPAIRO_SETTINGS::Position position, int value);
    /// Takes the words that the prescription of the block holds into the shared fields.
    void mirrorBlock();
    void serializeAuto(Archive &archive);
    void SerializeBilevel(Archive &archive);

    Values m_values;
    stPAIRO_SETTINGS m_block;
    bool m_memoryCard = false, m_accessoryEnabled = false;
    QString m_lcd;
    std::uint32_t m_languageDefined = 0, m_languageSelected = 0;
    CMyOleDateTime m_configDate;
    std::uint32_t m_factoryGroups = 0;
    int m_seenMode = 0;
};
