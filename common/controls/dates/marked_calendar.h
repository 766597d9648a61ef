#pragma once

#include "common/controls/screen_reader/spoken_items.h"
#include "common/foundation/texts/texts.h"
#include "common/foundation/values/date_time.h"

#include <QDate>
#include <QIcon>
#include <QWidget>

#include <vector>

class QToolButton;

/// The calendar of one month, with pictures beside the days that are marked.
class CSmartCalendar : public QWidget, public SpokenItems
{
    Q_OBJECT
public:
    explicit CSmartCalendar(QWidget *parent = nullptr);

    /// At most five kinds of marks, numbered from 0 in the order of these calls; false for one more and for
    /// an unknown picture.
    bool AddSymbolType(const QString &picture);
    /// At most 1000 dates of each kind.
    bool AddSymbolPos(int type, const CMyOleDateTime &date);
    /// Takes all dates away, the kinds stay.
    void CleanRemindersPos();
    /// Days light up under the mouse until one is chosen.
    void ActivateRollOver(bool on);
    CMyOleDateTime GetSelectedDate() const;
    int GetHeight() const { return height(); }

    int itemCount() const override { return m_selected.daysInMonth(); }
    QString itemText(int item) const override;
    QRect itemRect(int item) const override { return dayRect(item + 1); }
    int currentItem() const override { return m_selected.day() - 1; }

    /// How many years the month can go back and forward from today.
    static constexpr int maxAllowedYears = 5;

signals:
    void dateSelected();

protected:
    void paintEvent(QPaintEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    /// The arrow keys choose another day, Page Up and Page Down step the month.
    void keyPressEvent(QKeyEvent *event) override;
    void leaveEvent(QEvent *event) override;

private:
    struct Mark {
        QIcon picture;
        std::vector<QDate> dates;
    };

    QToolButton *addArrow(const QString &name, const QString &picture, Txt purpose, const QPoint &place);
    void select(const QDate &date);
    void choose(const QDate &date);
    void stepMonth(int months);
    void jumpToMark(int direction);
    QRect dayRect(int day) const;
    int dayAt(const QPoint &point) const;
    void hoverDay(int day);
    void paintDay(QPainter &painter, int day) const;

    std::vector<Mark> m_marks;
    QDate m_selected, m_today;
    QToolButton *m_previousMonth, *m_nextMonth, *m_previousMark, *m_nextMark;
    bool m_rollOver = false;
    int m_hovered = 0;
};
