#pragma once

#include "common/foundation/files/change_lock.h"
#include "common/foundation/files/stored_file.h"

#include <QFile>

/// While it lives, another computer holds the lock of a file or folder, and nobody here waits for long.
class LockedElsewhere
{
public:
    explicit LockedElsewhere(const QString &path,
                             const ChangeLock::Patience &patience = {std::chrono::milliseconds(100),
                                                                     std::chrono::seconds(10)})
        : m_lock(path + ".lock")
    {
        writeWholeFile(m_lock, "4711\nKVOMain\nelsewhere\n");
        ChangeLock::setPatience(patience);
    }
    ~LockedElsewhere()
    {
        QFile::remove(m_lock);
        ChangeLock::setPatience({});
    }
    LockedElsewhere(const LockedElsewhere &) = delete;

    const QString &file() const { return m_lock; }

private:
    const QString m_lock;
};
