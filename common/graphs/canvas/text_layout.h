#pragma once

#include "common/graphs/canvas/canvas.h"

#include <QStringList>

#include <functional>

/// What a font measures at its size, in points.
struct FontMeasure {
    double ascent = 0, descent = 0;
    std::function<double(const QString &)> width;
};

/// Where the pieces of a text stand, by the same rules on every medium.
/// Their base lines are counted from `centre`, around which the whole is turned clockwise by `angle` degrees.
struct TextLayout {
    struct Piece {
        QString text;
        QPointF baseline;
    };
    std::vector<Piece> pieces;
    QPointF centre;
    double angle = 0;
    /// Around the pieces, counted from `centre`, too.
    QRectF extent;

    double height() const { return extent.height(); }
};

TextLayout layOutText(const QString &text, const CDoubleRect &area, const CTextBox &box, Fit fit,
                      const FontMeasure &font);
/// The size of the text; wrapped when a width is given.
QSizeF measureText(const QString &text, const CTextBox &box, double wrapWidth, const FontMeasure &font);
/// The lines into which the canvas would wrap the text, for one that goes on over pages.
QStringList wrappedLines(Canvas &canvas, const QString &text, const CTextBox &box, double width);
