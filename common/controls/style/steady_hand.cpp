#include "common/controls/style/steady_hand.h"

#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QLineF>
#include <QMouseEvent>
#include <QRadioButton>
#include <QScrollBar>

#include <algorithm>
#include <cstdlib>

namespace
{

constexpr int doubleClick = 400, slowDoubleClick = 800; // ms
constexpr int tremble = 10;                             // pixels
constexpr int heldKeyGap = 20;                          // ms
constexpr char doubleClickIsOne[] = "doubleClickIsOne"; // a property: where

/// The window system's milliseconds begin anew after 50 days.
int since(quint32 before, quint32 now)
{
    return static_cast<int>(now - before);
}

/// The list, menu or calendar that is open at that place.
QWidget *popupAt(const QPoint &place)
{
    const QWidgetList windows = QApplication::topLevelWidgets();
    const auto found = std::ranges::find_if(windows, [&](const QWidget *window) {
        return window->windowType() == Qt::Popup && window->isVisible() && window->geometry().contains(place);
    });
    return found == windows.end() ? nullptr : *found;
}

bool takesDoubleClickAsOne(QWindow &window, const QPointF &place)
{
    const QWidget *const page = QWidget::find(window.winId());
    if (!page)
        return false;
    const QWidget *const child = page->childAt(page->mapFromGlobal(place).toPoint());
    const QWidget *const control = child ? child : page;
    const QVariant area = control->property(doubleClickIsOne);
    return area.isValid() &&
           (area.toRect().isNull() || area.toRect().contains(control->mapFromGlobal(place).toPoint()));
}

/// What places on the screen are measured from: the same for all windows. Under Wayland, though, no program
/// knows where its windows are, only where its lists lie on them.
const QWindow *originOf(const QWindow *window)
{
    if (!QGuiApplication::platformName().startsWith("wayland"))
        return nullptr;
    while (window->type() == Qt::Popup && window->transientParent())
        window = window->transientParent();
    return window;
}

bool answersOnce(int key)
{
    return key == Qt::Key_Return || key == Qt::Key_Enter || key == Qt::Key_Space || key == Qt::Key_Escape;
}

/// Text goes on while a key is held.
bool takesText(const QObject *receiver)
{
    const auto *control = qobject_cast<const QWidget *>(receiver);
    return control && control->testAttribute(Qt::WA_InputMethodEnabled);
}

/// The receiver, when it is a control that the wheel would edit.
QWidget *editedByWheel(QObject *receiver)
{
    const bool isOne = qobject_cast<QComboBox *>(receiver) || qobject_cast<QAbstractSpinBox *>(receiver) ||
                       (qobject_cast<QAbstractSlider *>(receiver) && !qobject_cast<QScrollBar *>(receiver));
    return isOne ? static_cast<QWidget *>(receiver) : nullptr;
}

/// Of several choices Tab comes to the one that is made; the toolkit sees to it only once one of them has had
/// the focus.
void leadTabToChosen(const QRadioButton &chosen)
{
    if (!chosen.isChecked())
        return;
    for (auto *choice : chosen.window()->findChildren<QRadioButton *>())
        if (choice->group() == chosen.group() && (chosen.group() || choice->parent() == chosen.parent()))
            choice->setFocusPolicy(choice == &chosen ? Qt::StrongFocus : Qt::ClickFocus);
}

/// Under X11 the toolkit hands the focus on to a box that opens, and does not take it back from one that has
/// gone before it came.
void returnFocus(const QWindow &hidden)
{
    QWindow *const owner = hidden.transientParent();
    if (owner && !QGuiApplication::focusWindow() &&
        QGuiApplication::applicationState() == Qt::ApplicationActive)
        owner->requestActivate();
}

} // namespace

SteadyHand::SteadyHand()
{
    m_sinceTime.start();
    qApp->installEventFilter(this);
}

void SteadyHand::takeDoubleClickAsOne(QWidget &control, const QRect &area)
{
    control.setProperty(doubleClickIsOne, area);
}

/// Clicks are judged where they come to a window: what code sends to a control is no hand's.
bool SteadyHand::eventFilter(QObject *receiver, QEvent *event)
{
    if (receiver->isWindowType())
        return drops(static_cast<QWindow &>(*receiver), *event);
    switch (event->type()) {
    case QEvent::ShortcutOverride:
    case QEvent::KeyPress:
        if (!isHeld(static_cast<QKeyEvent &>(*event)) || takesText(receiver))
            return false;
        event->accept(); // no shortcut hears it, either
        return true;
    case QEvent::Polish:
        if (auto *control = editedByWheel(receiver); control && control->focusPolicy() == Qt::WheelFocus)
            control->setFocusPolicy(Qt::StrongFocus);
        if (auto *choice = qobject_cast<QRadioButton *>(receiver)) {
            connect(choice, &QRadioButton::toggled, this, [choice] { leadTabToChosen(*choice); });
            leadTabToChosen(*choice);
        }
        return false;
    case QEvent::Wheel:
        if (!editedByWheel(receiver))
            return false;
        event->ignore(); // it goes on to what the control lies on
        return true;
    default:
        return false;
    }
}

