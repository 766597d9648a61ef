#include "common/graphs/waveforms/wave_drawing.h"

#include "common/graphs/canvas/display_coef.h"
#include "common/graphs/waveforms/time_marks.h"
#include "common/graphs/waveforms/wave_legends.h"

#include <algorithm>
#include <numeric>

namespace
{

using enum CHANNEL_TYPE;

/// Stretches of the x axis, added from left to right and joined where they touch.
class Stretches
{
public:
    void add(double left, double right)
    {
        if (!m_all.empty() && left <= m_all.back().second)
            m_all.back().second = std::max(m_all.back().second, right);
        else
            m_all.emplace_back(left, right);
    }

    std::vector<CDoubleRect> across(const std::vector<CDoubleRect> &bands) const
    {
        std::vector<CDoubleRect> areas;
        for (const CDoubleRect &band : bands) {
            for (const auto &[left, right] : m_all)
                areas.emplace_back(std::max(left, band.left), band.top, std::min(right, band.right),
                                   band.bottom);
        }
        return areas;
    }

private:
    std::vector<std::pair<double, double>> m_all;
};

/// Draws the samples of one window.
class SampleDrawing
{
public:
    SampleDrawing(WaveSurface &surface, const CWaveFormGraph &graph, const WaveLayout &layout)
        : m_surface(surface), m_graph(graph), m_layout(layout), m_columns(layout.columns())
    {
    }

    void drawZones();
    void drawSignals();
    void drawDisabledPeriods();

private:
    void drawCurve(const CWaveFormChannel &channel, const CDoubleRect &plot);
    void drawUnbroken(const CWaveFormChannel &channel, std::vector<EnvelopeColumn> run);
    void drawEvents(const CWaveFormChannel &channel, const CDoubleRect &plot);
    void drawChanges(const CWaveFormChannel &channel, const CDoubleRect &plot);
    void drawChangeMark(const CWaveFormChannel &channel, double x, bool emphasised);
    Stretches stretchesOf(const std::vector<SampleRange> &ranges) const;

