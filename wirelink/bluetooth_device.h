#pragma once

#include <QString>

#include <cstdint>

/// What is known of a device in range. The channel is that of its serial port, 0 until it has been asked for.
struct BluetoothDevice {
    std::uint64_t address = 0;
    QString name;
    std::uint8_t channel = 0;
};
