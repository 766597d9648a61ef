#pragma once

#include "common/graphs/canvas/canvas.h"

/// What differs between waveforms on the screen and on paper. Lengths in the medium's units, fonts in points.
struct WaveStyle {
    double pointsPerUnit;
    double columnWidth, lineWidth, twinWidth, eventWidth;
    double legendFont, valueFont, timeFont, codeFont;
    double smallestLegendFont; ///< numbers that are too close shrink to this; then some are left out
    CColor frame, grid, tick, jump, mask;
};

/// A canvas in the units of a waveform layout: pixels on the screen, points on paper.
/// It leaves the canvas's pen and fill as it found them.
class WaveSurface
{
public:
    WaveSurface(Canvas &canvas, QString fontFace);
    ~WaveSurface();
    WaveSurface(const WaveSurface &) = delete;
    WaveSurface &operator=(const WaveSurface &) = delete;

    bool isPaper() const { return m_canvas.medium() == Medium::Paper; }
    const WaveStyle &style() const;

    CTextBox font(double size, const CColor &color = BASIC_COLOR::Black, HAlign align = HAlign::Centre) const;
    QSizeF size(const QString &text, const CTextBox &font);
    /// One line, centred in the height, never shortened.
    void text(const QString &text, const CDoubleRect &area, const CTextBox &font);
    void symbol(const QString &icon, const CDoubleRect &area);

    void fill(const CDoubleRect &area, const CColor &color);
    /// A fill through which what lies below shows.
    void tint(const CDoubleRect &area, const CColor &color);
    void hatch(const CDoubleRect &area, const CColor &color);
    void frame(const CDoubleRect &area, const CColor &color);
    /// Level and upright lines, each from its left or upper end.
    void rules(const std::vector<QLineF> &lines, const CColor &color);
    void dashes(std::vector<QLineF> lines, const CColor &color, double width);
    void polyline(std::vector<QPointF> points, const CColor &color, double width);
    void envelope(std::vector<EnvelopeColumn> columns, const CColor &color, double width);

private:
    CDoubleRect inPoints(const CDoubleRect &area) const;
    void stroke(std::vector<QLineF> lines);

    Canvas &m_canvas;
    QString m_face;
    double m_scale;
};
