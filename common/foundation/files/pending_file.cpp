#include "common/foundation/files/pending_file.h"

#include "common/foundation/files/change_lock.h"
#include "common/foundation/files/stored_file.h"

#include <QFile>
#include <QFileInfo>
#include <QScopeGuard>

#include <cerrno>
#include <chrono>
#include <thread>

#include <fcntl.h>
#include <unistd.h>

namespace
{

FileError failure(const QString &path, int error, FileError::Cause otherwise = FileError::Cause::Other)
{
    return {path, saysFull(error) ? FileError::Cause::DiskFull : otherwise, qt_error_string(error)};
}

/// Answers 0, or why the disk has not taken everything. A file system that cannot be asked is no failure.
int sync(int descriptor)
{
    while (::fsync(descriptor) != 0)
        if (errno != EINTR)
            return errno == EINVAL || errno == ENOSYS || errno == EOPNOTSUPP ? 0 : errno;
    return 0;
}

/// The name under which a new file is written. On local disks it has none yet.
std::filesystem::path nameOf(int descriptor)
{
    std::error_code error;
    const auto name = std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(descriptor), error);
    return exists(name, error) ? name : std::filesystem::path();
}

void requireLocks(const QString &path)
{
    if (!ChangeLock::areKept())
        throw FileError(path, FileError::Cause::Denied, "somebody else may have changed it meanwhile");
}

} // namespace

bool saysFull(int error)
{
    return error == ENOSPC || error == EDQUOT || error == EFBIG;
}

void syncFolder(const QString &folder)
{
    const int descriptor = ::open(QFile::encodeName(folder).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (descriptor < 0)
        return;
    const auto close = qScopeGuard([&] { ::close(descriptor); });
    // Some servers refuse this for folders in words of their own.
    if (const int error = sync(descriptor); error == EIO || error == ENOSPC || error == EDQUOT)
        throw failure(folder, error);
}

void syncDisk(const QString &folder)
{
    const int descriptor = ::open(QFile::encodeName(folder).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    ::syncfs(descriptor); // an error may be another program's
    ::close(descriptor);
}

PendingFile::PendingFile(const QString &path) : m_file(path)
{
    if (m_file.open(QIODevice::WriteOnly)) {
        letGoOnClose(m_file.handle());
        return;
    }
    const QString reason = m_file.errorString(); // Qt tells it as a text only
    const bool isFull = reason == qt_error_string(ENOSPC) || reason == qt_error_string(EDQUOT);
    throw FileError(path, isFull ? FileError::Cause::DiskFull : FileError::Cause::Denied, reason);
}

/// All of it is on the disk then: no file of several is renamed before the others have found their place.
PendingFile::PendingFile(const QString &path, QByteArrayView bytes) : PendingFile(path)
{
    write(bytes);
    putOnDisk();
}

void PendingFile::keepGroup()
{
    const QFileInfo former(m_file.fileName());
    [[maybe_unused]] const int result =
        former.exists() ? ::fchown(m_file.handle(), uid_t(-1), former.groupId()) : 0;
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

/// Some disks report only now that they are full or broken, and servers that a part has not arrived.
void PendingFile::putOnDisk()
{
    if (const int error = m_isOnDisk ? 0 : sync(m_file.handle()))
        throw failure(m_file.fileName(), error);
    m_isOnDisk = true;
}

void PendingFile::commit(Folder folder)
{
    putOnDisk();
    requireLocks(m_file.fileName());
    const std::filesystem::path written = nameOf(m_file.handle());
    if (!written.empty() && !QFileInfo(m_file.fileName()).isSymLink())
        replace(written);
    else
        nameAndSync();
    if (folder == Folder::Sync)
        syncFolder(QFileInfo(m_file.fileName()).path());
}

/// Btrfs keeps nothing of a file that was put on the disk before it had a name.
void PendingFile::nameAndSync()
{
    const int descriptor = ::fcntl(m_file.handle(), F_DUPFD_CLOEXEC, 0);
    const auto close = qScopeGuard([&] { ::close(descriptor); });
    if (descriptor < 0 || !m_file.commit())
        throw FileError(m_file.fileName(), FileError::Cause::Other, m_file.errorString());
    if (const int error = sync(descriptor))
        throw failure(m_file.fileName(), error);
}

/// While another program of this computer reads the former file, a server can refuse to replace it, and takes
/// it away when that program closes it: a new file that had been given up by then would leave none.
void PendingFile::replace(const std::filesystem::path &written)
{
    using Steady = std::chrono::steady_clock;
    constexpr std::chrono::seconds patience{5};
    constexpr std::chrono::milliseconds step{50};
    const QString path = m_file.fileName();
    const Steady::time_point begin = Steady::now();
    while (::rename(written.c_str(), QFile::encodeName(path)) != 0) {
        if (const int error = errno; error != EACCES || Steady::now() - begin >= patience)
            throw failure(path, error);
        std::this_thread::sleep_for(step);
        requireLocks(path);
    }
    m_file.cancelWriting();
    // Closes it, for its first name has gone, and has the disk keep the new one: else it would be empty on a
    // FAT stick that is pulled a second later.
    m_file.commit();
}

void PendingFile::commitNew(Folder folder)
{
    putOnDisk();
    // A further name for the open file refuses a place that is taken.
    const QByteArray file = "/proc/self/fd/" + QByteArray::number(m_file.handle());
    const QString path = m_file.fileName();
    requireLocks(path);
    const bool isPlaced = ::linkat(AT_FDCWD, file, AT_FDCWD, QFile::encodeName(path), AT_SYMLINK_FOLLOW) == 0;
    if (!isPlaced && !isMissing(path))
        throw failure(path, EEXIST, FileError::Cause::Denied);
    if (!isPlaced)
        return commit(folder); // some disks know no second name
    m_file.cancelWriting();
    m_file.commit(); // takes the first name away, which changes the file's stamp for the last time
    if (folder == Folder::Sync)
        syncFolder(QFileInfo(path).path());
}
