#include "common/graphs/waveforms/wave_layout.h"

#include "common/graphs/canvas/display_coef.h"

#include <algorithm>
#include <bit>
#include <numeric>

namespace
{

using enum CHANNEL_TYPE;

constexpr double gap = 2;
constexpr double timeLegendHeight = 22;
constexpr double lowestNamedRow = 11, squeezedRow = 4;

/// What the texts ask for.
struct Needs {
    double legendWidth, rowHeight;
    bool timeLegend;
};

int weight(const CWaveFormGraph &graph, CHANNEL_TYPE type)
{
    int sum = 0;
    for (const CWaveFormChannel &channel : graph.channels())
        sum += channel.GetType() == type ? channel.GetImportance() : 0;
    return sum;
}

Needs screenNeeds(const CWaveFormGraph &graph, WaveSurface &surface)
{
    const CTextBox legend = surface.font(surface.style().legendFont),
                   value = surface.font(surface.style().valueFont);
    const QSizeF date = surface.size("88/88/8888 88h88:88", value) * 1.1;
    double width = date.width();
    for (const CWaveFormChannel &channel : graph.channels()) {
        double text = surface.size(channel.GetName() + " (" + channel.design().unit + ')', legend).width();
        if (channel.GetType() == CHANNEL_CURVE)
            text =
                std::max(text, surface.size(channel.valueText(channel.widestLegendValue()), value).width());
        width = std::max(width, text + surface.size(channel.GetMaxYLegendTag(), legend).width() + 8 * gap);
    }
    return {graph.IsDrawWithoutLegend() ? 0 : std::ceil(width), std::ceil(date.height()),
            !graph.IsDrawWithoutLegend() && !graph.IsDrawWithoutLegendX()};
}

Needs paperNeeds(const CWaveFormGraph &graph, WaveSurface &surface)
{
    const CTextBox legend = surface.font(surface.style().legendFont);
    const QSizeF probe = surface.size("MMM", legend);
    double width = probe.width() + 8;
    for (const CWaveFormChannel &channel : graph.channels()) {
        if (channel.GetType() == CHANNEL_CURVE)
            width = std::max(width, surface.size(channel.GetMaxYLegendTag(), legend).width() + 2 +
                                        4 * probe.height());
        else
            width = std::max(width, surface.size(channel.GetName(), legend).width() + 8);
    }
    return {width, 2 * probe.height(), true};
}

/// Stacks the channels of one type in their band, each as high as its importance says.
void stackRows(WaveLayout &layout, const CWaveFormGraph &graph, CHANNEL_TYPE type, const CDoubleRect &band,
               bool wholeUnits)
{
    const int total = weight(graph, type);
    if (total == 0 || band.bottom <= band.top)
        return;
    const double unit = wholeUnits ? std::floor(band.Height() / total) : band.Height() / total;
    int above = 0;
    for (int row = 0; row < graph.GetChannelCount(); ++row) {
        const CWaveFormChannel &channel = graph.GetChannel(row);
        if (channel.GetType() != type || channel.GetImportance() == 0)
            continue;
        const double top = band.top + unit * above + (type == CHANNEL_CURVE ? gap : 0);
        above += channel.GetImportance();
        const double bottom = above == total ? band.bottom : band.top + unit * above;
        if (bottom > top)
            layout.rows[row] = {band.left, top, band.right, bottom};
    }
}

WaveLayout layOut(const CWaveFormGraph &graph, const WaveSurface &surface, CDoubleRect inner, Needs needs,
                  int scrollRoom)
{
    WaveLayout layout;
    const double legendBottom = inner.bottom;
    inner.DeflateRect(gap, gap, gap, needs.timeLegend ? timeLegendHeight : gap);
    layout.timeLegend = {inner.left, inner.bottom, inner.right,
                         needs.timeLegend ? legendBottom : inner.bottom};
    layout.curveLeft = inner.left;
    layout.curveRight = inner.right - needs.legendWidth;
    layout.columnWidth = surface.style().columnWidth;

    // In a low window events and changes leave half of the height to the curves.
    const int events = weight(graph, CHANNEL_EVENT), changes = weight(graph, CHANNEL_CHANGE);
    const double share =
        (inner.bottom - inner.top - scrollRoom - 3 * gap) / (weight(graph, CHANNEL_CURVE) > 0 ? 2 : 1);
    const double fitting = std::max(0.0, std::floor(share / std::max(events + changes, 1)));
    layout.squeezed = fitting < std::min(needs.rowHeight, lowestNamedRow);
    const double rowHeight = std::min(fitting, layout.squeezed ? squeezedRow : needs.rowHeight);

    layout.events = {inner.left, inner.top, inner.right, inner.top + rowHeight * events};
    layout.changes = {inner.left, inner.bottom - rowHeight * changes, inner.right, inner.bottom};
    const double scrollBottom = layout.changes.top - (changes > 0 ? gap : 0);
    layout.scrollArea = {inner.left, scrollBottom - scrollRoom, layout.curveRight, scrollBottom};
    layout.curves = {inner.left, layout.events.bottom + (events > 0 ? gap : 0), inner.right,
                     layout.scrollArea.top - (scrollRoom > 0 ? gap : 0)};

    layout.rows.resize(graph.channels().size());
    stackRows(layout, graph, CHANNEL_EVENT, layout.events, !surface.isPaper());
    stackRows(layout, graph, CHANNEL_CURVE, layout.curves, !surface.isPaper());
    stackRows(layout, graph, CHANNEL_CHANGE, layout.changes, !surface.isPaper());
    for (int row = 0; row < graph.GetChannelCount(); ++row) {
        if (const std::optional<int> shownIn = graph.rowShowing(row))
            layout.rows[row] = layout.rows[*shownIn];
    }
    return layout;
}

} // namespace

