#include "tests/app/patients/registry/remembered_status.h"

#include <QFile>

#include <atomic>
#include <map>

#include <dlfcn.h>
#include <sys/stat.h>

namespace
{

using Memory = std::map<QByteArray, struct stat>;
std::atomic<const Memory *> memory = nullptr;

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

/// Stands in front of the system's function for the whole test program.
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
