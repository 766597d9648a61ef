#include "common/foundation/values/clock.h"

#include <ctime>
#include <mutex>
#include <optional>
#include <thread>

namespace
{
std::mutex mutex;
std::optional<CMyOleDateTime> fixedTime;
} // namespace

CMyOleDateTime Clock::now()
{
    const std::lock_guard lock(mutex);
    return fixedTime ? *fixedTime : CMyOleDateTime::fromUnixTime(std::time(nullptr));
}

void Clock::sleep(std::chrono::milliseconds time)
{
    {
        const std::lock_guard lock(mutex);
        if (fixedTime) {
            *fixedTime += CMyOleDateTimeSpan::fromSeconds(std::chrono::duration<double>(time).count());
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
