#include "gearbase/dialogs/fields/month_calendar.h"

#include "common/controls/style/icons.h"
#include "common/controls/style/look.h"
#include "common/foundation/values/calendar_day.h"
#include "common/foundation/values/clock.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPainter>
#include <QToolButton>

#include <algorithm>
#include <array>

namespace
{

constexpr int columnWidth = 38, rowHeight = 22, side = 10, arrow = 24;
constexpr int titleTop = 8, weekdaysTop = titleTop + arrow + 2, daysTop = weekdaysTop + rowHeight + 2;
constexpr int monthHeight = daysTop + 6 * rowHeight, calendarWidth = 2 * side + 7 * columnWidth;

constexpr std::array monthNames{Txt::January,   Txt::February, Txt::March,    Txt::April,
                                Txt::May,       Txt::June,     Txt::July,     Txt::August,
                                Txt::September, Txt::October,  Txt::November, Txt::December};
constexpr std::array weekdayNames{Txt::Mo, Txt::Tu, Txt::We, Txt::Th, Txt::Fr, Txt::Sa, Txt::Su};

/// Of the upper month.
const QDate earliestMonth(1996, 1, 1), latestMonth(2095, 11, 1);

QDate firstOfMonth(const QDate &day)
{
    return {day.year(), day.month(), 1};
}

} // namespace

Calendar::Calendar(QWidget *parent) : QWidget(parent), m_selected(earliestMonth), m_firstMonth(earliestMonth)
{
    setFixedSize(calendarWidth, 2 * monthHeight + side);
    setFocusPolicy(Qt::StrongFocus);
    connect(addArrow("previousMonth", "previous-page", Txt::PreviousMonth, side), &QToolButton::clicked, this,
            &Calendar::DownDate);
    connect(addArrow("nextMonth", "next-page", Txt::NextMonth, calendarWidth - side - arrow),
            &QToolButton::clicked, this, &Calendar::UpDate);
    const auto today = Clock::now().fields();
    SetDateProg({today.year, today.month, today.day});
}

QToolButton *Calendar::addArrow(const QString &name, const QString &picture, Txt purpose, int left)
{
    auto *button = new QToolButton(this);
    button->setObjectName(name);
    button->setAccessibleName(text(purpose));
    button->setAutoRaise(true);
    button->setAutoRepeat(true);
    button->setIcon(icon(picture));
    button->setGeometry(left, titleTop, arrow, arrow);
    return button;
}

bool Calendar::reaches(const QDate &day)
{
    return day >= earliestMonth && day < latestMonth.addMonths(2);
}

void Calendar::SetDateProg(const QDate &day)
{
    if (!reaches(day))
        return;
    m_selected = day;
    showMonth(std::min(firstOfMonth(day), latestMonth));
}

void Calendar::showMonth(const QDate &month)
{
    if (month < earliestMonth || month > latestMonth)
        return QApplication::beep();
    m_firstMonth = month;
    update();
    sayCurrentItem(this);
}

int Calendar::columnOf(const QDate &day) const
{
    return (day.dayOfWeek() - locale().firstDayOfWeek() + 7) % 7;
}

QRect Calendar::dayRect(const QDate &day) const
{
    if (day < m_firstMonth || day >= m_firstMonth.addMonths(2))
        return {};
    const int top = (day.month() == m_firstMonth.month() ? 0 : monthHeight) + daysTop;
    const int week = (columnOf(firstOfMonth(day)) + day.day() - 1) / 7;
    return {side + columnOf(day) * columnWidth, top + week * rowHeight, columnWidth, rowHeight};
}

QString Calendar::itemText(int item) const
{
    return startOfDay(m_firstMonth.addDays(item)).Format(text(Txt::DatePattern));
}

int Calendar::currentItem() const
{
    return dayRect(m_selected).isEmpty() ? -1 : int(m_firstMonth.daysTo(m_selected));
}

void Calendar::mousePressEvent(QMouseEvent *event)
{
    if (event->button() != Qt::LeftButton)
        return;
    for (QDate day = m_firstMonth; day < m_firstMonth.addMonths(2); day = day.addDays(1))
        if (dayRect(day).contains(event->pos()))
            m_selected = day;
    update();
}

void Calendar::keyPressEvent(QKeyEvent *event)
{
    const auto move = [this](int days) {
        // After paging, the keys go on in the months that are shown.
        const QDate day = dayRect(m_selected).isEmpty() ? m_firstMonth : m_selected.addDays(days);
        if (!reaches(day))
            return QApplication::beep();
        m_selected = day;
        showMonth(std::clamp(m_firstMonth, firstOfMonth(day).addMonths(-1), firstOfMonth(day)));
    };
    switch (event->key()) {
    case Qt::Key_Left:
        return move(-1);
    case Qt::Key_Right:
        return move(1);
    case Qt::Key_Up:
        return move(-7);
    case Qt::Key_Down:
        return move(7);
    case Qt::Key_PageUp:
        return DownDate();
    case Qt::Key_PageDown:
        return UpDate();
    default:
        QWidget::keyPressEvent(event);
    }
}

void Calendar::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(hasFocus() ? look::accent : look::border);
    painter.setBrush(look::panel);
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), look::radius, look::radius);
    paintMonth(painter, 0);
    paintMonth(painter, 1);
}

void Calendar::paintMonth(QPainter &painter, int index) const
{
    const QDate month = m_firstMonth.addMonths(index);
    const int top = index * monthHeight;
    painter.setPen(look::accent);
    painter.setFont(look::font(look::headingText, true));
    painter.drawText(QRect(0, top + titleTop, width(), arrow), Qt::AlignCenter,
                     text(monthNames[month.month() - 1]) + ' ' + QString::number(month.year()));

    painter.setFont(look::font(look::smallText, true));
    for (QDate day = month; day.day() <= 7; day = day.addDays(1))
        painter.drawText(QRect(dayRect(day).left(), top + weekdaysTop, columnWidth, rowHeight),
                         Qt::AlignCenter, text(weekdayNames[day.dayOfWeek() - 1]));
    painter.fillRect(side, top + daysTop - 3, 7 * columnWidth, 1, look::softBorder);

    painter.setFont(look::font());
    painter.setBrush(Qt::NoBrush);
    for (QDate day = month; day.month() == month.month(); day = day.addDays(1)) {
        if (day == m_selected) {
            painter.setPen(QPen(look::bad, 2));
            painter.drawRoundedRect(dayRect(day).adjusted(3, 1, -3, -1), look::radius, look::radius);
        }
        painter.setPen(look::text);
        painter.drawText(dayRect(day), Qt::AlignCenter, QString::number(day.day()));
    }
}
