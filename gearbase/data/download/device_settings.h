#pragma once

#include "common/foundation/patient/device_data_bases.h"
#include "gearbase/data/download/stack_record.h"

#include <QString>

#include <cstdint>
#include <vector>

enum class CPAP_PRESSURE_UNIT : std::int32_t { CmH2O = 0, HPa = 1 };
/// 0 French, 1 English US, 2 English, 3 German ... 18 Russian, as the device numbers its languages.
enum class CPAP_LANGUAGE : std::int32_t { French = 0, EnglishUS = 1, English = 2, Last = 31 };

/// The settings that every device of the auto-CPAP and bilevel families has, valid from a date on.
/// Pressures in tenths of cmH2O, times in minutes. The device families add the prescription.
class CKestoBaseSettings : public CPPCSettings, public TimeStampedElement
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
    /// Those of a prescription that devices of both families have.
    static constexpr std::uint32_t sharedGroups = Pressures | Circuit | PressureUnitGroup | Brightness |
                                                  AutoStart | Humidifier | HeatedTubeGroup | MaskLeakGroup |
                                                  PatientLock;

    CKestoBaseSettings() = default;
    CKestoBaseSettings(const CKestoBaseSettings &other);
    /// The copy's permanent humidifier flag is always set.
    CKestoBaseSettings &operator=(const CKestoBaseSettings &other);

    void Assign(const CPPCSettings &other) override;
    void Serialize(Archive &archive) override;
    DeviceType GetDeviceType() const override { return m_deviceType; }
    CMyOleDateTime GetDateTime() const override { return m_date; }
    CMyOleDateTime GetNCDate() const override { return m_night; }
    CMyOleDateTimeSpan GetGlobalDuration() const override { return CMyOleDateTimeSpan(0.0); }
    CMyOleDateTimeSpan GetRealGlobalDuration() const override { return CMyOleDateTimeSpan(0.0); }
    bool IsContentEqual(const TimeStampedElement &other) const override;

    /// Keeps device type, serial number and software version.
    virtual void InitMembers();
    /// Everything but the dates.
    virtual bool operator==(const CKestoBaseSettings &other) const;
    /// Lines with the settings of the model; `groups` is the mask of the groups to program.
    virtual int GetMainSettings(std::vector<QString> &, std::uint32_t) const { return 0; }
    /// Lines for what those groups program otherwise than in `former` (null: not known), also where
    /// GetMainSettings() has none: the detectors of the automatic mode, and whatever the chosen mode does not
    /// use.
    virtual std::vector<QString> prescriptionChanges(const CKestoBaseSettings *, std::uint32_t) const
    {
        return {};
    }
    virtual int GetTheoreticalMaskLeakValue() const { return 0; } ///< l/min
    virtual QString getHumidifierString() const;
    /// Leave `out` as it is for a key that the record does not know.
    virtual void GetSettingsLabel(QString &, const QString &) const {}
    virtual void GetSettingsValue(QString &, const QString &) const {}

    virtual void SetDeviceType(DeviceType type) { m_deviceType = type; }
    QString GetDeviceTypeLabel() const { return text(DeviceTypeToIDS(m_deviceType)); }
    const QString &GetSoftwareVersion() const { return m_softwareVersion; }
    void SetSoftwareVersion(const QString &version) { m_softwareVersion = version; }
    const QString &GetPatientReference() const { return m_values.patientReference; }
    void SetPatientReference(const QString &reference) { m_values.patientReference = reference; }
    const QString &GetSerialNumber() const { return m_serialNumber; }
    void SetSerialNumber(const QString &serialNumber) { m_serialNumber = serialNumber; }
    CMyOleDateTime GetDate() const { return m_date; }
    void SetDate(const CMyOleDateTime &date);

    CPAP_PRESSURE_UNIT GetPressureUnit() const { return m_values.pressureUnit; }
    void SetPressureUnit(CPAP_PRESSURE_UNIT unit) { m_values.pressureUnit = unit; }
    QString GetPressureUnitString() const;
    /// From tenths of cmH2O to the chosen unit, in single precision.
    float GetPressureUnitCoeff() const;
    /// Empty outside 0 to 256 tenths.
    QString FormatPressure(double raw, bool withUnit) const;
    /// "< " or "> " beyond what a device delivers; empty without a pressure.
    QString FormatPEff(double raw) const;

    CPAP_LANGUAGE GetLanguage() const { return m_values.language; }
    void SetLanguage(CPAP_LANGUAGE language) { m_values.language = language; }
    QString GetLanguageStr() const;

    _Kesto_CPAP_HH_ERROR GetHumidifierError() const { return m_values.humidifierError; }
    void SetHumidifierError(_Kesto_CPAP_HH_ERROR error) { m_values.humidifierError = error; }
    /// mode: 0, 1 or 2 add its bits, anything else adds none.
    void SetHumidifierSetting(std::uint8_t flags, std::uint8_t mode);
    std::uint8_t GetHumidifierSetting() const;
    std::uint8_t GetHumidifierLevel() const { return m_values.humidifierLevel; }
    void SetHumidifierLevel(std::uint8_t level) { m_values.humidifierLevel = level; }
    bool IsPermanentHH() const { return m_values.permanentHumidifier; }
    void SetPermanentHH(bool on) { m_values.permanentHumidifier = on; }
    bool IsValidatedHH() const { return m_values.validatedHumidifier; }
    void SetValidatedHH(bool on) { m_values.validatedHumidifier = on; }
    bool IsHumidifierPCB() const { return m_values.humidifierBoard; }
    void SetHumidifierPCBDetected(bool detected) { m_values.humidifierBoard = detected; }

    std::uint8_t GetLCDContrast() const { return m_values.lcdContrast; }
    void SetLCDContrast(std::uint8_t contrast) { m_values.lcdContrast = contrast; }
    std::uint8_t GetLimMiniPressure() const { return m_values.lowestPressure; }
    std::uint8_t GetLimMaxiPressure() const { return m_values.highestPressure; }
    std::uint32_t GetComfortPressure() const { return m_values.comfortPressure; }
    void SetComfortPressure(std::uint32_t pressure) { m_values.comfortPressure = pressure; }
    std::uint32_t GetRampTime() const { return m_values.rampTime; }
    void SetRampTime(std::uint32_t minutes) { m_values.rampTime = minutes; }
    std::uint32_t GetMaxRampTime() const { return m_values.maxRampTime; }
    void SetMaxRampTime(std::uint32_t minutes) { m_values.maxRampTime = minutes; }
    bool IsOnline() const { return m_values.online; }
    void SetOnline(bool on) { m_values.online = on; }
    bool IsRampActivated() const { return m_values.rampActivated; }
    void SetRampActivated(bool on) { m_values.rampActivated = on; }
    bool IsComplianceActivated() const { return m_values.complianceActivated; }
    void SetComplianceActivated(bool on) { m_values.complianceActivated = on; }
    std::uint32_t GetSessionCount() const { return m_values.sessionCount; }
    void SetSessionCount(std::uint32_t count) { m_values.sessionCount = count; }
    /// Quarter hours, -48 to 48.
    std::int8_t GetTimeShift() const { return m_values.timeShift; }
    void SetTimeShift(std::int8_t quarterHours) { m_values.timeShift = quarterHours; }
    QString GetTimeShiftString() const;
    bool IsButtonFeedbackPressed() const { return m_values.feedbackButton; }
    void SetButtonFeedbackPressed(bool pressed) { m_values.feedbackButton = pressed; }
    bool IsButtonSettingsPressed() const { return m_values.settingsButton; }
    void SetButtonSettingsPressed(bool pressed) { m_values.settingsButton = pressed; }
    bool IsButtonRampPressed() const { return m_values.rampButton; }
    void SetButtonRampPressed(bool pressed) { m_values.rampButton = pressed; }
    bool IsButtonOnOffPressed() const { return m_values.onOffButton; }
    void SetButtonOnOffPressed(bool pressed) { m_values.onOffButton = pressed; }
    bool GetAutoOn() const { return m_values.autoOn; }
    void SetAutoOn(bool on) { m_values.autoOn = on; }
    bool IsModemON() const { return m_values.modem; }
    void setModem() { m_values.modem = true; }
    void clearModem() { m_values.modem = false; }
    bool GetBluetooth() const { return m_values.bluetooth; }
    void SetBluetooth(bool on) { m_values.bluetooth = on; }
    /// The date is that of a recorded change, not only the start of the oldest session.
    bool IsReliableTimeStamp() const { return m_values.reliableTimeStamp; }
    void SetTimeStampReliable(bool reliable = true) { m_values.reliableTimeStamp = reliable; }

    /// The lines of GetMainSettings() as one text.
    int GetMainSettingsString(QString &out, std::uint32_t groups) const;
    /// One line for each setting of the groups.
    int GetStrSettings(std::vector<QString> &lines, std::uint32_t groups) const;

