#pragma once

#include "common/graphs/canvas/canvas.h"

class DeviceSession;

/// What the histograms and the curves of a session have in common.
namespace session_look
{

inline constexpr double pixel = pointsPerPixel;
inline constexpr double lineHeight = 14 * pixel;
inline const CColor ink(33, 46, 56), blue(0, 0, 255), red(255, 0, 0), orange(255, 128, 0),
    darkGreen(0, 128, 0), leakColour(200, 13, 134);

CTextBox font(const CColor &colour = ink, HAlign align = HAlign::Left);
/// Of the axes.
CTextBox numbersFont();

} // namespace session_look

// The minutes of a session: strips of events above panels of curves, with axes and legends on their right.

/// Nothing for less than two minutes.
void DrawAutoCurves(Canvas &canvas, const CDoubleRect &area, const DeviceSession &session);
void DrawBilevelCurves(Canvas &canvas, const CDoubleRect &area, const DeviceSession &session);