WaveLayout screenLayout(const CWaveFormGraph &graph, WaveSurface &surface, const CDoubleRect &area,
                        int scrollRoom)
{
    WaveLayout layout = layOut(graph, surface, area, screenNeeds(graph, surface), scrollRoom);
    layout.window = graph.shownSamples();
    layout.samplesAcross = layout.window.count();
    return layout;
}

WaveLayout paperLayout(const CWaveFormGraph &graph, WaveSurface &surface, const CDoubleRect &area,
                       SampleRange page, int samplesAcross)
{
    WaveLayout layout = layOut(graph, surface, area, paperNeeds(graph, surface), 0);
    layout.window = graph.existing(page.first, page.count());
    layout.samplesAcross = std::max(samplesAcross, layout.window.count());
    return layout;
}

double WaveLayout::x(int sample) const
{
    return DisplayCoef({curveLeft + 1, 0, curveRight - 1, 0}, 0, samplesAcross, 0, 0)
        .x(sample - window.first);
}

int WaveLayout::sampleAt(double x) const
{
    if (window.count() < 2 || plotWidth() <= 0)
        return window.first;
    const double along = (x - curveLeft - 1) * (samplesAcross - 1) / plotWidth();
    return window.first + static_cast<int>(std::lround(std::clamp(along, 0.0, window.count() - 1.0)));
}

CDoubleRect WaveLayout::plot(int row) const
{
    return {curveLeft + 1, rows.at(row).top + 1, curveRight - 1, rows.at(row).bottom - 1};
}

std::optional<int> WaveLayout::rowAt(const QPointF &point) const
{
    for (int row = 0; row < std::ssize(rows); ++row) {
        if (point.x() > curveLeft && point.x() < curveRight && point.y() >= rows[row].top &&
            point.y() < rows[row].bottom)
            return row;
    }
    return std::nullopt;
}

std::vector<CDoubleRect> WaveLayout::bands(const std::vector<int> &ofRows) const
{
    std::vector<CDoubleRect> single, joined;
    for (const int row : ofRows) {
        if (row >= 0 && row < std::ssize(rows) && rows[row].Height() > 0)
            single.emplace_back(curveLeft, rows[row].top, curveRight, rows[row].bottom);
    }
    std::ranges::sort(single, {}, &CDoubleRect::top);
    for (const CDoubleRect &band : single) {
        if (!joined.empty() && band.top < joined.back().bottom + gap / 2)
            joined.back().bottom = std::max(joined.back().bottom, band.bottom);
        else
            joined.push_back(band);
    }
    return joined;
}

std::vector<CDoubleRect> WaveLayout::allBands() const
{
    std::vector<int> all(rows.size());
    std::iota(all.begin(), all.end(), 0);
    return bands(all);
}

std::vector<WaveColumn> WaveLayout::columns() const
{
    std::vector<WaveColumn> result;
    if (!hasRoom())
        return result;
    if (!hasSeveralSamplesAColumn()) {
        for (int sample = window.first; sample < window.end; ++sample)
            result.push_back({x(sample), {sample, sample + 1}});
        return result;
    }
    // Borders on round numbers let the extremes come from whole buckets; none moves by more than an eighth.
    const int count = static_cast<int>(plotWidth() / columnWidth);
    const double samplesEach = (samplesAcross - 1) * columnWidth / plotWidth();
    const int grain = static_cast<int>(std::bit_floor(std::max(1u, static_cast<unsigned>(samplesEach / 8))));
    int first = window.first;
    for (int column = 0; column < count && first < window.end; ++column) {
        const double border = window.first + std::ceil((column + 0.5) * samplesEach);
        const int end = column == count - 1 || border >= window.end
                            ? window.end
                            : static_cast<int>(border) / grain * grain;
        result.push_back({curveLeft + 1 + column * columnWidth, {first, end}});
        first = end;
    }
    return result;
}

QString GetValueTagAt(const CWaveFormGraph &graph, const WaveLayout &layout, const QPointF &point)
{
    const std::optional<int> row = layout.rowAt(point);
    const std::vector<WaveColumn> columns = layout.columns();
    if (!row || columns.empty())
        return {};
    const auto under = std::ranges::min_element(
        columns, {}, [&point](const WaveColumn &column) { return std::abs(column.x - point.x()); });
    return graph.GetChannel(*row).GetValueTagAt(under->samples);
}
