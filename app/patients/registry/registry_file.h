#pragma once

#include "app/patients/registry/patient_identity.h"
#include "common/foundation/files/file_stamp.h"

#include <vector>

/// The stored form of the registry: a scrambled archive of identities, and the sum of its bytes behind it.
/// A network disk answers for the date of a file from memory, though somebody else may have replaced it: what
/// is known here comes from opening it.
namespace RegistryFile
{

enum class State { Sound, MissingOrDamaged, OtherVersion, NotReadable };

struct Content {
    State state = State::MissingOrDamaged;
    std::vector<CPUIDIdentity> identities; ///< of a sound file
    QByteArray bytes;                      ///< all of it; empty when there is none or it cannot be read
    FileStamp stamp;
};

Content read(const QString &path);
/// Whether nobody has written anything else there.
bool holds(const QString &path, const QByteArray &bytes);
FileStamp stampOf(const QString &path);

QByteArray bytesOf(std::vector<CPUIDIdentity> identities);
/// Throws FileError, with the old file untouched, when it is write-protected or the new one cannot be
/// written.
void write(const QString &path, const QByteArray &bytes);
/// Makes an empty file when there is none.
bool canWrite(const QString &path);

} // namespace RegistryFile
