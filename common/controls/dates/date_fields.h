#pragma once

#include "common/foundation/values/typed_dates.h"

#include <QDate>
#include <QLineEdit>
#include <QTime>

#include <functional>
#include <optional>

/// A line that is selected as a whole by the click that enters it, as by the Tab key: what is typed then
/// takes its place.
class EntryField : public QLineEdit
{
    Q_OBJECT
protected:
    using QLineEdit::QLineEdit;
    void focusInEvent(QFocusEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    /// An arrow at the end of the line, for the mouse.
    void addArrow(const QString &picture, const std::function<void()> &act);

private:
    bool m_isEnteredByClick = false;
};

/// A date, typed as one writes it, stepped by key or chosen from a calendar. A text that is no date stays as
/// it was typed; whoever needs the date refuses it.
class DateField : public EntryField
{
    Q_OBJECT
public:
    explicit DateField(const QString &name, QWidget *parent = nullptr);

    /// The calendar and the keys stay within it, and a typed date outside it is none.
    void setDateRange(const QDate &first, const QDate &last);
    /// The nearest one within the range.
    void setDate(const QDate &date);
    /// The same for the user's choice: tells of it.
    void enter(const QDate &date);
    std::optional<QDate> date() const;
    /// A date is typed, but outside the range.
    bool isOutsideRange() const;

signals:
    /// Chosen, stepped, or typed and left; there may be none.
    void dateEntered();

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    void openCalendar();
    QPoint besideField(const QSize &popup) const;
    bool isInRange(const QDate &date) const { return date >= m_first && date <= m_last; }

    QDate m_first{1900, 1, 1}, m_last{2099, 12, 31};
};

/// A time of day in hours and minutes, of 12 or 24 hours. A text that is no time stays as it was typed.
class TimeField : public EntryField
{
    Q_OBJECT
public:
    explicit TimeField(const QString &name, QWidget *parent = nullptr);

    void setTwelveHours(bool on);
    void setTime(const QTime &time);
    /// With 12 hours, a typed time without AM or PM stays in the half of the day that was shown last.
    std::optional<QTime> time() const;

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    /// The hour or the minute, wherever the cursor stands.
    void step(int by);

    bool m_twelveHours = false;
    HalfDay m_half = HalfDay::Morning;
};
