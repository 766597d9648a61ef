#include "common/graphs/waveforms/wave_legends.h"

#include "common/foundation/texts/texts.h"
#include "common/graphs/canvas/display_coef.h"
#include "common/graphs/charts/chart_layout.h"

#include <algorithm>
#include <cmath>

namespace
{

using enum CHANNEL_TYPE;

constexpr double fontStep = 0.5;
constexpr double numberIndent = 6;
constexpr double legendLine = 13; // of the names and values beside a curve on the screen

bool hasLegends(const WaveSurface &surface, const CWaveFormGraph &graph)
{
    return surface.isPaper() || !graph.IsDrawWithoutLegend();
}

/// From `from` in steps, within the range and without its maximum.
std::vector<double> gridValues(double from, const WaveChannelSpec &axis)
{
    std::vector<double> values = graduations(from, axis.max, axis.step);
    std::erase_if(values,
                  [&](double value) { return value < axis.min || value > axis.max - axis.step * 1e-9; });
    return values;
}

void drawNumbers(WaveSurface &surface, const CWaveFormChannel &channel, const CDoubleRect &plot,
                 const DisplayCoef &scale, const std::vector<double> &values, const CTextBox &font)
{
    const double height = surface.size("0", font).height();
    const double left = plot.right + (surface.isPaper() ? 4 : 1 + numberIndent);
    double free = plot.bottom + 1;
    for (const double value : values) {
        // Beside its line, as far as the row allows.
        const double top =
            std::min(std::max(scale.y(value) - height / 2, plot.top - 1), plot.bottom + 1 - height);
        if (top + height > free + 0.3 * height || top < plot.top - 1)
            continue;
        surface.text(channel.legendText(value), {left, top, left, top + height}, font);
        free = top;
    }
}

void drawValueScale(WaveSurface &surface, const CWaveFormChannel &channel, const CDoubleRect &plot,
                    bool numbered)
{
    const WaveChannelSpec &design = channel.design();
    const WaveStyle &style = surface.style();
    const DisplayCoef scale(plot, 0, 0, design.min, design.max);
    // A scale that reaches below zero is counted from zero, so that its numbers are round.
    const double lowest =
        design.min < 0 ? std::ceil(design.min / design.step) * design.step + 0.0 : design.min;
    const std::vector<double> values = gridValues(lowest, design);
    const double distance = scale.y(design.min) - scale.y(design.min + design.step);
    if (values.empty() || !(distance > 0))
        return;

    CTextBox font = surface.font(style.legendFont, BASIC_COLOR::Black, HAlign::Left);
    while (surface.size("0", font).height() > distance && font.GetFontSize() > style.smallestLegendFont)
        font.SetFontSize(font.GetFontSize() - fontStep);
    // Where the numbers would touch only every n-th is written; lines that would merge are left out with
    // them.
    const auto every =
        static_cast<std::size_t>(std::min(std::ceil(surface.size("0", font).height() / distance), 1e6));
    std::vector<double> written;
    const auto belowZero = static_cast<std::size_t>(std::lround(std::max(0.0, -lowest / design.step)));
    for (std::size_t i = belowZero % every; i < values.size(); i += every)
        written.push_back(values[i]);
    const std::vector<double> &lined = distance < 6 * style.lineWidth ? written : values;

    std::vector<QLineF> grid, ticks;
    const double axis = plot.right + 1, tick = surface.isPaper() ? 2 : 3;
    for (const double value : lined)
        grid.emplace_back(plot.left, scale.y(value), axis, scale.y(value));
    for (const double value : surface.isPaper() ? gridValues(std::min(lowest, 0.0), design) : lined)
        ticks.emplace_back(axis - tick, scale.y(value), axis + (numbered ? tick : 0), scale.y(value));
    surface.rules(grid, style.grid);
    surface.rules(ticks, style.tick);
    if (numbered)
        drawNumbers(surface, channel, plot, scale, written, font);
}

CDoubleRect legendOf(const WaveLayout &layout, int row)
{
    return {layout.curveRight, layout.rows[row].top, layout.rows[row].right, layout.rows[row].bottom};
}

void drawPictures(WaveSurface &surface, const std::vector<QString> &pictures, const CDoubleRect &legend)
{
    const auto count = static_cast<double>(pictures.size());
    const double room = legend.Height() - 3;
    const double size = std::min(16.0, std::floor(room / count));
    double bottom = legend.bottom - 1 - (count == 1 ? (room - size) / 2 : 0);
    for (const QString &picture : pictures) {
        surface.symbol(picture, {legend.left + 3, bottom - size, legend.left + 3 + size, bottom});
        bottom -= count == 1 ? 0 : (room - size) / (count - 1);
    }
}

/// The lines of the legend of a curve on the screen. A low row gives up the twin's name, then the value.
struct CurveLegend {
    std::optional<CDoubleRect> name, value, twinName;
};

CurveLegend curveLegend(WaveSurface &surface, const CWaveFormChannel &channel, CDoubleRect legend)
{
    const double numbers =
        surface.size(channel.GetMaxYLegendTag(), surface.font(surface.style().legendFont)).width();
    legend.DeflateRect(numberIndent + numbers, 1, 0, 0);
    const CDoubleRect top(legend.left, legend.top, legend.right, legend.top + legendLine);
    const CDoubleRect bottom(legend.left, legend.bottom - legendLine, legend.right, legend.bottom);
    const bool onTop = channel.design().nameOnTop;
    if (legend.Height() >= 3 * legendLine)
        return {onTop ? top : bottom, legend, onTop ? bottom : top};
    if (legend.Height() >= 2 * legendLine - 2)
        return {onTop ? top : bottom, onTop ? bottom : top, {}};
    if (legend.Height() >= legendLine - 4)
        return {legend, {}, {}};
    return {};
}

void drawCurveName(WaveSurface &surface, const CWaveFormChannel &channel, const CWaveFormChannel &owner,
                   const CDoubleRect &legend)
{
    const CurveLegend lines = curveLegend(surface, owner, legend);
    if (const auto &line = &channel == &owner ? lines.name : lines.twinName)
        surface.text(channel.GetName(), *line,
                     surface.font(surface.style().legendFont, channel.design().color));
}

/// Along the right edge, a twin's further left; as small as the height of the row asks.
void drawTurnedName(WaveSurface &surface, const CWaveFormChannel &channel, const QString &name,
                    const CDoubleRect &legend)
{
    CTextBox font = surface.font(surface.style().legendFont, curveColor(surface, channel));
    const double height = surface.size("M", font).height();
    while (surface.size(name, font).width() > legend.Height() - 2 && font.GetFontSize() > 1)
        font.SetFontSize(font.GetFontSize() - fontStep);
    font.SetOrientation(TXT_ORIENTATION::Degrees270);
    const double left = legend.right - height * (channel.GetType() == CHANNEL_TWIN ? 3 : 1.5);
    surface.text(name, {left, legend.top, left + height, legend.bottom}, font);
}

void drawName(WaveSurface &surface, const CWaveFormGraph &graph, const WaveLayout &layout, int row)
{
    const CWaveFormChannel &channel = graph.GetChannel(row);
    const CWaveFormChannel &owner = graph.GetChannel(graph.rowShowing(row).value_or(row));
    const CDoubleRect legend = legendOf(layout, row);
    const QString &unit = channel.design().unit;
    const QString name = channel.GetName() + (surface.isPaper() && !unit.isEmpty() ? " (" + unit + ')' : "");
    if (owner.GetType() == CHANNEL_CURVE) {
        if (surface.isPaper())
            drawTurnedName(surface, channel, name, legend);
        else
            drawCurveName(surface, channel, owner, legend);
    } else if (channel.hasOwnRow() && !layout.squeezed) {
        surface.text(name, {legend.left, legend.top + 1, legend.right, legend.bottom},
                     surface.font(surface.style().legendFont));
        if (!surface.isPaper() && !channel.design().pictures.empty())
            drawPictures(surface, channel.design().pictures, legend);
    }
}

void drawFrame(WaveSurface &surface, const WaveLayout &layout, const CDoubleRect &row)
{
    if (row.Height() == 0)
        return;
    surface.frame(row, surface.style().frame);
    surface.rules({{layout.curveRight, row.top, layout.curveRight, row.bottom}}, surface.style().frame);
}

} // namespace

