#include "plugin/live/link/device_identity.h"

#include "plugin/device/download/download_data.h"
#include "plugin/device/protocol/device_protocol.h"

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

void readPrescription(CKestoAutoProtocol &protocol, CKestoAutoSettings &settings)
{
    protocol.ReadDeviceCurrentConfiguration(settings);
    protocol.ReadAdvancedSettings(settings);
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
