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
    virtual int GetTheoreticalMaskLeakValue() const { return 0; } ///< l/min
    virtual QString getHumidifierString() const;
    /// Leave `out` as it is for a key that the record does not know.
    virtual void GetSettingsLabel(QString &, const QString &) const {}
    virtual void GetSettingsValue(QString &, const QString &) const {}

    virtual void SetDeviceType(DeviceType type) { m_deviceType = type; }
    QString GetDeviceTypeLabel() const { return text(DeviceTypeToIDS(m_deviceType)); }
    const QString &GetSoftwareVersion() const { return m_softwareVersion; }
    void SetSoftwareVersion(const QString &version) { m_softwareVersion = version; }
    const QString &GetPatientReference() const { return m_patientReference; }
    void SetPatientReference(const QString &reference) { m_patientReference = reference; }
    const QString &GetSerialNumber() const { return m_serialNumber; }
    void SetSerialNumber(const QString &serialNumber) { m_serialNumber = serialNumber; }
    CMyOleDateTime GetDate() const { return m_date; }
    void SetDate(const CMyOleDateTime &date);

    CPAP_PRESSURE_UNIT GetPressureUnit() const { return m_pressureUnit; }
    void SetPressureUnit(CPAP_PRESSURE_UNIT unit) { m_pressureUnit = unit; }
    QString GetPressureUnitString() const;
    /// From tenths of cmH2O to the chosen unit, in single precision.
    float GetPressureUnitCoeff() const;
    /// Empty outside 0 to 256 tenths.
    QString FormatPressure(double raw, bool withUnit) const;
    /// "< " or "> " beyond what a device delivers; empty without a pressure.
    QString FormatPEff(double raw) const;

    CPAP_LANGUAGE GetLanguage() const { return m_language; }
    void SetLanguage(CPAP_LANGUAGE language) { m_language = language; }
    QString GetLanguageStr() const;

    _Kesto_CPAP_HH_ERROR GetHumidifierError() const { return m_humidifierError; }
    void SetHumidifierError(_Kesto_CPAP_HH_ERROR error) { m_humidifierError = error; }
    /// mode: 0, 1 or 2 add its bits, anything else adds none.
    void SetHumidifierSetting(std::uint8_t flags, std::uint8_t mode);
    std::uint8_t GetHumidifierSetting() const;
    std::uint8_t GetHumidifierLevel() const { return m_humidifierLevel; }
    void SetHumidifierLevel(std::uint8_t level) { m_humidifierLevel = level; }
    bool IsPermanentHH() const { return m_permanentHumidifier; }
    void SetPermanentHH(bool on) { m_permanentHumidifier = on; }
    bool IsValidatedHH() const { return m_validatedHumidifier; }
    void SetValidatedHH(bool on) { m_validatedHumidifier = on; }
    bool IsHumidifierPCB() const { return m_humidifierBoard; }
    void SetHumidifierPCBDetected(bool detected) { m_humidifierBoard = detected; }

    std::uint8_t GetLCDContrast() const { return m_lcdContrast; }
    void SetLCDContrast(std::uint8_t contrast) { m_lcdContrast = contrast; }
    std::uint8_t GetLimMiniPressure() const { return m_lowestPressure; }
    std::uint8_t GetLimMaxiPressure() const { return m_highestPressure; }
    std::uint32_t GetComfortPressure() const { return m_comfortPressure; }
    void SetComfortPressure(std::uint32_t pressure) { m_comfortPressure = pressure; }
    std::uint32_t GetRampTime() const { return m_rampTime; }
    void SetRampTime(std::uint32_t minutes) { m_rampTime = minutes; }
    std::uint32_t GetMaxRampTime() const { return m_maxRampTime; }
    void SetMaxRampTime(std::uint32_t minutes) { m_maxRampTime = minutes; }
    bool IsOnline() const { return m_online; }
    void SetOnline(bool on) { m_online = on; }
    bool IsRampActivated() const { return m_rampActivated; }
    void SetRampActivated(bool on) { m_rampActivated = on; }
    bool IsComplianceActivated() const { return m_complianceActivated; }
    void SetComplianceActivated(bool on) { m_complianceActivated = on; }
    std::uint32_t GetSessionCount() const { return m_sessionCount; }
    void SetSessionCount(std::uint32_t count) { m_sessionCount = count; }
    /// Quarter hours, -48 to 48.
    std::int8_t GetTimeShift() const { return m_timeShift; }
    void SetTimeShift(std::int8_t quarterHours) { m_timeShift = quarterHours; }
    QString GetTimeShiftString() const;
    bool IsButtonFeedbackPressed() const { return m_feedbackButton; }
    void SetButtonFeedbackPressed(bool pressed) { m_feedbackButton = pressed; }
    bool IsButtonSettingsPressed() const { return m_settingsButton; }
    void SetButtonSettingsPressed(bool pressed) { m_settingsButton = pressed; }
    bool IsButtonRampPressed() const { return m_rampButton; }
    void SetButtonRampPressed(bool pressed) { m_rampButton = pressed; }
    bool IsButtonOnOffPressed() const { return m_onOffButton; }
    void SetButtonOnOffPressed(bool pressed) { m_onOffButton = pressed; }
    bool GetAutoOn() const { return m_autoOn; }
    void SetAutoOn(bool on) { m_autoOn = on; }
    bool IsModemON() const { return m_modem; }
    void setModem() { m_modem = true; }
    void clearModem() { m_modem = false; }
    bool GetBluetooth() const { return m_bluetooth; }
    void SetBluetooth(bool on) { m_bluetooth = on; }
    /// The date is that of a recorded change, not only the start of the oldest session.
    bool IsReliableTimeStamp() const { return m_reliableTimeStamp; }
    void SetTimeStampReliable(bool reliable = true) { m_reliableTimeStamp = reliable; }

    /// The lines of GetMainSettings() as one text.
    int GetMainSettingsString(QString &out, std::uint32_t groups) const;
    /// One line for each setting of the groups.
    int GetStrSettings(std::vector<QString> &lines, std::uint32_t groups) const;

protected:
    std::uint8_t m_lowestPressure = 40, m_highestPressure = 200;

private:
    DeviceType m_deviceType = DeviceType::None;
    QString m_softwareVersion, m_patientReference, m_serialNumber;
    CMyOleDateTime m_date, m_night;
    CPAP_PRESSURE_UNIT m_pressureUnit = CPAP_PRESSURE_UNIT::CmH2O;
    CPAP_LANGUAGE m_language = CPAP_LANGUAGE::English;
    _Kesto_CPAP_HH_ERROR m_humidifierError = _Kesto_CPAP_HH_ERROR::None;
    std::uint8_t m_humidifierSetting = 0x12, m_humidifierLevel = 2;
    bool m_permanentHumidifier = true, m_validatedHumidifier = false;
    std::uint8_t m_lcdContrast = 5;
    std::uint32_t m_comfortPressure = 40, m_rampTime = 15, m_maxRampTime = 45;
    bool m_online = false, m_rampActivated = false, m_complianceActivated = false;
    std::uint32_t m_sessionCount = 0;
    std::int8_t m_timeShift = 24;
    bool m_feedbackButton = false, m_settingsButton = false, m_rampButton = false, m_onOffButton = false;
    bool m_humidifierBoard = false, m_reliableTimeStamp = false, m_autoOn = true, m_modem = false,
         m_bluetooth = true;
};
