#include "common/foundation/values/typed_dates.h"

#include "common/foundation/texts/texts.h"

#include <QRegularExpression>

#include <map>

std::optional<CMyOleDateTime> readDate(const QString &typed)
{
    QString order = text(Txt::DatePattern);
    order.removeIf([](QChar c) { return c != 'd' && c != 'm' && c != 'Y'; });
    QString expression;
    for (const QChar unit : order)
        expression += unit == 'Y' ? "(\\d{4})|" : "(\\d{1,2})|";
    expression.chop(1);
    const QString separated = QString(expression).replace('|', "[ ./-]");
    const QString together = expression.remove('|').replace("{1,2}", "{2}");
    QRegularExpressionMatch match;
    for (const QString &form : {separated, together})
        if (!match.hasMatch())
            match = QRegularExpression(QRegularExpression::anchoredPattern(form)).match(typed.trimmed());
    if (!match.hasMatch() || order.size() != 3)
        return std::nullopt;

    std::map<QChar, int> parts;
    for (int i = 0; i < 3; ++i)
        parts[order[i]] = match.captured(i + 1).toInt();
    const CMyOleDateTime date(parts['Y'], parts['m'], parts['d'], 0, 0, 0);
    return date.isValid() ? std::optional(date) : std::nullopt;
}

std::optional<QTime> readTime(const QString &typed, std::optional<HalfDay> half)
{
    static const QRegularExpression form("^(\\d{1,2})[ :.h]?(\\d{2}) ?([AP]M)?$",
                                         QRegularExpression::CaseInsensitiveOption);
    const QRegularExpressionMatch match = form.match(typed.trimmed());
    if (!match.hasMatch())
        return std::nullopt;
    int hour = match.captured(1).toInt();
    const bool isOfTwelve = hour >= 1 && hour <= 12;
    if (const QString mark = match.captured(3).toUpper(); !mark.isEmpty()) {
        if (!isOfTwelve)
            return std::nullopt;
        half = mark == "PM" ? HalfDay::Afternoon : HalfDay::Morning;
    }
    if (half && isOfTwelve)
        hour = hour % 12 + (half == HalfDay::Afternoon ? 12 : 0);
    const QTime time(hour, match.captured(2).toInt());
    return time.isValid() ? std::optional(time) : std::nullopt;
}
