#pragma once

#include "common/foundation/texts/texts.h"

#include <cstdint>

/// The model number by which this program knows a device. 2700 and 2730 are the auto-CPAP models,
/// 2710 and 2720 the bilevel ones; the older codes are only recognised.
enum class DeviceType : std::int32_t {
    None = -1,
    T2400 = 2400,
    T2410 = 2410,
    T2420 = 2420,
    T2430 = 2430,
    T2440 = 2440,
    T2450 = 2450,
    T2460 = 2460,
    T2470 = 2470,
    T2480 = 2480,
    T2490 = 2490,
    T2500 = 2500,
    T2510 = 2510,
    T2520 = 2520,
    T2530 = 2530,
    T2600 = 2600,
    T2610 = 2610,
    Auto2700 = 2700,
    Bilevel2710 = 2710,
    Bilevel2720 = 2720,
    Auto2730 = 2730
};

/// The code byte with which a device names its model.
enum class DEVICE_TYPE_HARDWARE : std::int32_t { None = -1 };

constexpr bool isBilevel(DeviceType type)
{
    return type == DeviceType::Bilevel2710 || type == DeviceType::Bilevel2720;
}
constexpr bool isAutoCpap(DeviceType type)
{
    return type == DeviceType::Auto2700 || type == DeviceType::Auto2730;
}

DeviceType DeviceTypeHWtoSW(DEVICE_TYPE_HARDWARE code);
/// A type without a code is returned unchanged.
DEVICE_TYPE_HARDWARE DeviceTypeSWtoHW(DeviceType type);
/// The model's name as shown to the user.
Txt DeviceTypeToIDS(DeviceType type);
