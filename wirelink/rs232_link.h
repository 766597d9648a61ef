#pragma once

#include "wirelink/terminal_link.h"

/// A serial port: the line of a device, which returns every byte it gets (RS232), or an adapter, which does
/// not (EXT).
class CRS232Link : public TerminalLink
{
public:
    /// `port` is a path, a name below /dev or, from old profiles, "COM1" to "COM254".
    CRS232Link(SerialPortType type, const QString &port, std::uint32_t speed);

    void Open() override;
    std::uint32_t DetectSpeed() override;
    /// Three attempts; with an echo each byte must return within `ms`.
    void SendFrame(QByteArrayView command, int ms) override;

private:
    bool hasEcho() const { return m_type == RS232; }
    void sendOnce(const QByteArray &frame, int ms);

    const QString m_port;
    const std::uint32_t m_speed;
};
