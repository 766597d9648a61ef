#pragma once

#include "plugin/settings/pages/value_bar.h"
#include "tests/plugin/settings/records.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/modal_box.h"

#include <QAbstractButton>
#include <QLabel>
#include <QLineEdit>

#include <stdexcept>

template <typename Control = QWidget>
Control &part(const QWidget &window, const QString &name)
{
    auto *found = window.findChild<Control *>(name);
    return found ? *found : throw std::runtime_error("no control " + name.toStdString());
}

inline void activate(QWidget &window)
{
    window.show();
    QApplication::setActiveWindow(&window);
    QApplication::processEvents();
}

inline void press(const QWidget &window, const QString &button)
{
    part<QAbstractButton>(window, button).click();
}

inline void pressKey(const QWidget &window, const QString &control, Qt::Key key, int times = 1)
{
    QWidget &named = part(window, control);
    for (int i = 0; i < times; ++i)
        QTest::keyClick(qobject_cast<ValueBar *>(&named) ? named.focusProxy() : &named, key);
}

inline std::string shownValue(const QWidget &window, const QString &bar)
{
    return part<QLabel>(part(window, bar), "valueText").text().toStdString();
}

/// Answers the next question for the access code, which the test's profile sets to "pebble".
inline void giveCode(const QString &code)
{
    appProfile().setText("Access", "Maintenance", "pebble");
    onNextBox([code](QDialog &box) {
        box.findChild<QLineEdit *>()->setText(code);
        box.accept();
    });
}
