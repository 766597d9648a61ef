#pragma once

#include <QApplication>
#include <QDialog>
#include <QPointer>
#include <QProgressDialog>
#include <QTimer>

#include <functional>

/// Acts on the modal box that opens next, once it is there; the act must close it. Passes over progress
/// boxes, which only a slow computer shows.
inline void onNextBox(std::function<void(QDialog &)> act)
{
    // Guarded: the next box can have the address of the one that has just gone.
    const QPointer<QWidget> before = QApplication::activeModalWidget();
    QTimer::singleShot(0, qApp, [act = std::move(act), before] {
        auto *box = qobject_cast<QDialog *>(QApplication::activeModalWidget());
        if (box && box != before && !qobject_cast<QProgressDialog *>(box))
            act(*box);
        else
            onNextBox(act);
    });
}

/// Presses the button of that object name in the box that opens next.
inline void pressInNextBox(const QString &button)
{
    onNextBox([button](QDialog &box) {
        QMetaObject::invokeMethod(box.findChild<QWidget *>(button), "click", Qt::QueuedConnection);
    });
}
