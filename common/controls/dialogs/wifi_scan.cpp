#include "common/controls/dialogs/wifi_scan.h"

#include "common/foundation/values/clock.h"

#include <QDBusArgument>
#include <QDBusMessage>
#include <QDBusMetaType>
#include <QDBusObjectPath>
#include <QMap>
#include <QVariantMap>

#include <algorithm>
#include <functional>
#include <map>

using namespace std::chrono_literals;

namespace
{

using Interfaces = QMap<QString, QVariantMap>;
using ManagedObjects = QMap<QDBusObjectPath, Interfaces>;

const QString service = QStringLiteral("org.freedesktop.NetworkManager");
const QString wirelessDevice = service + ".Device.Wireless";
const QString accessPoint = service + ".AccessPoint";
constexpr int answerTime = 2000; // ms

// Flags of an access point
constexpr std::uint32_t privacy = 0x1;
constexpr std::uint32_t sharedKeyOr8021X = 0x100 | 0x200;
constexpr std::uint32_t anyKeyManagement = 0xffffff00;
const QString otherSecurity = QStringLiteral("Vendor-specific algorithm");

/// Asks each radio for a search, once. `lastScans` tells when each had ended the one before.
bool isSearching(const QDBusConnection &bus, const ManagedObjects &objects,
                 std::map<QDBusObjectPath, qlonglong> &lastScans)
{
    if (!objects[QDBusObjectPath("/org/freedesktop/NetworkManager")][service]["WirelessEnabled"].toBool())
        return false;
    bool isOneSearching = false;
    for (auto object = objects.begin(); object != objects.end(); ++object) {
        if (!object->contains(wirelessDevice) || !object->value(service + ".Device")["Managed"].toBool())
            continue;
        const qlonglong lastScan = object->value(wirelessDevice)["LastScan"].toLongLong();
        const auto [former, isNew] = lastScans.try_emplace(object.key(), lastScan);
        if (isNew) { // one that has just been switched on refuses, and searches by itself
            QDBusMessage scan =
                QDBusMessage::createMethodCall(service, object.key().path(), wirelessDevice, "RequestScan");
            scan << QVariantMap();
            bus.send(scan);
        }
        if (former->second < 0) // of its very first search the beginning is noted, too
            former->second = lastScan;
        isOneSearching |= former->second == lastScan;
    }
    return isOneSearching;
}

} // namespace

WifiNetwork reportedNetwork(const QVariantMap &properties)
{
    const QByteArray name = properties["Ssid"].toByteArray();
    return {name.isEmpty() ? QStringLiteral("#") : QString::fromUtf8(name), properties["Strength"].toInt(),
            wifiSecurityName(properties["Flags"].toUInt() & privacy, properties["WpaFlags"].toUInt(),
                             properties["RsnFlags"].toUInt())};
}

QString wifiSecurityName(bool isPrivate, std::uint32_t wpaFlags, std::uint32_t rsnFlags)
{
    if (rsnFlags & sharedKeyOr8021X)
        return QStringLiteral("WPA2");
    if (wpaFlags & sharedKeyOr8021X)
        return QStringLiteral("WPA");
    if ((wpaFlags | rsnFlags) & anyKeyManagement)
        return otherSecurity;
    return isPrivate ? QStringLiteral("WEP") : QStringLiteral("OPEN");
}

bool CWIFIWrapper::ScanVisibleWIFINetwork(const std::stop_token &stop)
{
    m_networks.clear();
    qDBusRegisterMetaType<Interfaces>();
    qDBusRegisterMetaType<ManagedObjects>();
    ManagedObjects objects;
    std::map<QDBusObjectPath, qlonglong> lastScans;
    for (const auto end = Clock::uptime() + CMyOleDateTimeSpan::fromSeconds(15);; Clock::sleep(200ms)) {
        const QDBusMessage answer = m_bus.call(
            QDBusMessage::createMethodCall(service, "/org/freedesktop", "org.freedesktop.DBus.ObjectManager",
                                           "GetManagedObjects"),
            QDBus::Block, answerTime);
        if (answer.type() != QDBusMessage::ReplyMessage || answer.arguments().isEmpty())
            return false;
        objects = qdbus_cast<ManagedObjects>(answer.arguments().first());
        if (!isSearching(m_bus, objects, lastScans) || stop.stop_requested() || Clock::uptime() >= end)
            break;
    }
    for (const Interfaces &object : std::as_const(objects))
        if (object.contains(accessPoint))
            m_networks.push_back(reportedNetwork(object[accessPoint]));
    // Devices cannot join a network with another security: it counts only where a name has no other.
    std::ranges::stable_sort(m_networks, std::greater(), [](const WifiNetwork &network) {
        return std::pair(network.security != otherSecurity, network.quality);
    });
    std::vector<WifiNetwork> once;
    for (const WifiNetwork &candidate : m_networks)
        if (std::none_of(once.begin(), once.end(),
                         [&](const WifiNetwork &known) { return known.ssid == candidate.ssid; }))
            once.push_back(candidate);
    m_networks = std::move(once);
    std::ranges::stable_sort(m_networks, std::greater(), &WifiNetwork::quality);
    return true;
}
