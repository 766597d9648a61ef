#include "common/controls/dates/marked_calendar.h"

#include "common/controls/style/icons.h"
#include "common/controls/style/look.h"
#include "common/foundation/texts/texts.h"
#include "common/foundation/values/calendar_day.h"
#include "common/foundation/values/clock.h"

#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QToolButton>

#include <algorithm>

namespace
{

constexpr int columnWidth = 46, rowHeight = 26, side = 12;
constexpr int weekdaysTop = 42, daysTop = 66, marksTop = daysTop + 6 * rowHeight + 6;
constexpr int arrow = 24;
constexpr int calendarWidth = 2 * side + 7 * columnWidth, calendarHeight = marksTop + arrow + 10;

} // namespace

CSmartCalendar::CSmartCalendar(QWidget *parent)
    : QWidget(parent), m_today(calendarDay(Clock::now())),
      m_previousMonth(addArrow("previousMonth", "previous-page", Txt::PreviousMonth, {side, 8})),
      m_nextMonth(addArrow("nextMonth", "next-page", Txt::NextMonth, {calendarWidth - side - arrow, 8})),
      m_previousMark(addArrow("previousMark", "previous-page", Txt::CalendarPreviousMark, {side, marksTop})),
      m_nextMark(
          addArrow("nextMark", "next-page", Txt::CalendarNextMark, {calendarWidth - side - arrow, marksTop}))
{
    setFixedSize(calendarWidth, calendarHeight);
    setMouseTracking(true);
    setFocusPolicy(Qt::StrongFocus);
    connect(m_previousMonth, &QToolButton::clicked, this, [this] { stepMonth(-1); });
    connect(m_nextMonth, &QToolButton::clicked, this, [this] { stepMonth(1); });
    connect(m_previousMark, &QToolButton::clicked, this, [this] { jumpToMark(-1); });
    connect(m_nextMark, &QToolButton::clicked, this, [this] { jumpToMark(1); });
    select(m_today);
}

QToolButton *CSmartCalendar::addArrow(const QString &name, const QString &picture, Txt purpose,
                                      const QPoint &place)
{
    auto *button = new QToolButton(this);
    button->setObjectName(name);
    button->setAccessibleName(text(purpose));
    button->setAutoRaise(true);
    button->setIcon(icon(picture));
    button->setCursor(Qt::PointingHandCursor);
    button->setGeometry(QRect(place, QSize(arrow, arrow)));
    return button;
}

bool CSmartCalendar::AddSymbolType(const QString &picture)
{
    const QIcon found = icon(picture);
    if (m_marks.size() >= 5 || found.isNull())
        return false;
    m_marks.push_back({found, {}});
    return true;
}

bool CSmartCalendar::AddSymbolPos(int type, const CMyOleDateTime &date)
{
    const auto index = static_cast<std::size_t>(type);
    if (index >= m_marks.size() || m_marks[index].dates.size() >= 1000)
        return false;
    m_marks[index].dates.push_back(calendarDay(date));
    update();
    return true;
}

void CSmartCalendar::CleanRemindersPos()
{
    for (Mark &mark : m_marks)
        mark.dates.clear();
    update();
}

void CSmartCalendar::ActivateRollOver(bool on)
{
    m_rollOver = on;
}

CMyOleDateTime CSmartCalendar::GetSelectedDate() const
{
    return startOfDay(m_selected);
}

void CSmartCalendar::select(const QDate &date)
{
    m_selected = date;
    const int month = date.year() * 12 + date.month();
    m_previousMonth->setVisible(month > (m_today.year() - maxAllowedYears) * 12 + 1);
    m_nextMonth->setVisible(month < (m_today.year() + maxAllowedYears) * 12 + 12);
    update();
    sayCurrentItem(this);
}

void CSmartCalendar::stepMonth(int months)
{
    // A day that the month lacks becomes its last one.
    select(m_selected.addMonths(months));
}

void CSmartCalendar::jumpToMark(int direction)
{
    const QDate first(m_selected.year(), m_selected.month(), 1);
    const QDate last = first.addMonths(1).addDays(-1);
    QDate found;
    for (const Mark &mark : m_marks)
        for (const QDate &date : mark.dates) {
            const bool isBeyond = direction < 0 ? date < first : date > last;
            const bool isNearer = !found.isValid() || (direction < 0 ? date > found : date < found);
            if (isBeyond && isNearer)
                found = date;
        }
    if (found.isValid())
        select(found);
}

QString CSmartCalendar::itemText(int item) const
{
    const QDate day(m_selected.year(), m_selected.month(), item + 1);
    return startOfDay(day).Format(text(Txt::DatePattern));
}

