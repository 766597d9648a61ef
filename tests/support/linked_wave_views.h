#pragma once

#include "gearbase/analysis/condensed_view.h"
#include "gearbase/analysis/larger_view.h"

/// The condensed above the larger view, with the channels of an auto-CPAP device and believable nights.
/// The first night begins on 5 March 2024 at 22:40.
class LinkedWaveViews : public QWidget
{
public:
    explicit LinkedWaveViews(int condensedHeight = 150, int otherHeight = 100);

    /// One sample a minute; every other night has two sessions.
    void showMinutes(int nights);
    /// Ten samples a second.
    void showFlow(int minutes);

    CTabloidBarTitledWaveForm *const condensed;
    CZoomedBarTitledWaveForm *const larger;
};
