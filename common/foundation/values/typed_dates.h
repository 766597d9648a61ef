#pragma once

#include "common/foundation/values/date_time.h"

#include <QTime>

#include <optional>

/// A date as a user types it, in the order of his language, with or without separators ("17.5.2024",
/// "17052024"). Nothing for a text that is no date, and for two digits of a year, which could be either
/// century.
std::optional<CMyOleDateTime> readDate(const QString &typed);

enum class HalfDay { Morning, Afternoon };
/// Hours and minutes: "7:45", "0745", "07.45", "7:45 PM". On a clock of 12 hours, one without AM or PM
/// belongs to the given half.
std::optional<QTime> readTime(const QString &typed, std::optional<HalfDay> half = {});
