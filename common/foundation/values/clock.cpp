#include "common/foundation/values/clock.h"

#include <ctime>
#include <mutex>
#include <optional>
#include <thread>

namespace
{
std::mutex mutex;
std::optional<CMyOleDateTime> fixedTime;
CMyOleDateTimeSpan sleptMeanwhile;
} // namespace

CMyOleDateTime Clock::now()
{
    const std::lock_guard lock(mutex);
    return fixedTime ? *fixedTime : CMyOleDateTime::fromUnixTime(std::time(nullptr));
}

CMyOleDateTimeSpan Clock::uptime()
{
    const std::lock_guard lock(mutex);
    if (fixedTime)
        return sleptMeanwhile;
    std::timespec time{};
    ::clock_gettime(CLOCK_BOOTTIME, &time);
    return CMyOleDateTimeSpan::fromSeconds(static_cast<double>(time.tv_sec) +
                                           static_cast<double>(time.tv_nsec) / 1e9);
}

void Clock::sleep(std::chrono::milliseconds time)
{
    {
        const std::lock_guard lock(mutex);
        if (fixedTime) {
            const auto span = CMyOleDateTimeSpan::fromSeconds(std::chrono::duration<double>(time).count());
            *fixedTime += span;
            sleptMeanwhile += span;
            return;
        }
    }
    std::this_thread::sleep_for(time);
}

void Clock::set(const CMyOleDateTime &time)
{
    const std::lock_guard lock(mutex);
    fixedTime = time;
}

void Clock::reset()
{
    const std::lock_guard lock(mutex);
    fixedTime.reset();
}
