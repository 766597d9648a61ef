#pragma once

#include "common/foundation/values/date_time.h"

#include <chrono>

/// The present time and waiting. Tests set the clock; then it stands still and sleeping moves it on at once.
class Clock
{
public:
    static CMyOleDateTime now();
    /// Goes on evenly, also while the PC sleeps and when its clock is set: for the time between two moments.
    static CMyOleDateTimeSpan uptime();
    static void sleep(std::chrono::milliseconds time);

    static void set(const CMyOleDateTime &time);
    static void reset();
};
