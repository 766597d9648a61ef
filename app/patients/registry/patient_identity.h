#pragma once

#include "common/foundation/storage/archive.h"
#include "common/foundation/therapy/device_type.h"
#include "common/foundation/values/date_time.h"

#include <QString>

class CSLDataPatient;
struct CurrentDevice;
struct KnownPerson;

/// One patient as the registry knows him: enough to list him and to find him by his device.
class CPUIDIdentity
{
public:
    QString puid, firstName, lastName;
    CMyOleDateTime birthDate;
    QString town;
    QString serialNumber; ///< of the current device
    DeviceType deviceType = DeviceType::None;
    std::uint64_t folder = 0; ///< its inode, once his record has been read: the stored list lacks it

    static CPUIDIdentity of(const CSLDataPatient &patient);

    /// Nothing but his identifier is known, as of whoever's record was damaged before a list had him.
    bool isUnknown() const;
    /// The device of a patient whose damaged file no longer tells it: he had it when that was written.
    CurrentDevice deviceOfDamaged(const CSLDataPatient &patient) const;

    KnownPerson person() const;
    /// False for all dates that stand for "not given", 1 January 1900 among them.
    bool hasBirthDate() const;
    /// "last name , first name"
    QString GetDisplayName() const;
    void Serialize(Archive &archive);
};
