#pragma once

#include "common/graphs/calendars/day_selection.h"
#include "common/graphs/calendars/night_indicators.h"
#include "common/graphs/calendars/night_layout.h"
#include "common/graphs/calendars/night_rows.h"

/// All that one drawing of the night calendar shows. The X range of the data is the colour scale.
struct NightScene {
    const ChartData &data;
    const NightRows &rows;
    const NightIndicators &indicators;
    const DaySelection &selection;
    NightLayout layout;
    ValueRange colorScale;
    CTextBox dates;
    quint16 language;
    /// On paper: blocks in greys, and lines in place of the bands of the hours.
    bool blackAndWhite;
};

/// Everything inside the frame, for the nights that the layout shows.
void drawNights(Canvas &canvas, const NightScene &scene);

/// The picture of the night's recording; oximetry comes before flow. Empty when it has none.
QString recordingPicture(const ChartData &data, int night);
