#pragma once

#include <QStringList>

/// While it lives, notes what is put on the disk, in that order. The system can be made to refuse it.
class SyncedPaths
{
public:
    explicit SyncedPaths(int error = 0);
    ~SyncedPaths();
    SyncedPaths(const SyncedPaths &) = delete;
    SyncedPaths &operator=(const SyncedPaths &) = delete;

    const QStringList &paths() const { return m_paths; }

private:
    friend int noteSync(int descriptor);

    const int m_error;
    SyncedPaths *const m_before;
    QStringList m_paths;
};