    WaveSurface &m_surface;
    const CWaveFormGraph &m_graph;
    const WaveLayout &m_layout;
    std::vector<WaveColumn> m_columns;
};

/// Each range reaches to the sample after it, and is at least a column wide.
Stretches SampleDrawing::stretchesOf(const std::vector<SampleRange> &ranges) const
{
    Stretches stretches;
    const SampleRange window = m_layout.window;
    for (int from = window.first; from < window.end;) {
        const auto range = std::ranges::upper_bound(ranges, from, {}, &SampleRange::end);
        if (range == ranges.end() || range->first >= window.end)
            break;
        const double left = m_layout.x(std::max(range->first, from));
        const double right =
            std::max(m_layout.x(std::min(range->end, window.end - 1)), left + m_layout.columnWidth);
        stretches.add(left, right);
        from = std::max({range->end, m_layout.sampleAt(right) - 1, from + 1});
    }
    return stretches;
}

void SampleDrawing::drawZones()
{
    for (const CWaveFormChannel &channel : m_graph.channels()) {
        if (channel.GetType() != CHANNEL_ZONE || channel.GetImportance() == 0)
            continue;
        for (const CDoubleRect &area :
             stretchesOf(channel.zones()).across(m_layout.bands(channel.propagationZones())))
            m_surface.tint(area, channel.design().color);
    }
}

void SampleDrawing::drawDisabledPeriods()
{
    Stretches disabled;
    const SampleRange window = m_layout.window;
    for (const WaveTimes::Run &run : m_graph.times().runs(window.first, window.end)) {
        if (run.enabled)
            continue;
        const double left = m_layout.x(std::max(run.first, window.first));
        disabled.add(left, std::max(m_layout.x(std::min(run.end(), window.end) - 1), left));
    }
    for (const CDoubleRect &area : disabled.across(m_layout.allBands())) {
        if (area.Width() > m_layout.columnWidth)
            m_surface.hatch(area, m_surface.style().mask);
        m_surface.frame(area, {144, 144, 144});
    }
}

void SampleDrawing::drawSignals()
{
    std::vector<int> order(m_graph.channels().size());
    std::iota(order.begin(), order.end(), 0);
    if (m_surface.isPaper()) {
        // The thin black curves lie over the red marks and the wide twins.
        std::ranges::stable_sort(order, {}, [this](int row) {
            const CHANNEL_TYPE type = m_graph.GetChannel(row).GetType();
            return type == CHANNEL_CHANGE ? 0 : type == CHANNEL_TWIN ? 1 : 2;
        });
    }
    for (const int row : order) {
        const CWaveFormChannel &channel = m_graph.GetChannel(row);
        if (m_layout.rows[row].Height() <= 2 || channel.GetDataCount() == 0)
            continue;
        if (channel.isDrawnAsCurve())
            drawCurve(channel, m_layout.plot(row));
        else if (channel.isDrawnAsChanges())
            drawChanges(channel, m_layout.plot(row));
        else
            drawEvents(channel, m_layout.plot(row));
    }
}

void SampleDrawing::drawCurve(const CWaveFormChannel &channel, const CDoubleRect &plot)
{
    const WaveChannelSpec &design = channel.design();
    if (!std::isfinite(design.min + design.max + design.offset + design.scale))
        return;
    const DisplayCoef scale(plot, 0, 0, design.min, design.max);
    const auto yOf = [&](std::uint32_t sample) {
        return scale.y(std::min(std::max(channel.valueOf(sample), design.min), design.max));
    };
    const WaveSamples &samples = channel.samples();
    std::vector<EnvelopeColumn> run;
    for (const WaveColumn &column : m_columns) {
        if (const auto extremes = samples.extremes(column.samples.first, column.samples.end)) {
            const double low = yOf(extremes->low), high = yOf(extremes->high);
            run.push_back({column.x, std::min(low, high), std::max(low, high)});
        } else {
            drawUnbroken(channel, std::exchange(run, {}));
        }
    }
    drawUnbroken(channel, std::move(run));
}

void SampleDrawing::drawUnbroken(const CWaveFormChannel &channel, std::vector<EnvelopeColumn> run)
{
    if (run.empty())
        return;
    const CColor color = curveColor(m_surface, channel);
    const double width =
        channel.GetType() == CHANNEL_TWIN ? m_surface.style().twinWidth : m_surface.style().lineWidth;
    if (m_layout.hasSeveralSamplesAColumn() || run.size() == 1) {
        m_surface.envelope(std::move(run), color, width);
        return;
    }
    std::vector<QPointF> points;
    for (std::size_t i = 0; i < run.size(); ++i) {
        const bool level =
            i > 0 && i + 1 < run.size() && run[i - 1].top == run[i].top && run[i + 1].top == run[i].top;
        if (!level)
            points.emplace_back(run[i].x, run[i].top);
    }
    m_surface.polyline(std::move(points), color, width);
}

void SampleDrawing::drawEvents(const CWaveFormChannel &channel, const CDoubleRect &plot)
{
    // On the screen a line at x covers the pixel that begins there.
    const double width = m_surface.style().eventWidth, middle = m_surface.isPaper() ? 0 : 0.5;
    Stretches marks;
    for (const WaveColumn &column : m_columns) {
        const auto extremes = channel.samples().extremes(column.samples.first, column.samples.end);
        if (extremes && extremes->high != 0)
            marks.add(column.x + middle - width / 2, column.x + middle + width / 2);
    }
    const double inset = m_layout.squeezed ? 0 : m_surface.isPaper() ? 2 : 1;
    const CDoubleRect band(m_layout.curveLeft, plot.top + inset, m_layout.curveRight,
                           plot.bottom - inset + 2 * middle);
    for (const CDoubleRect &mark : marks.across({band}))
        m_surface.fill(mark, curveColor(m_surface, channel));
}

void SampleDrawing::drawChanges(const CWaveFormChannel &channel, const CDoubleRect &plot)
{
    const CTextBox font = m_surface.font(m_surface.style().codeFont, BASIC_COLOR::Black, HAlign::Left);
    const std::vector<int> &changes = channel.changes();
    auto change = changes.begin();
    double free = plot.left;
    for (const WaveColumn &column : m_columns) {
        change = std::lower_bound(change, changes.end(), column.samples.first);
        const auto behind = std::lower_bound(change, changes.end(), column.samples.end);
        const bool changed = change != behind;
        // The screen also names the code that goes on from before the window.
        if (!changed && (m_surface.isPaper() || &column != &m_columns.front()))
            continue;
        const std::uint32_t value = channel.GetAt(column.samples.end - 1);
        if (value == noSample)
            continue;
        // Of several changes in a column the last gives the code, but any of them the emphasis.
        const bool emphasised = std::any_of(change, behind, [&channel](int sample) {
            return channel.GetAt(sample) != noSample && (channel.GetAt(sample) & emphasisedChangeBit) != 0;
        });
        if (changed)
            drawChangeMark(channel, column.x, emphasised);

        const QString code = QString::number(value & changeCodeBits);
        const double left = column.x + (emphasised ? 9 : 4),
                     right = left + m_surface.size(code, font).width();
        if (left < free || right > plot.right || m_layout.squeezed)
            continue;
        m_surface.text(code, {left, plot.top + 1, right, plot.bottom}, font);
        free = right + 4;
    }
}

/// Dashes through its zones; when emphasised a triangle in the last of them.
void SampleDrawing::drawChangeMark(const CWaveFormChannel &channel, double x, bool emphasised)
{
    const CColor color = m_surface.isPaper() ? CColor(BASIC_COLOR::Red) : channel.design().color;
    const double width = emphasised && !m_surface.isPaper() ? 2 : 1;
    std::vector<int> rows = channel.propagationZones();
    if (emphasised) {
        for (const CDoubleRect &band : m_layout.bands({rows.back()})) {
            const QPointF tip(x, band.top + 2), left(std::max(x - 7, band.left + 1), band.bottom - 2),
                right(std::min(x + 7, band.right - 1), band.bottom - 2);
            if (m_surface.isPaper())
                m_surface.dashes({{left, right}, {left, tip}, {tip, right}}, color, width);
            else
                m_surface.polyline({left, tip, right, left}, color, width);
        }
        rows.pop_back();
    }
    std::vector<QLineF> lines;
    for (const CDoubleRect &band : m_layout.bands(rows))
        lines.emplace_back(x, band.top + 2, x, band.bottom - 1);
    m_surface.dashes(std::move(lines), color, width);
}

} // namespace

