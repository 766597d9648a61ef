#include "app/patients/registry/patient_identity.h"

#include "common/foundation/patient/patient_record.h"
#include "common/foundation/patient/same_person.h"

#include <QDateTime>
#include <QFileInfo>

CPUIDIdentity CPUIDIdentity::of(const CSLDataPatient &patient)
{
    CPUIDIdentity identity{patient.GetPUID(),      patient.info.firstName, patient.info.lastName,
                           patient.info.birthDate, patient.info.home.town, {}};
    identity.folder = patient.person().folder;
    patient.GetCurrentDevice(identity.deviceType, identity.serialNumber);
    return identity;
}

bool CPUIDIdentity::isUnknown() const
{
    return lastName == puid && firstName.isEmpty() && !hasBirthDate() && town.isEmpty() &&
           serialNumber.isEmpty();
}

CurrentDevice CPUIDIdentity::deviceOfDamaged(const CSLDataPatient &patient) const
{
    if (isUnknown())
        return {};
    const QDateTime written = QFileInfo(patient.patientFile()).lastModified();
    return {deviceType, serialNumber,
            written.isValid() ? CMyOleDateTime::fromUnixTime(written.toSecsSinceEpoch())
                              : CMyOleDateTime::null()};
}

KnownPerson CPUIDIdentity::person() const
{
    return {lastName, firstName, birthDate, folder};
}

bool CPUIDIdentity::hasBirthDate() const
{
    return isBirthDateGiven(birthDate);
}

QString CPUIDIdentity::GetDisplayName() const
{
    const bool isNamed = !firstName.isEmpty() && firstName != '<' + text(Txt::Undefined) + '>' &&
                         firstName != '<' + text(Txt::Unknown_2083) + '>';
    return isNamed ? lastName + " , " + firstName : lastName;
}

void CPUIDIdentity::Serialize(Archive &archive)
{
    constexpr qsizetype storedSerialNumberLength = 20;
    archive.version();
    archive &puid &lastName &firstName &birthDate &town &serialNumber &deviceType;
    if (archive.isLoading())
        serialNumber.truncate(storedSerialNumberLength);
}
