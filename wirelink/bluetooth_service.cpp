#include "wirelink/bluetooth_service.h"

#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusObjectPath>
#include <QMap>
#include <QVariantMap>

#include <limits>

namespace
{

using ManagedObjects = QMap<QDBusObjectPath, QMap<QString, QVariantMap>>;

const QString service = QStringLiteral("org.bluez");
constexpr int answerTime = 2000; // ms
constexpr int unlimited = std::numeric_limits<int>::max();

std::uint64_t addressOf(const QVariantMap &object)
{
    return QBluetoothAddress(object["Address"].toString()).toUInt64();
}

/// The service's radios or devices, by their paths.
QMap<QDBusObjectPath, QVariantMap> objectsWith(const QString &interface)
{
    const QDBusMessage answer = QDBusConnection::systemBus().call(
        QDBusMessage::createMethodCall(service, "/", "org.freedesktop.DBus.ObjectManager",
                                       "GetManagedObjects"),
        QDBus::Block, answerTime);
    QMap<QDBusObjectPath, QVariantMap> found;
    if (answer.type() != QDBusMessage::ReplyMessage || answer.arguments().isEmpty())
        return found;
    const auto objects = qdbus_cast<ManagedObjects>(answer.arguments().first());
    for (auto object = objects.begin(); object != objects.end(); ++object)
        if (const auto properties = object->find(interface); properties != object->end())
            found.insert(object.key(), *properties);
    return found;
}

/// A computer with several radios can know a device several times.
QMap<QDBusObjectPath, QVariantMap> knownDevices()
{
    return objectsWith("org.bluez.Device1");
}

QDBusObjectPath radioOf(const QVariantMap &device)
{
    return device["Adapter"].value<QDBusObjectPath>();
}

} // namespace

std::map<std::uint64_t, QString> BluetoothService::deviceNames()
{
    std::map<std::uint64_t, QString> names;
    for (const QVariantMap &device : knownDevices())
        names.emplace(addressOf(device), device["Alias"].toString());
    return names;
}

std::optional<QDBusPendingCall> BluetoothService::pair(const QBluetoothAddress &radio, std::uint64_t address)
{
    const auto radios = objectsWith("org.bluez.Adapter1");
    const auto devices = knownDevices();
    for (auto device = devices.begin(); device != devices.end(); ++device)
        if (addressOf(*device) == address && addressOf(radios[radioOf(*device)]) == radio.toUInt64()) {
            // Else the service forgets the pairing with the connection where the desktop has no agent for it.
            QDBusMessage pairable = QDBusMessage::createMethodCall(service, radioOf(*device).path(),
                                                                   "org.freedesktop.DBus.Properties", "Set");
            pairable.setArguments(
                {"org.bluez.Adapter1", "Pairable", QVariant::fromValue(QDBusVariant(true))});
            QDBusConnection::systemBus().call(pairable, QDBus::Block, answerTime);
            return QDBusConnection::systemBus().asyncCall(
                QDBusMessage::createMethodCall(service, device.key().path(), "org.bluez.Device1", "Pair"),
                unlimited);
        }
    return {};
}

void BluetoothService::removeDevice(std::uint64_t address)
{
    const auto devices = knownDevices();
    for (auto device = devices.begin(); device != devices.end(); ++device) {
        if (addressOf(*device) != address)
            continue;
        QDBusMessage removal = QDBusMessage::createMethodCall(service, radioOf(*device).path(),
                                                              "org.bluez.Adapter1", "RemoveDevice");
        removal << QVariant::fromValue(device.key());
        QDBusConnection::systemBus().send(removal);
    }
}
