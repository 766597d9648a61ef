#pragma once

#include "wirelink/serial_link.h"

#include <optional>

/// What went wrong in an exchange with a device.
enum class ProtocolError {
    Unknown = 100,
    HandChecking = 101,
    Connection = 102,
    AnswerSum = 103,     ///< the sum of the answer is wrong
    CommandSum = 104,    ///< the device says: the sum of the command is wrong
    CommandFormat = 105, ///< also an answer too short for its fields, and a command refused before sending
    CommandValue = 106,
    CommandContext = 107,
    UnknownCommand = 108,
    DeviceClock = 109,
    UnknownAnswer = 110,
    Link = 111, ///< the link failed, its number says how
    NothingReady = 112,
    SettingsSum = 113,
    ErrorStackOverflow = 117,
    BlowerTemperature = 118,
    HighPressure = 119,
    SoftwareReset = 120,
    Internal = 121,
    ProgramSum = 122,
    BlowerJammed = 123,
    InternalVoltage = 124,
    LanguageSum = 125,
    DeviceSetting = 126,
    OverCurrent = 127,
    BlankMemory = 128,
    SpiBus = 129,
    I2cLink = 132,
    PressureSensor = 134
};

/// The link errors that code above the links raises or tells apart.
namespace LinkError
{
inline constexpr int TimeOut = 1; ///< also a malformed answer
inline constexpr int NoConnection = 5;
inline constexpr int PortForbidden = 7; ///< to this user, whatever the kind of port
inline constexpr int NoRadio = 1002;
inline constexpr int NoDeviceChosen = 1003; ///< has no message
inline constexpr int PairingFailed = 1004;
inline constexpr int ConnectingFailed = 1005;
inline constexpr int SendingFailed = 1007;
inline constexpr int ReceivingFailed = 1011;
} // namespace LinkError

/// The text for the user; Txt{} when nothing is to be shown.
Txt protocolMessage(ProtocolError error, int linkError);

/// The error that a device reports by an answer of "@" and two characters.
std::optional<ProtocolError> reportedError(QByteArrayView answer);

/// Whether a device answers with that error; all others are found on this side of the link.
bool isReportedByDevice(ProtocolError error);

/// Every failure of an exchange with a device; `code` is the link error, 0 when the link worked.
class ProtocolException : public CSerialLinkException
{
public:
    explicit ProtocolException(ProtocolError error, int linkError = 0)
        : ProtocolException(error, linkError, protocolMessage(error, linkError))
    {
    }
    /// With the message of an error that the device had reported before the exchange failed.
    ProtocolException(ProtocolError error, int linkError, Txt message)
        : CSerialLinkException(linkError), error(error), m_message(message)
    {
    }

    const ProtocolError error;
    Txt message() const override { return m_message; }

private:
    Txt m_message;
};
