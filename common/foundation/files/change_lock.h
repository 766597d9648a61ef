#pragma once

#include "common/foundation/threads/pausable_worker.h"
#include "common/foundation/threads/progress.h"

#include <QLockFile>

#include <atomic>
#include <chrono>

/// Held from reading a shared file to writing it back, so that two programs do not do both at once. Keep it
/// for moments only, and never while the user is asked: others wait, and are refused in the end. A lock that
/// its owner no longer touches was left behind, and goes to the next one. The thread that has it gets it
/// again at once: what it does meanwhile may ask for it, too.
class ChangeLock
{
public:
    struct Patience {
        std::chrono::milliseconds untilRefused{20'000};
        std::chrono::milliseconds untilAbandoned{10'000}; ///< for which a lock file must have stayed the same
    };

    /// Waits for its turn, and tells `progress` how many milliseconds of its patience have gone by. Where no
    /// lock file can be made beside `path` it goes on without: the write that follows meets the same
    /// obstacle, and tells of it.
    explicit ChangeLock(const QString &path, const Progress &progress = {});
    ~ChangeLock();

    /// False when somebody else has kept it all the time: the file is not to be written.
    explicit operator bool() const { return !m_isRefused; }
    /// It was refused because the user has ended the waiting.
    bool isStopped() const { return m_isStopped; }
    /// Somebody had it when its turn was asked for, and may have died in the middle of his change.
    bool hadOwner() const { return m_hadOwner; }

    /// Whether all locks of this thread are still its own. Others take them while the computer sleeps, and
    /// what was read before is old then: asked right before anything is replaced, renamed or removed.
    static bool areKept();

    static Patience patience();
    /// For tests.
    static void setPatience(const Patience &patience);

private:
    bool waitForTurn(const Progress &progress);

    void touch(PausableWorker &worker);
    bool isKept() const;

    QLockFile m_file;
    std::atomic<std::chrono::seconds> m_touched; ///< since the computer's start, its sleep included
    bool m_hadOwner = false, m_isStopped = false, m_isRefused;
    PausableWorker m_touching; ///< as long as the lock is held, however long that takes
};
