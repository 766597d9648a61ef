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

FileStamp stampOf(const QFile &openFile)
{
    return FileStamp::of("/proc/self/fd/" + QString::number(openFile.handle()));
}

RegistryFile::State parse(const QByteArray &bytes, const QString &path,
                          std::vector<CPUIDIdentity> &identities)
{
    using enum RegistryFile::State;
    if (bytes.isEmpty() || sumOf(bytes.chopped(1)) != bytes.back())
        return MissingOrDamaged;
    try {
        Archive archive = Archive::reading(bytes.chopped(1), path);
        serialize(archive, identities);
        return Sound;
    } catch (const ArchiveError &error) {
        identities.clear();
        return error.cause == ArchiveError::Cause::BadSchema ? OtherVersion : MissingOrDamaged;
    }
}

} // namespace

RegistryFile::Content RegistryFile::read(const QString &path)
{
    Content content;
    if (QFile file(path); file.open(QIODevice::ReadOnly)) {
        content.stamp = ::stampOf(file);
        content.bytes = CEncodedFile::scramble(file.readAll());
    }
    content.state = parse(content.bytes, path, content.identities);
    return content;
}

bool RegistryFile::holds(const QString &path, const QByteArray &bytes)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? CEncodedFile::scramble(file.readAll()) == bytes : bytes.isEmpty();
}

FileStamp RegistryFile::stampOf(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? ::stampOf(file) : FileStamp();
}

QByteArray RegistryFile::bytesOf(std::vector<CPUIDIdentity> identities)
{
    Archive archive = Archive::writing({});
    serialize(archive, identities);
    return archive.bytes() + sumOf(archive.bytes());
}

void RegistryFile::write(const QString &path, const QByteArray &bytes)
{
    if (isWriteProtected(QFileInfo(path)))
        throw FileError(path, FileError::Cause::Denied, "write-protected");
    CEncodedFile(path).writeAll(bytes);
}

bool RegistryFile::canWrite(const QString &path)
{
    const QFileInfo file(path);
    return file.exists() ? !isWriteProtected(file) && QFileInfo(file.path()).isWritable()
                         : QFile(path).open(QIODevice::NewOnly | QIODevice::WriteOnly);
}
