#pragma once

#include <QElapsedTimer>
#include <QObject>
#include <QPointF>
#include <QPointer>
#include <QWindow>

#include <optional>

class QKeyEvent;
class QMouseEvent;
class QWidget;

/// What a hand does once counts once, whatever opens or closes under it. The second half of a double-click, a
/// key held a little too long and a wheel that is meant for the page reach nothing that has just come in
/// their way, Tab comes to the chosen one of several, and no box takes the focus away with it. Works for the
/// whole program while it lives.
class SteadyHand : public QObject
{
public:
    SteadyHand();

    /// For a control, or an area of it, on which a second click takes back what the first has done: a
    /// double-click is one click.
    static void takeDoubleClickAsOne(QWidget &control, const QRect &area = {});

protected:
    bool eventFilter(QObject *receiver, QEvent *event) override;

private:
    using Time = quint32; ///< the window system's milliseconds
    struct Press {
        QPointer<QWindow> window; ///< none once it has closed: when it opens again, it is another one
        Qt::WindowType type = Qt::Widget;
        Qt::MouseButton button = Qt::NoButton;
        Time time = 0;
        QPointF place;
        const QWindow *origin = nullptr; ///< of the place; only to compare
    };

    bool drops(QWindow &receiver, QEvent &event);
    bool dropsPress(QWindow &receiver, const QMouseEvent &event);
    bool dropsRest(const QMouseEvent &event);
    bool isSecondHalf(const Press &press) const;
    bool isUnseen(const Press &press) const;
    bool isHeld(const QKeyEvent &event) const;

    Press m_last;
    Qt::MouseButton m_dropped = Qt::NoButton; ///< until it is released
    QPointer<QWindow> m_opening;              ///< a box that is not on the screen yet
    std::optional<Time> m_changed;            ///< when a box came or went last
    Time m_time = 0;                          ///< of the last event
    QElapsedTimer m_sinceTime;
    int m_releasedKey = 0;
    Time m_releaseTime = 0;
};
