#include "common/graphs/charts/chart_frame.h"

#include "common/controls/style/look.h"
#include "common/foundation/texts/texts.h"
#include "common/graphs/canvas/branded_frame.h"
#include "common/graphs/charts/curve_drawing.h"

#include <algorithm>

namespace
{

constexpr double cornerRadius = 5 * pointsPerPixel;

void drawBand(Canvas &canvas, const ChartData &data, const CDoubleRect &area)
{
    const CDoubleRect band(area.left, area.top, area.right,
                           std::min(area.bottom, area.top + titleHeight(data, Medium::Screen)));
    const CColor top(look::bandTop), bottom(look::bandBottom);
    canvas.save();
    canvas.clip(area, data.brandedFrame ? area.Height() / 12 : cornerRadius);
    canvas.gradient(band, top, bottom);
    canvas.restore();
    if (data.brandedFrame) // its upper right corner is square
        canvas.gradient({(band.left + band.right) / 2, band.top, band.right, band.bottom}, top, bottom);
}

/// Returns the height that it takes.
double drawLegend(Canvas &canvas, const CCurve &curve, const CTextBox &box, const QPointF &at, double right)
{
    const double left = at.x() + legendIndent;
    const double line = canvas.textSize("0", box).height();
    const double height = canvas.textSize(curve.GetLegend(), box, std::max(1.0, right - left)).height();
    const double sampleTop = at.y() + (line - legendSampleSize) / 2;
    drawCurveSample(canvas, curve,
                    {at.x(), sampleTop, at.x() + legendSampleSize, sampleTop + legendSampleSize});
    canvas.text(curve.GetLegend(), {left, at.y(), std::max(left, right), at.y() + height + 0.5}, box,
                Fit::Overflow);
    return height - line + lineHeight(box);
}

} // namespace

void drawGround(Canvas &canvas, const ChartData &data, const CDoubleRect &area)
{
    if (canvas.medium() != Medium::Screen)
        return;
    canvas.save();
    canvas.setNoPen();
    canvas.setFill(BASIC_COLOR::White);
    canvas.rectangle(area, data.framed && !data.brandedFrame ? cornerRadius : 0);
    canvas.restore();
}

void drawFrame(Canvas &canvas, const ChartData &data, const CDoubleRect &area)
{
    if (!data.framed)
        return;
    const bool onScreen = canvas.medium() == Medium::Screen;
    CDoubleRect frame = area;
    if (onScreen)
        frame.DeflateRect(0, 0, pointsPerPixel, pointsPerPixel);
    if (hasTitleBand(data, canvas.medium()))
        drawBand(canvas, data, frame);
    if (data.brandedFrame) {
        DrawCorvaneRect(canvas, frame, CColor(0, 183, 240));
        return;
    }
    canvas.save();
    canvas.setPen(onScreen ? CColor(128, 128, 128) : BASIC_COLOR::Black, onScreen ? 0 : 0.5);
    canvas.setFill(BASIC_COLOR::White, Fill::None);
    canvas.rectangle(frame, onScreen ? cornerRadius : 0);
    canvas.restore();
}

void drawTitle(Canvas &canvas, const ChartData &data, const CDoubleRect &area)
{
    const ChartTitle &title = data.title;
    const auto side = [](double own, double ofChart) { return own != 0 ? own : ofChart; };
    CDoubleRect room(side(title.area.left, area.left), side(title.area.top, area.top),
                     side(title.area.right, area.right), side(title.area.bottom, area.bottom));
    if (title.text.isEmpty() || room.Width() == 0 || room.Height() == 0)
        return;

    CTextBox box = title.box;
    box.SetVAlign(VAlign::Centre);
    room.bottom = room.top + titleHeight(data, canvas.medium());
    if (canvas.medium() == Medium::Screen) {
        constexpr double optionsButton = 23;
        box.SetHAlign(HAlign::Left);
        room.DeflateRect(optionsButton, 0, framePadding, 0);
    } else {
        box.SetFontColor(BASIC_COLOR::Black);
        room.DeflateRect(framePadding, 2, framePadding, 0);
    }
    if (room.right > room.left)
        canvas.text(title.text, room, box);
}

void drawNoData(Canvas &canvas, const CDoubleRect &area)
{
    CTextBox box;
    box.SetFontStyle(TXT_FONT_STYLE::Italic);
    box.SetHAlign(HAlign::Centre);
    CDoubleRect room = area;
    if (canvas.medium() == Medium::Screen)
        room.top += std::min(50.0, area.Height() / 2);
    else
        box.SetVAlign(VAlign::Centre);
    canvas.text(text(Txt::NoDataAvailable), room, box);
}

void drawLegends(Canvas &canvas, const ChartData &data, const ChartLayout &layout)
{
    CDoubleRect room = layout.legends;
    if (layout.onScreen())
        room.OffsetRect(data.legendOffset.x() * pointsPerPixel, data.legendOffset.y() * pointsPerPixel);
    const std::vector<const CCurve *> curves = data.curves.named();
    if (!layout.legendsInRow) {
        for (const CCurve *curve : curves)
            room.top += drawLegend(canvas, *curve, data.legends, {room.left, room.top}, room.right);
        return;
    }

    const auto width = [&](const CCurve *curve) {
        return legendIndent + canvas.textSize(curve->GetLegend(), data.legends).width();
    };
    double x = room.right + legendGap;
    for (const CCurve *curve : curves)
        x -= width(curve) + legendGap;
    for (const CCurve *curve : curves) {
        drawLegend(canvas, *curve, data.legends, {x, room.top}, x + width(curve));
        x += width(curve) + legendGap;
    }
}

void drawSettingsChangedSymbol(Canvas &canvas, const CDoubleRect &area)
{
    if (canvas.medium() == Medium::Screen) {
        canvas.symbol("settings-changed", area);
        return;
    }
    const auto [left, right, top, bottom] = area;
    const double tread = std::min(3.0, area.Width() / 4);
    canvas.save();
    canvas.setPen(BASIC_COLOR::Blue, 1);
    canvas.polyline({{left, bottom}, {left + tread, bottom}, {right - tread, top}, {right, top}});
    canvas.setPen(BASIC_COLOR::Red, 1);
    canvas.setFill(BASIC_COLOR::Red);
    canvas.polygon({{left + 0.5, bottom - 2.5}, {left + 1, bottom - 1.5}, {left + 1.5, bottom - 2.5}});
    canvas.polygon({{right - 1.5, top + 2.5}, {right - 1, top + 1.5}, {right - 0.5, top + 2.5}});
    canvas.restore();
}
