#pragma once

#include "common/foundation/patient/patient_change.h"
#include "common/foundation/threads/progress.h"

#include <QString>

#include <functional>
#include <optional>

// Each keeps a patient's files and his entry in the registry in step. When it refuses, both are as they were.
// They tell the user nothing: the progress may be shown in a box.

/// Files a patient whom nobody knows yet.
[[nodiscard]] std::optional<Refusal> tryAddPatient(CSLDataPatient &patient, const Progress &progress = {});

/// Puts another record in the place of a damaged one, which is kept beside it. `write` does so while the
/// patient is locked, and may throw FileError. Writes nothing when his record can be read again: somebody has
/// repaired it.
[[nodiscard]] std::optional<Refusal> replaceDamagedRecord(CSLDataPatient &damaged,
                                                          const std::function<void()> &write,
                                                          const Progress &progress = {});

struct PatientSaving {
    bool isSaved = false;
    QString message;      ///< for the user, if there is anything to say; he may also be saved with one
    bool isTaken = false; ///< not saved, because somebody else has the identifier
};

// Practitioners who are new or changed are also kept for other patients.

PatientSaving saveNewPatient(CSLDataPatient &patient, const Progress &progress = {});
/// Applies `edit` to the patient as he is on disk now, and renames his folder when it gives him another
/// identifier. `patient` then is the saved record.
PatientSaving saveChangedPatient(CSLDataPatient &patient, const PatientChange &edit,
                                 const Progress &progress = {});
