#pragma once

#include "common/graphs/canvas/canvas.h"
#include "gearbase/data/download/device_settings.h"

class DeviceSession;

/// What the page of a session shows beside the session itself.
struct SessionCaption {
    QString title;
    quint16 language = 0;
    CPAP_PRESSURE_UNIT unit{};                      ///< of pressures in figures; charts keep cmH2O
    int lowestPressure = 40, highestPressure = 200; ///< of the device, in tenths of cmH2O
};

/// The whole page: title, figures and histograms above, the curves below.
void drawSession(Canvas &canvas, const CDoubleRect &area, const DeviceSession &session,
                 const SessionCaption &caption);
