#include "app/patients/registry/list_order.h"

#include "app/patients/registry/at_once.h"
#include "common/foundation/patient/patient_record.h"

#include <algorithm>
#include <map>

namespace
{

constexpr qsizetype maxSearchLength = 27;

/// In capitals, an accented letter as the one that it is made from.
QString baseLetters(const QString &text)
{
    static const std::map<QChar, QString> withoutParts{{u'Ø', "O"}, {u'Ł', "L"}, {u'Đ', "D"},  {u'Ð', "D"},
                                                       {u'Ħ', "H"}, {u'Ŧ', "T"}, {u'Æ', "AE"}, {u'Œ', "OE"}};
    QString letters;
    for (const QChar character : text.toUpper().normalized(QString::NormalizationForm_D)) {
        const auto base = withoutParts.find(character);
        if (base != withoutParts.end())
            letters += base->second;
        else if (!character.isMark())
            letters += character;
    }
    return letters;
}

QString lastNameCell(const CPUIDIdentity &patient)
{
    return patient.lastName.isEmpty() ? '<' + text(Txt::Undefined) + '>' : patient.lastName;
}

QString sortKey(const CPUIDIdentity &patient, PatientColumn column)
{
    switch (column) {
    case PatientColumn::LastName: // the shorter of two names that begin alike comes first
        return baseLetters(patient.lastName) + QChar::Null + baseLetters(patient.firstName);
    case PatientColumn::FirstName:
        return baseLetters(patient.firstName);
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

bool isInOrder(const std::vector<CPUIDIdentity> &patients, PatientColumn column)
{
    std::vector<QString> keys;
    for (const CPUIDIdentity &patient : patients)
        keys.push_back(sortKey(patient, column));
    return std::ranges::is_sorted(keys, [](const QString &one, const QString &other) {
        return one.compare(other, Qt::CaseInsensitive) < 0;
    });
}

bool SortPatientRegistry(CPUIDFinder &registry, PatientColumn column, const Progress &progress)
{
    const auto sort = [&] {
        const std::vector<CPUIDIdentity> before = registry.identities();
        registry.SortBy([column](const CPUIDIdentity &patient) { return sortKey(patient, column); });
        return !std::ranges::equal(before, registry.identities(), {}, &CPUIDIdentity::puid,
                                   &CPUIDIdentity::puid);
    };
    return registry.CanWriteListFile(false) && (registry.Change(sort, progress) || !registry.refusal());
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
    return letter.isNull() || baseLetters(lastNameCell(patient)).startsWith(letter);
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
