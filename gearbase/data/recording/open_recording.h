#pragma once

#include "common/foundation/values/date_time.h"

#include <cstdint>
#include <limits>
#include <vector>

/// One of the recordings that are open together, in whole seconds from the start of the first one.
struct OpenRecording {
    CMyOleDateTime filed; ///< the time under which it is listed: that stays, whatever its signals say
    int start = 0, duration = std::numeric_limits<int>::max();
    std::vector<std::uint8_t> missing{}; ///< places in the channel list of those that only others have
};
