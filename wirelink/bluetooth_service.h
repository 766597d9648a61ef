#pragma once

#include <QString>

#include <cstdint>
#include <map>

/// What Qt does not offer of the system's Bluetooth service. From any thread.
namespace BluetoothService
{

/// The present names of the devices that it knows, by address.
std::map<std::uint64_t, QString> deviceNames();
/// Removes a pairing with the device, one that is still under way, too.
void removeDevice(std::uint64_t address);

} // namespace BluetoothService
