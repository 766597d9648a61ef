#pragma once

#include "common/foundation/therapy/respiratory_event.h"

#include <cstdint>
#include <span>
#include <vector>

/// The times of two minutes and more with the mask off. All of such a time decides whether it is long enough;
/// the excluded zones, which are in order, only cut it into pieces.
/// `marks` hold the state as DeviceMarks reads it, 0 where it is unknown; `lost` is 1 where the recorder lost
/// the data. Origin and display channel are the caller's to set.
std::vector<Event> findMaskOff(std::span<const std::int32_t> marks, std::span<const std::uint8_t> lost,
                               int rate, const std::vector<Event> &zones);
