#include "common/foundation/files/change_lock.h"

#include "common/foundation/files/file_stamp.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QHash>
#include <QSysInfo>

#include <algorithm>
#include <cerrno>
#include <mutex>
#include <thread>
#include <utility>

#include <fcntl.h>
#include <sys/stat.h>
#include <time.h>

namespace
{

using Steady = std::chrono::steady_clock;

constexpr std::chrono::milliseconds step{20}; // between two attempts
/// A server can refuse a name for a moment while the former file of that name is being removed.
constexpr int mostFailures = 25;

thread_local QHash<QString, const ChangeLock *> heldHere; // locks of this thread, by their files

std::mutex patienceMutex;
ChangeLock::Patience currentPatience;

/// By the only clock that runs on while the computer sleeps.
std::chrono::seconds sinceStart()
{
    timespec time{};
    ::clock_gettime(CLOCK_BOOTTIME, &time);
    return std::chrono::seconds(time.tv_sec);
}

/// Answered by the server itself: to whoever reads a lock file again and again it can seem to be there long
/// after its removal.
bool isThere(const QString &lockFile)
{
    struct statx status {
    };
    return ::statx(AT_FDCWD, QFile::encodeName(lockFile).constData(), AT_STATX_FORCE_SYNC, STATX_BASIC_STATS,
                   &status) == 0 ||
           errno != ENOENT;
}

/// Fails where the disk knows that the owner is still there.
bool removeAbandoned(QLockFile &file)
{
    // Qt takes over only a file that it may write: another account's would hold up every change for good.
    return file.removeStaleLockFile() ||
           (!QFileInfo(file.fileName()).isWritable() && QFile::remove(file.fileName()));
}

} // namespace

ChangeLock::Patience ChangeLock::patience()
{
    const std::lock_guard lock(patienceMutex);
    return currentPatience;
}

void ChangeLock::setPatience(const Patience &patience)
{
    const std::lock_guard lock(patienceMutex);
    currentPatience = patience;
}

ChangeLock::ChangeLock(const QString &path, const Progress &progress)
    : m_file(QDir::cleanPath(path) + ".lock"), m_touched(sinceStart()),
      m_touching([this](PausableWorker &worker) { touch(worker); })
{
    // By its age a lock file would be judged with the clocks of two computers.
    m_file.setStaleLockTime(0);
    const bool canBeMade = QFileInfo(QFileInfo(path).path()).isWritable();
    m_isRefused = canBeMade && !heldHere.contains(m_file.fileName()) && !waitForTurn(progress);
    m_hadOwner = m_hadOwner && m_file.isLocked(); // else he stays there, however often one asks
    if (m_file.isLocked()) {
        m_touching.start();
        heldHere.insert(m_file.fileName(), this);
    }
}

ChangeLock::~ChangeLock()
{
    if (m_file.isLocked())
        heldHere.remove(m_file.fileName());
}

void ChangeLock::touch(PausableWorker &worker)
{
    if (!worker.wait(patience().untilAbandoned / 4))
        return;
    const std::chrono::seconds now = sinceStart(); // the computer can fall asleep behind the question
    if (isKept() && ::utimensat(AT_FDCWD, QFile::encodeName(m_file.fileName()).constData(), nullptr, 0) == 0)
        m_touched = now;
}

bool ChangeLock::areKept()
{
    return std::ranges::all_of(heldHere, &ChangeLock::isKept);
}

/// Asks the disk only when others may have seen the lock abandoned.
bool ChangeLock::isKept() const
{
    if (sinceStart() - m_touched.load() < patience().untilAbandoned / 2)
        return true;
    qint64 process = 0;
    QString computer, program;
    if (!m_file.getLockInfo(&process, &computer, &program)) // some servers let nobody read a locked file
        return QFile(m_file.fileName()).open(QIODevice::ReadOnly);
    return process == QCoreApplication::applicationPid() && computer == QSysInfo::machineHostName();
}

bool ChangeLock::waitForTurn(const Progress &progress)
{
    const Patience patience = ChangeLock::patience();
    const Steady::time_point begin = Steady::now();
    Steady::time_point unchangedSince = begin, lastLook = begin;
    FileStamp seen;
    int failures = 0;
    m_hadOwner = FileStamp::of(m_file.fileName()).isFile;
    const auto isStillTaken = [this] {
        return m_file.error() == QLockFile::LockFailedError && isThere(m_file.fileName());
    };
    while (isStillTaken() || !m_file.tryLock()) {
        const QLockFile::LockError error = m_file.error();
        m_hadOwner = m_hadOwner || error == QLockFile::LockFailedError;
        if (error == QLockFile::PermissionError ||
            (error == QLockFile::UnknownError && ++failures == mostFailures))
            return true; // none can be made
        const Steady::time_point now = Steady::now();
        // While the disk did not answer, the owner could not touch his lock either.
        const bool hasStalled = now - std::exchange(lastLook, now) > patience.untilAbandoned / 2;
        // The disk has just been asked about the file, so this is no memory of an earlier answer.
        if (const FileStamp present = FileStamp::of(m_file.fileName()); hasStalled || !(present == seen)) {
            seen = present;
            unchangedSince = now;
        } else if (seen.isFile && now - unchangedSince >= patience.untilAbandoned &&
                   removeAbandoned(m_file)) {
            continue;
        }
        const auto waited = std::chrono::duration_cast<std::chrono::milliseconds>(now - begin);
        m_isStopped = waited < patience.untilRefused &&
                      !progress(static_cast<std::size_t>(waited.count()),
                                static_cast<std::size_t>(patience.untilRefused.count()));
        if (m_isStopped || waited >= patience.untilRefused)
            return false;
        std::this_thread::sleep_for(step);
    }
    return true;
}
