#pragma once

#include <QLineEdit>

/// A narrow field into which digits are typed, so many at most. The value that it starts with is shown whole,
/// however wrong it is: the check of its dialog tells the user.
class NumberField : public QLineEdit
{
public:
    NumberField(const QString &name, qint64 value, int digits, QWidget *parent = nullptr);

    qint64 value() const { return text().toLongLong(); }
};
