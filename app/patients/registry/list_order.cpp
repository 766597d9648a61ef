#include "app/patients/registry/list_order.h"

#include "common/foundation/patient/patient_record.h"

#include <algorithm>

namespace
{

constexpr qsizetype maxSearchLength = 27;

QString lastNameCell(const CPUIDIdentity &patient)
{
    return patient.lastName.isEmpty() ? '<' + text(Txt::Undefined) + '>' : patient.lastName;
}

QString sortKey(const CPUIDIdentity &patient, PatientColumn column)
{
    switch (column) {
    case PatientColumn::LastName:
        return patient.lastName;
    case PatientColumn::FirstName:
        return patient.firstName;
    case PatientColumn::BirthDate:
        return patient.hasBirthDate() ? patient.birthDate.Format("%Y%m%d") : QString();
    case PatientColumn::Identifier:
        return patient.puid;
    case PatientColumn::Device:
        return QString::number(static_cast<int>(patient.deviceType));
    case PatientColumn::SerialNumber:
        return patient.serialNumber;
    }
    return {};
}

} // namespace

PatientCells patientCells(const CPUIDIdentity &patient)
{
    return {lastNameCell(patient),
            patient.firstName,
            patient.hasBirthDate() ? patient.birthDate.Format(text(Txt::DatePattern)) : QString(),
            patient.puid,
            patient.deviceType == DeviceType::None ? QString() : text(DeviceTypeToIDS(patient.deviceType)),
            patient.serialNumber};
}

int SortPatientRegistry(const QString &patientRoot, PatientColumn column)
{
    CPUIDFinder registry(patientRoot);
    const auto sort = [&] {
        registry.SortBy([column](const CPUIDIdentity &patient) { return sortKey(patient, column); });
        return true;
    };
    return registry.CanWriteListFile(false) && registry.Change(sort) ? 0 : -1;
}

QString PatientFilter::searchText(const QString &typed)
{
    return typed.right(maxSearchLength);
}

bool PatientFilter::shows(const CPUIDIdentity &patient) const
{
    if (!search.isEmpty())
        return lastNameCell(patient).startsWith(search, Qt::CaseInsensitive) ||
               patient.firstName.startsWith(search, Qt::CaseInsensitive) ||
               patient.puid.compare(search, Qt::CaseInsensitive) == 0 ||
               patient.serialNumber.compare(search, Qt::CaseInsensitive) == 0;
    return letter.isNull() || lastNameCell(patient).front().toUpper() == letter;
}

std::vector<std::size_t> FindPatients(const std::vector<CPUIDIdentity> &patients, const PatientFilter &filter)
{
    std::vector<std::size_t> found;
    for (std::size_t i = 0; i < patients.size(); ++i)
        if (filter.shows(patients[i]))
            found.push_back(i);
    return found;
}

std::optional<std::vector<std::size_t>> FindPatientsOf(const CSLDataPhysician &physician,
                                                       const CPUIDFinder &registry, const Progress &progress)
{
    const std::vector<CPUIDIdentity> &patients = registry.identities();
    std::vector<std::size_t> found;
    for (std::size_t i = 0; i < patients.size(); ++i) {
        if (!progress(i, patients.size()))
            return std::nullopt;
        CSLDataPatient record(patients[i].puid, registry.patientRoot());
        const auto isMeant = [&](const CSLDataPhysician &other) {
            return other.Name == physician.Name && other.Initials == physician.Initials;
        };
        if (record.Load(true) == 0 && std::ranges::any_of(record.physicians, isMeant))
            found.push_back(i);
    }
    return found;
}
