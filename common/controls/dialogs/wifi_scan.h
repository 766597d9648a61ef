#pragma once

#include <QDBusConnection>
#include <QString>
#include <QVariantMap>

#include <cstdint>
#include <stop_token>
#include <vector>

/// A wireless network that this computer receives.
struct WifiNetwork {
    QString ssid;     ///< with U+FFFD for what is no UTF-8; "#" for a hidden network
    int quality = 0;  ///< percent
    QString security; ///< as wifiSecurityName gives it
};

/// "OPEN", "WEP", "WPA", "WPA2" or another kind, from what the network manager reports of an access point.
QString wifiSecurityName(bool isPrivate, std::uint32_t wpaFlags, std::uint32_t rsnFlags);
/// From the properties of an access point.
WifiNetwork reportedNetwork(const QVariantMap &properties);

/// Asks the system's network manager for the wireless networks around.
class CWIFIWrapper
{
public:
    explicit CWIFIWrapper(const QDBusConnection &bus = QDBusConnection::systemBus()) : m_bus(bus) {}

    /// Searches anew, which takes some seconds. False when there is no network manager. The list holds what
    /// is known then, strongest first, each name once.
    bool ScanVisibleWIFINetwork(const std::stop_token &stop = {});
    const std::vector<WifiNetwork> &GetListWLAN() const { return m_networks; }

private:
    QDBusConnection m_bus;
    std::vector<WifiNetwork> m_networks;
};
