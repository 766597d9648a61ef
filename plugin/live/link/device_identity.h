#pragma once

#include "common/foundation/values/date_time.h"

#include <QString>

#include <functional>

class CKestoAutoData;
class CKestoAutoProtocol;
class CKestoAutoSettings;
struct DeviceArea;

/// What a device says of itself: read at the take-over, before a download and while it is set up.
struct DeviceIdentity {
    QString softwareVersion, patientReference, serialNumber, inventoryNumber;
    int hours = 0, minutes = 0; ///< of the hour meter

    static DeviceIdentity read(CKestoAutoProtocol &protocol);
    /// In the data set and in its current settings.
    void store(CKestoAutoData &data) const;
};

struct DeviceClock {
    CMyOleDateTime time; ///< not set when the device has lost it, which is no error
    bool twelveHours = false;
};
DeviceClock readClock(CKestoAutoProtocol &protocol);

/// Throws the error of a missing connection when another device answers by now.
void requireDevice(CKestoAutoProtocol &protocol, const QString &serialNumber);
/// Throws that error when `present`, which the device has just told, is another number.
void requireNumber(const QString &present, const QString &serialNumber);
/// For writes and erases: begins `change`, and repeats a command of it, only with that device.
void withSameDevice(CKestoAutoProtocol &protocol, const QString &serialNumber,
                    const std::function<void(CKestoAutoProtocol &)> &change);

/// Configuration and advanced settings; the rest of the record stays.
void readPrescription(CKestoAutoProtocol &protocol, CKestoAutoSettings &settings);
/// The user's settings, too: everything that can be programmed.
void readAllSettings(CKestoAutoProtocol &protocol, CKestoAutoSettings &settings);

/// Of an area in which each word holds one byte, as texts and settings do. Nothing is asked for an empty one.
QByteArray readDataBytes(CKestoAutoProtocol &protocol, const DeviceArea &area);
