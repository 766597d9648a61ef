#pragma once

#include <QStringList>

/// While it lives, notes what is put on the disk, in that order; a file without a name is empty. The system
/// can be made to refuse it, for all files or for one path.
class SyncedPaths
{
public:
    explicit SyncedPaths(int error = 0, const QString &refused = {});
    ~SyncedPaths();
    SyncedPaths(const SyncedPaths &) = delete;
    SyncedPaths &operator=(const SyncedPaths &) = delete;

    const QStringList &paths() const { return m_paths; }

private:
    friend int noteSync(int descriptor);

    const int m_error;
    const QString m_refused;
    SyncedPaths *const m_before;
    QStringList m_paths;
};
