#pragma once

#include "common/foundation/texts/text_comparison.h"
#include "common/foundation/values/date_time.h"

/// 1 January 1900 stands for "not given", like no date at all.
inline bool isBirthDateGiven(const CMyOleDateTime &date)
{
    return date.isValid() && date.value() > 0 && date.GetTruncate('d') != CMyOleDateTime(1900, 1, 1, 0, 0, 0);
}

/// Whether an identifier has passed to another person, as it can when its patient is given another one. A
/// corrected name or date alone makes nobody a stranger, nor does a name that was "<Undefined>", or the hour
/// that older records keep with the date. For everything that tells names and birth date.
template <typename Before, typename Now>
bool isSomebodyElse(const Before &before, const Now &now)
{
    const auto isGiven = [](const QString &name) { return !name.isEmpty() && !name.startsWith('<'); };
    const auto contradict = [&](const QString &one, const QString &other) {
        return isGiven(one) && isGiven(other) && !isSameIgnoringCase(one, other);
    };
    if (!contradict(before.lastName, now.lastName))
        return false;
    return isBirthDateGiven(before.birthDate) && isBirthDateGiven(now.birthDate)
               ? before.birthDate.GetTruncate('d') != now.birthDate.GetTruncate('d')
               : contradict(before.firstName, now.firstName);
}
