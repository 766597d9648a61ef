#pragma once

#include "common/foundation/therapy/device_type.h"

#include <QCommandLineParser>

#include <cstdio>
#include <optional>

/// What the programs with a simulated device let their user choose of it.
struct DeviceOptions {
    const QCommandLineOption type{"type", "2700 or 2730 (auto-CPAP), 2710 or 2720 (bilevel).", "model",
                                  "2700"};
    const QCommandLineOption running{"running", "Somebody sleeps at the device: a session is in progress."};

    /// Nothing for a model that does not exist, of which the user is told.
    std::optional<DeviceType> model(const QCommandLineParser &parser) const
    {
        const auto model = static_cast<DeviceType>(parser.value(type).toInt());
        if (isAutoCpap(model) || isBilevel(model))
            return model;
        std::fprintf(stderr, "Unknown model: %s\n", qPrintable(parser.value(type)));
        return std::nullopt;
    }
};