private:
    /// Every setting stands here alone: copies, comparisons and InitMembers() take them all.
    struct Values {
        QString patientReference;
        CPAP_PRESSURE_UNIT pressureUnit = CPAP_PRESSURE_UNIT::CmH2O;
        CPAP_LANGUAGE language = CPAP_LANGUAGE::English;
        _Kesto_CPAP_HH_ERROR humidifierError = _Kesto_CPAP_HH_ERROR::None;
        std::uint8_t humidifierSetting = 0x12, humidifierLevel = 2;
        bool permanentHumidifier = true, validatedHumidifier = false;
        std::uint8_t lcdContrast = 5;
        std::uint8_t lowestPressure = 40, highestPressure = 200;
        std::uint32_t comfortPressure = 40, rampTime = 15, maxRampTime = 45;
        bool online = false, rampActivated = false, complianceActivated = false;
        std::uint32_t sessionCount = 0;
        std::int8_t timeShift = 24;
        bool feedbackButton = false, settingsButton = false, rampButton = false, onOffButton = false;
        bool humidifierBoard = false, reliableTimeStamp = false, autoOn = true, modem = false,
             bluetooth = true;

        bool operator==(const Values &) const = default;
    };

    DeviceType m_deviceType = DeviceType::None;
    QString m_softwareVersion, m_serialNumber;
    CMyOleDateTime m_date, m_night;
    Values m_values;
};
