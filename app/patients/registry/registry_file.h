#pragma once

#include "app/patients/registry/patient_identity.h"

#include <vector>

/// The stored form of the registry: a scrambled archive of identities, and the sum of its bytes behind it.
namespace RegistryFile
{

enum class State { Sound, MissingOrDamaged, OtherVersion };

struct Content {
    State state = State::MissingOrDamaged;
    std::vector<CPUIDIdentity> identities; ///< of a sound file
};

Content read(const QString &path);
/// False, with the old file untouched, when it is write-protected or the new one cannot be written.
bool write(const QString &path, std::vector<CPUIDIdentity> identities);
/// Makes an empty file when there is none.
bool canWrite(const QString &path);

} // namespace RegistryFile