void drawWaveforms(WaveSurface &surface, const CWaveFormGraph &graph, const WaveLayout &layout)
{
    if (!layout.hasRoom())
        return;
    SampleDrawing samples(surface, graph, layout);
    samples.drawZones();
    drawValueScales(surface, graph, layout);
    drawTimeLegend(surface, graph, layout);
    if (graph.IsDisableMaskON())
        samples.drawDisabledPeriods();
    drawRowLegends(surface, graph, layout);
    samples.drawSignals();
}

void drawWaveCursor(WaveSurface &surface, const CWaveFormGraph &graph, const WaveLayout &layout)
{
    const int cursor = graph.GetCursorPosInDtArray();
    if (!layout.hasRoom() || cursor < 0 || cursor >= graph.GetTotalValueCount())
        return;
    drawValuesAt(surface, graph, layout, cursor);
    const double x = std::round(std::clamp(layout.x(cursor), layout.curveLeft + 1, layout.curveRight - 1));
    for (const CDoubleRect &band : layout.allBands())
        surface.fill({x - 1, band.top + 1, x + 1, band.bottom}, BASIC_COLOR::Black);
}

void drawWaveSelection(WaveSurface &surface, const CWaveFormGraph &graph, const WaveLayout &layout)
{
    const SampleRange selected =
        graph.existing(graph.GetSelectionStartPosInDtArray(), graph.GetSelectionCountInDtArray());
    const int first = std::max(selected.first, layout.window.first),
              end = std::min(selected.end, layout.window.end);
    const std::vector<CDoubleRect> bands = layout.allBands();
    if (!layout.hasRoom() || first >= end || bands.empty())
        return;
    // Wide enough to be seen beside the cursor, however few its samples.
    const double more = std::max(0.0, 8 - (layout.x(end - 1) - layout.x(first))) / 2;
    const CDoubleRect area(std::max(layout.x(first) - more, layout.curveLeft + 1), bands.front().top + 1,
                           std::min(layout.x(end - 1) + more, layout.curveRight - 1),
                           bands.back().bottom - 1);
    surface.tint(area, {205, 223, 243});
    surface.frame(area, {128, 128, 128});
}
