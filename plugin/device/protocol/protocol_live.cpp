#include "plugin/device/protocol/device_protocol.h"

#include "common/foundation/values/clock.h"
#include "common/foundation/values/device_values.h"

#include <algorithm>
#include <cctype>
#include <stdexcept>

using namespace std::chrono_literals;

// Live values, calibration and accessories.

namespace
{

using Motor = _PARAM_MOTEUR;

/// A parameter of the motor with the bytes it takes when it is read and when it is written.
struct MotorField {
    int Motor::*value;
    int readSize = 1;
    int writtenSize = 1;
};

constexpr MotorField motorFields[] = {{&Motor::motorMaxFreq},
                                      {&Motor::motorMinVoltage},
                                      {&Motor::maxCurrent},
                                      {&Motor::isrMotorFrequency},
                                      {&Motor::kSlide},
                                      {&Motor::kSlf},
                                      {&Motor::openLoopRampDelay},
                                      {&Motor::setpointType},
                                      {&Motor::pidIKp},
                                      {&Motor::pidIKi},
                                      {&Motor::pidImax},
                                      {&Motor::pidImin},
                                      {&Motor::pidSKp},
                                      {&Motor::pidSKi},
                                      {&Motor::pidSmax},
                                      {&Motor::pidSmin},
                                      {&Motor::pidPKp},
                                      {&Motor::pidPKi},
                                      {&Motor::pidPmax},
                                      {&Motor::pidPmin},
                                      {&Motor::pressureSensorOffset, 2, 2},
                                      {&Motor::pressureSensorGain, 2, 2},
                                      {&Motor::flowSensorOffset, 2, 2},
                                      {&Motor::flowSensorGain},
                                      {&Motor::delayI2C},
                                      {&Motor::writeDelayI2C},
                                      {&Motor::maxSupplyCurrent, 2, 0}, // has a command of its own
                                      {&Motor::prChangeSpeed, 2, 1}};

} // namespace

bool CKestoAutoProtocol::Read10secondRealTimeBuffer(QByteArray &out)
{
    SetSpecificTryCount(5);
    SetSpecificTimeOut(5000);
    SendCommand("@p");
    if (GetDataReceived().isEmpty())
        return false;
    const QByteArray words = answerBytes(4, 3004);
    out.clear();
    for (qsizetype i = 1; i < words.size(); i += 2)
        out += words[i];
    return true;
}

void CKestoAutoProtocol::Reset10secondRealTimeBufferCounter()
{
    SendCommand("@q");
}

QByteArray CKestoAutoProtocol::ReadChannelSample()
{
    QByteArray frame(isBilevel(GetDeviceType()) ? 31 : 29, '\0');
    int row = 0;
    GetStreamingSamples(static_cast<int>(frame.size()), frame, row);
    return frame;
}

void CKestoAutoProtocol::ReadADCRealCurve(QByteArray &out)
{
    QByteArray record;
    ReadRealCurves(record);
    out += record;
}

CKestoAutoSample CKestoAutoProtocol::ReadSample()
{
    SendCommand("@F");
    return {.pressure = answerByte(2),
            .blowerSpeed = answerByte(3) * 2 + 100,
            .prescribedPressure = answerByte(4),
            .flow = answerByte(5) * 3 - 300,
            .blowerTemperature = answerByte(6),
            .flowLimitationBase = answerByte(8) * 3 - 300,
            .leaks = answerByte(9)};
}

void CKestoAutoProtocol::ReadSamples(std::vector<CKestoAutoSample> &samples,
                                     std::chrono::milliseconds duration, std::chrono::milliseconds period)
{
    if (period <= 0ms)
        throw std::invalid_argument("samples need a period");
    for (auto elapsed = 0ms; elapsed <= duration; elapsed += period) {
        samples.push_back(ReadSample());
        Clock::sleep(period);
    }
}

CKestoAutoSample CKestoAutoProtocol::ProcessAverageSample(const std::vector<CKestoAutoSample> &samples)
{
    CKestoAutoSample mean;
    if (samples.empty())
        return mean;
    for (int CKestoAutoSample::*const value :
         {&CKestoAutoSample::pressure, &CKestoAutoSample::blowerSpeed, &CKestoAutoSample::prescribedPressure,
          &CKestoAutoSample::blowerTemperature, &CKestoAutoSample::flowLimitationBase,
          &CKestoAutoSample::leaks}) {
        double sum = 0;
        for (const CKestoAutoSample &sample : samples)
            sum += sample.*value;
        mean.*value = CDM::Round(sum / static_cast<double>(samples.size()));
    }
    return mean;
}

DEVICE_VAR CKestoAutoProtocol::ReadDeviceVariable()
{
    SendCommand("@?");
    const auto signedWord = [this](int position) { return static_cast<std::int16_t>(answerWord(position)); };
    return {.pressure = answerByte(2),
            .maskPressure = signedWord(13),
            .adcPressure = signedWord(11),
            .voltage = answerByte(3),
            .speed = answerWord(4),
            .current = static_cast<int>(answerWord(6) * 1.414213562), // peak of the effective value
            .linearFlow = answerWord(8),
            .motorTemperature = answerByte(10),
            .humidifierTemperature = answerByte(15),
            .humidifierCurrent = answerByte(16),
            .heatedTubeCurrent = answerByte(17)};
}

