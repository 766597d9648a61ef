#pragma once

#include "plugin/live/signals/frame_decoders.h"

#include <QRect>

class QPainter;

// The plots of the sampling page, which take one pixel for each sample from their left edge on. `area` is
// the page above its buttons.

/// The eight bytes that a device gives when it is asked for a sample.
using PolledChannels = std::array<std::uint8_t, 8>;

/// How many samples fit.
int polledPlotWidth(const QRect &area);
/// `visible`: a bit for each channel, the first in the lowest.
void paintPolledSamples(QPainter &painter, const QRect &area, const std::vector<PolledChannels> &samples,
                        std::uint8_t visible);

/// What is on show of a stream.
struct StreamPicture {
    struct Column {
        StreamFrame frame;
        int events = 0; ///< shownEvents()
        bool beginsBlock = false;
    };

    DeviceType type{};
    int framesPerSecond = 0;
    std::vector<Column> columns;
    std::optional<Column> newest; ///< outlasts a restart of the curves
};

/// What stands above and below the newest values, beside the plots.
struct StreamTexts {
    std::vector<QString> settings, recording;
};

/// How many frames fit.
int streamPlotWidth(const QRect &area);
/// Curves, event strips and the panel.
void paintStream(QPainter &painter, const QRect &area, const StreamPicture &picture,
                 const StreamTexts &texts);
