#include "tests/app/patients/registry/remembered_status.h"

#include <QFile>

#include <atomic>
#include <map>

#include <dirent.h>
#include <dlfcn.h>
#include <sys/stat.h>

namespace
{

using Memory = std::map<QByteArray, struct stat>;
std::atomic<const Memory *> memory = nullptr;
std::atomic<const QByteArray *> unknownName = nullptr;
std::atomic<int> oldListings = 0;

} // namespace

RememberedStatus::RememberedStatus(const QStringList &paths)
{
    static Memory remembered;
    remembered.clear();
    for (const QString &path : paths)
        ::stat(QFile::encodeName(path).constData(), &remembered[QFile::encodeName(path)]);
    memory = &remembered;
}

RememberedStatus::~RememberedStatus()
{
    memory = nullptr;
}

RememberedListing::RememberedListing(const QByteArray &without, int listings) : m_without(without)
{
    oldListings = listings;
    unknownName = &m_without;
}

RememberedListing::~RememberedListing()
{
    unknownName = nullptr;
}

// These stand in front of the system's functions for the whole test program.

extern "C" __attribute__((visibility("default"))) int stat(const char *path, struct stat *status) noexcept
{
    using Stat = int (*)(const char *, struct stat *);
    static const auto systemStat = reinterpret_cast<Stat>(::dlsym(RTLD_NEXT, "stat"));
    const Memory *const known = memory;
    if (!known || !known->contains(path))
        return systemStat(path, status);
    *status = known->at(path);
    return 0;
}

extern "C" __attribute__((visibility("default"))) dirent *readdir(DIR *folder)
{
    static const auto systemReaddir = reinterpret_cast<decltype(&readdir)>(::dlsym(RTLD_NEXT, "readdir"));
    dirent *entry = systemReaddir(folder);
    const QByteArray *const name = unknownName;
    return entry && name && *name == entry->d_name && oldListings-- > 0 ? systemReaddir(folder) : entry;
}
