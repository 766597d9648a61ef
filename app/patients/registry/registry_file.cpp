#include "app/patients/registry/registry_file.h"

#include "common/foundation/files/stored_file.h"
#include "common/foundation/storage/encoded_file.h"

#include <QFile>
#include <QFileInfo>

#include <thread>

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

/// A server can refuse a file, or its rest, for a moment while another computer replaces it.
RegistryFile::Content RegistryFile::read(const QString &path)
{
    constexpr int mostAttempts = 10;
    constexpr std::chrono::milliseconds pause{20};
    Content content;
    for (int attempt = 1; attempt <= mostAttempts; ++attempt) {
        try {
            QFile file(path);
            content.bytes = CEncodedFile::scramble(readWholeFile(file));
            content.stamp = ::stampOf(file);
            content.state = parse(content.bytes, path, content.identities);
            return content;
        } catch (const FileError &error) {
            if (error.cause == FileError::Cause::Missing)
                return content;
        }
        std::this_thread::sleep_for(pause);
    }
    content.state = State::NotReadable;
    return content;
}

bool RegistryFile::holds(const QString &path, const QByteArray &bytes)
{
    try {
        return CEncodedFile(path).readAll() == bytes;
    } catch (const FileError &error) {
        return error.cause == FileError::Cause::Missing && bytes.isEmpty();
    }
}

FileStamp RegistryFile::stampOf(const QString &path)
{
    QFile file(path);
    return openPresent(file) ? ::stampOf(file) : FileStamp();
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
