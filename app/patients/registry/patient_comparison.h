#pragma once

#include "app/patients/registry/common_downloads.h"
#include "app/patients/registry/patient_identity.h"

#include <optional>

enum class PatientMatch {
    None,
    Same,
    Similar,           ///< perhaps the same: only a person can tell
    IdentifierConflict ///< another patient under an identifier that somebody has typed
};

/// What the records of two patients, each under another root, say of being one person. An entry that one of
/// them lacks speaks neither for nor against it.
class PatientComparison
{
public:
    PatientComparison(const CPUIDIdentity &source, const CPUIDIdentity &known);

    /// Where their downloads are unknown and would tell, they are similar.
    PatientMatch with(CommonDownloads downloads) const;
    /// Nothing when it takes their downloads to tell.
    std::optional<PatientMatch> withoutDownloads() const;
    bool haveSameBirthDate() const { return m_birthDate == Entry::Equal; }

private:
    enum class Entry { Missing, Equal, Different };

    static Entry compare(const QString &one, const QString &other);
    int count(Entry entry) const;
    PatientMatch withSameIdentifier(CommonDownloads downloads) const;
    PatientMatch withOtherIdentifier() const;

    Entry m_lastName, m_firstName, m_birthDate = Entry::Missing;
    bool m_sameNames;      ///< also when both lack one
    bool m_sameIdentifier; ///< or the one that both still have in place of a name
    bool m_isIssued, m_sameDevice;
};

/// Whether this program has issued the identifier: "PAT" and eight digits.
bool isIssuedIdentifier(const QString &puid);
/// Empty for a patient without a name: he is listed under the identifier that he was given first.
QString givenLastName(const QString &lastName, const QString &puid);
