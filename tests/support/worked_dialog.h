#pragma once

#include "tests/support/keys_and_clicks.h"
#include "tests/support/modal_box.h"

#include <QAbstractButton>
#include <QLabel>
#include <QLineEdit>

#include <stdexcept>

template <typename Widget = QWidget>
Widget &control(const QWidget &dialog, const QString &name)
{
    auto *widget = dialog.findChild<Widget *>(name);
    return widget ? *widget : throw std::logic_error("There is no " + name.toStdString());
}

inline void click(const QWidget &dialog, const QString &button)
{
    control<QAbstractButton>(dialog, button).click();
}

/// In place of what the field holds.
inline void type(const QWidget &dialog, const QString &name, const QString &keys)
{
    auto &field = control<QLineEdit>(dialog, name);
    field.clear();
    QTest::keyClicks(&field, keys);
}

/// Presses OK. Answers the last line of the message that refuses it; empty when the dialog was accepted.
inline QString refusalOf(QDialog &dialog)
{
    QString said = "nothing";
    QTimer reader;
    QObject::connect(&reader, &QTimer::timeout, [&] {
        if (auto *box = qobject_cast<QDialog *>(QApplication::activeModalWidget())) {
            const QString second = control<QLabel>(*box, "line2").text();
            said = second.isEmpty() ? control<QLabel>(*box, "line1").text() : second;
            box->accept();
        }
    });
    reader.start();
    click(dialog, "ok");
    return dialog.result() == QDialog::Accepted ? QString() : said;
}
