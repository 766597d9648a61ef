#pragma once

#include "app/patients/registry/patient_registry.h"

#include <QHash>
#include <QSet>
#include <QString>

#include <functional>
#include <optional>
#include <vector>

enum class PatientMatch {
    None,
    Same,
    Similar,           ///< perhaps the same: only a person can tell
    IdentifierConflict ///< another patient under an identifier that somebody has typed
};

/// Whether a patient to be copied is one whom the target knows already.
PatientMatch comparePatients(const CPUIDIdentity &source, const CPUIDIdentity &known);

/// Where the copy of a patient goes.
struct CopyTarget {
    enum class Kind { NewPatient, KnownPatient, IdentifierConflict, Declined };
    Kind kind = Kind::NewPatient;
    QString puid; ///< of the known patient
};

/// Asks whether two similar patients are the same; Cancel leaves the source patient out.
enum class SamePatient { Yes, No, Cancel };
using AskSamePatient = std::function<SamePatient(const CPUIDIdentity &source, const CPUIDIdentity &known)>;

/// Finds the patients of one root in another. Each of those known there stands for one source patient at
/// most.
class CopyMatcher
{
public:
    /// Everybody in the source, also who is not copied: whoever has the same identifier and name as one of
    /// them is nobody else.
    CopyMatcher(const std::vector<CPUIDIdentity> &source, std::vector<CPUIDIdentity> known);

    CopyTarget MatchCopyTarget(const CPUIDIdentity &source, const AskSamePatient &ask);

private:
    struct Known {
        CPUIDIdentity identity;
        QString himself;       ///< the source patient who he is without any doubt; empty for none
        bool isCopied = false; ///< a source patient has been found in him
    };

    /// Those with the identifier or the last name, in their order.
    std::vector<Known *> candidatesFor(const CPUIDIdentity &source);

    std::vector<Known> m_known;
    QMultiHash<QString, std::size_t> m_byIdentifier, m_byLastName; ///< without case
};

/// Gives out identifiers that nobody in the target has.
class FreeIdentifiers
{
public:
    explicit FreeIdentifiers(const CPUIDFinder &target);

    bool isFree(const QString &puid) const { return !m_taken.contains(puid.toCaseFolded()); }
    /// The identifier itself when it is free, else a new one; nothing when there is none. It is taken then.
    std::optional<QString> EnsureFreeIdentifier(const QString &puid);

private:
    const CPUIDFinder &m_target;
    QSet<QString> m_taken; ///< without case
    quint64 m_next = 0;
};
