#include "common/graphs/charts/axis_drawing.h"

#include <algorithm>

namespace
{

const CColor axisColor = BASIC_COLOR::DarkGrey;

QSizeF plainArrow(const ChartLayout &layout)
{
    return {3, layout.onScreen() ? 4.0 : 2.0};
}

CTextBox aligned(CTextBox box, HAlign h, VAlign v)
{
    box.SetHAlign(h);
    box.SetVAlign(v);
    return box;
}

void drawValueCaption(Canvas &canvas, const ChartData &data, const ChartLayout &layout, const QPointF &tip)
{
    if (data.y.caption.isEmpty())
        return;
    CTextBox box = aligned(data.y.labels, HAlign::Left, VAlign::Centre);
    box.SetFontStyle(data.captionStyle);
    const double top = std::max(tip.y() - 1 - lineHeight(box), layout.area.top + 1);
    canvas.text(data.y.caption, {tip.x() - 10, top, layout.area.right - framePadding, top + lineHeight(box)},
                box);
}

/// On a limited axis the two ends name their neighbours: "<5" and ">35".
std::vector<QString> classLabels(const std::vector<double> &values, const ValueRange &range, bool limited)
{
    std::vector<QString> labels;
    for (const double value : values)
        labels.push_back(valueLabel(range.format, value));
    if (limited && !labels.empty()) {
        labels.back() = '>' + valueLabel(range.format, values.back() - range.step);
        labels.front() = '<' + valueLabel(range.format, values.front() + range.step);
    }
    return labels;
}

void drawClassGraduations(Canvas &canvas, const ChartData &data, const ChartLayout &layout)
{
    const ValueRange &range = layout.ranges.x;
    const std::vector<double> values = graduations(range.min, range.max, range.step);
    const std::vector<QString> labels = classLabels(values, range, data.xLimited);
    CTextBox box = aligned(data.x.labels, HAlign::Centre, VAlign::Top);
    double width = 0;
    for (const QString &label : labels)
        width = std::max(width, canvas.textSize(label, box).width() + 1);

    const double y = layout.plot.bottom, halfBar = data.curves.haveBars() ? layout.slotWidth() / 2 : 0;
    double freeFrom = layout.area.left;
    std::vector<QLineF> ticks;
    for (std::size_t i = 0; i < values.size(); ++i) {
        const double x = layout.x(values[i]);
        const bool last = i + 1 == values.size(), limit = data.xLimited && (i == 0 || last);
        const bool besideLimit =
            data.xLimited && (i + 2 == values.size() || x + width > layout.x(values.back()));
        const bool labelled = limit || (!besideLimit && x - width / 2 >= freeFrom);
        if (labelled) {
            box.SetFontColor(limit ? data.xLimitsColor : data.x.labels.GetFontColor());
            canvas.text(labels[i], {x - width / 2, y + 2, x + width / 2, y + 2 + box.GetFontSize()}, box,
                        Fit::Overflow);
            freeFrom = x + width / 2;
        }
        const double tick = labelled ? 1 : 0.5;
        ticks.emplace_back(x - halfBar, y + tick, x - halfBar, y - tick);
        if (last && halfBar > 0)
            ticks.emplace_back(x + halfBar, y + tick, x + halfBar, y - tick);
    }
    canvas.lines(ticks);
}

void drawClassAxis(Canvas &canvas, const ChartData &data, const ChartLayout &layout)
{
    const CDoubleRect &plot = layout.plot;
    const double end = plot.right + (data.xLimited ? 0 : 0.05 * plot.Width());
    canvas.save();
    useAxisInk(canvas, 0.5);
    canvas.lines({{plot.left, plot.bottom, end, plot.bottom}});
    if (!data.xLimited)
        drawArrowToRight(canvas, {end, plot.bottom}, plainArrow(layout));
    drawClassGraduations(canvas, data, layout);
    canvas.restore();

    const TXT_FONT_STYLE style = layout.onScreen() ? data.captionStyle : TXT_FONT_STYLE::Bold;
    if (!layout.xCaptionUnderAxis) {
        drawCaptionBesideAxis(canvas, data, layout, end + (data.xLimited ? 8 : 3), style);
    } else if (!data.x.caption.isEmpty()) {
        CTextBox box = aligned(data.x.labels, HAlign::Centre, VAlign::Bottom);
        box.SetFontStyle(style);
        const double bottom = layout.area.bottom - 2;
        canvas.text(data.x.caption, {plot.left, bottom - lineHeight(box), plot.right, bottom}, box,
                    Fit::Overflow);
    }
}

} // namespace

void useAxisInk(Canvas &canvas, double widthOnPaper)
{
    canvas.setPen(axisColor, canvas.medium() == Medium::Screen ? 0 : widthOnPaper);
    canvas.setFill(axisColor);
}

