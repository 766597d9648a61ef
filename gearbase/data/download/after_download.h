#pragma once

#include "common/foundation/files/program_settings.h"

/// What becomes of the data on a device once its download is on disk. The numbers stand in the profile.
enum class AfterDownload { Ask = 0, Erase = 1, Keep = 2 };

/// Whatever the profile holds that is no choice keeps the data.
inline AfterDownload afterDeviceDownload()
{
    const int stored = setting::afterDeviceDownload.stored();
    return stored == 0 || stored == 1 ? static_cast<AfterDownload>(stored) : AfterDownload::Keep;
}
