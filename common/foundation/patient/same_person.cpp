#include "common/foundation/patient/same_person.h"

#include "common/foundation/texts/text_comparison.h"

namespace
{

/// Without the hour that older records keep with it.
CMyOleDateTime dayOf(const CMyOleDateTime &birthDate)
{
    return isBirthDateGiven(birthDate) ? birthDate.GetTruncate('d') : CMyOleDateTime::null();
}

bool differ(const QString &one, const QString &other)
{
    return !isSameIgnoringCase(givenName(one), givenName(other));
}

bool contradict(const QString &one, const QString &other)
{
    return !givenName(one).isEmpty() && !givenName(other).isEmpty() && differ(one, other);
}

} // namespace

QString givenName(const QString &name)
{
    return name.startsWith('<') ? QString() : name;
}

bool isBirthDateGiven(const CMyOleDateTime &date)
{
    return date.isValid() && date.value() > 0 && date.GetTruncate('d') != CMyOleDateTime(1900, 1, 1, 0, 0, 0);
}

bool isSomebodyElse(const KnownPerson &before, const KnownPerson &now)
{
    const bool areFoldersKnown = before.folder != 0 && now.folder != 0;
    const bool isOtherBirthDate = dayOf(before.birthDate) != dayOf(now.birthDate);
    if (areFoldersKnown && before.folder == now.folder) {
        // Some servers give a newcomer's folder the inode of the former one.
        if (!contradict(before.lastName, now.lastName))
            return false;
        return isBirthDateGiven(before.birthDate) && isBirthDateGiven(now.birthDate)
                   ? isOtherBirthDate
                   : contradict(before.firstName, now.firstName);
    }
    if (!before.isRead || !now.isRead)
        return areFoldersKnown;
    return differ(before.lastName, now.lastName) || differ(before.firstName, now.firstName) ||
           isOtherBirthDate;
}
