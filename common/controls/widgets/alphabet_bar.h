#pragma once

#include "common/controls/screen_reader/spoken_items.h"

#include <QWidget>

/// The letters A to Z in a column, to keep the rows of a list that begin with one of them.
class CSmartList2SortCtrl : public QWidget, public SpokenItems
{
    Q_OBJECT
public:
    explicit CSmartList2SortCtrl(QWidget *parent = nullptr);

    /// 1 to 26 for A to Z, 0 for none.
    void SetInitialState(int letter);

    QSize GetControlSize() const { return sizeHint(); }
    QSize sizeHint() const override;
    /// Where a letter stands.
    QRect letterRect(int letter) const;

    int itemCount() const override;
    QString itemText(int item) const override { return QChar('A' + item); }
    QRect itemRect(int item) const override { return letterRect(item + 1); }
    int currentItem() const override { return m_pointed - 1; }
    bool isItemSelected(int item) const override { return item == m_chosen - 1; }

signals:
    /// 0 when the chosen letter was clicked again.
    void letterChosen(int letter);

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void leaveEvent(QEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    void choose(int letter);
    void setPointed(int letter);
    int letterAt(const QPoint &point) const;

    int m_chosen = 0;
    int m_pointed = 0; ///< under the mouse, or where the arrow keys have led
};
