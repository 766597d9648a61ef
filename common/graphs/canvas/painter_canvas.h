#pragma once

#include "common/graphs/canvas/canvas.h"
#include "common/graphs/canvas/text_layout.h"

#include <QFont>

class QPainter;
class QPainterPath;

/// The canvas on a screen. Coordinates are rounded to device pixels, so that neighbouring bars meet; the
/// painter itself is not scaled, so that fonts stay sharp. A line at x covers the pixel that begins at x.
class PainterCanvas : public Canvas
{
public:
    /// The origin is in the painter's own pixels. The painter gets its state back in the end.
    explicit PainterCanvas(QPainter &painter, QPointF origin = {});
    ~PainterCanvas() override;
    PainterCanvas(const PainterCanvas &) = delete;
    PainterCanvas &operator=(const PainterCanvas &) = delete;

    Medium medium() const override { return Medium::Screen; }
    void save() override;
    void restore() override;
    void clip(const CDoubleRect &area, double radius = 0) override;
    void setPen(const CColor &color, double width = 0, double dashOn = 0, double dashOff = 0) override;
    void setNoPen() override;
    void setFill(const CColor &color, Fill fill = Fill::Solid) override;
    void setBlend(Blend blend) override;
    void lines(const std::vector<QLineF> &lines) override;
    void polyline(const std::vector<QPointF> &points) override;
    void envelope(std::span<const EnvelopeColumn> columns, double width) override;
    void polygon(const std::vector<QPointF> &points) override;
    void rectangle(const CDoubleRect &area, double radius = 0) override;
    void ellipse(const CDoubleRect &area) override;
    void gradient(const CDoubleRect &area, const CColor &top, const CColor &bottom) override;
    double text(const QString &text, const CDoubleRect &area, const CTextBox &box,
                Fit fit = Fit::OneLine) override;
    QSizeF textSize(const QString &text, const CTextBox &box, double wrapWidth = 0) override;
    void symbol(const QString &icon, const CDoubleRect &area) override;
    void image(const QImage &image, const CDoubleRect &area) override;

    /// Points to the painter's pixels.
    QPointF pixel(const QPointF &point) const;
    QRectF pixels(const CDoubleRect &area) const;

private:
    struct Ink {
        Fill fill = Fill::None;
        QColor color;
        double penOffset = 0;
    };

    QPointF scaled(const QPointF &point) const { return {point.x() * m_scaleX, point.y() * m_scaleY}; }
    void paint(const QPainterPath &shape, const CDoubleRect &bounds);
    QFont font(const CTextBox &box) const;
    FontMeasure measure(const QFont &font) const;

    QPainter &m_painter;
    QPointF m_origin;
    double m_scaleX, m_scaleY, m_ratio;
    Ink m_ink;
    std::vector<Ink> m_saved;
};