QRect CSmartCalendar::dayRect(int day) const
{
    const int place = QDate(m_selected.year(), m_selected.month(), 1).dayOfWeek() - 1 + day - 1;
    return {side + place % 7 * columnWidth, daysTop + place / 7 * rowHeight, columnWidth, rowHeight};
}

int CSmartCalendar::dayAt(const QPoint &point) const
{
    for (int day = 1; day <= m_selected.daysInMonth(); ++day)
        if (dayRect(day).contains(point))
            return day;
    return 0;
}

void CSmartCalendar::hoverDay(int day)
{
    if (day == m_hovered)
        return;
    m_hovered = day;
    update();
}

void CSmartCalendar::mouseMoveEvent(QMouseEvent *event)
{
    if (m_rollOver)
        hoverDay(dayAt(event->pos()));
}

void CSmartCalendar::leaveEvent(QEvent *)
{
    hoverDay(0);
}

void CSmartCalendar::mousePressEvent(QMouseEvent *event)
{
    const int day = event->button() == Qt::LeftButton ? dayAt(event->pos()) : 0;
    if (day == 0)
        return;
    choose(QDate(m_selected.year(), m_selected.month(), day));
}

void CSmartCalendar::keyPressEvent(QKeyEvent *event)
{
    const std::pair<int, int> steps[] = {
        {Qt::Key_Left, -1}, {Qt::Key_Right, 1}, {Qt::Key_Up, -7}, {Qt::Key_Down, 7}};
    for (const auto &[key, days] : steps)
        if (event->key() == key)
            return choose(m_selected.addDays(days));
    if (event->key() == Qt::Key_PageUp)
        m_previousMonth->click();
    else if (event->key() == Qt::Key_PageDown)
        m_nextMonth->click();
    else
        QWidget::keyPressEvent(event);
}

void CSmartCalendar::choose(const QDate &date)
{
    if (std::abs(date.year() - m_today.year()) > maxAllowedYears)
        return;
    m_rollOver = false;
    hoverDay(0);
    select(date);
    emit dateSelected();
}

void CSmartCalendar::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    look::paintPanel(painter, rect(), hasFocus() ? look::accent : look::border);

    painter.setPen(look::text);
    painter.setFont(look::font(look::headingText, true));
    painter.drawText(QRect(0, 8, width(), arrow), Qt::AlignCenter, GetSelectedDate().Format("%B %Y"));

    painter.setFont(look::font(look::smallText, true));
    painter.setPen(look::mutedText);
    constexpr Txt weekdays[] = {Txt::CalendarMonday,   Txt::CalendarTuesday, Txt::CalendarWednesday,
                                Txt::CalendarThursday, Txt::CalendarFriday,  Txt::CalendarSaturday,
                                Txt::CalendarSunday};
    for (int i = 0; i < 7; ++i)
        painter.drawText(QRect(side + i * columnWidth, weekdaysTop, columnWidth, 20), Qt::AlignCenter,
                         text(weekdays[i]));
    painter.setFont(look::font(look::smallText));
    const int marks = marksTop + arrow / 2;
    painter.drawText(QRect(side + arrow + 2, marks - 10, 100, 20), Qt::AlignVCenter | Qt::AlignLeft,
                     text(Txt::CalendarPreviousMark));
    painter.drawText(QRect(width() - side - arrow - 102, marks - 10, 100, 20),
                     Qt::AlignVCenter | Qt::AlignRight, text(Txt::CalendarNextMark));
    painter.setPen(look::softBorder);
    painter.drawLine(side, daysTop - 2, width() - side, daysTop - 2);
    painter.drawLine(side, marksTop - 4, width() - side, marksTop - 4);

    painter.setFont(look::font());
    for (int day = 1; day <= m_selected.daysInMonth(); ++day)
        paintDay(painter, day);
}

void CSmartCalendar::paintDay(QPainter &painter, int day) const
{
    const QRect place = dayRect(day);
    const QDate date(m_selected.year(), m_selected.month(), day);
    const bool isSelected = date == m_selected;
    const QRectF frame = QRectF(place).adjusted(2.5, 1.5, -2.5, -1.5);
    painter.setPen(date == m_today ? look::accent : QColor(Qt::transparent));
    painter.setBrush(isSelected ? look::selection : day == m_hovered ? look::hover : QColor(Qt::transparent));
    painter.drawRoundedRect(frame, look::radius, look::radius);

    painter.setPen(day == m_hovered ? look::accent : look::text);
    painter.drawText(place, Qt::AlignCenter, QString::number(day));
    // To the right of the number, two above each other.
    int count = 0;
    for (const Mark &mark : m_marks) {
        if (std::find(mark.dates.begin(), mark.dates.end(), date) == mark.dates.end())
            continue;
        mark.picture.paint(&painter, QRect(place.center().x() + 10 + count / 2 * 12,
                                           place.top() + 1 + count % 2 * 12, 12, 12));
        ++count;
    }
}
