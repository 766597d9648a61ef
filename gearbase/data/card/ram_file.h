#pragma once

#include "common/foundation/therapy/device_type.h"

#include <QByteArray>
#include <QString>

class CKestoBaseData;

/// Reads the image of its memory that a device wrote to its memory card and hands it to a data set as a raw
/// download. Each step only after the one before has answered Ok.
class CRAMFileLoader
{
public:
    enum class RES_LOADER {
        Ok = 0,
        EmptyFile = 1,
        CannotOpen = 2,
        NotLoaded = 3,
        WrongChecksum = 4,
        Truncated = 5,
        UnknownDevice = 6,
        UnknownHardware = 7,
        WrongSize = 8,
        InvalidSerialNumber = 10 ///< empty, or nothing that a folder can be named after
    };

    RES_LOADER OpenReadFile(const QString &path);
    RES_LOADER ControlChecksum();
    RES_LOADER LoadHeader();
    /// Changes the data set only when it answers Ok.
    RES_LOADER LoadData(CKestoBaseData &data);

    /// None until the header has been read.
    DEVICE_TYPE_HARDWARE GetDeviceTypeHW() const;
    const QString &GetSerialNumber() const { return m_serialNumber; }
    const QByteArray &content() const { return m_file; } ///< the whole file, as it was read

private:
    QByteArray m_file;
    qsizetype m_headerLength = 0; ///< 0 until the checksum has been found right
    DeviceType m_deviceType = DeviceType::None;
    QString m_serialNumber;
};
