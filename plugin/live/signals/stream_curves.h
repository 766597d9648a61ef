#pragma once

#include "plugin/live/signals/frame_decoders.h"

#include <QColor>

#include <span>

/// How one signal of the stream is shown.
struct StreamCurve {
    enum class Area { Main, Oximetry, Effort }; ///< an auto-CPAP device has only the first

    int StreamFrame::*value;
    QColor colour;
    Area area;
    /// Its name and its value in that frame.
    QString (*label)(const StreamFrame &);
};

std::span<const StreamCurve> streamCurves(DeviceType type);
