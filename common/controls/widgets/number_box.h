#pragma once

#include <QDoubleSpinBox>

/// A number with two arrows. Any text can be typed. When the field is left for another one, the number in it
/// is rounded to the field's decimals and goes to the end of the range that it has passed; without one the
/// last number returns. The word that stands for the minimum, where there is one, can be typed as well.
class NumberBox : public QDoubleSpinBox
{
public:
    /// For whole numbers; setDecimals() allows others.
    explicit NumberBox(QWidget *parent = nullptr);

    int wholeValue() const { return static_cast<int>(value()); }
    double valueFromText(const QString &text) const override;

protected:
    /// Refuses no key: without its mark, 12.5 would read 125.
    QValidator::State validate(QString &text, int &cursor) const override;
    /// By what is typed, not by the last number.
    StepEnabled stepEnabled() const override;
    /// Whoever turns to another window, or to the menu of the field, is still typing.
    void focusOutEvent(QFocusEvent *event) override;
};
