#include "gearbase/dialogs/fields/number_field.h"

#include <algorithm>

NumberField::NumberField(const QString &name, qint64 value, int digits, QWidget *parent)
    : QLineEdit(QString::number(value), parent)
{
    constexpr int narrowest = 3, frameAndPadding = 26;
    setObjectName(name);
    setAlignment(Qt::AlignRight);
    const int shownDigits = std::max({narrowest, digits, static_cast<int>(text().size())});
    setFixedWidth(shownDigits * fontMetrics().horizontalAdvance('0') + frameAndPadding);
}
