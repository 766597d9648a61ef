#pragma once

#include <QWidget>

/// The pressure of a device over its first minutes: the ramp, and what follows it.
/// Times in minutes, pressures in tenths of their unit.
class Rampe : public QWidget
{
public:
    struct Values {
        int rampTime = 0, maxRampTime = 0;
        int initPressure = 0, pressure = 0, minPressure = 0, maxPressure = 0;
        int deltaPressure = 0; ///< the second level of a bilevel device; 0: none
        bool autoRamp = false;
        bool otherRamp = false; ///< after the ramp the pressure moves between minimum and maximum
        int timeLimit = 0, pressureLimit = 0; ///< the axes run 5 minutes and one unit further
        QString timeTitle, pressureTitle;
    };

    using QWidget::QWidget;

    void SetRampTime(int minutes) { set(m_values.rampTime, minutes); }
    void SetMaxRampTime(int minutes) { set(m_values.maxRampTime, minutes); }
    void SetInitPressure(int pressure) { set(m_values.initPressure, pressure); }
    void SetPressure(int pressure) { set(m_values.pressure, pressure); }
    void SetMinPressure(int pressure) { set(m_values.minPressure, pressure); }
    void SetMaxPressure(int pressure) { set(m_values.maxPressure, pressure); }
    void SetDeltaPressure(int pressure) { set(m_values.deltaPressure, pressure); }
    void SetAutoRamp(bool on) { set(m_values.autoRamp, on); }
    void SetTimeRamp() { set(m_values.otherRamp, false); }
    void SetOtherRamp() { set(m_values.otherRamp, true); }
    void SetMaxRampTimeLimit(int minutes) { set(m_values.timeLimit, minutes); }
    void SetMaxPressureLimit(int pressure) { set(m_values.pressureLimit, pressure); }
    void SetTextX(const QString &title) { set(m_values.timeTitle, title); }
    void SetTextY(const QString &title) { set(m_values.pressureTitle, title); }

    /// Where the chart shows that pressure at that time.
    QPoint pointOf(int minutes, int pressure) const;
    QSize sizeHint() const override { return {420, 240}; }

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    template <typename Value>
    void set(Value &member, const Value &value)
    {
        member = value;
        update();
    }

    int endTime() const;
    int topPressure() const;
    int lowestPressure() const;
    void paintExcludedPressures(QPainter &painter) const;
    void paintAxes(QPainter &painter) const;
    void paintGuides(QPainter &painter, int maxTimeWidth) const;
    void paintBand(QPainter &painter) const;
    void paintTimedRamp(QPainter &painter) const;
    void paintAutoRamp(QPainter &painter) const;
    void paintZigZag(QPainter &painter, QPoint start) const;

    Values m_values;
};
