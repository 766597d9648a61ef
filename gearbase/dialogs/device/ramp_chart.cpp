#include "gearbase/dialogs/device/ramp_chart.h"

#include "common/controls/style/look.h"
#include "common/foundation/values/device_values.h"

#include <QPainter>

#include <algorithm>

namespace
{

constexpr QColor curve(255, 0, 0), guide(128, 128, 128);
constexpr int unit = 10, timeStep = 5, tick = 5;

} // namespace

int Rampe::endTime() const
{
    return std::max(m_values.timeLimit, 0) + timeStep;
}

int Rampe::topPressure() const
{
    return std::max(m_values.pressureLimit, 0) + unit;
}

/// A fixed pressure is its own minimum.
int Rampe::lowestPressure() const
{
    return m_values.deltaPressure == 0 && !m_values.otherRamp ? m_values.pressure : m_values.minPressure;
}

QPoint Rampe::pointOf(int minutes, int pressure) const
{
    const QFontMetrics font = fontMetrics();
    const int left = font.horizontalAdvance(" 00 ") + look::gap, top = font.height() + look::gap;
    const int right = width() - font.horizontalAdvance(m_values.timeTitle) - 2 * look::gap;
    const int bottom = height() - font.height() - look::gap;
    return {left + CDM::Round(double(right - left) * minutes / endTime()),
            bottom + CDM::Round(double(top - bottom) * pressure / topPressure())};
}

void Rampe::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setPen(look::border);
    painter.setBrush(look::panel);
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
    painter.setClipRect(rect().adjusted(1, 1, -1, -1));
    paintExcludedPressures(painter);
    paintAxes(painter);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(0.5, 0.5);
    if (m_values.deltaPressure != 0)
        paintBand(painter);
    else if (m_values.autoRamp)
        paintAutoRamp(painter);
    else
        paintTimedRamp(painter);
}

void Rampe::paintExcludedPressures(QPainter &painter) const
{
    const QBrush hatching(look::softBorder, Qt::FDiagPattern);
    if (m_values.maxPressure != 0)
        painter.fillRect(QRect(pointOf(0, topPressure()), pointOf(endTime(), m_values.maxPressure)),
                         hatching);
    if (lowestPressure() != 0)
        painter.fillRect(QRect(pointOf(0, lowestPressure()), pointOf(endTime(), 0)), hatching);
}

void Rampe::paintAxes(QPainter &painter) const
{
    const QFontMetrics font = fontMetrics();
    const QPoint top = pointOf(0, topPressure()), end = pointOf(endTime(), 0);
    painter.setPen(look::text);
    painter.drawPolyline(QPolygon{top, pointOf(0, 0), end});
    for (int pressure = unit; pressure <= m_values.pressureLimit; pressure += unit) {
        const QPoint at = pointOf(0, pressure);
        const bool isLabelled = pressure % (5 * unit) == 0;
        painter.drawLine(at, at + QPoint(isLabelled ? 2 * tick : tick, 0));
        if (isLabelled)
            painter.drawText(QRect(0, at.y() - font.height() / 2, at.x() - tick, font.height()),
                             Qt::AlignRight, QString::number(pressure / unit));
    }
    for (int minutes = 0; minutes <= m_values.timeLimit; minutes += timeStep) {
        const QPoint at = pointOf(minutes, 0);
        const QString label = QString::number(minutes);
        painter.drawLine(at, at - QPoint(0, tick));
        painter.drawText(at + QPoint(-font.horizontalAdvance(label) / 2, font.height()), label);
    }
    painter.drawText(top - QPoint(0, tick), m_values.pressureTitle);
    painter.drawText(end + QPoint(tick, 0), m_values.timeTitle);
}

/// Where the ramp ends, and where it could end at the latest.
void Rampe::paintGuides(QPainter &painter, int maxTimeWidth) const
{
    const Values &v = m_values;
    if (v.rampTime == 0)
        return;
    painter.setPen(QPen(guide, 1, Qt::DotLine));
    painter.drawPolyline(
        QPolygon{pointOf(0, v.pressure), pointOf(v.rampTime, v.pressure), pointOf(v.rampTime, 0)});
    painter.setPen(QPen(look::text, maxTimeWidth, Qt::DotLine));
    painter.drawLine(pointOf(v.maxRampTime, v.pressure), pointOf(v.maxRampTime, 0));
}

void Rampe::paintBand(QPainter &painter) const
{
    const Values &v = m_values;
    QPolygon band{pointOf(v.rampTime, v.deltaPressure), pointOf(endTime(), v.deltaPressure),
                  pointOf(endTime(), v.pressure), pointOf(v.rampTime, v.pressure)};
    if (v.rampTime != 0)
        band << pointOf(0, v.initPressure);
    painter.setPen(curve);
    painter.setBrush(curve);
    painter.drawPolygon(band);
    paintGuides(painter, 1);
}

void Rampe::paintTimedRamp(QPainter &painter) const
{
    const Values &v = m_values;
    paintGuides(painter, 2);
    painter.setPen(curve);
    if (v.otherRamp) {
        const QPoint end = pointOf(v.rampTime, std::max(v.initPressure, v.minPressure));
        painter.drawLine(pointOf(0, v.pressure), end);
        return paintZigZag(painter, end);
    }
    QPolygon line{pointOf(endTime(), v.pressure), pointOf(v.rampTime, v.pressure)};
    if (v.rampTime != 0)
        line << pointOf(0, v.initPressure);
    painter.drawPolyline(line);
}

/// The pressure waits, then climbs by one unit a minute and reaches the minimum at the maximum ramp time.
void Rampe::paintAutoRamp(QPainter &painter) const
{
    const Values &v = m_values;
    const int climb = std::max(lowestPressure() - v.initPressure, 0);
    const QPoint start = pointOf(std::max(v.maxRampTime - climb / unit, 0), v.initPressure);
    const QPoint end = pointOf(v.maxRampTime, v.initPressure + climb);
    painter.setPen(QPen(curve, 1, Qt::DotLine));
    painter.drawLine(pointOf(0, v.initPressure), start);
    painter.setPen(curve);
    painter.drawLine(start, end);
    if (v.otherRamp)
        paintZigZag(painter, end);
    else
        painter.drawLine(end, pointOf(endTime(), v.initPressure + climb));
}

/// Stands for a pressure that the device finds by itself.
void Rampe::paintZigZag(QPainter &painter, QPoint start) const
{
    constexpr int plateau = 5, dots = 3;
    const int maximum = pointOf(0, m_values.maxPressure).y(), minimum = pointOf(0, m_values.minPressure).y();
    const int high = CDM::Round(0.7 * maximum + 0.3 * minimum),
              low = CDM::Round(0.3 * maximum + 0.7 * minimum);
    QPolygon line{start};
    const auto slopeTo = [&line](int level) {
        line << QPoint(line.last().x() + CDM::Round(0.65 * std::abs(level - line.last().y())), level);
    };
    for (const int level : {high, low}) {
        slopeTo(level);
        line << line.last() + QPoint(plateau, 0);
    }
    slopeTo(high);
    painter.drawPolyline(line);
    for (int dot = 1; dot <= dots; ++dot)
        painter.drawPoint(line.last() + QPoint(2 * dot, 0));
}
