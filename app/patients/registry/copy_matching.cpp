#include "app/patients/registry/copy_matching.h"

#include "app/patients/registry/issued_number.h"
#include "common/foundation/texts/text_comparison.h"

namespace
{

/// Whether this program has issued the identifier: "PAT" and eight digits.
bool isGenerated(const QString &puid)
{
    return puid.startsWith("PAT") && issuedDigits(puid, u"PAT").size() == 8;
}

} // namespace

PatientMatch ComparePatients(const CPUIDIdentity &source, const CPUIDIdentity &known)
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

CopyTarget MatchCopyTarget(const CPUIDFinder &target, const CPUIDIdentity &source, const AskSamePatient &ask)
{
    using Kind = CopyTarget::Kind;
    for (const CPUIDIdentity &known : target.identities()) {
        switch (ComparePatients(source, known)) {
        case PatientMatch::None:
            break;
        case PatientMatch::Same:
            return {Kind::KnownPatient, known.puid};
        case PatientMatch::Similar:
            return ask(source, known) ? CopyTarget{Kind::KnownPatient, known.puid}
                                      : CopyTarget{Kind::Declined, {}};
        case PatientMatch::IdentifierConflict:
            return {Kind::IdentifierConflict, {}};
        }
    }
    return {};
}

std::optional<QString> EnsureFreeIdentifier(const CPUIDFinder &target, const QString &puid)
{
    return target.IsTaken(puid) ? target.GetNewPUID() : puid;
}
