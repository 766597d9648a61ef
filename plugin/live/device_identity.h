#pragma once

#include <QString>

class CKestoAutoData;
class CKestoAutoProtocol;

/// What a device says of itself: read at the take-over, before a download and while it is set up.
struct DeviceIdentity {
    QString softwareVersion, patientReference, serialNumber, inventoryNumber;
    int hours = 0, minutes = 0; ///< of the hour meter

    static DeviceIdentity read(CKestoAutoProtocol &protocol);
    /// In the data set and in its current settings.
    void store(CKestoAutoData &data) const;
};
