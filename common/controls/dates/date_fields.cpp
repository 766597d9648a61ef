#include "common/controls/dates/date_fields.h"

#include "common/controls/style/icons.h"
#include "common/foundation/texts/interface_language.h"
#include "common/foundation/texts/texts.h"
#include "common/foundation/values/calendar_day.h"

#include <QAction>
#include <QCalendarWidget>
#include <QKeyEvent>
#include <QLocale>
#include <QScreen>
#include <QVBoxLayout>

#include <algorithm>

namespace
{

std::optional<QDate> typedDay(const QString &text)
{
    const std::optional<CMyOleDateTime> typed = readDate(text);
    return typed ? std::optional(calendarDay(*typed)) : std::nullopt;
}

} // namespace

void EntryField::focusInEvent(QFocusEvent *event)
{
    QLineEdit::focusInEvent(event);
    m_isEnteredByClick = event->reason() == Qt::MouseFocusReason;
}

void EntryField::mouseReleaseEvent(QMouseEvent *event)
{
    QLineEdit::mouseReleaseEvent(event);
    if (std::exchange(m_isEnteredByClick, false) && !hasSelectedText())
        selectAll();
}

void EntryField::addArrow(const QString &picture, const std::function<void()> &act)
{
    connect(addAction(icon(picture), TrailingPosition), &QAction::triggered, this, act);
}

DateField::DateField(const QString &name, QWidget *parent) : EntryField(parent)
{
    setObjectName(name);
    addArrow("chevron-down", [this] { openCalendar(); });
    connect(this, &QLineEdit::editingFinished, this, [this] {
        const bool isTyped = isModified();
        setModified(false);
        if (const std::optional<QDate> typed = date())
            setDate(*typed); // in its usual form
        if (isTyped)
            emit dateEntered();
    });
}

void DateField::setDateRange(const QDate &first, const QDate &last)
{
    m_first = first;
    m_last = std::max(first, last);
}

void DateField::setDate(const QDate &date)
{
    setText(startOfDay(std::clamp(date, m_first, m_last)).Format(::text(Txt::DatePattern)));
}

std::optional<QDate> DateField::date() const
{
    const std::optional<QDate> typed = typedDay(text());
    return typed && isInRange(*typed) ? typed : std::nullopt;
}

bool DateField::isOutsideRange() const
{
    const std::optional<QDate> typed = typedDay(text());
    return typed && !isInRange(*typed);
}

void DateField::enter(const QDate &date)
{
    setDate(date);
    emit dateEntered();
}

void DateField::keyPressEvent(QKeyEvent *event)
{
    const std::optional<QDate> now = date();
    const int key = event->key();
    if (!now ||
        (key != Qt::Key_Up && key != Qt::Key_Down && key != Qt::Key_PageUp && key != Qt::Key_PageDown))
        return EntryField::keyPressEvent(event);
    const int by = key == Qt::Key_Up || key == Qt::Key_PageUp ? 1 : -1;
    enter(key == Qt::Key_Up || key == Qt::Key_Down ? now->addDays(by) : now->addMonths(by));
    selectAll();
}

/// Below the field, or above it where the screen ends.
QPoint DateField::besideField(const QSize &popup) const
{
    const QRect field(mapToGlobal(QPoint(0, 0)), size()), available = screen()->availableGeometry();
    const bool fitsBelow = field.bottom() + popup.height() <= available.bottom();
    return {std::min(field.left(), available.right() + 1 - popup.width()),
            fitsBelow ? field.bottom() + 1 : field.top() - popup.height()};
}

void DateField::openCalendar()
{
    auto *popup = new QFrame(this, Qt::Popup);
    popup->setAttribute(Qt::WA_DeleteOnClose);
    auto *calendar = new QCalendarWidget;
    calendar->setLocale(InterfaceLanguage::locale());
    calendar->setFirstDayOfWeek(QLocale::system().firstDayOfWeek()); // as the user is used to
    calendar->setDateRange(m_first, m_last);
    calendar->setSelectedDate(date().value_or(m_last));
    auto *layout = new QVBoxLayout(popup);
    layout->setContentsMargins(1, 1, 1, 1);
    layout->addWidget(calendar);
    const auto choose = [this, popup](const QDate &date) {
        popup->close();
        enter(date);
    };
    connect(calendar, &QCalendarWidget::clicked, this, choose);
    connect(calendar, &QCalendarWidget::activated, this, choose);
    calendar->ensurePolished(); // its size depends on the style
    popup->adjustSize();
    popup->move(besideField(popup->size()));
    popup->show();
    calendar->setFocus();
}

TimeField::TimeField(const QString &name, QWidget *parent) : EntryField(parent)
{
    setObjectName(name);
    addArrow("chevron-down", [this] { step(-1); }); // each one to the left of the last
    addArrow("chevron-up", [this] { step(1); });
    connect(this, &QLineEdit::editingFinished, this, [this] {
        if (const std::optional<QTime> typed = time())
            setTime(*typed); // in its usual form
    });
}

void TimeField::setTwelveHours(bool on)
{
    const std::optional<QTime> shown = time();
    m_twelveHours = on;
    if (shown)
        setTime(*shown);
}

void TimeField::setTime(const QTime &time)
{
    m_half = time.hour() < 12 ? HalfDay::Morning : HalfDay::Afternoon;
    setText(QLocale::c().toString(time, m_twelveHours ? "hh:mm AP" : "HH:mm")); // "PM" in every language
}

std::optional<QTime> TimeField::time() const
{
    return readTime(text(), m_twelveHours ? std::optional(m_half) : std::nullopt);
}

void TimeField::keyPressEvent(QKeyEvent *event)
{
    if (event->key() != Qt::Key_Up && event->key() != Qt::Key_Down)
        return EntryField::keyPressEvent(event);
    step(event->key() == Qt::Key_Up ? 1 : -1);
}

void TimeField::step(int by)
{
    const std::optional<QTime> now = time();
    if (!now)
        return;
    constexpr int minute = 60, hour = 3600;
    const auto colon = text().indexOf(':');
    const int cursor = hasSelectedText() ? selectionStart() : cursorPosition();
    const bool isHour = cursor <= colon;
    setTime(now->addSecs(by * (isHour ? hour : minute)));
    setSelection(isHour ? 0 : static_cast<int>(text().indexOf(':')) + 1, 2);
}
