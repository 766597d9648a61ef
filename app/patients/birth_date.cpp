#include "app/patients/birth_date.h"

#include "common/foundation/texts/texts.h"
#include "common/foundation/values/clock.h"

#include <QRegularExpression>

#include <map>

namespace
{
const CMyOleDateTime earliest(1900, 1, 1, 0, 0, 0); // stands for "not given" in old records
}

QString birthDateText(const CMyOleDateTime &date)
{
    return date.isSet() && date.GetTruncate('d') != earliest ? date.Format(text(Txt::DatePattern))
                                                             : QString();
}

std::optional<CMyOleDateTime> readBirthDate(const QString &typed)
{
    const QString trimmed = typed.trimmed();
    if (trimmed.isEmpty())
        return CMyOleDateTime::null();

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
            match = QRegularExpression(QRegularExpression::anchoredPattern(form)).match(trimmed);
    if (!match.hasMatch() || order.size() != 3)
        return std::nullopt;

    std::map<QChar, int> parts;
    for (int i = 0; i < 3; ++i)
        parts[order[i]] = match.captured(i + 1).toInt();
    const CMyOleDateTime date(parts['Y'], parts['m'], parts['d'], 0, 0, 0);
    if (!date.isValid() || date < earliest || date > Clock::now())
        return std::nullopt;
    return date == earliest ? CMyOleDateTime::null() : date;
}
