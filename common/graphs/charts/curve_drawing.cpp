#include "common/graphs/charts/curve_drawing.h"

#include <algorithm>

namespace
{

/// An item at its place in the drawing.
struct Placed {
    double x, y, yLow;
    double value;
    /// -1 before the days shown, 1 behind them.
    int side;
};
using Places = std::vector<Placed>;

Places place(const CCurve &curve, const ChartData &data, const ChartLayout &layout)
{
    // No canvas takes a point that lies miles away.
    const auto within = [](double point) { return std::clamp(point, -1e6, 1e6); };
    Places places;
    places.reserve(curve.items().size());
    for (const CCurveItem &item : curve.items()) {
        const auto date = dayIfSet(item.GetDate());
        if (!isFinite(item) || ((data.x.ofDays || data.y.ofDays) && !date))
            continue;
        const int day = date.value_or(0);
        int side = 0;
        if (data.x.ofDays && layout.days && !layout.days->contains(day))
            side = day < layout.days->first ? -1 : 1;
        places.push_back({within(layout.x(data.x.ofDays ? day : item.GetX())),
                          within(layout.y(data.y.ofDays ? day : item.GetY())),
                          within(layout.y(item.GetYMin())), item.GetY(), side});
    }
    return places;
}

Places shown(Places places)
{
    std::erase_if(places, [](const Placed &item) { return item.side != 0; });
    return places;
}

/// On screen a line enters and leaves the view: it keeps the neighbours of the days shown.
Places joined(const Places &places, const ChartLayout &layout)
{
    if (!layout.onScreen())
        return shown(places);
    Places kept;
    for (std::size_t i = 0; i < places.size(); ++i) {
        const int side = places[i].side;
        if (side == 0 || (i > 0 && places[i - 1].side != side) ||
            (i + 1 < places.size() && places[i + 1].side != side))
            kept.push_back(places[i]);
    }
    return kept;
}

void useCurvePen(Canvas &canvas, const CCurve &curve)
{
    canvas.setPen(curve.GetColor(), curve.GetCurveWidth(), curve.GetDashOn(), curve.GetDashOff());
}

void useSolidFill(Canvas &canvas, const CCurve &curve)
{
    canvas.setNoPen();
    canvas.setFill(curve.GetColor());
}

void useBarInk(Canvas &canvas, const CCurve &curve)
{
    const bool outlined = curve.GetChart() == CURVE_CHART::OutlinedBars;
    if (!outlined && !curve.GetHistogramRectHatched()) {
        useSolidFill(canvas, curve);
        return;
    }
    canvas.setPen(curve.GetColor(), canvas.medium() == Medium::Screen ? 0 : curve.GetCurveWidth());
    canvas.setFill(curve.GetColor(), outlined ? Fill::None : Fill::HatchedUp);
}

void useMarkInk(Canvas &canvas, const CCurve &curve)
{
    canvas.setPen(curve.GetColor(), 0.25);
    canvas.setFill(curve.GetColor());
}

void drawMark(Canvas &canvas, CURVE_PLOT shape, double x, double y, double half)
{
    const double left = x - half, right = x + half, top = y - half, bottom = y + half;
    switch (shape) {
    case CURVE_PLOT::Circle:
        canvas.ellipse({left, top, right, bottom});
        break;
    case CURVE_PLOT::Cross:
        canvas.lines({{x, bottom, x, top}, {right, y, left, y}});
        break;
    case CURVE_PLOT::DiagonalCross:
        canvas.lines({{left, top, right, bottom}, {left, bottom, right, top}});
        break;
    case CURVE_PLOT::Square:
        canvas.polygon({{left, top}, {right, top}, {right, bottom}, {left, bottom}});
        break;
    case CURVE_PLOT::Diamond:
        canvas.polygon({{x, top}, {right, y}, {x, bottom}, {left, y}});
        break;
    }
}

void drawMarks(Canvas &canvas, const CCurve &curve, const Places &places)
{
    useMarkInk(canvas, curve);
    for (const Placed &item : places) {
        if (item.value > 0 || curve.GetNegatifValue())
            drawMark(canvas, curve.GetPlotShape(), item.x, item.y, curve.GetPlotWidth());
    }
}

void drawLine(Canvas &canvas, const CCurve &curve, Places places, const ChartLayout &layout)
{
    if (!curve.GetNegatifValue())
        std::erase_if(places, [](const Placed &item) { return item.value < 0; });
    std::vector<QPointF> points;
    for (const Placed &item : joined(places, layout))
        points.emplace_back(item.x, item.y);
    if (points.size() > 1) {
        useCurvePen(canvas, curve);
        canvas.polyline(points);
    } else if (!points.empty()) {
        // The value of a single day must be seen, too.
        useSolidFill(canvas, curve);
        drawMark(canvas, CURVE_PLOT::Circle, points[0].x(), points[0].y(),
                 std::max(1.5, curve.GetCurveWidth()));
    }
}

void drawSticks(Canvas &canvas, const CCurve &curve, const Places &places, const ChartLayout &layout)
{
    std::vector<QLineF> sticks;
    for (const Placed &item : places)
        sticks.emplace_back(item.x, item.y, item.x, layout.plot.bottom);
    useCurvePen(canvas, curve);
    canvas.lines(sticks);
}

void drawBand(Canvas &canvas, const CCurve &curve, const Places &places)
{
    if (places.size() < 2)
        return;
    std::vector<QPointF> outline;
    for (const Placed &item : places)
        outline.emplace_back(item.x, item.y);
    for (auto item = places.rbegin(); item != places.rend(); ++item)
        outline.emplace_back(item->x, item->yLow);
    useSolidFill(canvas, curve);
    canvas.polygon(outline);
}

void drawBars(Canvas &canvas, const CCurve &curve, const Places &places, const ChartLayout &layout)
{
    // Between very narrow bars the gaps would come and go with the pixels, and look like missing days.
    const double gap = layout.slotWidth() < 3 ? 0 : curve.GetHistogramItemsSpace();
    const double half = std::max(1.0, layout.slotWidth() - gap) / 2;
    const double axis = layout.plot.bottom, highest = std::min(layout.clip.top - 2, axis);
    useBarInk(canvas, curve);
    for (const Placed &item : places) {
        const double top = std::min(item.y, item.yLow);
        if (item.y == item.yLow || top > axis || item.x + half < layout.clip.left ||
            item.x - half > layout.clip.right)
            continue;
        const double bottom = std::clamp(std::max(item.y, item.yLow), highest, axis);
        const double least = layout.onScreen() ? pointsPerPixel : 0;
        canvas.rectangle({std::max(item.x - half, layout.clip.left - 2),
                          std::min(std::max(top, highest), bottom - least),
                          std::min(item.x + half, layout.clip.right + 2), bottom});
    }
}

/// The tops of the bars; neighbours are joined.
void drawSteps(Canvas &canvas, const CCurve &curve, const Places &places, const ChartLayout &layout)
{
    const double half = layout.slotWidth() / 2;
    useCurvePen(canvas, curve);
    std::vector<QPointF> run;
    for (const Placed &item : places) {
        if (!run.empty() && std::abs(item.x - half - run.back().x()) > half / 100) {
            canvas.polyline(run);
            run.clear();
        }
        run.emplace_back(run.empty() ? item.x - half : run.back().x(), item.y);
        run.emplace_back(item.x + half, item.y);
    }
    if (!run.empty())
        canvas.polyline(run);
}

void drawValues(Canvas &canvas, const CCurve &curve, const Places &places, const ChartLayout &layout)
{
    if (!curve.GetDrawValues())
        return;
    const CTextBox box(curve.GetValuesFont(), curve.GetValuesFontSize(), curve.GetColor(), HAlign::Centre,
                       VAlign::Bottom);
    QRectF previous;
    for (const Placed &item : places) {
        const QString label = valueLabel(layout.ranges.y.format, item.value);
        const double half = canvas.textSize(label, box).width() / 2;
        const CDoubleRect room(item.x - half, item.y - 1.5 * box.GetFontSize(), item.x + half, item.y - 1);
        if (room.toRectF().intersects(previous))
            continue;
        canvas.text(label, room, box, Fit::Overflow);
        previous = room.toRectF();
    }
}

void drawCurve(Canvas &canvas, const CCurve &curve, const ChartData &data, const ChartLayout &layout)
{
    const Places all = place(curve, data, layout), places = shown(all);
    switch (curve.GetChart()) {
    case CURVE_CHART::Marks:
        drawMarks(canvas, curve, places);
        break;
    case CURVE_CHART::MarksAndLine:
        drawMarks(canvas, curve, places);
        drawLine(canvas, curve, all, layout);
        break;
    case CURVE_CHART::Sticks:
        drawSticks(canvas, curve, places, layout);
        break;
    case CURVE_CHART::Histogram:
    case CURVE_CHART::OutlinedBars:
        drawBars(canvas, curve, places, layout);
        drawValues(canvas, curve, places, layout);
        break;
    case CURVE_CHART::HistogramOutline:
        drawSteps(canvas, curve, places, layout);
        drawValues(canvas, curve, places, layout);
        break;
    case CURVE_CHART::Band:
        drawBand(canvas, curve, joined(all, layout));
        break;
    default:
        drawLine(canvas, curve, all, layout);
    }
}

} // namespace

