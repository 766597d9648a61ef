#pragma once

#include "common/graphs/canvas/text_layout.h"

#include <algorithm>

/// Keeps what is drawn on it. Every character is half its size wide and 1.2 times its size high, so that a
/// test can compute where things must stand.
class RecordingCanvas : public Canvas
{
public:
    enum class Kind { Clip, Lines, Polyline, Polygon, Rectangle, Ellipse, Gradient, Text, Symbol, Image };

    struct Ink {
        CColor pen = BASIC_COLOR::Black;
        bool hasPen = true;
        double penWidth = 0, dashOn = 0, dashOff = 0;
        CColor fill;
        Fill fillKind = Fill::None;
        Blend blend = Blend::Normal;
    };

    /// One drawing with the pen and fill of its moment; only the fields that its kind needs are set.
    struct Call {
        Kind kind;
        Ink ink;
        CDoubleRect area;
        std::vector<QPointF> points; // of lines: start and end, start and end ...
        QString text;                // or the name of a symbol
        CTextBox box;
        Fit fit = Fit::OneLine;
    };

    explicit RecordingCanvas(Medium medium = Medium::Screen) : m_medium(medium) {}

    std::vector<Call> calls;

    std::vector<Call> of(Kind kind) const
    {
        std::vector<Call> found;
        std::copy_if(calls.begin(), calls.end(), std::back_inserter(found),
                     [kind](const Call &call) { return call.kind == kind; });
        return found;
    }
    std::vector<QString> texts() const
    {
        std::vector<QString> found;
        for (const Call &call : of(Kind::Text))
            found.push_back(call.text);
        return found;
    }

    Medium medium() const override { return m_medium; }
    void save() override { m_saved.push_back(m_ink); }
    void restore() override
    {
        m_ink = m_saved.back();
        m_saved.pop_back();
    }
    void clip(const CDoubleRect &area, double) override { add(Kind::Clip).area = area; }
    void setPen(const CColor &color, double width, double dashOn, double dashOff) override
    {
        m_ink.pen = color;
        m_ink.hasPen = true;
        m_ink.penWidth = width;
        m_ink.dashOn = dashOn;
        m_ink.dashOff = dashOff;
    }
    void setNoPen() override { m_ink.hasPen = false; }
    void setFill(const CColor &color, Fill fill) override
    {
        m_ink.fill = color;
        m_ink.fillKind = fill;
    }
    void setBlend(Blend blend) override { m_ink.blend = blend; }
    void lines(const std::vector<QLineF> &lines) override
    {
        Call &call = add(Kind::Lines);
        for (const QLineF &line : lines)
            call.points.insert(call.points.end(), {line.p1(), line.p2()});
    }
    void polyline(const std::vector<QPointF> &points) override { add(Kind::Polyline).points = points; }
    void polygon(const std::vector<QPointF> &points) override { add(Kind::Polygon).points = points; }
    void rectangle(const CDoubleRect &area, double) override { add(Kind::Rectangle).area = area; }
    void ellipse(const CDoubleRect &area) override { add(Kind::Ellipse).area = area; }
    void gradient(const CDoubleRect &area, const CColor &top, const CColor &) override
    {
        Call &call = add(Kind::Gradient);
        call.area = area;
        call.ink.fill = top;
    }
    double text(const QString &text, const CDoubleRect &area, const CTextBox &box, Fit fit) override
    {
        Call &call = add(Kind::Text);
        call.text = text;
        call.area = area;
        call.box = box;
        call.fit = fit;
        return layOutText(text, area, box, fit, measure(box)).height();
    }
    QSizeF textSize(const QString &text, const CTextBox &box, double wrapWidth) override
    {
        return measureText(text, box, wrapWidth, measure(box));
    }
    void symbol(const QString &icon, const CDoubleRect &area) override
    {
        Call &call = add(Kind::Symbol);
        call.text = icon;
        call.area = area;
    }
    void image(const QImage &, const CDoubleRect &area) override { add(Kind::Image).area = area; }

    static FontMeasure measure(const CTextBox &box)
    {
        const double size = box.GetFontSize();
        return {size, size * 0.2,
                [size](const QString &text) { return static_cast<double>(text.size()) * size / 2; }};
    }

private:
    Call &add(Kind kind)
    {
        calls.push_back({kind, m_ink, {}, {}, {}, {}, Fit::OneLine});
        return calls.back();
    }

    Medium m_medium;
    Ink m_ink;
    std::vector<Ink> m_saved;
};
