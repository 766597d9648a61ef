#pragma once

#include "common/foundation/values/date_time.h"

#include <QString>

#include <optional>

// Inside the charts a day is a number: the whole part of its date's value.

int dayNumber(const CMyOleDateTime &time);
/// The day on whose noon the night of that time began.
int nightNumber(const CMyOleDateTime &time);
/// The day's number; nothing for what is no date.
std::optional<int> dayIfSet(const CMyOleDateTime &time);
/// At midnight.
CMyOleDateTime dateOfDay(int day);
bool isMonday(int day);
/// "Mo 03/06/2024"; in Japanese the day's name follows the date.
QString dayLabel(int day, quint16 language);

/// A run of days, both ends included.
struct DayRange {
    int first = 0, last = 0;

    int count() const { return last - first + 1; }
    bool contains(int day) const { return day >= first && day <= last; }
    bool operator==(const DayRange &other) const = default;
};
