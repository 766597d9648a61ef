#pragma once

#include "plugin/device/download/download_data.h"
#include "tests/support/simulation/device_description.h"

#include <memory>

/// What a download of that device gives, counters included; downloaded on the morning after its last session.
std::shared_ptr<CKestoAutoData> downloadOf(const DeviceDescription &device);

/// The 1st to the 7th of June 2022, small enough to be worked out by hand: 720 minutes of use in 5 sessions.
///
/// night  start  minutes        pressure  leak  rate  spont.  volume  events (seconds each)      set pressure
///   1    22:00   20 in ramp       40      10    12     50      40    3 OA (10)                       70
///               270               80      30    15     80      50    11 OA (20), 7 OH (10), 5 CA (12),
///                10 mask off                                         2 CH (25), 31 snores, 17 runs
///   2    23:00   60 over limit   100     150    20     90      60    19 OH (10)
///        01:00   40              120      50    18    100      45    4 CA (12)                       85
///   7    14:00   30               60      20    14     60      55                                    95
///        22:30  300               90      40    16     70      52    6 OA (20), 12 CH (25)
DeviceDescription smallWeek(DeviceType type);

inline CMyOleDateTime june(int day, int hour = 0, int minute = 0)
{
    return {2022, 6, day, hour, minute, 0};
}
