#include "common/graphs/waveforms/wave_surface.h"

#include "common/graphs/canvas/hatching.h"

#include <algorithm>

WaveSurface::WaveSurface(Canvas &canvas, QString fontFace)
    : m_canvas(canvas), m_face(std::move(fontFace)), m_scale(style().pointsPerUnit)
{
    m_canvas.save();
}

WaveSurface::~WaveSurface()
{
    m_canvas.restore();
}

const WaveStyle &WaveSurface::style() const
{
    static const WaveStyle screen{.pointsPerUnit = pointsPerPixel,
                                  .columnWidth = 1,
                                  .lineWidth = 1,
                                  .twinWidth = 1,
                                  .eventWidth = 3,
                                  .legendFont = 8,
                                  .valueFont = 9,
                                  .timeFont = 8,
                                  .codeFont = 8,
                                  .smallestLegendFont = 8,
                                  .frame = {128, 143, 153},
                                  .grid = {220, 224, 227},
                                  .tick = {128, 143, 153},
                                  .jump = {255, 0, 0},
                                  .mask = {160, 160, 160}};
    static const WaveStyle paper{.pointsPerUnit = 1,
                                 .columnWidth = 0.25,
                                 .lineWidth = 0.5,
                                 .twinWidth = 1.5,
                                 .eventWidth = 0.5,
                                 .legendFont = 8,
                                 .valueFont = 8,
                                 .timeFont = 7,
                                 .codeFont = 6,
                                 .smallestLegendFont = 5,
                                 .frame = BASIC_COLOR::Black,
                                 .grid = BASIC_COLOR::LightGrey,
                                 .tick = BASIC_COLOR::LightGrey,
                                 .jump = {77, 77, 77},
                                 .mask = {75, 75, 75}};
    return isPaper() ? paper : screen;
}

CDoubleRect WaveSurface::inPoints(const CDoubleRect &area) const
{
    return {area.left * m_scale, area.top * m_scale, area.right * m_scale, area.bottom * m_scale};
}

CTextBox WaveSurface::font(double size, const CColor &color, HAlign align) const
{
    return {m_face, size, color, align, VAlign::Centre};
}

QSizeF WaveSurface::size(const QString &text, const CTextBox &font)
{
    return m_canvas.textSize(text, font) / m_scale;
}

void WaveSurface::text(const QString &text, const CDoubleRect &area, const CTextBox &font)
{
    // An area without height keeps the canvas from wrapping.
    const double middle = (area.top + area.bottom) / 2;
    if (!text.isEmpty())
        m_canvas.text(text, inPoints({area.left, middle, area.right, middle}), font, Fit::Overflow);
}

void WaveSurface::symbol(const QString &icon, const CDoubleRect &area)
{
    m_canvas.symbol(icon, inPoints(area));
}

void WaveSurface::fill(const CDoubleRect &area, const CColor &color)
{
    m_canvas.setNoPen();
    m_canvas.setFill(color);
    m_canvas.rectangle(inPoints(area));
}

void WaveSurface::tint(const CDoubleRect &area, const CColor &color)
{
    m_canvas.setBlend(Blend::Multiply);
    fill(area, color);
    m_canvas.setBlend(Blend::Normal);
}

void WaveSurface::hatch(const CDoubleRect &area, const CColor &color)
{
    // Cut here, not by a clip: the areas are tall and narrow, so that nearly all of each line lies outside.
    const CDoubleRect box = inPoints(area);
    std::vector<QLineF> lines = hatching(box, Fill::HatchedUp);
    for (QLineF &line : lines) {
        const double before = std::max(0.0, box.left - line.x1()),
                     behind = std::max(0.0, line.x2() - box.right);
        line.setLine(line.x1() + before, line.y1() - before, line.x2() - behind, line.y2() + behind);
    }
    m_canvas.setPen(color);
    m_canvas.lines(lines);
}

void WaveSurface::frame(const CDoubleRect &area, const CColor &color)
{
    rules({{area.left, area.top, area.right, area.top},
           {area.left, area.bottom, area.right, area.bottom},
           {area.left, area.top, area.left, area.bottom},
           {area.right, area.top, area.right, area.bottom}},
          color);
}

void WaveSurface::stroke(std::vector<QLineF> lines)
{
    for (QLineF &line : lines)
        line = {line.p1() * m_scale, line.p2() * m_scale};
    if (!lines.empty())
        m_canvas.lines(lines);
}

void WaveSurface::rules(const std::vector<QLineF> &lines, const CColor &color)
{
    if (isPaper()) {
        m_canvas.setPen(color, style().lineWidth);
        stroke(lines);
        return;
    }
    // As rectangles they take a fifth of the time.
    m_canvas.setNoPen();
    m_canvas.setFill(color);
    for (const QLineF &line : lines)
        m_canvas.rectangle(inPoints({std::round(line.x1()), std::round(line.y1()), std::round(line.x2()) + 1,
                                     std::round(line.y2()) + 1}));
}

void WaveSurface::dashes(std::vector<QLineF> lines, const CColor &color, double width)
{
    const double dash = isPaper() ? 2 : 3;
    m_canvas.setPen(color, width * m_scale, dash, dash);
    stroke(std::move(lines));
}

void WaveSurface::polyline(std::vector<QPointF> points, const CColor &color, double width)
{
    for (QPointF &point : points)
        point *= m_scale;
    m_canvas.setPen(color, width * m_scale);
    m_canvas.polyline(points);
}

void WaveSurface::envelope(std::vector<EnvelopeColumn> columns, const CColor &color, double width)
{
    for (EnvelopeColumn &column : columns)
        column = {column.x * m_scale, column.top * m_scale, column.bottom * m_scale};
    m_canvas.setPen(color, width * m_scale);
    m_canvas.envelope(columns, style().columnWidth * m_scale);
}
