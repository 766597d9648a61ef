#pragma once

#include "plugin/device/protocol/sensor_limits.h"
#include "plugin/device/settings/settings_record.h"
#include "wirelink/protocol.h"

#include <array>
#include <chrono>
#include <cstdint>
#include <vector>

// Addresses and sizes in the memory of a device count 16-bit words.

struct DeviceArea {
    std::uint32_t words = 0, address = 0;
};

/// Where a device keeps its sessions.
struct SessionMemory {
    std::uint32_t words = 0; ///< of the whole memory
    std::uint32_t ringAddress = 0, ringWords = 0;
    std::uint32_t writePosition = 0;
    std::uint32_t imageAddress = 0; ///< where the memory begins
};

struct SettingsStack {
    std::uint32_t address = 0;
    int count = 0, entryWords = 0, newest = 0;
};

/// The table of settings that a device applies by itself at their dates.
struct ProgrammedSettings {
    std::uint32_t entryWords = 0, address = 0;
    int count = 0, current = 0;
};

/// What a device counted since its first use.
struct ComplianceCounters {
    int hours = 0, minutes = 0, sessions = 0;
};

/// The first use of a device and its hour meter at that time.
struct FirstCompliance {
    CMyOleDateTime date; ///< not set when the device has none
    int hours = 0, minutes = 0;
};

/// What a device measures and does, as the technician sees it.
struct DEVICE_VAR {
    int pressure = 0;     ///< tenths of cmH2O, fifths on bilevel devices
    int maskPressure = 0; ///< hundredths of cmH2O, as the next
    int adcPressure = 0;
    int voltage = 0;    ///< tenths; bilevel devices count from 5 V on
    int speed = 0;      ///< turns a second
    int current = 0;    ///< hundredths of A, as the other currents
    int linearFlow = 0; ///< hundredths of l/s, counted from -300 on
    int motorTemperature = 0;
    int humidifierTemperature = 0;
    int humidifierCurrent = 0;
    int heatedTubeCurrent = 0;
};

/// How a device drives its blower and reads its sensors.
struct _PARAM_MOTEUR {
    int motorMaxFreq = 0, motorMinVoltage = 0, maxCurrent = 0, isrMotorFrequency = 0;
    int kSlide = 0, kSlf = 0, openLoopRampDelay = 0;
    int setpointType = 0; ///< bit 0: pressure, not speed
    int pidIKp = 0, pidIKi = 0, pidImax = 0, pidImin = 0;
    int pidSKp = 0, pidSKi = 0, pidSmax = 0, pidSmin = 0;
    int pidPKp = 0, pidPKi = 0, pidPmax = 0, pidPmin = 0;
    int pressureSensorOffset = 0, pressureSensorGain = 0;
    int flowSensorOffset = 0, flowSensorGain = 0;
    int delayI2C = 0, writeDelayI2C = 0;
    int maxSupplyCurrent = 0, prChangeSpeed = 0;

    bool operator==(const _PARAM_MOTEUR &) const = default;
};

struct SensorCalibration {
    int type = 'A'; ///< the only one there is
    int gain = 0, offset = 0;
};

struct SensorFaults {
    bool flow = false, pressure = false;
};

/// The buttons that are held on a device, as its state word shows them.
enum class BP_BUTTON : std::uint16_t {};

/// The commands of the auto-CPAP and bilevel devices. What does not fit its field and settings of the other
/// family are refused before anything is sent, also when a write takes several commands. Reads that take an
/// array append to it.
class CKestoAutoProtocol : public NewProtocol
{
public:
    // Identity

    QString ReadInventoryNumber();
    /// Cut to its 10 characters.
    void WriteInventoryNumber(const QString &number);

    // Settings. Each command fills or sends its part of the record; reading gives the record the type of the
    // device.

    void ReadDeviceCurrentConfiguration(CKestoAutoSettings &settings);
    void WriteConfiguration(CKestoAutoSettings &settings);
    /// Starts or stops the therapy; answers whether it was running.
    bool WriteDeviceOnline(bool online);
    void ReadDefaultParameters(CKestoAutoSettings &defaults);
    void ReadDeviceUserSettings(CKestoAutoSettings &settings);
    void WriteUserConfig(const CKestoAutoSettings &settings);
    void ReadAdvancedSettings(CKestoAutoSettings &settings);
    void WriteAdvancedSettings(const CKestoAutoSettings &settings);
    /// Advanced settings, configuration and user settings, in this order. A therapy that the patient begins
    /// or ends meanwhile stays as he wants it.
    void writeAllSettings(CKestoAutoSettings &settings);

    ProgrammedSettings ReadConfigReglageProgrammee();
    /// One entry of that table, for either family. An auto-CPAP device takes both mode words as they are:
    /// they must already be in its own order.
    void WriteConfigReglage(int number, const CKestoAutoSettings &settings);

    // Memory

    /// Words of the record that heads a session.
    int ReadSessionSize();
    int ReadCardType();
    SessionMemory ReadSRAMSizeAdr();
    DeviceArea ReadSizeAdrInfosPatient();
    DeviceArea ReadSizeAdrCurrentSession();
    ComplianceCounters ReadGlobalOBS();
    FirstCompliance ReadConfigData();
    SettingsStack ReadSettingsStackData();
    DeviceArea ReadDeviceKestoPtr();
    /// Two bytes for each word; an odd last byte is not sent. In its texts and settings the device keeps one
    /// byte in a word, the second one.
    void WriteDataInDeviceMemory(unsigned bank, std::uint32_t address, const QByteArray &words);

