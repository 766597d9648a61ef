#pragma once

#include "common/foundation/texts/texts.h"

#include <QByteArray>
#include <QString>

#include <chrono>
#include <cstdint>
#include <exception>
#include <functional>
#include <stdexcept>
#include <utility>

/// A failure of the link: its number tells kind of port and cause.
class CSerialLinkException : public std::runtime_error
{
public:
    explicit CSerialLinkException(int code)
        : std::runtime_error("link error " + std::to_string(code)), code(code)
    {
    }

    const int code;
    /// What the user reads; Txt{} for an unknown number.
    virtual Txt message() const;
};

/// The open line to a device, one descriptor whatever the kind of port.
/// Shared by several owners, used by one thread at a time; whoever borrows it never closes it.
class CSerialLink
{
public:
    enum SerialPortType { USB = 1, BT = 2, EXT = 3, RS232 = 4 };
    /// Waits; false when the wait was cut short and nothing more is to be tried.
    using Wait = std::function<bool(std::chrono::milliseconds)>;

    virtual ~CSerialLink(); ///< closes
    CSerialLink(const CSerialLink &) = delete;
    CSerialLink &operator=(const CSerialLink &) = delete;

    /// Port, speed, echo and address come with the constructor. Closes first when the port is open.
    virtual void Open() = 0;
    void Close() noexcept;
    bool isOpen() const { return m_descriptor >= 0; }
    SerialPortType type() const { return m_type; }
    /// Replaces the pauses between attempts, so that a worker can end them early; an empty one restores them.
    void setWait(Wait wait) { m_wait = std::move(wait); }
    /// Whether a radio gets the time to reach a device again that is out of reach for the moment. Off where
    /// that is to show soon.
    void setPatient(bool isPatient) { m_isPatient = isPatient; }
    /// How much longer than asked a read waits in silence. None where nobody could cut it short.
    std::chrono::milliseconds patience() const;

    virtual void Write(QByteArrayView bytes);
    /// On a time-out `out` holds what came, then it throws.
    void Read(QByteArray &out, qsizetype count, int ms);
    void ReadUntil(QByteArray &out, char end, int ms);
    /// What has come, or what comes first within that time; silence is no error.
    QByteArray ReadAvailable(int ms);
    /// What the device may still answer to attempts that were given up, whoever made them.
    struct Backlog {
        bool isOwed = false;
        std::size_t marker = 0;   ///< which of the protocol's markers is to find its end
        bool holdsMarker = false; ///< the next answer to that marker may be an old one
    };
    Backlog &backlog() { return m_backlog; }
    /// The speed at which a device answers, 0 when nobody does; 1 on Bluetooth.
    virtual std::uint32_t DetectSpeed() = 0;
    virtual void SetSpeed(std::uint32_t speed);
    /// Adds carriage return and sum.
    virtual void SendFrame(QByteArrayView command, int ms);
    void FlushRXBuffer();
    void FlushTXBuffer();
    /// Bluetooth only: "BTFavDevices".
    virtual bool SetParameter(const QString &name, const QString &value);
    /// Bluetooth only, the device's address: "BTFmtDeviceAddr" as the profile lists it, "BTDeviceAddr" as
    /// people read it.
    virtual bool GetParameter(const QString &name, QString &value);

protected:
    /// The link errors of one kind of port.
    struct Codes {
        int missing, refused, readTimeOut, writeTimeOut, readFailure, writeFailure;
    };

    CSerialLink(SerialPortType type, const Codes &codes, std::chrono::milliseconds patience = {})
        : m_type(type), m_codes(codes), m_patience(patience)
    {
    }

    /// The command up to its first zero byte, carriage return and the 8-bit sum of the command.
    static QByteArray frame(QByteArrayView command);
    /// Between two attempts; false: there is to be no other.
    bool pause(std::chrono::milliseconds time) const;
    /// Called before a failure of reading or writing is thrown.
    virtual void transferFailed() {}

    const SerialPortType m_type;
    const Codes m_codes;
    int m_descriptor = -1;

private:
    using Time = std::chrono::steady_clock::time_point;
    qsizetype readIfAny(char *buffer, qsizetype size, Time deadline);
    qsizetype readSome(char *buffer, qsizetype size, Time deadline);
    [[noreturn]] void fail(int code);

    const std::chrono::milliseconds m_patience;
    bool m_isPatient = true;
    Wait m_wait;
    Backlog m_backlog;
};