CColor curveColor(const WaveSurface &surface, const CWaveFormChannel &channel)
{
    if (!surface.isPaper())
        return channel.design().color;
    return channel.GetType() == CHANNEL_TWIN ? CColor(255, 160, 160) : CColor(BASIC_COLOR::Black);
}

void drawValueScales(WaveSurface &surface, const CWaveFormGraph &graph, const WaveLayout &layout)
{
    for (int row = 0; row < graph.GetChannelCount(); ++row) {
        const CWaveFormChannel &channel = graph.GetChannel(row);
        if (channel.GetType() == CHANNEL_CURVE && layout.rows[row].Height() > 0)
            drawValueScale(surface, channel, layout.plot(row), hasLegends(surface, graph));
    }
}

void drawRowLegends(WaveSurface &surface, const CWaveFormGraph &graph, const WaveLayout &layout)
{
    for (int row = 0; row < graph.GetChannelCount(); ++row) {
        const CWaveFormChannel &channel = graph.GetChannel(row);
        if (channel.GetType() == CHANNEL_CURVE || (channel.hasOwnRow() && !layout.squeezed))
            drawFrame(surface, layout, layout.rows[row]);
        if (layout.rows[row].Height() > 0 && hasLegends(surface, graph))
            drawName(surface, graph, layout, row);
    }
    if (!layout.squeezed)
        return;
    drawFrame(surface, layout, layout.events);
    drawFrame(surface, layout, layout.changes);
    if (layout.events.Height() >= legendLine && hasLegends(surface, graph))
        surface.text(text(Txt::Events_2739),
                     {layout.curveRight, layout.events.top, layout.events.right, layout.events.bottom},
                     surface.font(surface.style().legendFont));
}

void drawValuesAt(WaveSurface &surface, const CWaveFormGraph &graph, const WaveLayout &layout, int sample)
{
    if (!hasLegends(surface, graph))
        return;
    const double size = surface.style().valueFont;
    const CDoubleRect &below = layout.timeLegend;
    if (below.Height() > 0)
        surface.text(graph.GetTimeAt(sample).Format(text(Txt::DateTimePattern)),
                     {layout.curveRight, below.top, below.right, below.bottom}, surface.font(size));
    for (int row = 0; row < graph.GetChannelCount(); ++row) {
        const CWaveFormChannel &channel = graph.GetChannel(row);
        if (channel.GetType() != CHANNEL_CURVE || layout.rows[row].Height() == 0 ||
            sample >= channel.GetDataCount() || channel.GetAt(sample) == noSample)
            continue;
        if (const auto line = curveLegend(surface, channel, legendOf(layout, row)).value)
            surface.text(channel.valueText(channel.valueOf(channel.GetAt(sample))), *line,
                         surface.font(size, channel.design().color));
    }
}
