#pragma once

#include "wirelink/serial_link.h"

#include <span>

/// What the links over a terminal device share: opening, speeds, the search for the speed of a device.
class TerminalLink : public CSerialLink
{
public:
    void SetSpeed(std::uint32_t speed) override;

protected:
    using CSerialLink::CSerialLink;

    /// For this process alone; 8 data bits, no parity, one stop bit, no flow control.
    void openTerminal(const QString &path, std::uint32_t speed);
    /// Sends the probe, which holds a "Z", at each speed until an equally long answer has it at the same
    /// place. Leaves the port at the speed found or the last one tried; 0 when nobody answers. `time` passes
    /// after each failure.
    std::uint32_t searchSpeed(std::span<const std::uint32_t> speeds, QByteArrayView probe,
                              std::chrono::milliseconds time);
};
