#pragma once

#include <QString>

#include <cstdint>

/// What is known of a device in range. The channel is that of its serial port, 0 until it has been asked for.
struct BluetoothDevice {
    std::uint64_t address = 0;
    QString name;
    std::uint8_t channel = 0;
    bool wasPaired = false;  ///< before this attempt to connect: it may have forgotten this computer
    std::uint64_t radio = 0; ///< the address of this computer's radio that has paired; 0 is any

    /// As the profile lists the devices that stay paired.
    QString addressText() const { return QStringLiteral("<%1>").arg(address); }
};
