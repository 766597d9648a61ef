#include "common/graphs/canvas/painter_canvas.h"

#include "common/controls/style/icons.h"
#include "common/controls/style/look.h"
#include "common/graphs/canvas/hatching.h"

#include <QFontMetricsF>
#include <QPainter>
#include <QPainterPath>

#include <algorithm>
#include <cmath>

namespace
{

constexpr std::size_t longCurve = 16; // points

QColor color(const CColor &value)
{
    return QColor(value.rgb());
}

} // namespace

PainterCanvas::PainterCanvas(QPainter &painter, QPointF origin)
    : m_painter(painter), m_origin(origin), m_scaleX(painter.device()->logicalDpiX() / 72.0),
      m_scaleY(painter.device()->logicalDpiY() / 72.0), m_ratio(painter.device()->devicePixelRatio())
{
    m_painter.save();
    m_painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    m_painter.setBrush(Qt::NoBrush);
    setPen(BASIC_COLOR::Black);
}

PainterCanvas::~PainterCanvas()
{
    m_painter.restore();
}

QPointF PainterCanvas::pixel(const QPointF &point) const
{
    const auto toDevice = [this](double value) { return std::round(value * m_ratio) / m_ratio; };
    return {toDevice(m_origin.x() + point.x() * m_scaleX), toDevice(m_origin.y() + point.y() * m_scaleY)};
}

QRectF PainterCanvas::pixels(const CDoubleRect &area) const
{
    const QRectF rect = area.toRectF();
    return {pixel(rect.topLeft()), pixel(rect.bottomRight())};
}

void PainterCanvas::save()
{
    m_painter.save();
    m_saved.push_back(m_ink);
}

void PainterCanvas::restore()
{
    if (m_saved.empty())
        return;
    m_painter.restore();
    m_ink = m_saved.back();
    m_saved.pop_back();
}

void PainterCanvas::clip(const CDoubleRect &area, double radius)
{
    QPainterPath path;
    path.addRoundedRect(pixels(area), radius * m_scaleX, radius * m_scaleY);
    if (radius > 0)
        m_painter.setClipPath(path, Qt::IntersectClip);
    else
        m_painter.setClipRect(pixels(area), Qt::IntersectClip);
}

void PainterCanvas::setPen(const CColor &value, double width, double dashOn, double dashOff)
{
    const double devicePixels = std::max(1.0, std::round(width * m_scaleX * m_ratio));
    QPen pen(color(value), devicePixels / m_ratio, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin);
    if (dashOn > 0 && dashOff > 0) {
        pen.setDashPattern({dashOn * m_scaleX / pen.widthF(), dashOff * m_scaleX / pen.widthF()});
        pen.setCapStyle(Qt::FlatCap);
    }
    m_painter.setPen(pen);
    // A line with an odd number of pixels is sharp when it runs through their middle.
    m_ink.penOffset = std::fmod(devicePixels, 2) == 1 ? 0.5 / m_ratio : 0;
}

void PainterCanvas::setNoPen()
{
    m_painter.setPen(Qt::NoPen);
}

void PainterCanvas::setFill(const CColor &value, Fill fill)
{
    m_ink.fill = fill;
    m_ink.color = color(value);
}

void PainterCanvas::setBlend(Blend blend)
{
    m_painter.setCompositionMode(blend == Blend::Multiply ? QPainter::CompositionMode_Multiply
                                                          : QPainter::CompositionMode_SourceOver);
}

void PainterCanvas::lines(const std::vector<QLineF> &lines)
{
    const QPointF offset(m_ink.penOffset, m_ink.penOffset);
    QList<QLineF> moved;
    moved.reserve(static_cast<qsizetype>(lines.size()));
    for (const QLineF &line : lines)
        moved.emplace_back(pixel(line.p1()) + offset, pixel(line.p2()) + offset);
    m_painter.drawLines(moved);
}

void PainterCanvas::polyline(const std::vector<QPointF> &points)
{
    // Level and upright pieces lie on whole pixels; all others keep their slope, else a curve gets bumps.
    const auto shares = [&](std::size_t i, double (QPointF::*coordinate)() const) {
        const double value = (points[i].*coordinate)();
        return (i > 0 && (points[i - 1].*coordinate)() == value) ||
               (i + 1 < points.size() && (points[i + 1].*coordinate)() == value);
    };
    QPolygonF moved;
    moved.reserve(static_cast<qsizetype>(points.size()));
    for (std::size_t i = 0; i < points.size(); ++i) {
        const QPointF whole = pixel(points[i]), exact = m_origin + scaled(points[i]);
        moved << QPointF(shares(i, &QPointF::x) ? whole.x() : exact.x(),
                         shares(i, &QPointF::y) ? whole.y() : exact.y()) +
                     QPointF(m_ink.penOffset, m_ink.penOffset);
    }
    const QPen pen = m_painter.pen();
    const bool twoPixelsWide = m_ratio > 1 && std::lround(pen.widthF() * m_ratio) == 2;
    if (!twoPixelsWide || pen.style() != Qt::SolidLine || points.size() < longCurve) {
        m_painter.drawPolyline(moved);
        return;
    }
    // A fine screen: two hairlines side by side take a twentieth of the time of the outline of one wider
    // line.
    const QPointF aside(0.5 / m_ratio, 0.5 / m_ratio);
    m_painter.setPen(QPen(pen.color(), 0));
    m_painter.drawPolyline(moved.translated(-aside));
    m_painter.drawPolyline(moved.translated(aside));
    m_painter.setPen(pen);
}