bool CKestoAutoProtocol::WritePressureAndWait(int pressure, std::chrono::milliseconds wait)
{
    if (pressure < 0 || pressure > 0xFF)
        refuse();
    if (wait <= 0ms)
        wait = std::chrono::milliseconds((pressure * 100 + 15000) / 4);

    CKestoAutoSettings settings;
    ReadDeviceCurrentConfiguration(settings);
    if (settings.GetModeAutoCPAP() != 0) {
        settings.SetModeAutoCPAP(0, false);
        WriteConfiguration(settings);
        Clock::sleep(100ms);
    }
    settings.SetOnline(true);
    settings.SetRampActivated(false);
    settings.SetConsPressure(pressure);
    settings.SetComfortPressure(static_cast<std::uint32_t>(pressure));
    settings.SetRampTime(0);
    settings.SetMaxRampTime(0);
    WriteConfiguration(settings);

    for (auto elapsed = 0ms; elapsed < wait; elapsed += 200ms) {
        if (ReadDeviceVariable().maskPressure / 10 == pressure)
            return true;
        Clock::sleep(200ms);
    }
    return false;
}

QByteArray CKestoAutoProtocol::ReadLCDSegmentstate()
{
    SendCommand("@=");
    return answerBytes(2, 31);
}

bool CKestoAutoProtocol::ReceiveButtonState(BP_BUTTON state)
{
    SendCommand("@=");
    return answerByte(31) + 256 * answerByte(32) == static_cast<int>(state);
}

// Calibration

_PARAM_MOTEUR CKestoAutoProtocol::ReadMotorParam()
{
    ReadSensorGainAndOffset();
    Motor parameters;
    int position = 2;
    for (const auto &[value, size, writtenSize] : motorFields) {
        parameters.*value = size == 1 ? answerByte(position) : answerWord(position);
        position += size;
    }
    return parameters;
}

void CKestoAutoProtocol::WriteMotorParam(const _PARAM_MOTEUR &parameters)
{
    const auto digits = [this](int value, int size) {
        return hex(static_cast<std::uint32_t>(value), 2 * size);
    };
    QByteArray command = "@{";
    for (const auto &[value, readSize, size] : motorFields)
        if (size != 0)
            command += digits(parameters.*value, size);
    const QByteArray supply =
        m_sendsMaxPowerSupply ? "@N" + digits(parameters.maxSupplyCurrent, 2) : QByteArray();

    SendCommand(command);
    if (!supply.isEmpty())
        SendCommand(supply);
}

SensorCalibration CKestoAutoProtocol::readSensor(int Motor::*gain, int Motor::*offset)
{
    const Motor parameters = ReadMotorParam();
    return {.gain = parameters.*gain, .offset = parameters.*offset};
}

SensorCalibration CKestoAutoProtocol::ReadPressureSensorType_GainAndOffset()
{
    return readSensor(&Motor::pressureSensorGain, &Motor::pressureSensorOffset);
}

SensorCalibration CKestoAutoProtocol::ReadFlowSensorType_GainAndOffset()
{
    return readSensor(&Motor::flowSensorGain, &Motor::flowSensorOffset);
}

SensorFaults CKestoAutoProtocol::AutoCalibration()
{
    SetSpecificTimeOut(2000);
    RecomputeSensorsOffsets();
    return {.flow = answerByte(3) != '0', .pressure = answerByte(2) != '0'};
}

std::array<double, 6> CKestoAutoProtocol::ReadDeviceVoltageReference()
{
    SendCommand("@B");
    std::array<double, 6> volts;
    int position = 5;
    for (double &value : volts) {
        value = answerWord(position) / 1000.0;
        position += 2;
    }
    return volts;
}

void CKestoAutoProtocol::ReBootDevice()
{
    SendCommand("@D55AA");
}

void CKestoAutoProtocol::WriteProdMod(const std::array<int, 3> &values)
{
    QByteArray command = "@V";
    for (const int value : values)
        command += hex(static_cast<std::uint32_t>(value), 2);
    SendCommand(command);
}

// Accessories

bool CKestoAutoProtocol::ReadBluetoothStatus()
{
    SendCommand("@K");
    return answerHex(2, 2) == 1;
}

int CKestoAutoProtocol::ReadModemAccessoryFlag()
{
    SendCommand("@K");
    return answerHex(4, 2);
}

bool CKestoAutoProtocol::ReadWIFIStatus()
{
    return ReadModemAccessoryFlag() == 1;
}

void CKestoAutoProtocol::WriteBTandModemAccessoryFlags(bool bluetooth, bool module)
{
    SendCommand("@H" + hex(bluetooth, 2) + hex(module, 2));
}

void CKestoAutoProtocol::WriteBluetoothStatus(bool on)
{
    WriteBTandModemAccessoryFlags(on, ReadModemAccessoryFlag() != 0);
}

void CKestoAutoProtocol::WriteWIFIStatus(bool on)
{
    WriteBTandModemAccessoryFlags(ReadBluetoothStatus(), on);
}

QByteArray CKestoAutoProtocol::ReadSPO2AndAccessoryProperty()
{
    SendCommand("@M");
    return GetDataReceived();
}

void CKestoAutoProtocol::WriteWIFIModuleParameters(const QString &security, const QString &name,
                                                   const QString &key)
{
    const auto bytes = [this](const QString &text, qsizetype most) {
        if (std::ranges::any_of(text, [](QChar c) { return c.category() == QChar::Other_Control; }))
            refuse();
        return text.toUtf8().left(most);
    };
    const bool isKeyInDigits = security == "2";
    const QByteArray digits = isKeyInDigits ? bytes(key, 126) : hex(bytes(key, 63));
    const auto isDigit = [](char byte) { return std::isxdigit(static_cast<unsigned char>(byte)) != 0; };
    if (security.size() != 1 || !std::ranges::all_of(digits, isDigit))
        refuse();
    SendCommand("@L" + hex(textField(security, 1)) + hex(bytes(name, 32)).leftJustified(64, '0') +
                digits.leftJustified(126, '0'));
}
