#include "plugin/live/signals/sampling_drawing.h"

#include "common/controls/style/look.h"
#include "common/foundation/texts/texts.h"
#include "gearbase/dialogs/device/maintenance_dialogs.h"
#include "plugin/live/signals/body_position.h"
#include "plugin/live/signals/running_plot.h"
#include "plugin/live/signals/stream_curves.h"

#include <QPainter>

#include <algorithm>

namespace
{

constexpr QColor gridColour{192, 192, 192}, eventColour{0, 0, 175};
constexpr auto &polledColours = CBDDChannelDisplaySelect::colours;

constexpr int scaleWidth = 36, panelWidth = 250;
constexpr int highestFlow = 1000;

enum class Side { Left, Right };

/// The ground of a band and its dashed lines, as many of which are numbered as have room.
void paintGrid(QPainter &painter, const ValueBand &band, int step, Side numbers)
{
    paintPlotGround(painter, band.area);
    const int textHeight = painter.fontMetrics().height();
    const int labelled = step * band.labelInterval(step, textHeight);
    for (int value = 0; value <= band.highest; value += step) {
        const int y = static_cast<int>(band.y(value));
        painter.setPen(QPen(gridColour, 0, Qt::DashLine));
        painter.drawLine(band.area.left(), y, band.area.right(), y);
        if (value % labelled != 0)
            continue;
        const int top =
            std::max(band.area.top(), std::min(y - textHeight / 2, band.area.bottom() - textHeight));
        const int left = numbers == Side::Left ? band.area.left() - scaleWidth - 5 : band.area.right() + 6;
        painter.setPen(look::mutedText);
        painter.drawText(QRect(left, top, scaleWidth, textHeight),
                         numbers == Side::Left ? Qt::AlignRight : Qt::AlignLeft, QString::number(value));
    }
}

/// Values above the band lie on its edge.
void paintCurve(QPainter &painter, const ValueBand &band, const QColor &colour, const auto &samples,
                const auto &valueOf)
{
    Trace trace;
    for (int x = band.area.left(); const auto &sample : samples)
        trace.add(x++, band.y(std::min<int>(valueOf(sample), band.highest)));
    trace.draw(painter, colour);
}

QRect polledPlot(const QRect &area)
{
    return area.adjusted(look::margin + 1, look::margin, -scaleWidth - look::gap, -1);
}

/// From the top: the bands of the curves, then two strips of events; the panel stands beside them all.
struct StreamAreas {
    StreamAreas(const QRect &area, bool bilevel)
    {
        const QRect all = area.adjusted(scaleWidth, look::gap, -look::margin, -1);
        panel = QRect(all.right() + 1 - panelWidth, all.top(), panelWidth, all.height());
        int top = all.top();
        const auto band = [&](int height, int highest) {
            constexpr int between = 4;
            const QRect bandArea(all.left(), top, all.width() - panelWidth - look::gap, height);
            top += height + between;
            return ValueBand{bandArea, highest};
        };
        const int stripHeight = all.height() / 11, curvesHeight = all.height() - 2 * stripHeight;
        if (bilevel) {
            effort = band(curvesHeight / 8, 300);
            oximetry = band(curvesHeight / 4, 300);
        }
        main = band(all.top() + curvesHeight - look::gap - top, bilevel ? 300 : 255);
        events = band(stripHeight, 21);
        limitation = band(stripHeight, 21);
    }

    ValueBand of(const StreamCurve &curve) const
    {
        if (curve.value == &StreamFrame::flow)
            return {main.area, highestFlow};
        return curve.area == StreamCurve::Area::Main     ? main
               : curve.area == StreamCurve::Area::Effort ? effort
                                                         : oximetry;
    }

    ValueBand effort, oximetry, main, events, limitation;
    QRect panel;
};

void paintStreamGrid(QPainter &painter, const ValueBand &band, int step, int framesPerSecond)
{
    constexpr int lineDistance = 25;
    paintGrid(painter, band, step, Side::Left);
    for (int x = lineDistance; x < band.area.width(); x += lineDistance) {
        painter.setPen(QPen(gridColour, 0, x % (10 * framesPerSecond) == 0 ? Qt::DashLine : Qt::DotLine));
        painter.drawLine(band.area.left() + x, band.area.top(), band.area.left() + x, band.area.bottom());
    }
}

void paintEventStrips(QPainter &painter, const StreamAreas &areas, const StreamPicture &picture)
{
    using Column = StreamPicture::Column;
    paintPlotGround(painter, areas.events.area);
    paintPlotGround(painter, areas.limitation.area);
    for (int base = 0; const int bit : {0x80, 0x04, 0x10, 0x20, 0x40}) {
        paintCurve(painter, areas.events, eventColour, picture.columns,
                   [=](const Column &column) { return column.events & bit ? base + 3 : base; });
        base += 4;
    }
    paintCurve(painter, areas.limitation, eventColour, picture.columns,
               [](const Column &column) { return 7 * (column.events & 0x03); });
}

void paintPositionLetters(QPainter &painter, const ValueBand &band, const StreamPicture &picture)
{
    painter.setPen(look::text);
    const int width = painter.fontMetrics().horizontalAdvance('M');
    int freeFrom = band.area.left(); // a gap or the start of a recording cuts a block short
    for (int x = band.area.left(); const StreamPicture::Column &column : picture.columns) {
        if (column.beginsBlock && x >= freeFrom && x + width < band.area.right()) {
            painter.drawText(QPointF(x + 2, band.y(column.frame.position) - 2),
                             positionLetter(column.frame.position));
            freeFrom = x + width;
        }
        ++x;
    }
}

/// Writes lines one below the other into the panel.
class PanelWriter
{
public:
    PanelWriter(QPainter &painter, const QRect &panel)
        : m_painter(painter), m_rest(panel.adjusted(look::gap, look::gap, -look::gap, -look::gap))
    {
    }

