#include "plugin/live/signals/polygraph_drawing.h"

#include "common/controls/style/look.h"
#include "common/foundation/texts/texts.h"
#include "plugin/live/signals/body_position.h"
#include "plugin/live/signals/running_plot.h"

#include <QPainter>

#include <algorithm>
#include <span>

namespace
{

using enum PolygraphBlock::Channel;

constexpr QColor gridColour{232, 232, 232}, blockStartColour{128, 128, 128};
constexpr QColor eventGround{250, 250, 250}, eventColour{0, 0, 175}, eventLabelColour{0, 0, 255};

struct Curve {
    PolygraphBlock::Channel channel;
    Txt label;
    QColor colour;
    bool showsValue = false; ///< the last one of each block
};

constexpr Curve upperCurves[] = {{Abdomen, Txt::PolygraphAbdomen, {255, 128, 0}},
                                 {Thorax, Txt::PolygraphThorax, {88, 41, 0}},
                                 {Position, Txt::Position, {0, 0, 0}}};
constexpr Curve lowerCurves[] = {{Flow, Txt::Flow, {128, 0, 0}},
                                 {Pressure, Txt::Pressure, {0, 0, 255}},
                                 {PulseWave, Txt::PulseWave, {64, 128, 128}},
                                 {Saturation, Txt::SpO2_2978, {255, 0, 0}, true},
                                 {PulseRate, Txt::HeartRate, {64, 128, 128}, true},
                                 {Leak, Txt::UnintentionalLeak, {200, 13, 134}, true},
                                 {Volume, Txt::TidalVolume, {0, 128, 0}, true},
                                 {Command, Txt::PolygraphCommands, {0, 0, 0}}};

struct EventRow {
    Txt label;
    int bits;
};

/// From the bottom up.
constexpr EventRow eventRows[] = {{Txt::PolygraphLimitation, 0x03},
                                  {Txt::APN, 0x04},
                                  {Txt::SNG, 0x08},
                                  {Txt::HYP, 0x10},
                                  {Txt::PolygraphCycle, 0x20},
                                  {Txt::PolygraphPhase, 0x40},
                                  {Txt::PolygraphRun, 0x80}};

/// One painting of the chart.
class StripChart
{
public:
    StripChart(QPainter &painter, const QRect &area, const std::deque<PolygraphBlock> &blocks, bool bilevel);
    void paint();

private:
    int labelWidth() const;
    void paintFrame();
    void DrawBandGrid(const ValueBand &band, int step);
    void paintLabels(const ValueBand &band, std::span<const Curve> curves);
    void paintTimeGrid();
    void DrawChannelCurve(const ValueBand &band, const Curve &curve);
    void paintEvents();
    void paintBlockTexts(const PolygraphBlock &block, int left);
    void writeLeftOf(double x, double middle, const QString &text);
    /// Calls `visit` with each block that can be seen and its left edge.
    void forEachBlock(const auto &visit) const;

