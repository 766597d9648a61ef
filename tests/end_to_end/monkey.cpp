#include "tests/end_to_end/monkey.h"
#include "tests/support/keys_and_clicks.h"

#include <QAbstractButton>
#include <QApplication>
#include <QDeadlineTimer>
#include <QEventLoop>
#include <QFileDialog>
#include <QLineEdit>
#include <QPointer>
#include <QTimer>
#include <QWindow>

namespace
{

QWidget *openBox()
{
    QWidget *popup = QApplication::activePopupWidget();
    return popup ? popup : QApplication::activeModalWidget();
}

/// The task bar leaves the page: at the weight of other buttons the monkey would never get deep into one.
int weightOf(const QWidget &widget)
{
    for (const QWidget *owner = &widget; owner; owner = owner->parentWidget())
        if (owner->inherits("CTaskWnd"))
            return qobject_cast<const QAbstractButton *>(&widget) ? 1 : 0;
    if (qobject_cast<const QAbstractButton *>(&widget))
        return widget.objectName() == "ok" ? 12 : 6;
    return widget.inherits("QLabel") ? 0 : widget.width() * widget.height() > 50000 ? 8 : 3;
}

} // namespace

Monkey::Monkey(QWidget &mainWindow, QString folder, unsigned seed)
    : m_mainWindow(mainWindow), m_folder(std::move(folder)), m_random(seed)
{
}

void Monkey::play(int steps, int seconds)
{
    m_isOver = [this, steps, end = QDeadlineTimer(1000 * seconds)] {
        return m_stepsDone >= steps || end.hasExpired();
    };
    QEventLoop program;
    QTimer look;
    connect(&look, &QTimer::timeout, &program, [&] {
        if (m_isOver() && !openBox())
            program.quit();
    });
    look.start(200);
    planStep();
    program.exec();
}

/// Each by a timer of its own, which also fires in the loop of a box that the step before has opened.
void Monkey::planStep()
{
    QTimer::singleShot(3, this, [this] {
        planStep();
        step();
    });
}

void Monkey::step()
{
    QWidget *box = openBox();
    if (box && (box->inherits("CWaitingDlg") || box->inherits("QProgressDialog")) && below(200) > 0)
        return;
    if (m_isOver()) {
        if (auto *dialog = qobject_cast<QDialog *>(box); dialog && !dialog->inherits("CWaitingDlg"))
            dialog->done(QDialog::Rejected);
        else if (box && !dialog)
            box->close();
        return;
    }
    ++m_stepsDone;
    if (beforeEachStep)
        beforeEachStep();
    if (auto *chooser = qobject_cast<QFileDialog *>(box))
        return answer(*chooser);
    QWidget &window = box ? *box : m_mainWindow;
    if (!window.windowHandle())
        return;
    if (window.inherits("CEditPassWord") && below(4) > 0) {
        window.findChild<QLineEdit *>()->setText(accessCode);
        return QTest::keyClick(window.windowHandle(), Qt::Key_Return);
    }
    m_seen.insert(window.metaObject()->className());
    if (below(4) == 0)
        useKeys(window);
    else
        useMouse(window, *pickWidget(window));
}

void Monkey::answer(QFileDialog &chooser)
{
    const QString place = m_folder + "/place" + QString::number(below(2));
    const bool wantsFolder = chooser.fileMode() == QFileDialog::Directory;
    const QString choice = wantsFolder ? place : place + "/chosen.dat";
    QDir().mkpath(place);
    chooser.findChild<QLineEdit *>("fileNameEdit")->setText(choice);
    const bool isTaken = chooser.selectedFiles() == QStringList{choice} && below(3) > 0;
    chooser.QDialog::done(isTaken ? QDialog::Accepted : QDialog::Rejected);
}

QWidget *Monkey::pickWidget(QWidget &window)
{
    QWidgetList lots{&window};
    for (QWidget *widget : window.findChildren<QWidget *>())
        if (widget->window() == &window && widget->isEnabled() && !widget->visibleRegion().isEmpty())
            lots.insert(lots.size(), weightOf(*widget), widget);
    return lots[below(lots.size())];
}

void Monkey::useMouse(QWidget &window, QWidget &widget)
{
    m_seen.insert(widget.metaObject()->className());
    const QRect seen = widget.visibleRegion().boundingRect();
    if (seen.isEmpty())
        return;
    const auto somewhere = [&] {
        return widget.mapTo(&window, seen.topLeft() + QPoint(below(seen.width()), below(seen.height())));
    };
    const QPoint from = somewhere(), to = below(5) == 0 ? somewhere() : from;
    const QPointer<QWindow> handle = window.windowHandle();
    const int kind = below(20);
    if (kind < 2) {
        QWheelEvent wheel(from, window.mapToGlobal(from), {}, {0, kind == 0 ? 120 : -120}, Qt::NoButton, {},
                          Qt::NoScrollPhase, false);
        QApplication::sendEvent(handle, &wheel);
        return;
    }
    const Qt::MouseButton button = kind == 2 ? Qt::RightButton : Qt::LeftButton;
    const Qt::KeyboardModifiers held = kind == 3   ? Qt::ControlModifier
                                       : kind == 4 ? Qt::ShiftModifier
                                                   : Qt::NoModifier;
    // Each event may close the window.
    for (int clicks = kind < 7 && kind > 4 ? 2 : 1; clicks > 0 && handle; --clicks) {
        QTest::mousePress(handle, button, held, from);
        if (handle && to != from)
            QTest::mouseMove(handle, to);
        if (handle)
            QTest::mouseRelease(handle, button, held, to);
    }
}

void Monkey::useKeys(QWidget &window)
{
    static constexpr Qt::Key keys[] = {Qt::Key_Tab,    Qt::Key_Tab,    Qt::Key_Return,   Qt::Key_Escape,
                                       Qt::Key_Space,  Qt::Key_Left,   Qt::Key_Right,    Qt::Key_Up,
                                       Qt::Key_Down,   Qt::Key_Home,   Qt::Key_End,      Qt::Key_PageDown,
                                       Qt::Key_PageUp, Qt::Key_Delete, Qt::Key_Backspace};
    static constexpr QKeyCombination expertKeys[] = {Qt::CTRL | Qt::ALT | Qt::Key_F9,
                                                     Qt::CTRL | Qt::ALT | Qt::Key_F8,
                                                     Qt::CTRL | Qt::ALT | Qt::SHIFT | Qt::Key_F2};
    static constexpr std::string_view characters = "0123456789aZ./-@%& ";
    QApplication::setActiveWindow(&window);
    const int kind = below(20);
    const QKeyCombination expert = expertKeys[below(std::size(expertKeys))];
    const QChar character = QLatin1Char(characters[below(std::ssize(characters))]);
    // One event alone: the window may be gone after it.
    const auto press = [&window](int key, Qt::KeyboardModifiers held, const QString &text) {
        QTest::simulateEvent(window.windowHandle(), true, key, held, text, false);
    };
    if (kind == 0)
        press(expert.key(), expert.keyboardModifiers(), {});
    else if (kind < 8)
        press(character.toUpper().unicode(), {}, character);
    else
        press(keys[below(std::size(keys))], {}, {});
}
