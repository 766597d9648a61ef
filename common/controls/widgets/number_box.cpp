#include "common/controls/widgets/number_box.h"

#include "common/foundation/texts/text_comparison.h"
#include "common/foundation/values/typed_numbers.h"

#include <QFocusEvent>
#include <QLineEdit>

#include <algorithm>
#include <cmath>

NumberBox::NumberBox(QWidget *parent) : QDoubleSpinBox(parent)
{
    setDecimals(0);
    setLocale(QLocale::c());    // a point, as everywhere else
    setKeyboardTracking(false); // while 513 is typed, neither 5 nor 51 counts
}

double NumberBox::valueFromText(const QString &text) const
{
    const QString word = specialValueText();
    if (!word.isEmpty() && isSameIgnoringCase(text.trimmed(), word))
        return minimum();
    const double unit = std::pow(10, decimals());
    const std::optional<double> typed = readNumber(QString(text).remove(suffix().trimmed()));
    return typed ? std::clamp(std::round(*typed * unit) / unit, minimum(), maximum()) : value();
}

QAbstractSpinBox::StepEnabled NumberBox::stepEnabled() const
{
    const double number = valueFromText(text());
    return (number > minimum() ? StepDownEnabled : StepNone) |
           (number < maximum() ? StepUpEnabled : StepNone);
}

void NumberBox::focusOutEvent(QFocusEvent *event)
{
    const bool isStillTyped =
        event->reason() == Qt::ActiveWindowFocusReason || event->reason() == Qt::PopupFocusReason;
    if (!isStillTyped || !lineEdit()->isModified())
        return QDoubleSpinBox::focusOutEvent(event);
    lineEdit()->event(event);
    QWidget::focusOutEvent(event);
}

QValidator::State NumberBox::validate(QString &text, int &) const
{
    text.replace(',', '.');
    return QValidator::Acceptable;
}
