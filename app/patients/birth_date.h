#pragma once

#include "common/foundation/values/date_time.h"

#include <optional>

/// Empty when none is given.
QString birthDateText(const CMyOleDateTime &date);

/// A typed birth date, in the order of the user's language, with or without separators ("17.5.1960",
/// "17051960"). An empty text is no date, and so is 1 January 1900. Nothing for a text that is no date, for
/// two digits of a year, which could be either century, and for a day to come.
std::optional<CMyOleDateTime> readBirthDate(const QString &typed);
