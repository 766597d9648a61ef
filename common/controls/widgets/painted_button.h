#pragma once

#include <QAbstractButton>
#include <QKeyEvent>

/// A button that paints itself. Return presses it, as Space does every button.
class PaintedButton : public QAbstractButton
{
public:
    using QAbstractButton::QAbstractButton;

protected:
    void keyPressEvent(QKeyEvent *event) override
    {
        if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
            click();
        else
            QAbstractButton::keyPressEvent(event);
    }
};