    void write(const QString &line, const QColor &colour = look::text)
    {
        m_painter.setPen(colour);
        QRect used;
        m_painter.drawText(m_rest, Qt::TextWordWrap, line, &used);
        m_rest.setTop(m_rest.top() + used.height() + spacing);
    }
    /// The values stand in a column, behind the first colon.
    void writeValue(const QString &label, const QColor &colour)
    {
        const qsizetype colon = std::max<qsizetype>(label.indexOf(':'), 0);
        m_painter.setPen(colour);
        m_painter.drawText(m_rest, 0, label.first(colon).trimmed());
        const int nameWidth = m_rest.width() / 2;
        m_rest.adjust(nameWidth, 0, 0, 0);
        write(": " + label.mid(colon + 1).trimmed(), colour);
        m_rest.adjust(-nameWidth, 0, 0, 0);
    }
    /// By a gap at least.
    void skipTo(int y) { m_rest.setTop(std::max(m_rest.top() + look::margin, y)); }
    void skipToLast(std::size_t lines)
    {
        skipTo(m_rest.bottom() - static_cast<int>(lines) * (m_painter.fontMetrics().height() + spacing));
    }

private:
    static constexpr int spacing = 3;

    QPainter &m_painter;
    QRect m_rest;
};

void paintPanel(QPainter &painter, const QRect &panel, const StreamPicture &picture, const StreamTexts &texts)
{
    paintPlotGround(painter, panel);
    PanelWriter writer(painter, panel);
    painter.setFont(look::font(look::smallText, true));
    writer.write(text(Txt::Settings));
    painter.setFont(look::font(look::smallText));
    for (const QString &line : texts.settings)
        writer.write(line);
    writer.skipTo(panel.top() + panel.height() * 2 / 5);
    if (picture.newest)
        for (const StreamCurve &curve : streamCurves(picture.type))
            writer.writeValue(curve.label(picture.newest->frame), curve.colour);
    writer.skipToLast(texts.recording.size());
    for (const QString &line : texts.recording)
        writer.write(line);
}

} // namespace

int polledPlotWidth(const QRect &area)
{
    return polledPlot(area).width();
}

void paintPolledSamples(QPainter &painter, const QRect &area, const std::vector<PolledChannels> &samples,
                        std::uint8_t visible)
{
    const ValueBand band{polledPlot(area), 255};
    painter.setFont(look::font(look::smallText));
    paintGrid(painter, band, 25, Side::Right);
    for (std::size_t channel = 0; channel < polledColours.size(); ++channel)
        if (visible >> channel & 1)
            paintCurve(painter, band, polledColours[channel], samples,
                       [channel](const PolledChannels &sample) { return sample[channel]; });
}

int streamPlotWidth(const QRect &area)
{
    return StreamAreas(area, false).main.area.width();
}

void paintStream(QPainter &painter, const QRect &area, const StreamPicture &picture, const StreamTexts &texts)
{
    const StreamAreas areas(area, isBilevel(picture.type));
    painter.setFont(look::font(look::smallText));
    paintStreamGrid(painter, areas.main, 25, picture.framesPerSecond);
    if (isBilevel(picture.type)) {
        paintStreamGrid(painter, areas.effort, 50, picture.framesPerSecond);
        paintStreamGrid(painter, areas.oximetry, 50, picture.framesPerSecond);
        paintPositionLetters(painter, areas.effort, picture);
    }
    for (const StreamCurve &curve : streamCurves(picture.type))
        paintCurve(painter, areas.of(curve), curve.colour, picture.columns,
                   [&](const StreamPicture::Column &column) { return column.frame.*curve.value; });
    paintEventStrips(painter, areas, picture);
    paintPanel(painter, areas.panel, picture, texts);
}
