#pragma once

#include "common/controls/screen_reader/spoken_value.h"

#include <QSlider>

/// A slider with a text at both ends and its values at the ticks. The thumb jumps to the mouse and follows
/// it: valueChanged() while it moves, sliderReleased() at the end, also after each step by key.
class MySlider : public QSlider, public SpokenValue
{
    Q_OBJECT
public:
    explicit MySlider(Qt::Orientation orientation = Qt::Horizontal, QWidget *parent = nullptr);

    /// An empty label shows the limit of the range.
    void setEndLabels(const QString &minimum, const QString &maximum);
    QString minimumLabel() const;
    QString maximumLabel() const;
    /// The label of an end, else the number.
    QString shownValue() const override;
    /// The line on which the thumb runs.
    QRect groove() const;

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    int valueAt(const QPointF &point) const;
    QPointF pointOf(int value) const;
    void paintLabels(QPainter &painter) const;

    QString m_minimumLabel, m_maximumLabel;
};
