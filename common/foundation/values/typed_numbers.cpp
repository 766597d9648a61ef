#include "common/foundation/values/typed_numbers.h"

#include "common/foundation/values/device_values.h"

#include <QRegularExpression>

#include <algorithm>

std::optional<double> readNumber(const QString &typed)
{
    static const QRegularExpression form("^(?![1-9]\\d{0,2}[.,]\\d{3}$)[+-]?(\\d+[.,]?\\d*|[.,]\\d+)$");
    QString number = typed.trimmed();
    if (!form.match(number).hasMatch())
        return std::nullopt;
    return number.replace(',', '.').toDouble();
}

std::optional<int> readWholeNumber(const QString &typed)
{
    const std::optional<double> number = readNumber(typed);
    return number && !typed.contains('.') && !typed.contains(',') ? std::optional(wholeNumber(*number))
                                                                  : std::nullopt;
}

bool isBrokenNumber(const QString &typed)
{
    return !readWholeNumber(typed) && std::ranges::any_of(typed, [](QChar c) { return c.isDigit(); });
}
