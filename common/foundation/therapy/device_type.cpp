#include "common/foundation/therapy/device_type.h"

#include <algorithm>
#include <array>

namespace
{

struct Model {
    char code;
    DeviceType type;
};

constexpr std::array models{
    Model{'"', DeviceType::T2400},       Model{'#', DeviceType::T2410},
    Model{'$', DeviceType::T2420},       Model{'%', DeviceType::T2430},
    Model{'&', DeviceType::T2440},       Model{'\'', DeviceType::T2450},
    Model{'(', DeviceType::T2460},       Model{')', DeviceType::T2470},
    Model{'*', DeviceType::T2480},       Model{'+', DeviceType::T2490},
    Model{'-', DeviceType::T2500},       Model{'.', DeviceType::T2510},
    Model{'/', DeviceType::T2520},       Model{'0', DeviceType::T2530},
    Model{'1', DeviceType::T2600},       Model{'2', DeviceType::T2610},
    Model{'3', DeviceType::Auto2700},    Model{'5', DeviceType::Bilevel2710},
    Model{'6', DeviceType::Bilevel2720}, Model{'7', DeviceType::Auto2730},
};

} // namespace

DeviceType DeviceTypeHWtoSW(DEVICE_TYPE_HARDWARE code)
{
    const auto model =
        std::ranges::find_if(models, [=](const Model &m) { return m.code == static_cast<int>(code); });
    return model == models.end() ? DeviceType::None : model->type;
}

DEVICE_TYPE_HARDWARE DeviceTypeSWtoHW(DeviceType type)
{
    const auto model = std::ranges::find(models, type, &Model::type);
    return static_cast<DEVICE_TYPE_HARDWARE>(model == models.end() ? static_cast<int>(type) : model->code);
}

Txt DeviceTypeToIDS(DeviceType type)
{
    switch (type) {
    case DeviceType::Auto2700:
        return Txt::Nuvo;
    case DeviceType::Bilevel2710:
        return Txt::NuvoPairoS;
    case DeviceType::Bilevel2720:
        return Txt::NuvoPairoST;
    case DeviceType::Auto2730:
        return Txt::NuvoC;
    default:
        return Txt::Unknown_2083;
    }
}
