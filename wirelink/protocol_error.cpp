#include "wirelink/protocol_error.h"

#include <algorithm>
#include <map>

namespace
{

const std::map<ProtocolError, Txt> protocolMessages{
    {ProtocolError::HandChecking, Txt::HandcheckingError},
    {ProtocolError::Connection, Txt::ConnectionError},
    {ProtocolError::AnswerSum, Txt::ChecksumErrorCPAPPC},
    {ProtocolError::CommandSum, Txt::ChecksumErrorPCCPAP},
    {ProtocolError::CommandFormat, Txt::IncorrectCommandFormat},
    {ProtocolError::CommandValue, Txt::AValueInTheCommandIsNot},
    {ProtocolError::CommandContext, Txt::InapropriateContextOfCommand},
    {ProtocolError::UnknownCommand, Txt::UnknownCommand},
    {ProtocolError::DeviceClock, Txt::IncorrectDateHourPleaseReProgramIt},
    {ProtocolError::UnknownAnswer, Txt::UnknownErrorCode},
    {ProtocolError::NothingReady, Txt::PleaseWait},
    {ProtocolError::SettingsSum, Txt::DeviceErrorSettingsChecksum},
    {ProtocolError::ErrorStackOverflow, Txt::DeviceErrorStackOverflow},
    {ProtocolError::BlowerTemperature, Txt::DeviceErrorBlowerTemperature},
    {ProtocolError::HighPressure, Txt::DeviceErrorHighPressure},
    {ProtocolError::SoftwareReset, Txt::DeviceErrorSoftwareReset},
    {ProtocolError::Internal, Txt::DeviceErrorInternal},
    {ProtocolError::ProgramSum, Txt::DeviceErrorChecksumCode},
    {ProtocolError::BlowerJammed, Txt::DeviceErrorJammedBlower},
    {ProtocolError::InternalVoltage, Txt::DeviceErrorInternalVoltage},
    {ProtocolError::LanguageSum, Txt::DeviceErrorLanguageChecksum},
    {ProtocolError::DeviceSetting, Txt::DeviceErrorSetting},
    {ProtocolError::OverCurrent, Txt::DeviceErrorOverCurrent},
    {ProtocolError::BlankMemory, Txt::DeviceErrorBlankMemory},
    {ProtocolError::SpiBus, Txt::DeviceErrorSPIBus},
    {ProtocolError::I2cLink, Txt::DeviceErrorI2CLink},
    {ProtocolError::PressureSensor, Txt::DeviceErrorPressurSensor}};

const std::map<int, Txt> linkMessages{
    {LinkError::TimeOut, Txt::TimeoutError},
    {2, Txt::SerialPortDoesNotExist},
    {3, Txt::SerialPortStillInUse},
    {LinkError::NoConnection, Txt::NoConnectionPleaseVerifyTheCableConnection},
    {LinkError::PortForbidden, Txt::PortIsForbidden},
    {258, Txt::SIReadTimeOut},
    {259, Txt::SIWriteTimeOut},
    {260, Txt::BadLinkChecksumReceivedIsBad},
    {261, Txt::DeviceAnswerDoesntMatchThePCCommand},
    {262, Txt::AnswerBytesAreMissing},
    {263, Txt::NoRegisteredDeviceDetectedOnUSB},
    {264, Txt::NoRegisteredDeviceDetectedOnUSB},
    {1001, Txt::UnknownBluetoothError},
    {LinkError::NoRadio, Txt::BeforeBeingAbleToConnectADevice},
    {LinkError::NoDeviceChosen, Txt{}},
    {LinkError::PairingFailed, Txt::TheBluetoothAuthenticationWithTheSelected},
    {LinkError::ConnectingFailed, Txt::TheBluetoothConnectionToTheDeviceFailed},
    {1006, Txt::TheBluetoothConnectionToTheDeviceHas},
    {LinkError::SendingFailed, Txt::SendingTheCommandToTheMachineOver},
    {LinkError::ReceivingFailed, Txt::BluetoothReceptionOfTheAnswerOfThe},
    {1013, Txt::WithXPModeBluetoothConnectionIsNot}};

const std::map<QByteArray, ProtocolError> reportedErrors{{"00", ProtocolError::CommandSum},
                                                         {"01", ProtocolError::CommandFormat},
                                                         {"02", ProtocolError::CommandValue},
                                                         {"03", ProtocolError::CommandContext},
                                                         {"04", ProtocolError::UnknownCommand},
                                                         {"51", ProtocolError::SettingsSum},
                                                         {"52", ProtocolError::BlowerTemperature},
                                                         {"53", ProtocolError::ErrorStackOverflow},
                                                         {"54", ProtocolError::HighPressure},
                                                         {"55", ProtocolError::SoftwareReset},
                                                         {"56", ProtocolError::ProgramSum},
                                                         {"57", ProtocolError::BlowerJammed},
                                                         {"58", ProtocolError::InternalVoltage},
                                                         {"59", ProtocolError::LanguageSum},
                                                         {"5A", ProtocolError::DeviceSetting},
                                                         {"5B", ProtocolError::OverCurrent},
                                                         {"5C", ProtocolError::BlankMemory},
                                                         {"5D", ProtocolError::I2cLink},
                                                         {"5E", ProtocolError::SpiBus},
                                                         {"5F", ProtocolError::PressureSensor}};

template <typename Key>
Txt find(const std::map<Key, Txt> &messages, const Key &key, Txt absent)
{
    const auto found = messages.find(key);
    return found == messages.end() ? absent : found->second;
}

} // namespace

Txt CSerialLinkException::message() const
{
    return find(linkMessages, code, Txt::ProtocolUnknownError);
}

Txt protocolMessage(ProtocolError error, int linkError)
{
    return error == ProtocolError::Link ? CSerialLinkException(linkError).message()
                                        : find(protocolMessages, error, Txt::UnknownError);
}

std::optional<ProtocolError> reportedError(QByteArrayView answer)
{
    if (answer.size() < 3 || answer[0] != '@')
        return {};
    const QByteArray code = answer.sliced(1, 2).toByteArray();
    if ((code >= "A2" && code <= "A9") || (code >= "AA" && code <= "AF") || (code >= "B0" && code <= "B3"))
        return ProtocolError::Internal;
    const auto found = reportedErrors.find(code);
    return found == reportedErrors.end() ? std::nullopt : std::optional(found->second);
}

bool isReportedByDevice(ProtocolError error)
{
    return error == ProtocolError::Internal ||
           std::ranges::any_of(reportedErrors, [&](const auto &entry) { return entry.second == error; });
}
