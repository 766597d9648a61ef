#pragma once

#include "app/patients/registry/progress.h"
#include "common/foundation/files/change_lock.h"

/// Tells how long a lock has been waited for, and lets the user end that. `progress` must outlive it.
inline ChangeLock::KeepWaiting waitingWith(const Progress &progress)
{
    return [&progress](std::chrono::milliseconds waited) {
        return progress(static_cast<std::size_t>(waited.count()),
                        static_cast<std::size_t>(ChangeLock::patience().untilRefused.count()));
    };
}
