#include "app/patients/registry/column_order.h"

#include "common/foundation/texts/text_comparison.h"

#include <algorithm>
#include <utility>

QString sortKey(const CPUIDIdentity &patient, PatientColumn column)
{
    switch (column) {
    case PatientColumn::LastName:
        return nameOrder(patient.lastName, patient.firstName);
    case PatientColumn::FirstName:
        return nameOrder(patient.firstName);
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

bool isInOrder(const std::vector<CPUIDIdentity> &patients, PatientColumn column)
{
    QString before;
    return std::ranges::all_of(patients, [&](const CPUIDIdentity &patient) {
        const QString former = std::exchange(before, sortKey(patient, column));
        return former.compare(before, Qt::CaseInsensitive) <= 0;
    });
}

/// A few patients can stand by several columns at once: the name counts first, then the identifier, which is
/// issued in the order in which they came. A column in which all have the same tells nothing, and neither do
/// the names where nobody has one.
std::optional<PatientColumn> findOrder(const std::vector<CPUIDIdentity> &patients)
{
    using enum PatientColumn;
    const bool standsByName = isInOrder(patients, LastName);
    if (standsByName && (patients.size() < 2 || !patients.back().lastName.isEmpty()))
        return LastName;
    for (const PatientColumn column : {Identifier, BirthDate, FirstName, SerialNumber, Device})
        if (sortKey(patients.front(), column) != sortKey(patients.back(), column) &&
            isInOrder(patients, column))
            return column;
    return standsByName ? std::optional(LastName) : std::nullopt;
}

void sortPatients(std::vector<CPUIDIdentity> &patients, PatientColumn column)
{
    if (!isInOrder(patients, column))
        sortPatients(patients, [column](const CPUIDIdentity &patient) { return sortKey(patient, column); });
}

void sortPatients(std::vector<CPUIDIdentity> &patients,
                  const std::function<QString(const CPUIDIdentity &)> &key)
{
    std::vector<std::pair<QString, CPUIDIdentity>> entries;
    for (CPUIDIdentity &patient : patients)
        entries.emplace_back(key(patient), std::move(patient));
    std::ranges::stable_sort(entries, [](const auto &one, const auto &other) {
        return one.first.compare(other.first, Qt::CaseInsensitive) < 0;
    });
    std::ranges::transform(entries, patients.begin(), [](auto &entry) { return std::move(entry.second); });
}
