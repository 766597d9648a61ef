#pragma once

#include <QApplication>
#include <QMouseEvent>
#include <QWidget>
#include <QWindow>

/// As from a hand: it comes to the window, `after` ms behind the one before. The control must be shown.
inline void clickByHand(const QWidget &control, const QPoint &place, int after)
{
    static quint64 now = 1'000'000;
    now += static_cast<quint64>(after);
    const QPoint inWindow = control.mapTo(control.window(), place);
    for (const bool isDown : {true, false}) {
        QMouseEvent event(isDown ? QEvent::MouseButtonPress : QEvent::MouseButtonRelease, inWindow, inWindow,
                          control.mapToGlobal(place), Qt::LeftButton, isDown ? Qt::LeftButton : Qt::NoButton,
                          {});
        event.setTimestamp(now);
        QApplication::sendEvent(control.window()->windowHandle(), &event);
    }
}