bool SteadyHand::drops(QWindow &receiver, QEvent &event)
{
    const quint64 time = event.isInputEvent() ? static_cast<QInputEvent &>(event).timestamp() : 0;
    if (time != 0) {
        m_time = static_cast<Time>(time);
        m_sinceTime.start();
    }
    const Time now = m_time + static_cast<Time>(m_sinceTime.elapsed());
    switch (event.type()) {
    case QEvent::MouseButtonPress:
        return dropsPress(receiver, static_cast<QMouseEvent &>(event));
    case QEvent::MouseButtonDblClick: // follows its press
    case QEvent::MouseMove:
    case QEvent::MouseButtonRelease:
        return dropsRest(static_cast<QMouseEvent &>(event));
    case QEvent::KeyRelease:
        m_releasedKey = static_cast<QKeyEvent &>(event).key();
        [[fallthrough]];
    case QEvent::FocusIn: // a held key may just have been released in the window before
        m_releaseTime = now;
        return false;
    case QEvent::Show:
        if (receiver.type() == Qt::Dialog)
            m_opening = &receiver;
        return false;
    case QEvent::Expose:
        if (&receiver != m_opening)
            return false;
        m_opening = nullptr;
        [[fallthrough]];
    case QEvent::WindowUnblocked:
        m_changed = now;
        return false;
    case QEvent::Hide:
        if (&receiver == m_last.window)
            m_last.window = nullptr;
        returnFocus(receiver);
        return false;
    default:
        return false;
    }
}

bool SteadyHand::dropsPress(QWindow &receiver, const QMouseEvent &event)
{
    m_dropped = Qt::NoButton;
    if (event.timestamp() == 0) // the program's own
        return false;
    const QWidget *const open = QApplication::activePopupWidget();
    const QWidget *const met = open ? popupAt(event.globalPosition().toPoint()) : nullptr;
    QWindow *const window = met ? met->windowHandle() : open ? open->windowHandle() : &receiver;
    Press press{window, window->type(), event.button(), m_time, event.globalPosition(), originOf(window)};
    const bool isDropped = isSecondHalf(press) || isUnseen(press);
    if (isDropped)
        m_dropped = press.button;
    if (isDropped && m_last.type == Qt::Popup)
        return true; // what lies below a list waits from the choice on, however many clicks come
    if (isDropped) { // there may be a third one
        press.window = nullptr;
        press.type = m_last.type;
    }
    if (isDropped || met || !open) // else it only closes a list
        m_last = press;
    return isDropped;
}

/// What follows a dropped press goes with it.
bool SteadyHand::dropsRest(const QMouseEvent &event)
{
    const bool isDropped = (event.buttons() | event.button()) & m_dropped;
    if (!(event.buttons() & m_dropped))
        m_dropped = Qt::NoButton;
    return isDropped;
}

/// Of a double-click that began in another window, or that its control takes for one click.
bool SteadyHand::isSecondHalf(const Press &press) const
{
    const bool isSameWindow = press.window == m_last.window;
    if (isSameWindow && !takesDoubleClickAsOne(*press.window, press.place))
        return false;
    const bool leavesList = m_last.type == Qt::Popup && !m_last.window;
    const int longest = isSameWindow ? std::max(doubleClick, QApplication::doubleClickInterval())
                        : leavesList ? slowDoubleClick
                                     : doubleClick;
    const int passed = since(m_last.time, press.time);
    if (press.button != m_last.button || passed < 0 || passed >= longest)
        return false;
    const bool isBetweenBoxes = !isSameWindow && m_last.type == Qt::Dialog && press.type == Qt::Dialog;
    return isBetweenBoxes || press.origin != m_last.origin ||
           QLineF(press.place, m_last.place).length() <= tremble;
}

/// A window that waits for a box loses its clicks, and they are not known here. The one that follows them
/// comes sooner behind the box than the box behind the last click that is known.
bool SteadyHand::isUnseen(const Press &press) const
{
    const int there = m_changed ? since(*m_changed, press.time) : doubleClick;
    return std::abs(there) < doubleClick && there < since(m_last.time, *m_changed);
}

/// A held key is released and pressed again at once, or through a remote desktop a little later, which the
/// toolkit does not always call a repetition. The time before is for windows that learn late of their focus.
bool SteadyHand::isHeld(const QKeyEvent &event) const
{
    const int passed = since(m_releaseTime, static_cast<Time>(event.timestamp()));
    const bool isAtOnce = event.timestamp() != 0 && passed > -doubleClick && passed <= heldKeyGap;
    return answersOnce(event.key()) && (event.isAutoRepeat() || (isAtOnce && event.key() == m_releasedKey));
}
