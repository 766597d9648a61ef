#include "app/patients/registry/list_order.h"

#include "app/patients/registry/at_once.h"
#include "common/foundation/patient/patient_record.h"
#include "common/foundation/texts/text_comparison.h"

#include <algorithm>

namespace
{

QString lastNameCell(const CPUIDIdentity &patient)
{
    return patient.lastName.isEmpty() ? '<' + text(Txt::Undefined) + '>' : patient.lastName;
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

bool SortPatientRegistry(CPUIDFinder &registry, PatientColumn column, const Progress &progress)
{
    const auto sort = [&] {
        const std::vector<CPUIDIdentity> before = registry.identities();
        registry.sortBy([column](const CPUIDIdentity &patient) { return sortKey(patient, column); });
        return !std::ranges::equal(before, registry.identities(), {}, &CPUIDIdentity::puid,
                                   &CPUIDIdentity::puid);
    };
    return registry.CanWriteListFile(false) && (registry.Change(sort, progress) || !registry.refusal());
}

std::vector<std::size_t> findPatients(const std::vector<CPUIDIdentity> &patients, const PatientFilter &filter)
{
    const NameBeginning name(filter.search), initial(filter.letter);
    const auto isNumber = [number = filter.search.trimmed()](QStringView stored) {
        return stored.trimmed().compare(number, Qt::CaseInsensitive) == 0;
    };
    const auto isWanted = [&](const CPUIDIdentity &patient) {
        if (!filter.search.isEmpty())
            return name.isOf(lastNameCell(patient), patient.firstName) ||
                   name.isOf(patient.firstName, patient.lastName) || isNumber(patient.puid) ||
                   isNumber(patient.serialNumber);
        return filter.letter.isNull() || initial.isOf(lastNameCell(patient));
    };
    std::vector<std::size_t> found;
    for (std::size_t i = 0; i < patients.size(); ++i)
        if (isWanted(patients[i]))
            found.push_back(i);
    return found;
}

std::optional<std::vector<std::size_t>> findPatientsOf(const CSLDataPhysician &physician,
                                                       const CPUIDFinder &registry, const Progress &progress)
{
    const std::vector<CPUIDIdentity> &patients = registry.identities();
    std::vector<char> isHis(patients.size());
    const auto look = [&](std::size_t i) {
        CSLDataPatient record(patients[i].puid, registry.patientRoot());
        const auto isMeant = [&](const CSLDataPhysician &other) {
            return other.Name == physician.Name && other.Initials == physician.Initials;
        };
        isHis[i] = record.Load(true) == 0 && std::ranges::any_of(record.physicians, isMeant);
    };
    if (!doAtOnce(patients.size(), progress, look))
        return std::nullopt;
    std::vector<std::size_t> found;
    for (std::size_t i = 0; i < patients.size(); ++i)
        if (isHis[i])
            found.push_back(i);
    return found;
}
