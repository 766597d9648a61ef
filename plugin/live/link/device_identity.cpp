#include "plugin/live/link/device_identity.h"

#include "plugin/device/download/download_data.h"
#include "plugin/device/protocol/device_protocol.h"

#include <QScopeGuard>

#include <optional>

namespace
{

/// The device has understood the question, but does not answer it now.
bool isRefusal(const ProtocolException &error)
{
    return isReportedByDevice(error.error) && error.error != ProtocolError::CommandSum;
}

/// None when the device keeps its number to itself, as it may during therapy.
std::optional<QString> askSerialNumber(CKestoAutoProtocol &protocol)
{
    try {
        return protocol.ReadSerialNumber();
    } catch (const ProtocolException &error) {
        if (!isRefusal(error))
            throw;
        return {};
    }
}

} // namespace

DeviceIdentity DeviceIdentity::read(CKestoAutoProtocol &protocol)
{
    DeviceIdentity identity;
    identity.softwareVersion = protocol.ReadEmbeddedSoftwareVersion();
    identity.patientReference = protocol.ReadPatientReference();
    identity.serialNumber = protocol.ReadSerialNumber();
    identity.inventoryNumber = protocol.ReadInventoryNumber();
    protocol.ReadHourMeter(identity.hours, identity.minutes);
    return identity;
}

void DeviceIdentity::store(CKestoAutoData &data) const
{
    data.SetSoftwareVersion(softwareVersion);
    data.SetSerialNumber(serialNumber);
    data.SetInventoryNumber(inventoryNumber);
    data.SetHourMeter(CMyOleDateTimeSpan(hours / 24.0 + minutes / 1440.0));

    CKestoAutoSettings &settings = data.currentSettings();
    settings.SetSoftwareVersion(softwareVersion);
    settings.SetPatientReference(patientReference);
    settings.SetSerialNumber(serialNumber);
    settings.SetClientNumber(inventoryNumber);
    settings.SetTimeCounterHour(hours);
    settings.SetTimeCounterMinute(minutes);
}

DeviceClock readClock(CKestoAutoProtocol &protocol)
{
    DeviceClock clock;
    try {
        protocol.ReadDeviceDateTime(clock.time, clock.twelveHours);
    } catch (const ProtocolException &failure) {
        if (failure.error != ProtocolError::DeviceClock)
            throw;
    }
    return clock;
}

void requireDevice(CKestoAutoProtocol &protocol, const QString &serialNumber)
{
    protocol.SetSpecificTryCount(1); // a refusal is not repeated
    std::optional<QString> present;
    try {
        present = askSerialNumber(protocol);
    } catch (const ProtocolException &) {
        present = askSerialNumber(protocol);
    }
    if (present)
        requireNumber(*present, serialNumber);
}

void requireNumber(const QString &present, const QString &serialNumber)
{
    if (present.trimmed() != serialNumber.trimmed())
        throw ProtocolException(ProtocolError::Link, LinkError::NoConnection);
}

void withSameDevice(CKestoAutoProtocol &protocol, const QString &serialNumber,
                    const std::function<void(CKestoAutoProtocol &)> &change)
{
    const auto check = [&] { requireDevice(protocol, serialNumber); };
    check();
    // A command without an answer: the cable may have been changed meanwhile.
    protocol.setRepeatCheck([&] {
        protocol.Echo(); // a silent device is asked only once
        check();
    });
    const auto end = qScopeGuard([&] { protocol.setRepeatCheck({}); });
    change(protocol);
}

void readPrescription(CKestoAutoProtocol &protocol, CKestoAutoSettings &settings)
{
    protocol.ReadDeviceCurrentConfiguration(settings);
    protocol.ReadAdvancedSettings(settings);
}

void readAllSettings(CKestoAutoProtocol &protocol, CKestoAutoSettings &settings)
{
    readPrescription(protocol, settings);
    protocol.ReadDeviceUserSettings(settings);
}

QByteArray readDataBytes(CKestoAutoProtocol &protocol, const DeviceArea &area)
{
    constexpr std::uint32_t longestRead = 32766;
    QByteArray words, bytes;
    for (std::uint32_t done = 0; done < area.words; done += longestRead)
        protocol.ReadRAMdata(0, area.address + done, std::min(longestRead, area.words - done), words);
    for (qsizetype i = 1; i < words.size(); i += 2)
        bytes += words.at(i);
    return bytes;
}
