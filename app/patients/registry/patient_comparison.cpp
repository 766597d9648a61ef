#include "app/patients/registry/patient_comparison.h"

#include "app/patients/registry/issued_number.h"
#include "common/foundation/patient/same_person.h"
#include "common/foundation/texts/text_comparison.h"

PatientComparison::PatientComparison(const CPUIDIdentity &source, const CPUIDIdentity &known)
{
    const QString lastName = givenLastName(source.lastName, source.puid),
                  knownLastName = givenLastName(known.lastName, known.puid);
    const QString firstName = givenName(source.firstName), knownFirstName = givenName(known.firstName);
    m_lastName = compare(lastName, knownLastName);
    m_firstName = compare(firstName, knownFirstName);
    if (source.hasBirthDate() && known.hasBirthDate()) // older records keep an hour with it
        m_birthDate = source.birthDate.GetTruncate('d') == known.birthDate.GetTruncate('d')
                          ? Entry::Equal
                          : Entry::Different;
    m_sameNames =
        isSameIgnoringCase(lastName, knownLastName) && isSameIgnoringCase(firstName, knownFirstName);
    const bool samePuid = isSameIgnoringCase(source.puid, known.puid);
    const bool sameFirstPuid = !source.lastName.isEmpty() &&
                               (lastName.isEmpty() || knownLastName.isEmpty()) &&
                               isSameIgnoringCase(source.lastName, known.lastName);
    m_sameIdentifier = samePuid || sameFirstPuid;
    m_isIssued = !samePuid || isIssuedIdentifier(known.puid);
    m_sameDevice = !source.serialNumber.trimmed().isEmpty() && source.serialNumber == known.serialNumber;
}

PatientComparison::Entry PatientComparison::compare(const QString &one, const QString &other)
{
    if (one.isEmpty() || other.isEmpty())
        return Entry::Missing;
    return isSameIgnoringCase(one, other) ? Entry::Equal : Entry::Different;
}

int PatientComparison::count(Entry entry) const
{
    return (m_lastName == entry) + (m_firstName == entry) + (m_birthDate == entry);
}

PatientMatch PatientComparison::with(CommonDownloads downloads) const
{
    if (count(Entry::Equal) == 3)
        return PatientMatch::Same;
    if (downloads == CommonDownloads::Unknown)
        return withoutDownloads().value_or(PatientMatch::Similar);
    if (downloads != CommonDownloads::Some)
        return m_sameIdentifier ? withSameIdentifier(downloads) : withOtherIdentifier();
    // Two people can hold one download: it was filed by mistake, or the record has become another person's.
    if (count(Entry::Different) < 2)
        return PatientMatch::Same;
    return m_sameIdentifier || m_sameDevice ? PatientMatch::Similar : PatientMatch::None;
}

std::optional<PatientMatch> PatientComparison::withoutDownloads() const
{
    using enum CommonDownloads;
    const PatientMatch answer = with(Some);
    const bool isDecided = with(None) == answer && with(OneIsEmpty) == answer && with(BothAreEmpty) == answer;
    return isDecided ? std::optional(answer) : std::nullopt;
}

/// Every computer issues the same identifiers; one that was typed is expected to be unique.
PatientMatch PatientComparison::withSameIdentifier(CommonDownloads downloads) const
{
    using enum PatientMatch;
    const int different = count(Entry::Different);
    if (m_isIssued && count(Entry::Equal) == 0)
        return different == 0 && downloads == CommonDownloads::BothAreEmpty ? Same : None;
    if (different > 0)
        return m_isIssued ? None : different == 1 ? Similar : IdentifierConflict;
    if (m_lastName == Entry::Equal && m_birthDate == Entry::Equal)
        return Same;
    return m_sameNames && downloads != CommonDownloads::None ? Same : Similar;
}

PatientMatch PatientComparison::withOtherIdentifier() const
{
    const bool sameBirthDate = m_birthDate == Entry::Equal;
    if (m_lastName != Entry::Equal || (!m_sameNames && !sameBirthDate))
        return PatientMatch::None;
    return m_sameNames && sameBirthDate ? PatientMatch::Same : PatientMatch::Similar;
}

bool isIssuedIdentifier(const QString &puid)
{
    return puid.startsWith("PAT") && issuedDigits(puid, u"PAT").size() == 8;
}

QString givenLastName(const QString &lastName, const QString &puid)
{
    const bool isIdentifier = isSameIgnoringCase(lastName, puid) || isIssuedIdentifier(lastName);
    return isIdentifier ? QString() : givenName(lastName);
}
