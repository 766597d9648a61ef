#include "plugin/live/device_identity.h"

#include "plugin/device/device_protocol.h"
#include "plugin/device/download_data.h"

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
