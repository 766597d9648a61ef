#pragma once

#include <QApplication>
#include <QWheelEvent>
#include <QWidget>

/// Turns the wheel over a control, as a mouse, a fine wheel or a touchpad does.
struct WheelTurns {
    quint64 time = 5000; ///< ms, of the last event

    /// So many events of that angle, ten milliseconds apart; a notch has 120.
    void turn(QWidget &over, int count, int angle, Qt::ScrollPhase phase = Qt::NoScrollPhase)
    {
        for (int i = 0; i < count; ++i) {
            QWheelEvent event({5, 5}, over.mapToGlobal(QPointF(5, 5)), {}, {0, angle}, {}, {}, phase, false);
            event.setTimestamp(time += 10);
            QApplication::sendEvent(&over, &event);
        }
    }
};
