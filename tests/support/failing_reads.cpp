#include "tests/support/failing_reads.h"

#include <QFile>

#include <cerrno>
#include <limits>
#include <utility>

#include <dlfcn.h>
#include <sys/stat.h>
#include <unistd.h>

namespace
{

struct Fault {
    struct stat file;
    off_t badByte;
    std::function<void()> afterwards;
};
thread_local Fault *fault = nullptr;

void arm(const QString &path, off_t badByte, std::function<void()> afterwards)
{
    static Fault armed;
    armed = {{}, badByte, std::move(afterwards)};
    ::stat(QFile::encodeName(path).constData(), &armed.file);
    fault = &armed;
}

bool isFaulty(int descriptor)
{
    struct stat file;
    return fault && ::fstat(descriptor, &file) == 0 && file.st_dev == fault->file.st_dev &&
           file.st_ino == fault->file.st_ino;
}

} // namespace

FailingReads::FailingReads(const QString &path, qint64 badByte)
{
    arm(path, badByte, {});
}

FailingReads::FailingReads(const QString &path, std::function<void()> afterwards)
{
    arm(path, std::numeric_limits<off_t>::max(), std::move(afterwards));
}

FailingReads::~FailingReads()
{
    fault = nullptr;
}

/// Stands in front of the system's function for the whole test program.
extern "C" __attribute__((visibility("default"))) ssize_t read(int descriptor, void *buffer, size_t size)
{
    static const auto systemRead = reinterpret_cast<decltype(&read)>(::dlsym(RTLD_NEXT, "read"));
    if (!isFaulty(descriptor))
        return systemRead(descriptor, buffer, size);
    const off_t position = ::lseek(descriptor, 0, SEEK_CUR);
    if (position >= fault->badByte) {
        errno = EIO;
        return -1;
    }
    const ssize_t count =
        systemRead(descriptor, buffer, std::min(size, static_cast<size_t>(fault->badByte - position)));
    if (fault->afterwards && position + count == fault->file.st_size)
        std::exchange(fault, nullptr)->afterwards();
    return count;
}
