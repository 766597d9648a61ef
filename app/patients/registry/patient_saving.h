#pragma once

#include "common/foundation/patient/patient_change.h"

#include <QString>

#include <optional>

// Each keeps a patient's files and his entry in the registry in step. When it refuses, both are as they were.

/// Files a patient whom nobody knows yet. Answers the sentence of a refusal, and tells nothing.
[[nodiscard]] std::optional<QString> TryAddPatient(CSLDataPatient &patient);

// These tell the user why they answer false. Practitioners who are new or changed are also kept for other
// patients.

bool SaveNewPatient(CSLDataPatient &patient);
/// Applies `edit` to the patient as he is on disk now, and renames his folder when it gives him another
/// identifier. `patient` then is the saved record.
bool SaveChangedPatient(CSLDataPatient &patient, const PatientChange &edit);
