#include "tests/support/synced_paths.h"

#include <QFile>

#include <cerrno>

#include <dlfcn.h>
#include <sys/stat.h>
#include <unistd.h>

namespace
{
thread_local SyncedPaths *watcher = nullptr;
}

SyncedPaths::SyncedPaths(int error, const QString &refused)
    : m_error(error), m_refused(refused), m_before(watcher)
{
    watcher = this;
}

SyncedPaths::~SyncedPaths()
{
    watcher = m_before;
}

/// Answers the error that the system is to report.
int noteSync(int descriptor)
{
    if (!watcher)
        return 0;
    struct stat file {
    };
    const bool isNamed = ::fstat(descriptor, &file) == 0 && file.st_nlink > 0;
    const QString path = QFile::symLinkTarget("/proc/self/fd/" + QString::number(descriptor));
    watcher->m_paths += isNamed ? path : QString();
    const bool isRefused = watcher->m_refused.isEmpty() || watcher->m_refused == watcher->m_paths.back();
    return isRefused ? watcher->m_error : 0;
}

/// Stands in front of the system's function for the whole test program.
extern "C" __attribute__((visibility("default"))) int fsync(int descriptor)
{
    static const auto systemSync = reinterpret_cast<decltype(&fsync)>(::dlsym(RTLD_NEXT, "fsync"));
    if (const int error = noteSync(descriptor)) {
        errno = error;
        return -1;
    }
    return systemSync(descriptor);
}
