#pragma once

#include "common/foundation/values/date_time.h"

#include <optional>

/// Empty when none is given.
QString birthDateText(const CMyOleDateTime &date);

/// A typed birth date (see readDate). An empty text is no date, and so is 1 January 1900. Nothing for a text
/// that is no date, and for a day to come.
std::optional<CMyOleDateTime> readBirthDate(const QString &typed);
