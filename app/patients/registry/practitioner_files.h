#pragma once

#include "common/foundation/patient/physician.h"

#include <QString>

#include <optional>
#include <vector>

/// The practitioners from whom patients' own are chosen: a small profile file each in the folder "PRT" of the
/// program's data, named by the practitioner's identifier.
namespace PractitionerFiles
{

/// All of them, by number.
std::vector<CSLDataPhysician> listPhysicians();
/// Adds the keys that an old file lacks. Nothing when there is no such file.
std::optional<CSLDataPhysician> ReadPhysicianFile(const QString &id);
/// Keeps a patient's practitioner for other patients. He is known by name and initials: his own file is
/// written when it holds the same; when another one does, nothing is; anyone else gets a new file and its
/// identifier.
/// False, and nothing changed, when the file could not be written.
bool storePhysician(CSLDataPhysician &practitioner);

} // namespace PractitionerFiles
