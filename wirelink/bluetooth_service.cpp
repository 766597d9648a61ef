#include "wirelink/bluetooth_service.h"

#include <QBluetoothAddress>
#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusObjectPath>
#include <QMap>
#include <QVariantMap>

namespace
{

using ManagedObjects = QMap<QDBusObjectPath, QMap<QString, QVariantMap>>;

const QString service = QStringLiteral("org.bluez");
constexpr int answerTime = 2000; // ms

std::uint64_t addressOf(const QVariantMap &device)
{
    return QBluetoothAddress(device["Address"].toString()).toUInt64();
}

/// By their paths. A computer with several radios can know a device several times.
QMap<QDBusObjectPath, QVariantMap> knownDevices()
{
    const QDBusMessage answer = QDBusConnection::systemBus().call(
        QDBusMessage::createMethodCall(service, "/", "org.freedesktop.DBus.ObjectManager",
                                       "GetManagedObjects"),
        QDBus::Block, answerTime);
    QMap<QDBusObjectPath, QVariantMap> devices;
    if (answer.type() != QDBusMessage::ReplyMessage || answer.arguments().isEmpty())
        return devices;
    const auto objects = qdbus_cast<ManagedObjects>(answer.arguments().first());
    for (auto object = objects.begin(); object != objects.end(); ++object)
        if (const auto device = object->find("org.bluez.Device1"); device != object->end())
            devices.insert(object.key(), *device);
    return devices;
}

} // namespace

std::map<std::uint64_t, QString> BluetoothService::deviceNames()
{
    std::map<std::uint64_t, QString> names;
    for (const QVariantMap &device : knownDevices())
        names.emplace(addressOf(device), device["Alias"].toString());
    return names;
}

void BluetoothService::removeDevice(std::uint64_t address)
{
    const auto devices = knownDevices();
    for (auto device = devices.begin(); device != devices.end(); ++device) {
        if (addressOf(*device) != address)
            continue;
        const QString radio = (*device)["Adapter"].value<QDBusObjectPath>().path();
        QDBusMessage removal =
            QDBusMessage::createMethodCall(service, radio, "org.bluez.Adapter1", "RemoveDevice");
        removal << QVariant::fromValue(device.key());
        QDBusConnection::systemBus().send(removal);
    }
}
