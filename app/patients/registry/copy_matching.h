#pragma once

#include "app/patients/registry/patient_registry.h"

#include <QString>

#include <functional>
#include <optional>

enum class PatientMatch {
    None,
    Same,
    Similar,           ///< perhaps the same: only a person can tell
    IdentifierConflict ///< another patient under an identifier that somebody has typed
};

/// Whether a patient to be copied is one whom the target knows already.
PatientMatch ComparePatients(const CPUIDIdentity &source, const CPUIDIdentity &known);

/// Where the copy of a patient goes.
struct CopyTarget {
    enum class Kind { NewPatient, KnownPatient, IdentifierConflict, Declined };
    Kind kind = Kind::NewPatient;
    QString puid; ///< of the known patient
};

/// Asks whether two similar patients are the same; false leaves the source patient out.
using AskSamePatient = std::function<bool(const CPUIDIdentity &source, const CPUIDIdentity &known)>;

CopyTarget MatchCopyTarget(const CPUIDFinder &target, const CPUIDIdentity &source, const AskSamePatient &ask);

/// The identifier itself when it is free in the target, else a new one; nothing when there is none.
std::optional<QString> EnsureFreeIdentifier(const CPUIDFinder &target, const QString &puid);
