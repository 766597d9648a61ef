#include "common/graphs/charts/chart_days.h"

#include <cmath>

namespace
{

constexpr double endOfYear9999 = 2958466;

int wholeDays(double value)
{
    // A sum of spans may end a hair before the full hour that it means.
    return std::abs(value) < endOfYear9999 ? static_cast<int>(std::floor(value + halfSecond)) : 0;
}

} // namespace

int dayNumber(const CMyOleDateTime &time)
{
    return wholeDays(time.value());
}

int nightNumber(const CMyOleDateTime &time)
{
    return wholeDays(time.value() - 0.5);
}

std::optional<int> dayIfSet(const CMyOleDateTime &time)
{
    if (!time.isValid() || !(time.value() > 0 && time.value() < endOfYear9999))
        return std::nullopt;
    return dayNumber(time);
}

CMyOleDateTime dateOfDay(int day)
{
    return CMyOleDateTime(static_cast<double>(day));
}

bool isMonday(int day)
{
    constexpr int firstMonday = 2; // 1 January 1900
    return (day - firstMonday) % 7 == 0;
}

QString dayLabel(int day, quint16 language)
{
    return dateOfDay(day).FormatDate(1, 1, language);
}