void PainterCanvas::envelope(std::span<const EnvelopeColumn> columns, double width)
{
    // Upright bars on whole device pixels take a tenth of the time of a line through the same points.
    const QPen pen = m_painter.pen();
    if (columns.empty() || pen.style() == Qt::NoPen)
        return;
    const QColor ink = pen.color();
    const double thickness = pen.widthF();
    m_painter.setRenderHint(QPainter::Antialiasing, false);
    QRectF bar;
    const EnvelopeColumn *before = &columns.front();
    for (const EnvelopeColumn &column : columns) {
        const QPointF from = pixel({column.x, std::min(column.top, before->bottom)});
        const QPointF to = pixel({column.x + width, std::max(column.bottom, before->top)});
        const QRectF next(from, QPointF(std::max(to.x(), from.x() + 1 / m_ratio), to.y() + thickness));
        if (next.top() == bar.top() && next.height() == bar.height()) {
            bar.setRight(next.right());
        } else {
            m_painter.fillRect(bar, ink);
            bar = next;
        }
        before = &column;
    }
    m_painter.fillRect(bar, ink);
    m_painter.setRenderHint(QPainter::Antialiasing);
}

void PainterCanvas::polygon(const std::vector<QPointF> &points)
{
    QPolygonF moved;
    for (const QPointF &point : points)
        moved << pixel(point);
    QPainterPath path;
    path.addPolygon(moved);
    path.closeSubpath();
    QPolygonF bounds(QList<QPointF>(points.begin(), points.end()));
    paint(path, CDoubleRect(bounds.boundingRect()));
}

void PainterCanvas::rectangle(const CDoubleRect &area, double radius)
{
    const QRectF rect = pixels(area);
    if (radius <= 0 && m_ink.fill == Fill::Solid && m_painter.pen().style() == Qt::NoPen) {
        m_painter.fillRect(rect, m_ink.color);
        return;
    }
    QPainterPath path;
    if (radius > 0)
        path.addRoundedRect(rect, radius * m_scaleX, radius * m_scaleY);
    else
        path.addRect(rect);
    paint(path, area);
}

void PainterCanvas::ellipse(const CDoubleRect &area)
{
    QPainterPath path;
    path.addEllipse(pixels(area));
    paint(path, area);
}

void PainterCanvas::paint(const QPainterPath &shape, const CDoubleRect &bounds)
{
    if (m_ink.fill == Fill::Solid) {
        m_painter.fillPath(shape, m_ink.color);
    } else if (m_ink.fill != Fill::None) {
        save();
        m_painter.setClipPath(shape, Qt::IntersectClip);
        m_painter.setPen(QPen(m_ink.color, 1 / m_ratio));
        m_ink.penOffset = 0.5 / m_ratio;
        lines(hatching(bounds, m_ink.fill));
        restore();
    }
    if (m_painter.pen().style() != Qt::NoPen)
        m_painter.strokePath(shape.translated(m_ink.penOffset, m_ink.penOffset), m_painter.pen());
}

void PainterCanvas::gradient(const CDoubleRect &area, const CColor &top, const CColor &bottom)
{
    const QRectF rect = pixels(area);
    QLinearGradient blend(rect.topLeft(), rect.bottomLeft());
    blend.setColorAt(0, color(top));
    blend.setColorAt(1, color(bottom));
    m_painter.fillRect(rect, blend);
}

QFont PainterCanvas::font(const CTextBox &box) const
{
    // Whole points, as on every screen; paper has its own sizes.
    QFont font(look::fontFamily(box.GetFont()).name);
    font.setPixelSize(std::max(1, static_cast<int>(std::lround(std::floor(box.GetFontSize()) * m_scaleY))));
    font.setBold(box.isBold());
    font.setItalic(box.isItalic());
    return font;
}

FontMeasure PainterCanvas::measure(const QFont &font) const
{
    const QFontMetricsF metrics(font, m_painter.device());
    return {
        metrics.ascent() / m_scaleY, metrics.descent() / m_scaleY,
        [metrics, scale = m_scaleX](const QString &text) { return metrics.horizontalAdvance(text) / scale; }};
}

double PainterCanvas::text(const QString &text, const CDoubleRect &area, const CTextBox &box, Fit fit)
{
    if (text.isEmpty())
        return 0;
    const QFont face = font(box);
    const TextLayout layout = layOutText(text, area, box, fit, measure(face));
    m_painter.save();
    if (box.hasBkColor() && !box.GetHighLight())
        m_painter.fillRect(pixels(area), color(box.GetBkColor()));
    m_painter.translate(pixel(layout.centre));
    m_painter.rotate(layout.angle);
    if (box.hasBkColor() && box.GetHighLight())
        m_painter.fillRect(QRectF(scaled(layout.extent.topLeft()), scaled(layout.extent.bottomRight())),
                           color(box.GetBkColor()));
    m_painter.setFont(face);
    m_painter.setPen(color(box.GetFontColor()));
    for (const auto &piece : layout.pieces) {
        QPointF baseline = scaled(piece.baseline);
        baseline.setY(std::round(baseline.y() * m_ratio) / m_ratio);
        m_painter.drawText(baseline, piece.text);
    }
    m_painter.restore();
    return layout.height();
}

QSizeF PainterCanvas::textSize(const QString &text, const CTextBox &box, double wrapWidth)
{
    return measureText(text, box, wrapWidth, measure(font(box)));
}

void PainterCanvas::symbol(const QString &name, const CDoubleRect &area)
{
    icon(name).paint(&m_painter, pixels(area).toAlignedRect());
}

void PainterCanvas::image(const QImage &image, const CDoubleRect &area)
{
    m_painter.drawImage(pixels(area), image);
}
