#pragma once

#include "common/foundation/threads/progress.h"

#include <algorithm>
#include <atomic>
#include <future>
#include <vector>

/// Calls `work` with each number below `count`, on several threads: a disk on a server answers each question
/// late, but many at once. Tells the progress on the caller's thread. False when the user stopped.
template <typename Work>
bool doAtOnce(std::size_t count, const Progress &progress, const Work &work)
{
    constexpr std::size_t mostThreads = 64;
    constexpr std::chrono::milliseconds step{20}; // between two reports

    std::atomic<std::size_t> next = 0;
    std::atomic<bool> isStopped = !progress(0, count);
    const auto help = [&] {
        for (std::size_t i; !isStopped && (i = next++) < count;)
            work(i);
    };
    std::vector<std::future<void>> helpers;
    for (std::size_t i = 0; i < std::min(count, mostThreads); ++i)
        helpers.push_back(std::async(std::launch::async, help));
    for (const std::future<void> &helper : helpers)
        while (helper.wait_for(step) == std::future_status::timeout)
            if (!progress(std::min<std::size_t>(next, count), count))
                isStopped = true;
    for (std::future<void> &helper : helpers)
        helper.get(); // passes on what it has thrown
    return !isStopped;
}
