#pragma once

#include <QColor>
#include <QWidget>

/// A small patch that shows a colour. A click marks it with a frame.
class CColorRect : public QWidget
{
public:
    explicit CColorRect(const QColor &colour, QWidget *parent = nullptr);
    /// One of the 25 display colours of signals.
    explicit CColorRect(int paletteIndex, QWidget *parent = nullptr);

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;

private:
    QColor m_colour;
    bool m_selected = false;
};