void drawGridLines(Canvas &canvas, const std::vector<QLineF> &lines, double width, double dashOn,
                   double dashOff)
{
    // A screen shows a hair line a whole pixel wide, also that of a PDF page: pale, it leaves the curves in
    // front.
    const bool hair = width < pointsPerPixel;
    const CColor pale = canvas.medium() == Medium::Screen ? CColor(220, 224, 227) : CColor(160, 160, 160);
    canvas.save();
    canvas.setBlend(hair ? Blend::Multiply : Blend::Normal);
    canvas.setPen(hair ? pale : axisColor, width, dashOn, dashOff);
    canvas.lines(lines);
    canvas.restore();
}

void drawArrowToRight(Canvas &canvas, const QPointF &tip, const QSizeF &size)
{
    const double x = tip.x() - size.width(), half = size.height() / 2;
    canvas.polygon({tip, {x, tip.y() + half}, {x, tip.y() - half}});
}

void drawCaptionBesideAxis(Canvas &canvas, const ChartData &data, const ChartLayout &layout, double left,
                           TXT_FONT_STYLE style)
{
    const double right = layout.area.right - framePadding;
    if (data.x.caption.isEmpty() || right <= left)
        return;
    CTextBox box = aligned(data.x.labels, HAlign::Left, VAlign::Centre);
    box.SetFontStyle(style);
    const double half = canvas.textSize(data.x.caption, box, right - left).height() / 2 + 0.5;
    canvas.text(data.x.caption, {left, layout.plot.bottom - half, right, layout.plot.bottom + half}, box,
                Fit::Overflow);
}

void drawValueAxis(Canvas &canvas, const ChartData &data, const ChartLayout &layout, const ValueAxis &axis)
{
    const ValueRange &range = layout.ranges.y;
    const CTextBox box = aligned(data.y.labels, HAlign::Right, VAlign::Centre);
    const double size = box.GetFontSize(), x = axis.x;
    const double height = layout.onScreen() ? std::max(size, canvas.textSize("0", box).height()) : size;
    const QPointF tip(x, layout.plot.top - axis.overshoot);

    std::vector<QLineF> ticks{{tip, QPointF(x, layout.plot.bottom)}}, across;
    double freeUpTo = layout.area.bottom;
    for (const double value : graduations(range.min, range.max, range.step * axis.stride)) {
        const double y = layout.y(value);
        if (y + height / 2 < freeUpTo) {
            freeUpTo = y - height / 2;
            canvas.text(valueLabel(range.format, value), {layout.area.left, freeUpTo, x - 4, y + height / 2},
                        box, Fit::Overflow);
            ticks.emplace_back(x + 1, y, x - 1, y);
            if (axis.linesTo)
                across.emplace_back(x + 1, y, *axis.linesTo, y);
        } else if (!layout.onScreen()) {
            ticks.emplace_back(x + 0.5, y, x - 0.5, y);
        }
    }
    if (!across.empty())
        drawGridLines(canvas, across, data.gridWidth, data.gridDashOn, data.gridDashOff);

    canvas.save();
    useAxisInk(canvas, axis.linesTo ? 0.25 : 0.5);
    canvas.lines(ticks);
    const double base = tip.y() + axis.arrow.width(), half = axis.arrow.height() / 2;
    canvas.polygon({tip, {x + half, base}, {x - half, base}});
    canvas.restore();
    drawValueCaption(canvas, data, layout, tip);
}

void drawPlainAxes(Canvas &canvas, const ChartData &data, const ChartLayout &layout)
{
    if (data.x.drawn)
        drawClassAxis(canvas, data, layout);
    if (data.y.drawn) {
        const double overshoot = std::max(0.05 * layout.plot.Height(), 4.0);
        drawValueAxis(canvas, data, layout, {layout.plot.left, overshoot, plainArrow(layout), 1, {}});
    }
}

void drawGrids(Canvas &canvas, const ChartData &data, const ChartLayout &layout, double left, double right)
{
    const ChartRanges &ranges = layout.ranges;
    std::vector<QLineF> lines;
    if (data.y.grid) {
        for (const double value : graduations(ranges.y.min, ranges.y.max, ranges.y.step))
            lines.emplace_back(left, layout.y(value), right, layout.y(value));
    }
    if (data.x.grid) {
        const auto values = layout.days ? graduations(layout.days->first, layout.days->last, 1)
                                        : graduations(ranges.x.min, ranges.x.max, ranges.x.step);
        for (const double value : values)
            lines.emplace_back(layout.x(value), layout.plot.bottom, layout.x(value), layout.plot.top);
    }
    if (!lines.empty())
        drawGridLines(canvas, lines, data.gridWidth, data.gridDashOn, data.gridDashOff);
}