    // The end of a download's header, in this order: 27, 5, 6 and 18 bytes.
    void ReadAllDataAddress(QByteArray &out);
    void ReadRAMFlashDateBufferInfo(QByteArray &out);
    void ReadSettingsStackInfoBuffer(QByteArray &out);
    void ReadFlowBufferInfo(QByteArray &out);

    /// Ten entries of six bytes: a code, then five decimal values.
    void ReadInfoErrorStack(QByteArray &out);
    /// The whole answer.
    void ReadComplianceStatistics(QByteArray &out);

    // Erasing, which takes up to a minute

    enum class Erasure : std::uint16_t {
        Sessions = 0x0001,
        GlobalCompliance = 0x0002,
        Settings = 0x0004, ///< back to the defaults
        InfoErrorStack = 0x0008,
        BluetoothPairings = 0x0010,
        PatientInfo = 0x0020,
        PrivateSettings = 0x0040,
        ProgrammedSettings = 0x0080,
        WifiConfiguration = 0x0100,
        MemoryCard = 0x0200,
        Everything = 0xFFFF
    };
    void EraseCommand(Erasure what);
    void EraseAll() { EraseCommand(Erasure::Everything); }
    void EraseSession() { EraseCommand(Erasure::Sessions); }
    void EraseGlobalCompliance() { EraseCommand(Erasure::GlobalCompliance); }
    void ResetToDefaultSettings() { EraseCommand(Erasure::Settings); }
    void EraseInfoErrorStack() { EraseCommand(Erasure::InfoErrorStack); }
    void EraseBTPairings() { EraseCommand(Erasure::BluetoothPairings); }
    void ErasePatientInfo() { EraseCommand(Erasure::PatientInfo); }
    void EraseDevicePrivateSettings() { EraseCommand(Erasure::PrivateSettings); }
    void EraseSettingsConfig() { EraseCommand(Erasure::ProgrammedSettings); }
    void EraseWIFIConfig() { EraseCommand(Erasure::WifiConfiguration); }
    void EraseSDFormat() { EraseCommand(Erasure::MemoryCard); }

    // Live values

    /// The last ten seconds: a counter of two bytes and 1500 values. False, with `out` as it was, when the
    /// device has no new ones.
    bool Read10secondRealTimeBuffer(QByteArray &out);
    void Reset10secondRealTimeBufferCounter();
    /// The next frame of the stream.
    QByteArray ReadChannelSample();
    /// 20 bytes.
    void ReadADCRealCurve(QByteArray &out);
    CKestoAutoSample ReadSample();
    /// One sample at once and one after each period, until the duration is over.
    void ReadSamples(std::vector<CKestoAutoSample> &samples, std::chrono::milliseconds duration,
                     std::chrono::milliseconds period);
    /// All but the flow, which stays 0.
    static CKestoAutoSample ProcessAverageSample(const std::vector<CKestoAutoSample> &samples);
    DEVICE_VAR ReadDeviceVariable();
    /// Drives the blower at a fixed pressure, in tenths of cmH2O, and waits until it is reached; false when
    /// it is not. The device goes on at this pressure, with its prescription overwritten: read the
    /// configuration before and write it back afterwards. Without a wait the time follows from the pressure.
    bool WritePressureAndWait(int pressure, std::chrono::milliseconds wait = {});
    QByteArray ReadLCDSegmentstate();
    bool ReceiveButtonState(BP_BUTTON state);

    // Calibration

    _PARAM_MOTEUR ReadMotorParam();
    void WriteMotorParam(const _PARAM_MOTEUR &parameters);
    /// Whether the largest supply current is written with the motor's parameters.
    void SetSendMaxPowerSupply(bool on) { m_sendsMaxPowerSupply = on; }
    SensorCalibration ReadPressureSensorType_GainAndOffset();
    SensorCalibration ReadFlowSensorType_GainAndOffset();
    /// Lets the device find the offsets of its sensors.
    SensorFaults AutoCalibration();
    /// In volts: Vref, 3V3, 5V, input, Ref1V5, VBUS.
    std::array<double, 6> ReadDeviceVoltageReference();
    void ReBootDevice();
    void WriteProdMod(const std::array<int, 3> &values);

    // Accessories

    bool ReadBluetoothStatus();
    bool ReadWIFIStatus();
    /// The modem or the WiFi module.
    int ReadModemAccessoryFlag();
    void WriteBTandModemAccessoryFlags(bool bluetooth, bool module);
    void WriteBluetoothStatus(bool on);
    void WriteWIFIStatus(bool on);
    /// The whole answer. It may hold the key of a network: not to be shown or logged.
    QByteArray ReadSPO2AndAccessoryProperty();
    /// The security is one digit; for "2" the key is already in hexadecimal digits. Name and key go as
    /// UTF-8, cut to 32 and 63 bytes, such a key to 126 digits.
    void WriteWIFIModuleParameters(const QString &security, const QString &name, const QString &key);

private:
    using Decode = bool (CKestoAutoSettings::*)(QByteArrayView);
    void take(CKestoAutoSettings &settings, Decode decode, const QByteArray &bytes);
    void requireSendable(const CKestoAutoSettings &settings, bool encoded);
    void writeConfigurationKeepingTherapy(CKestoAutoSettings &settings);
    std::uint32_t unsignedHex(int position, int digits)
    {
        return static_cast<std::uint32_t>(answerHex(position, digits));
    }
    DeviceArea readArea(QByteArrayView command, int position);
    QByteArray readDataBlock(int position, std::uint32_t leastWords);
    void readBytePairs(QByteArrayView command, int count, QByteArray &out);
    SensorCalibration readSensor(int _PARAM_MOTEUR::*gain, int _PARAM_MOTEUR::*offset);

    bool m_sendsMaxPowerSupply = true;
};
