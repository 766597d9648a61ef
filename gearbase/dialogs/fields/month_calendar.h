#pragma once

#include "common/controls/screen_reader/spoken_items.h"
#include "common/foundation/texts/texts.h"

#include <QDate>
#include <QWidget>

class QToolButton;

/// Two months, one above the other, in which a day is chosen. It reaches as far as the clock of a device;
/// weeks begin as the user's locale says.
class Calendar : public QWidget, public SpokenItems
{
public:
    explicit Calendar(QWidget *parent = nullptr);

    /// January 1996 to December 2095.
    static bool reaches(const QDate &day);

    QDate GetDateProg() const { return m_selected; }
    /// Selects the day and shows its month; a day out of reach changes nothing.
    void SetDateProg(const QDate &day);
    /// The next and the previous month; the selection stays. At the ends they beep.
    void UpDate() { showMonth(m_firstMonth.addMonths(1)); }
    void DownDate() { showMonth(m_firstMonth.addMonths(-1)); }
    /// Empty for a day that is not shown.
    QRect dayRect(const QDate &day) const;

    int itemCount() const override { return int(m_firstMonth.daysTo(m_firstMonth.addMonths(2))); }
    QString itemText(int item) const override;
    QRect itemRect(int item) const override { return dayRect(m_firstMonth.addDays(item)); }
    int currentItem() const override;

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    /// The arrow keys choose another day, Page Up and Page Down step the months.
    void keyPressEvent(QKeyEvent *event) override;

private:
    QToolButton *addArrow(const QString &name, const QString &picture, Txt purpose, int left);
    void showMonth(const QDate &month);
    int columnOf(const QDate &day) const;
    void paintMonth(QPainter &painter, int index) const;

    QDate m_selected, m_firstMonth;
};
