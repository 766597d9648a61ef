#include "common/foundation/values/typed_numbers.h"

#include "common/foundation/values/device_values.h"

#include <QRegularExpression>

#include <algorithm>

namespace
{

/// A keyboard for Arabic or Japanese has digits and marks of its own.
QString inAscii(const QString &typed)
{
    QString number = typed.trimmed();
    for (QChar &character : number) {
        if (character.isDigit())
            character = QChar('0' + character.digitValue());
        else if (QStringView(u",．，٫").contains(character))
            character = '.';
        else if (QStringView(u"－−").contains(character))
            character = '-';
    }
    return number;
}

} // namespace

std::optional<double> readNumber(const QString &typed)
{
    static const QRegularExpression form("^[+-]?(?![1-9]\\d{0,2}\\.\\d{3}$)(\\d+\\.?\\d*|\\.\\d+)$");
    const QString number = inAscii(typed);
    return form.match(number).hasMatch() ? std::optional(number.toDouble()) : std::nullopt;
}

std::optional<int> readWholeNumber(const QString &typed)
{
    const std::optional<double> number = readNumber(typed);
    return number && !inAscii(typed).contains('.') ? std::optional(wholeNumber(*number)) : std::nullopt;
}

bool isBrokenNumber(const QString &typed)
{
    return !readWholeNumber(typed) && std::ranges::any_of(typed, [](QChar c) { return c.isDigit(); });
}
