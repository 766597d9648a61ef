#pragma once

#include "common/foundation/values/date_time.h"

#include <QString>

#include <cstdint>

/// Empty for "<Undefined>", which older records have in place of a name.
QString givenName(const QString &name);
/// 1 January 1900 stands for "not given", like no date at all.
bool isBirthDateGiven(const CMyOleDateTime &date);

/// What tells one person from another.
struct KnownPerson {
    QString lastName, firstName;
    CMyOleDateTime birthDate;
    /// The inode of his folder: it goes with him when he is given another identifier or deleted, and a
    /// newcomer has a new one. The device is no part of it: a share can get another one each time it is
    /// mounted. 0 for who was chosen from a list, which does not tell it.
    std::uint64_t folder = 0;
    bool isRead = true; ///< false: his record has not been read or is damaged, so that only his folder tells
};

/// Whether an identifier has passed to another person, as it can when its patient is given another one. In
/// the same folder corrections make nobody a stranger; in another one, a single entry does: father and son
/// can bear one name, and who was made by a download has no birth date.
bool isSomebodyElse(const KnownPerson &before, const KnownPerson &now);
