#pragma once

#include "app/patients/registry/copy_matching.h"
#include "app/patients/registry/progress.h"
#include "common/foundation/texts/error_record.h"

#include <QString>

#include <cstddef>
#include <vector>

/// What became of a copy run.
struct CopyReport {
    std::size_t copied = 0; ///< patients of whom the target now has everything
    std::vector<CError> errors;
    bool stopped = false;
};

/// Copies patients with everything in their folders into another patient root. A patient whom the target
/// knows receives what he lacks there; anyone else gets a folder of his own, under a new identifier when his
/// is taken. The source is never changed, and nothing in the target is replaced. Patients new to the target
/// are copied whole or not at all when the user stops.
CopyReport CopyPatients(const QString &sourceRoot, const QString &targetRoot,
                        const std::vector<QString> &puids, const AskSamePatient &ask,
                        const Progress &progress = {});

/// The patient root that was meant when somebody chose a folder: the one above when it is a patient's.
QString PatientRootOf(const QString &chosenFolder);
