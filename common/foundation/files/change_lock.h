#pragma once

#include <QFileInfo>
#include <QLockFile>

/// Held from reading a shared file to writing it back, so that two programs do not do both at once.
/// Keep it for moments only, and never while the user is asked: others take it over after some seconds.
class ChangeLock
{
public:
    /// Waits for its turn. Where no lock file can be made beside `path` it goes on without: the write that
    /// follows meets the same obstacle, and tells of it.
    explicit ChangeLock(const QString &path) : m_file(path + ".lock")
    {
        constexpr int abandonedAfterMs = 10000;
        m_file.setStaleLockTime(abandonedAfterMs);
        const QFileInfo file(m_file.fileName());
        if (!QFileInfo(file.path()).isWritable() || m_file.tryLock(2 * abandonedAfterMs))
            return;
        // Qt takes over only a file that it may write: another account's would hold up every change for good.
        if (!file.isWritable() && QFile::remove(file.filePath()))
            m_file.tryLock();
    }

private:
    QLockFile m_file;
};
