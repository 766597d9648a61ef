#include "tests/support/named_files.h"

#include <cerrno>
#include <cstdarg>

#include <dlfcn.h>
#include <fcntl.h>

namespace
{
thread_local bool areNamed = false;
}

NamedFiles::NamedFiles()
{
    areNamed = true;
}

NamedFiles::~NamedFiles()
{
    areNamed = false;
}

/// Stands in front of the system's function for the whole test program.
extern "C" __attribute__((visibility("default"))) int open64(const char *path, int flags, ...)
{
    using Open = int (*)(const char *, int, ...);
    static const auto systemOpen = reinterpret_cast<Open>(::dlsym(RTLD_NEXT, "open64"));
    if (areNamed && (flags & O_TMPFILE) == O_TMPFILE) {
        errno = EOPNOTSUPP;
        return -1;
    }
    mode_t mode = 0;
    if (flags & O_CREAT || (flags & O_TMPFILE) == O_TMPFILE) {
        va_list arguments;
        va_start(arguments, flags);
        mode = va_arg(arguments, mode_t);
        va_end(arguments);
    }
    return systemOpen(path, flags, mode);
}
