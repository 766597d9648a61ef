#pragma once

#include "common/foundation/values/typed_numbers.h"

#include <QLineEdit>

/// A narrow field for a whole number of so many digits. What it starts with and what is typed stay as they
/// are, however wrong: the check of its dialog tells the user.
class NumberField : public QLineEdit
{
public:
    NumberField(const QString &name, qint64 value, int digits, QWidget *parent = nullptr);

    /// Nothing for a text that is no whole number.
    std::optional<int> value() const { return readWholeNumber(text()); }
};