    QPainter &m_painter;
    const QRect m_area;
    const std::deque<PolygraphBlock> &m_blocks;
    const bool m_bilevel;
    const int m_textHeight;
    QRect m_plot;
    ValueBand m_upper, m_events, m_lower;
};

StripChart::StripChart(QPainter &painter, const QRect &area, const std::deque<PolygraphBlock> &blocks,
                       bool bilevel)
    : m_painter(painter), m_area(area), m_blocks(blocks), m_bilevel(bilevel),
      m_textHeight(painter.fontMetrics().height()), m_plot(area.adjusted(labelWidth(), 1, -1, -1))
{
    const auto band = [this](int fromPercent, int toPercent) {
        const int from = m_plot.height() * fromPercent / 100, to = m_plot.height() * toPercent / 100;
        return QRect(m_plot.left(), m_plot.top() + from, m_plot.width(), to - from);
    };
    m_upper = {band(0, 25), 255};
    m_events = {band(25, 45), static_cast<int>(std::size(eventRows))};
    m_lower = {band(45, 100), bilevel ? 320 : 255};
}

/// The longest name, then the numbers of the grid.
int StripChart::labelWidth() const
{
    const QFontMetrics metrics = m_painter.fontMetrics();
    int widest = 0;
    for (const auto curves : {std::span<const Curve>(upperCurves), std::span<const Curve>(lowerCurves)})
        for (const Curve &curve : curves)
            widest = std::max(widest, metrics.horizontalAdvance(text(curve.label)));
    return widest + look::margin + metrics.horizontalAdvance("250 -");
}

void StripChart::forEachBlock(const auto &visit) const
{
    int left = m_plot.left() + m_plot.width() - PolygraphBlock::places * static_cast<int>(m_blocks.size());
    for (const PolygraphBlock &block : m_blocks) {
        if (left + PolygraphBlock::places + PolygraphBlock::placesPerSecond > m_plot.left())
            visit(block, left);
        left += PolygraphBlock::places;
    }
}

void StripChart::writeLeftOf(double x, double middle, const QString &text)
{
    m_painter.drawText(QRectF(x, middle, 0, 0), Qt::AlignRight | Qt::AlignVCenter | Qt::TextDontClip, text);
}

void StripChart::paint()
{
    if (m_plot.isEmpty())
        return;
    paintFrame();
    m_painter.setClipRect(m_plot, Qt::IntersectClip);
    paintTimeGrid();
    for (const Curve &curve : upperCurves)
        if (curve.channel != Position)
            DrawChannelCurve(m_upper, curve);
    for (const Curve &curve : lowerCurves)
        DrawChannelCurve(m_lower, curve);
    paintEvents();
    forEachBlock([this](const PolygraphBlock &block, int left) { paintBlockTexts(block, left); });
}

void StripChart::paintFrame()
{
    paintPlotGround(m_painter, m_plot);
    m_painter.fillRect(m_events.area.adjusted(0, -1, 0, 1), look::border);
    m_painter.fillRect(m_events.area, eventGround);
    DrawBandGrid(m_upper, 20);
    DrawBandGrid(m_lower, 10);
    paintLabels(m_upper, upperCurves);
    paintLabels(m_lower, lowerCurves);

    m_painter.setPen(eventLabelColour);
    for (int row = 0; const EventRow &event : eventRows)
        writeLeftOf(m_plot.left() - look::gap, m_events.y(row++ + 0.4), text(event.label));
}

void StripChart::DrawBandGrid(const ValueBand &band, int step)
{
    const int labelled = step * band.labelInterval(step, m_textHeight);
    m_painter.setPen(look::text);
    for (int value = step; value < band.highest; value += step) {
        const int y = static_cast<int>(band.y(value));
        m_painter.fillRect(m_plot.left(), y, m_plot.width(), 1, gridColour);
        if (value % labelled == 0)
            writeLeftOf(m_plot.left() - 1, y, QString::number(value) + " -");
    }
}

void StripChart::paintLabels(const ValueBand &band, std::span<const Curve> curves)
{
    int baseline = band.area.top() + look::gap + m_textHeight;
    for (const Curve &curve : curves) {
        if (curve.channel == Volume && !m_bilevel)
            continue;
        m_painter.setPen(curve.colour);
        m_painter.drawText(m_area.left(), baseline, text(curve.label));
        baseline += m_textHeight + 2;
    }
}

void StripChart::paintTimeGrid()
{
    forEachBlock([this](const PolygraphBlock &, int left) {
        for (int place = 0; place < PolygraphBlock::places; place += PolygraphBlock::placesPerSecond)
            m_painter.fillRect(left + place, m_plot.top(), 1, m_plot.height(),
                               place == 0 ? blockStartColour : gridColour);
    });
}

void StripChart::DrawChannelCurve(const ValueBand &band, const Curve &curve)
{
    const int factor = m_bilevel && curve.channel == Pressure ? 2 : 1;
    Trace trace;
    forEachBlock([&](const PolygraphBlock &block, int left) {
        for (const auto [place, value] : block.channels[curve.channel])
            trace.add(left + place, band.y(std::min(factor * value, band.highest)));
    });
    trace.draw(m_painter, curve.colour);
}

void StripChart::paintEvents()
{
    for (int row = 0; const EventRow &event : eventRows) {
        Trace trace;
        forEachBlock([&](const PolygraphBlock &block, int left) {
            for (const auto [place, marks] : block.channels[Marks])
                trace.add(left + place, m_events.y(row + 0.8 * (marks & event.bits) / event.bits));
        });
        trace.draw(m_painter, eventColour);
        ++row;
    }
}

void StripChart::paintBlockTexts(const PolygraphBlock &block, int left)
{
    m_painter.setPen(look::text);
    m_painter.drawText(QRect(left, m_plot.top() + 2, PolygraphBlock::places, m_textHeight), Qt::AlignCenter,
                       QString::number(block.counter));
    for (const auto [place, position] : block.channels[Position])
        writeLeftOf(left + place - 2, m_upper.y(10) - m_textHeight / 2.0, positionLetter(position));

    // Each stands on its sample, or beside the number that has taken that place.
    const QFontMetrics metrics = m_painter.fontMetrics();
    QRegion taken;
    for (const Curve &curve : lowerCurves) {
        if (!curve.showsValue || block.channels[curve.channel].empty())
            continue;
        const auto [place, value] = block.channels[curve.channel].back();
        const QString number = QString::number(value);
        QRect box(0, 0, metrics.horizontalAdvance(number) + 4, metrics.ascent() + 1);
        box.moveBottomRight({left + place, static_cast<int>(m_lower.y(value)) - 1});
        while (taken.intersects(box))
            box.translate(-1, 0);
        taken += box;
        m_painter.fillRect(box, look::panel);
        m_painter.setPen(curve.colour);
        m_painter.drawText(box, Qt::AlignCenter | Qt::TextDontClip, number);
    }
}

} // namespace

void paintPolygraph(QPainter &painter, const QRect &area, const std::deque<PolygraphBlock> &blocks,
                    DeviceType type)
{
    painter.save();
    painter.setFont(look::font(look::smallText));
    StripChart(painter, area, blocks, isBilevel(type)).paint();
    painter.restore();
}
