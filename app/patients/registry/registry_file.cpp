#include "app/patients/registry/registry_file.h"

#include "common/foundation/files/stored_file.h"
#include "common/foundation/storage/encoded_file.h"

#include <QFile>
#include <QFileInfo>

namespace
{

char sumOf(QByteArrayView bytes)
{
    unsigned sum = 0;
    for (const char byte : bytes)
        sum += static_cast<unsigned char>(byte);
    return static_cast<char>(sum);
}

/// Permissions count, not what the present user could do: root could write everything.
bool isWriteProtected(const QFileInfo &file)
{
    constexpr auto anyWriter = QFile::WriteOwner | QFile::WriteGroup | QFile::WriteOther;
    return file.exists() && (!(file.permissions() & anyWriter) || !file.isWritable());
}

void serialize(Archive &archive, std::vector<CPUIDIdentity> &identities)
{
    archive.version();
    archive &identities;
}

} // namespace

RegistryFile::Content RegistryFile::read(const QString &path)
{
    try {
        const QByteArray bytes = CEncodedFile(path).readAll();
        if (bytes.isEmpty() || sumOf(bytes.chopped(1)) != bytes.back())
            return {};
        Archive archive = Archive::reading(bytes.chopped(1), path);
        Content content{State::Sound, {}};
        serialize(archive, content.identities);
        return content;
    } catch (const FileError &) {
        return {};
    } catch (const ArchiveError &error) {
        return {error.cause == ArchiveError::Cause::BadSchema ? State::OtherVersion : State::MissingOrDamaged,
                {}};
    }
}

bool RegistryFile::write(const QString &path, std::vector<CPUIDIdentity> identities)
{
    if (isWriteProtected(QFileInfo(path)))
        return false;
    try {
        Archive archive = Archive::writing(path);
        serialize(archive, identities);
        CEncodedFile(path).writeAll(archive.bytes() + sumOf(archive.bytes()));
        return true;
    } catch (const FileError &) {
        return false;
    }
}

bool RegistryFile::canWrite(const QString &path)
{
    const QFileInfo file(path);
    return file.exists() ? !isWriteProtected(file) && QFileInfo(file.path()).isWritable()
                         : QFile(path).open(QIODevice::NewOnly | QIODevice::WriteOnly);
}
