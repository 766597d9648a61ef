#include "common/foundation/values/date_time.h"

#include "common/foundation/texts/texts.h"
#include "common/foundation/values/clock.h"
#include "common/foundation/values/device_values.h"

#include <QDate>
#include <QLocale>

#include <algorithm>
#include <array>
#include <cmath>
#include <ctime>

namespace
{

constexpr int secondsPerDay = 86400;
constexpr std::int64_t daysFromZeroToUnixEpoch = 25569; // 30 December 1899 to 1 January 1970
constexpr double latestValue = 2958465.99999;           // 31 December 9999
constexpr double earliestValue = -657434.99999;         // 1 January 100

/// Days since 30 December 1899 of a date of the Gregorian calendar.
std::int64_t dayNumber(int year, int month, int day)
{
    const int y = month <= 2 ? year - 1 : year;
    const std::int64_t era = (y >= 0 ? y : y - 399) / 400;
    const auto yearOfEra = static_cast<unsigned>(y - era * 400);
    const auto dayOfYear = static_cast<unsigned>((153 * (month + (month > 2 ? -3 : 9)) + 2) / 5 + day - 1);
    const unsigned dayOfEra = yearOfEra * 365 + yearOfEra / 4 - yearOfEra / 100 + dayOfYear;
    return era * 146097 + static_cast<std::int64_t>(dayOfEra) - 719468 + daysFromZeroToUnixEpoch;
}

void calendarDay(std::int64_t number, int &year, int &month, int &day)
{
    const std::int64_t z = number - daysFromZeroToUnixEpoch + 719468;
    const std::int64_t era = (z >= 0 ? z : z - 146096) / 146097;
    const auto dayOfEra = static_cast<unsigned>(z - era * 146097);
    const unsigned yearOfEra = (dayOfEra - dayOfEra / 1460 + dayOfEra / 36524 - dayOfEra / 146096) / 365;
    const unsigned dayOfYear = dayOfEra - (365 * yearOfEra + yearOfEra / 4 - yearOfEra / 100);
    const unsigned shiftedMonth = (5 * dayOfYear + 2) / 153;
    day = static_cast<int>(dayOfYear - (153 * shiftedMonth + 2) / 5 + 1);
    month = static_cast<int>(shiftedMonth < 10 ? shiftedMonth + 3 : shiftedMonth - 9);
    year = static_cast<int>(yearOfEra + static_cast<std::int64_t>(era) * 400 + (month <= 2 ? 1 : 0));
}

int daysInMonth(int year, int month)
{
    static constexpr std::array days{31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
    const bool leap = year % 4 == 0 && (year % 100 != 0 || year % 400 == 0);
    return month == 2 && leap ? 29 : days[static_cast<std::size_t>(month - 1)];
}

bool isDate(int year, int month, int day)
{
    return year >= 100 && year <= 9999 && month >= 1 && month <= 12 && day >= 1 &&
           day <= daysInMonth(year, month);
}

/// A stored value counts its fraction forwards even when it is negative; arithmetic needs a straight line.
double toLinear(double value)
{
    if (value >= -halfSecond)
        return value;
    const double whole = std::ceil(value);
    return whole - (value - whole);
}

double fromLinear(double days)
{
    if (days >= -halfSecond)
        return days;
    const double whole = std::floor(days);
    return whole + (whole - days);
}

int bcdByte(unsigned char value)
{
    return (value >> 4) * 10 + (value & 0x0F);
}

} // namespace

// Spans

CMyOleDateTimeSpan::CMyOleDateTimeSpan(int days, int hours, int minutes, int seconds)
    : m_days(days + hours / 24.0 + minutes / 1440.0 + seconds / static_cast<double>(secondsPerDay))
{
}

namespace
{
double awayFromZero(double days)
{
    return days + (days < 0 ? -halfSecond : halfSecond);
}
} // namespace

int CMyOleDateTimeSpan::GetDays() const
{
    return wholeNumber(awayFromZero(m_days));
}

int CMyOleDateTimeSpan::GetHours() const
{
    const double days = awayFromZero(m_days);
    return wholeNumber((days - std::trunc(days)) * 24);
}

int CMyOleDateTimeSpan::GetMinutes() const
{
    const double hours = awayFromZero(m_days) * 24;
    return wholeNumber((hours - std::trunc(hours)) * 60);
}

int CMyOleDateTimeSpan::GetSeconds() const
{
    const double minutes = awayFromZero(m_days) * 1440;
    return wholeNumber((minutes - std::trunc(minutes)) * 60);
}

double CMyOleDateTimeSpan::GetTotalHours() const
{
    return std::trunc(awayFromZero(m_days) * 24);
}

double CMyOleDateTimeSpan::GetTotalMinutes() const
{
    return std::trunc(awayFromZero(m_days) * 1440);
}

double CMyOleDateTimeSpan::GetTotalSeconds() const
{
    return std::trunc(awayFromZero(m_days) * secondsPerDay);
}

CMyOleDateTimeSpan CMyOleDateTimeSpan::operator+(const CMyOleDateTimeSpan &other) const
{
    CMyOleDateTimeSpan sum(m_days + other.m_days);
    sum.m_status = std::max(m_status, other.m_status);
    return sum;
}

CMyOleDateTimeSpan CMyOleDateTimeSpan::operator-(const CMyOleDateTimeSpan &other) const
{
    return *this + -other;
}

CMyOleDateTimeSpan CMyOleDateTimeSpan::operator-() const
{
    CMyOleDateTimeSpan negated(-m_days);
    negated.m_status = m_status;
    return negated;
}

bool CMyOleDateTimeSpan::operator==(const CMyOleDateTimeSpan &other) const
{
    if (m_status != other.m_status)
        return false;
    return m_status == DateStatus::Null || (isValid() && std::abs(m_days - other.m_days) < halfSecond);
}

// Dates

CMyOleDateTime::CMyOleDateTime(int year, int month, int day, int hour, int minute, int second)
{
    SetDateTime(year, month, day, hour, minute, second);
}

CMyOleDateTime CMyOleDateTime::null()
{
    CMyOleDateTime date;
    date.m_status = DateStatus::Null;
    return date;
}

CMyOleDateTime CMyOleDateTime::invalid()
{
    CMyOleDateTime date;
    date.m_status = DateStatus::Invalid;
    return date;
}

CMyOleDateTime CMyOleDateTime::fromUnixTime(std::int64_t secondsUtc)
{
    const auto time = static_cast<std::time_t>(secondsUtc);
    std::tm local{};
    if (!localtime_r(&time, &local))
        return invalid();
    return CMyOleDateTime(local.tm_year + 1900, local.tm_mon + 1, local.tm_mday, local.tm_hour, local.tm_min,
                          std::min(local.tm_sec, 59));
}

CMyOleDateTime CMyOleDateTime::GetTickCount()
{
    return Clock::now();
}

CMyOleDateTime::Fields CMyOleDateTime::fields() const
{
    if (!isValid() || !(m_value <= latestValue && m_value >= earliestValue))
        return {};
    const double linear = toLinear(m_value);
    auto day = static_cast<std::int64_t>(std::floor(linear));
    auto second = std::llround((linear - static_cast<double>(day)) * secondsPerDay);
    if (second == secondsPerDay) {
        ++day;
        second = 0;
    }
    Fields result;
    calendarDay(day, result.year, result.month, result.day);
    result.hour = static_cast<int>(second / 3600);
    result.minute = static_cast<int>(second / 60 % 60);
    result.second = static_cast<int>(second % 60);
    return result;
}

int CMyOleDateTime::GetDayOfWeek() const
{
    const Fields date = fields();
    if (date.year < 0)
        return -1;
    // Day 0, 30 December 1899, was a Saturday.
    const std::int64_t sinceSunday = (dayNumber(date.year, date.month, date.day) + 6) % 7;
    return static_cast<int>((sinceSunday + 7) % 7) + 1;
}

DateStatus CMyOleDateTime::SetDateTime(int year, int month, int day, int hour, int minute, int second)
{
    const bool isTime = hour >= 0 && hour < 24 && minute >= 0 && minute < 60 && second >= 0 && second < 60;
    if (isDate(year, month, day) && isTime) {
        const double time = (hour * 3600 + minute * 60 + second) / static_cast<double>(secondsPerDay);
        m_value = fromLinear(static_cast<double>(dayNumber(year, month, day)) + time);
        m_status = DateStatus::Valid;
    } else {
        m_value = 0;
        m_status = DateStatus::Invalid;
    }
    return m_status;
}

bool CMyOleDateTime::operator!=(const CMyOleDateTime &other) const
{
    if (m_status != other.m_status)
        return true;
    if (!isValid())
        return m_status != DateStatus::Null;
    return std::abs(m_value - other.m_value) >= halfSecond;
}

CMyOleDateTime CMyOleDateTime::operator+(const CMyOleDateTimeSpan &span) const
{
    CMyOleDateTime date = *this;
    date.m_status = DateStatus::Valid;
    return date += span;
}

CMyOleDateTime CMyOleDateTime::operator-(const CMyOleDateTimeSpan &span) const
{
    return *this + -span;
}

CMyOleDateTime &CMyOleDateTime::operator+=(const CMyOleDateTimeSpan &span)
{
    m_value = fromLinear(toLinear(m_value) + span.days());
    return *this;
}

CMyOleDateTime &CMyOleDateTime::operator-=(const CMyOleDateTimeSpan &span)
{
    return *this += -span;
}

CMyOleDateTimeSpan CMyOleDateTime::operator-(const CMyOleDateTime &other) const
{
    return CMyOleDateTimeSpan(toLinear(m_value) - toLinear(other.m_value));
}

bool CMyOleDateTime::GetAge(int &years) const
{
    years = -1;
    const Fields born = fields(), today = GetTickCount().fields();
    if (born.year < 0)
        return false;
    const bool birthdayToCome =
        today.month < born.month || (today.month == born.month && today.day < born.day);
    const int age = today.year - born.year - (birthdayToCome ? 1 : 0);
    if (age < 0)
        return false;
    years = age;
    return true;
}

bool CMyOleDateTime::Truncate(char unit)
{
    const Fields f = fields();
    if (f.year < 0)
        return false;
    switch (unit) {
    case 'M':
        SetDateTime(f.year, f.month, f.day, f.hour, f.minute, 0);
        return true;
    case 'H':
        SetDateTime(f.year, f.month, f.day, f.hour, 0, 0);
        return true;
    case 'd':
        SetDateTime(f.year, f.month, f.day, 0, 0, 0);
        return true;
    case 'm':
        SetDateTime(f.year, f.month, 1, 0, 0, 0);
        return true;
    case 'y':
        SetDateTime(f.year, 1, 1, 0, 0, 0);
        return true;
    default:
        return false;
    }
}

CMyOleDateTime CMyOleDateTime::GetTruncate(char unit) const
{
    CMyOleDateTime date = *this;
    date.Truncate(unit);
    return date;
}

void CMyOleDateTime::ResetTime()
{
    const Fields f = fields();
    SetDateTime(f.year, f.month, f.day, 0, 0, 0);
}

bool CMyOleDateTime::ToNCDate()
{
    if (!isValid())
        return false;
    *this -= CMyOleDateTimeSpan(0.5);
    return Truncate('d');
}

CMyOleDateTime CMyOleDateTime::GetNCDate() const
{
    CMyOleDateTime night = *this;
    night.ToNCDate();
    return night;
}

void CMyOleDateTime::GetNCDateString(QString &out) const
{
    if (m_status == DateStatus::Null) {
        out.clear();
        return;
    }
    const Fields night = GetNCDate().fields();
    out = night.year < 0
              ? text(Txt::InvalidDateTime)
              : QLocale::system().toString(QDate(night.year, night.month, night.day), QLocale::ShortFormat);
}

DateStatus CMyOleDateTime::AddMonths(int months)
{
    const Fields f = fields();
    if (f.year < 0 || months == 0)
        return m_status;
    const int target = f.year * 12 + f.month - 1 + months;
    const int year = target / 12, month = target % 12 + 1;
    if (!isDate(year, month, 1))
        return SetDateTime(0, 0, 0, 0, 0, 0);
    const int length = daysInMonth(year, month);
    const bool wasLastDay = f.day == daysInMonth(f.year, f.month);
    return SetDateTime(year, month, wasLastDay ? length : std::min(f.day, length), f.hour, f.minute,
                       f.second);
}

DateStatus CMyOleDateTime::AddWeeks(int weeks)
{
    if (isValid())
        *this += CMyOleDateTimeSpan(7.0 * weeks);
    return m_status;
}

DateStatus CMyOleDateTime::SetDateTimeFromBuffer(const unsigned char *buffer, int kind)
{
    std::array<int, 6> field{};
    if (kind == 12) {
        for (std::size_t i = 0; i < field.size(); ++i)
            field[i] =
                CDM::ASCII_BCD8_ToInt(static_cast<char>(buffer[2 * i]), static_cast<char>(buffer[2 * i + 1]));
        if (std::ranges::count(field, -1) > 0)
            return SetDateTime(0, 0, 0, 0, 0, 0);
        return SetDateTime(2000 + field[0], field[1], field[2], field[3], field[4], field[5]);
    }
    if (kind != 6 && kind != 5)
        return SetDateTime(0, 0, 0, 0, 0, 0);
    for (std::size_t i = 0; i < static_cast<std::size_t>(kind); ++i)
        field[i] = bcdByte(buffer[2 * i + 1]);
    return SetDateTime(2000 + field[2], field[1], field[0], field[3], field[4], field[5]);
}
