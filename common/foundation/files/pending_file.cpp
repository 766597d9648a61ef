#include "common/foundation/files/pending_file.h"

#include "common/foundation/files/stored_file.h"

#include <QFile>
#include <QFileInfo>
#include <QScopeGuard>

#include <cerrno>
#include <fcntl.h>
#include <unistd.h>

namespace
{

FileError failure(const QString &path, int error, FileError::Cause otherwise = FileError::Cause::Other)
{
    const bool isFull = error == ENOSPC || error == EDQUOT || error == EFBIG;
    return {path, isFull ? FileError::Cause::DiskFull : otherwise, qt_error_string(error)};
}

/// Some disks report only now that they are full or broken. A file system that cannot be asked is no failure.
void sync(int descriptor, const QString &path)
{
    if (::fsync(descriptor) != 0 && (errno == EIO || errno == ENOSPC || errno == EDQUOT))
        throw failure(path, errno);
}

} // namespace

void syncFolder(const QString &folder)
{
    const int descriptor = ::open(QFile::encodeName(folder).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (descriptor < 0)
        return;
    const auto close = qScopeGuard([&] { ::close(descriptor); });
    sync(descriptor, folder);
}

PendingFile::PendingFile(const QString &path) : m_file(path)
{
    if (m_file.open(QIODevice::WriteOnly))
        return;
    const bool isFull = m_file.errorString() == qt_error_string(ENOSPC); // Qt tells the reason as a text only
    throw failure(path, isFull ? ENOSPC : EACCES, FileError::Cause::Denied);
}

/// All of it is on the disk then: no file of several is renamed before the others have found their place.
PendingFile::PendingFile(const QString &path, QByteArrayView bytes) : PendingFile(path)
{
    write(bytes);
    putOnDisk();
}

/// Not by Qt, which forgets why a disk has taken only a part.
void PendingFile::write(QByteArrayView bytes)
{
    m_isOnDisk = false;
    while (!bytes.isEmpty()) {
        const ssize_t written =
            ::write(m_file.handle(), bytes.data(), static_cast<std::size_t>(bytes.size()));
        if (written > 0)
            bytes = bytes.sliced(written);
        else if (errno != EINTR)
            throw failure(m_file.fileName(), errno);
    }
}

void PendingFile::putOnDisk()
{
    if (!m_isOnDisk)
        sync(m_file.handle(), m_file.fileName());
    m_isOnDisk = true;
}

void PendingFile::commit(Folder folder)
{
    putOnDisk();
    if (!m_file.commit())
        throw FileError(m_file.fileName(), FileError::Cause::Other, m_file.errorString());
    if (folder == Folder::Sync)
        syncFolder(QFileInfo(m_file.fileName()).path());
}
