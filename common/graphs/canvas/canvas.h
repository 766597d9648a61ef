#pragma once

#include "common/graphs/canvas/color.h"
#include "common/graphs/canvas/double_rect.h"
#include "common/graphs/canvas/text_box.h"

#include <QImage>
#include <QLineF>
#include <QPointF>
#include <QSizeF>
#include <QString>

#include <span>
#include <vector>

enum class Medium { Screen, Paper };
enum class Fill { None, Solid, HatchedUp, HatchedDown };
enum class Blend { Normal, Multiply };
/// A text that is too long: ellipsis; leave out lines, never the first; draw them all the same.
enum class Fit { OneLine, Wrap, Overflow };

inline constexpr double pointsPerPixel = 0.75;

/// What a dense curve covers in one column.
struct EnvelopeColumn {
    double x, top, bottom;
};

/// What charts and reports draw on, so that one piece of code serves the screen and the PDF page.
/// Points (1/72 inch), y down, origin at the top left of the page or widget.
/// Each call paints its shape completely, with the pen and the fill of the moment.
class Canvas
{
public:
    virtual ~Canvas() = default;
    virtual Medium medium() const = 0;

    /// Clip, pen, fill and blend; restore() brings them back.
    virtual void save() = 0;
    virtual void restore() = 0;
    /// Narrows the present clip.
    virtual void clip(const CDoubleRect &area, double radius = 0) = 0;
    /// Width 0 is the thinnest line.
    virtual void setPen(const CColor &color, double width = 0, double dashOn = 0, double dashOff = 0) = 0;
    virtual void setNoPen() = 0;
    virtual void setFill(const CColor &color, Fill fill = Fill::Solid) = 0;
    virtual void setBlend(Blend blend) = 0;

    virtual void lines(const std::vector<QLineF> &lines) = 0;
    virtual void polyline(const std::vector<QPointF> &points) = 0;
    /// A curve with several samples in each column: one unbroken run of columns of that width, in the pen's
    /// colour.
    virtual void envelope(std::span<const EnvelopeColumn> columns, double width);
    virtual void polygon(const std::vector<QPointF> &points) = 0;
    virtual void rectangle(const CDoubleRect &area, double radius = 0) = 0;
    virtual void ellipse(const CDoubleRect &area) = 0;
    virtual void gradient(const CDoubleRect &area, const CColor &top, const CColor &bottom) = 0;

    /// Returns the height used.
    virtual double text(const QString &text, const CDoubleRect &area, const CTextBox &box,
                        Fit fit = Fit::OneLine) = 0;
    /// With a width, the size of the wrapped text.
    virtual QSizeF textSize(const QString &text, const CTextBox &box, double wrapWidth = 0) = 0;
    /// A picture of resources/icons, by its name.
    virtual void symbol(const QString &icon, const CDoubleRect &area) = 0;
    /// A photo, logo or screen copy.
    virtual void image(const QImage &image, const CDoubleRect &area) = 0;
};
