#include "common/controls/dialogs/wifi_scan.h"

#include <QDBusArgument>
#include <QDBusMessage>
#include <QDBusMetaType>
#include <QDBusObjectPath>
#include <QMap>
#include <QVariantMap>

#include <algorithm>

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
        return QStringLiteral("Vendor-specific algorithm");
    return isPrivate ? QStringLiteral("WEP") : QStringLiteral("OPEN");
}

bool CWIFIWrapper::ScanVisibleWIFINetwork()
{
    m_networks.clear();
    qDBusRegisterMetaType<Interfaces>();
    qDBusRegisterMetaType<ManagedObjects>();
    const QDBusMessage answer =
        m_bus.call(QDBusMessage::createMethodCall(service, "/org/freedesktop",
                                                  "org.freedesktop.DBus.ObjectManager", "GetManagedObjects"),
                   QDBus::Block, answerTime);
    if (answer.type() != QDBusMessage::ReplyMessage || answer.arguments().isEmpty())
        return false;
    const auto objects = qdbus_cast<ManagedObjects>(answer.arguments().first());
    for (auto object = objects.begin(); object != objects.end(); ++object) {
        if (object->contains(wirelessDevice)) {
            QDBusMessage scan =
                QDBusMessage::createMethodCall(service, object.key().path(), wirelessDevice, "RequestScan");
            scan << QVariantMap();
            m_bus.send(scan);
        }
        if (object->contains(accessPoint))
            m_networks.push_back(reportedNetwork(object->value(accessPoint)));
    }
    std::stable_sort(m_networks.begin(), m_networks.end(),
                     [](const WifiNetwork &a, const WifiNetwork &b) { return a.quality > b.quality; });
    std::vector<WifiNetwork> once;
    for (const WifiNetwork &candidate : m_networks)
        if (std::none_of(once.begin(), once.end(),
                         [&](const WifiNetwork &known) { return known.ssid == candidate.ssid; }))
            once.push_back(candidate);
    m_networks = std::move(once);
    return true;
}
