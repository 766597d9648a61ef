#pragma once

#include <QBluetoothAddress>
#include <QDBusPendingCall>
#include <QString>

#include <cstdint>
#include <map>
#include <optional>

/// What Qt does not offer of the system's Bluetooth service. From any thread.
namespace BluetoothService
{

/// The present names of the devices that it knows, by address.
std::map<std::uint64_t, QString> deviceNames();
/// Pairs a device with that radio; nothing when the radio does not know it. The answer waits without a limit
/// for the user, who confirms on both sides: Qt would give up after 25 s, while the pairing goes on.
std::optional<QDBusPendingCall> pair(const QBluetoothAddress &radio, std::uint64_t address);
/// Removes a pairing with the device, one that is still under way, too.
void removeDevice(std::uint64_t address);

} // namespace BluetoothService
