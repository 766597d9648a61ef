#pragma once

#include <QWidget>

class QAbstractSlider;
class QLabel;

/// A caption, a bar with an arrow at each end, and the text of its value. It reports what the user does and
/// never moves by itself; a click beside the thumb is one step, never a jump.
class ValueBar : public QWidget
{
    Q_OBJECT
public:
    explicit ValueBar(const QString &caption, QWidget *parent = nullptr);

    /// With `lowest` above `highest` the bar is disabled; the text is shown as it is given.
    /// A dragged thumb reports whole steps from where it was taken, and the ends.
    void showValue(int value, int lowest, int highest, int step, const QString &text);
    /// For a screen reader, where the text beside the bar is not its value.
    void setSpokenValue(const QString &text);
    /// The highest value lies at the left end.
    void setBackwards(bool on);
    /// Where another control, such as a check box, stands in its place.
    void dropCaption();
    /// Keeps room for a value as wide as this one; at first that of a pressure.
    void reserveText(const QString &widest);
    /// Whether dragged() brought the thumb back to where it was taken. The value before, which may lie off
    /// the steps and outside the range, then holds again.
    bool isBack(int draggedTo) const;

signals:
    /// What follows as dragged() is one edit, up to the next taken().
    void taken();
    void dragged(int value);
    /// Of the value, also when backwards.
    void stepped(int direction);

private:
    void report(int action);

    QAbstractSlider *m_track;
    QLabel *m_caption, *m_text;
    int m_takenAt = 0;
};

/// A caption that lines up with those of the bars.
QLabel *rowCaption(const QString &text);
void countAsCaption(QWidget &control);
/// Gives all captions of bars and rows inside `area` the width of the widest.
void alignCaptions(QWidget &area);

/// Breaks a text of more than 50 characters at its last blank within the first 50.
void WrapLabelText(QString &text);
