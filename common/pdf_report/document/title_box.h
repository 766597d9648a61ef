#pragma once

#include "common/graphs/canvas/canvas.h"

/// How far the text stands from the sides of its box.
inline constexpr double titleBoxInset = 4;

CColor titleBoxGrey();
/// The light blue of bars and frames in reports.
CColor reportAccent();
/// Its shade for text: a contrast above 4.5 : 1 on white and on the grey of a title box.
CColor reportAccentText();

/// A line and a half.
double GetHeightTitleBox(Canvas &canvas, const QString &text, const CTextBox &box);
/// The text in the middle of the height of a filled box.
void DrawTitleBox(Canvas &canvas, const QString &text, const CDoubleRect &area, CTextBox box,
                  const CColor &fill = titleBoxGrey());