void drawCurves(Canvas &canvas, const ChartData &data, const ChartLayout &layout)
{
    canvas.save();
    canvas.clip(layout.clip);
    for (const CCurve &curve : data.curves.all())
        drawCurve(canvas, curve, data, layout);
    canvas.restore();
}

void drawCurveSample(Canvas &canvas, const CCurve &curve, const CDoubleRect &box)
{
    const QPointF centre = box.toRectF().center();
    const CURVE_CHART chart = curve.GetChart();
    canvas.save();
    useCurvePen(canvas, curve);
    if (chart == CURVE_CHART::Line || chart == CURVE_CHART::MarksAndLine ||
        chart == CURVE_CHART::HistogramOutline)
        canvas.lines({{box.left, centre.y(), box.right, centre.y()}});
    switch (chart) {
    case CURVE_CHART::Marks:
    case CURVE_CHART::MarksAndLine:
        useMarkInk(canvas, curve);
        drawMark(canvas, curve.GetPlotShape(), centre.x(), centre.y(), curve.GetPlotWidth());
        break;
    case CURVE_CHART::Sticks:
        canvas.lines({{centre.x(), box.top, centre.x(), box.bottom}});
        break;
    case CURVE_CHART::Histogram:
    case CURVE_CHART::OutlinedBars:
        useBarInk(canvas, curve);
        canvas.rectangle(box);
        break;
    case CURVE_CHART::Band:
        useSolidFill(canvas, curve);
        canvas.rectangle(box);
        break;
    default:
        break;
    }
    canvas.restore();
}
