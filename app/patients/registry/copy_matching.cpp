#include "app/patients/registry/copy_matching.h"

#include "app/patients/registry/issued_number.h"
#include "app/patients/registry/patient_folder.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/texts/text_comparison.h"

#include <algorithm>
#include <utility>

namespace
{

/// Whether this program has issued the identifier: "PAT" and eight digits.
bool isGenerated(const QString &puid)
{
    return puid.startsWith("PAT") && issuedDigits(puid, u"PAT").size() == 8;
}

} // namespace

PatientMatch comparePatients(const CPUIDIdentity &source, const CPUIDIdentity &known)
{
    const bool sameLastName = isSameIgnoringCase(source.lastName, known.lastName);
    const bool sameFirstName = isSameIgnoringCase(source.firstName, known.firstName);
    const bool bothBorn = source.hasBirthDate() && known.hasBirthDate();
    const bool sameBirthDate = bothBorn && source.birthDate == known.birthDate;

    if (!isSameIgnoringCase(source.puid, known.puid)) {
        if (!sameLastName || (!sameFirstName && !sameBirthDate))
            return PatientMatch::None;
        return sameFirstName && sameBirthDate ? PatientMatch::Same : PatientMatch::Similar;
    }
    const bool namesFit =
        sameLastName && (sameFirstName || source.firstName.isEmpty() || known.firstName.isEmpty());
    if (namesFit && (sameBirthDate || !bothBorn))
        return sameFirstName || sameBirthDate ? PatientMatch::Same : PatientMatch::Similar;
    return isGenerated(known.puid) ? PatientMatch::None : PatientMatch::IdentifierConflict;
}

CopyMatcher::CopyMatcher(const std::vector<CPUIDIdentity> &source, std::vector<CPUIDIdentity> known)
{
    for (CPUIDIdentity &identity : known) {
        m_byIdentifier.insert(identity.puid.toCaseFolded(), m_known.size());
        m_byLastName.insert(identity.lastName.toCaseFolded(), m_known.size());
        m_known.push_back({std::move(identity), {}});
    }
    for (const CPUIDIdentity &patient : source)
        for (const std::size_t place : m_byIdentifier.values(patient.puid.toCaseFolded()))
            if (comparePatients(patient, m_known[place].identity) == PatientMatch::Same)
                m_known[place].himself = patient.puid;
}

std::vector<CopyMatcher::Known *> CopyMatcher::candidatesFor(const CPUIDIdentity &source)
{
    QList<std::size_t> places = m_byIdentifier.values(source.puid.toCaseFolded());
    places += m_byLastName.values(source.lastName.toCaseFolded());
    std::ranges::sort(places);
    places.erase(std::unique(places.begin(), places.end()), places.end());
    std::vector<Known *> candidates;
    for (const std::size_t place : places)
        candidates.push_back(&m_known[place]);
    return candidates;
}

CopyTarget CopyMatcher::MatchCopyTarget(const CPUIDIdentity &source, const AskSamePatient &ask)
{
    using Kind = CopyTarget::Kind;
    const auto goesTo = [](Known &known) {
        known.isCopied = true;
        return CopyTarget{Kind::KnownPatient, known.identity.puid};
    };
    const std::vector<Known *> candidates = candidatesFor(source);
    for (Known *known : candidates)
        if (known->himself == source.puid && !known->isCopied)
            return goesTo(*known);
    const auto isFree = [](const Known *known) { return known->himself.isEmpty() && !known->isCopied; };
    for (Known *known : candidates)
        if (isFree(known) && comparePatients(source, known->identity) == PatientMatch::Same)
            return goesTo(*known);

    for (Known *known : candidates) {
        const PatientMatch match = comparePatients(source, known->identity);
        if (match == PatientMatch::IdentifierConflict)
            return {Kind::IdentifierConflict, {}};
        if (match != PatientMatch::Similar || !isFree(known))
            continue;
        const SamePatient answer = ask(source, known->identity);
        if (answer == SamePatient::Yes)
            return goesTo(*known);
        if (answer == SamePatient::Cancel)
            return {Kind::Declined, {}};
    }
    return {};
}

/// A folder without a readable patient file counts: nobody else must be put into it.
FreeIdentifiers::FreeIdentifiers(const CPUIDFinder &target) : m_target(target)
{
    for (const CPUIDIdentity &identity : target.identities())
        m_taken.insert(identity.puid.toCaseFolded());
    for (const FolderEntry &entry : entriesOf(target.patientRoot()).value_or(std::vector<FolderEntry>())) {
        const QString puid = entry.name.chopped(g_PatientFolderSuffix.size()).toCaseFolded();
        if (entry.name.endsWith(g_PatientFolderSuffix, Qt::CaseInsensitive) &&
            !entry.name.startsWith(g_DeletedPatientPrefix) && !m_taken.contains(puid) &&
            !isCutOffBeginning(target.patientRoot() + '/' + entry.name))
            m_taken.insert(puid);
    }
}

std::optional<QString> FreeIdentifiers::EnsureFreeIdentifier(const QString &puid)
{
    QString found = puid;
    if (!isFree(puid) && m_next == 0) {
        const std::optional<QString> first = m_target.GetNewPUID();
        if (!first)
            return std::nullopt;
        m_next = issuedDigits(*first, u"PAT").toULongLong();
    }
    while (!isFree(found))
        found = QString("PAT%1").arg(m_next++, 8, 10, QChar('0'));
    m_taken.insert(found.toCaseFolded());
    return found;
}
