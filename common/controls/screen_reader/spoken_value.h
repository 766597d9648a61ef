#pragma once

#include <QString>

class QAccessibleInterface;
class QWidget;

/// A bar that shows its value as a text, "7.0 cmH2O" or "OFF". A screen reader says that text, not the number
/// by which the bar counts.
class SpokenValue
{
public:
    virtual QString shownValue() const = 0;

protected:
    ~SpokenValue() = default;
};

/// Nothing for a control that is none of these.
QAccessibleInterface *newSpokenValue(QWidget *control);
