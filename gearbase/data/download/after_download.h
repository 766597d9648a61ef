#pragma once

#include "common/foundation/files/profile_file.h"

/// What becomes of the data on a device once its download is on disk. The numbers stand in the profile.
enum class AfterDownload { Ask = 0, Erase = 1, Keep = 2 };

inline constexpr auto afterDeviceDownloadKey = "ActionAfterDeviceDownload"; ///< in section [General]

/// Whatever the profile holds that is no choice keeps the data.
inline AfterDownload afterDeviceDownload()
{
    const int stored =
        appProfile().number("General", afterDeviceDownloadKey, static_cast<int>(AfterDownload::Keep));
    return stored == 0 || stored == 1 ? static_cast<AfterDownload>(stored) : AfterDownload::Keep;
}
