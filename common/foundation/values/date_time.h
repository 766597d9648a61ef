#pragma once

#include <QString>

#include <compare>
#include <cstdint>

enum class DateStatus : std::int32_t { Valid = 0, Invalid = 1, Null = 2 };

/// Half a second as a part of a day: dates and spans closer than this count as equal.
inline constexpr double halfSecond = 0.5 / 86400;

/// A signed duration in days; the fraction is a part of a day.
class CMyOleDateTimeSpan
{
public:
    CMyOleDateTimeSpan() = default;
    explicit CMyOleDateTimeSpan(double days) : m_days(days) {}
    CMyOleDateTimeSpan(int days, int hours, int minutes, int seconds);
    static CMyOleDateTimeSpan fromSeconds(double seconds) { return CMyOleDateTimeSpan(seconds / 86400); }

    double days() const { return m_days; }
    DateStatus GetStatus() const { return m_status; }
    void SetStatus(DateStatus status) { m_status = status; }
    bool isValid() const { return m_status == DateStatus::Valid; }

    /// Whole units, cut after moving the span half a second away from zero.
    int GetDays() const;
    int GetHours() const;
    int GetMinutes() const;
    int GetSeconds() const;
    double GetTotalHours() const;
    double GetTotalMinutes() const;
    double GetTotalSeconds() const;

    /// %D days, %H hours, %M minutes, %S seconds, %%.
    QString Format(const QString &pattern) const;

    CMyOleDateTimeSpan operator+(const CMyOleDateTimeSpan &other) const;
    CMyOleDateTimeSpan operator-(const CMyOleDateTimeSpan &other) const;
    CMyOleDateTimeSpan &operator+=(const CMyOleDateTimeSpan &other) { return *this = *this + other; }
    CMyOleDateTimeSpan &operator-=(const CMyOleDateTimeSpan &other) { return *this = *this - other; }
    CMyOleDateTimeSpan operator-() const;
    /// Both valid and less than half a second apart, or both null; two invalid spans are never equal.
    bool operator==(const CMyOleDateTimeSpan &other) const;
    bool operator<(const CMyOleDateTimeSpan &other) const { return m_days < other.m_days; }
    bool operator>(const CMyOleDateTimeSpan &other) const { return m_days > other.m_days; }
    bool operator<=(const CMyOleDateTimeSpan &other) const { return m_days <= other.m_days; }
    bool operator>=(const CMyOleDateTimeSpan &other) const { return m_days >= other.m_days; }

private:
    double m_days = 0;
    DateStatus m_status = DateStatus::Valid;
};

/// A local date and time without a zone: days since 30 December 1899, the fraction being the time of day.
/// A negative value counts whole days backwards while its fraction still runs forwards.
class CMyOleDateTime
{
public:
    /// Calendar fields, rounded to the nearest second; all -1 when the date is not valid.
    struct Fields {
        int year = -1, month = -1, day = -1, hour = -1, minute = -1, second = -1;
        auto operator<=>(const Fields &) const = default;
    };

    CMyOleDateTime() = default;
    explicit CMyOleDateTime(double value) : m_value(value) {}
    /// Invalid when the fields are no date.
    CMyOleDateTime(int year, int month, int day, int hour, int minute, int second);
    static CMyOleDateTime null();
    static CMyOleDateTime invalid();
    static CMyOleDateTime fromUnixTime(std::int64_t secondsUtc);
    /// The present local time, to the second.
    static CMyOleDateTime GetTickCount();

    double value() const { return m_value; }
    DateStatus GetStatus() const { return m_status; }
    void SetStatus(DateStatus status) { m_status = status; }
    bool isValid() const { return m_status == DateStatus::Valid; }
    /// False for null, invalid and 0, which all stand for "no date" in stored records.
    bool isSet() const { return isValid() && m_value != 0; }

    Fields fields() const;
    int GetYear() const { return fields().year; }
    int GetMonth() const { return fields().month; }
    int GetDay() const { return fields().day; }
    int GetHour() const { return fields().hour; }
    int GetMinute() const { return fields().minute; }
    int GetSecond() const { return fields().second; }
    /// 1 Sunday to 7 Saturday, -1 when not valid.
    int GetDayOfWeek() const;
    DateStatus SetDateTime(int year, int month, int day, int hour, int minute, int second);

    /// By calendar fields to the second; all dates that are not valid are one, the smallest.
    bool operator==(const CMyOleDateTime &other) const { return fields() == other.fields(); }
    bool operator<(const CMyOleDateTime &other) const { return fields() < other.fields(); }
    bool operator>(const CMyOleDateTime &other) const { return other < *this; }
    bool operator<=(const CMyOleDateTime &other) const { return !(other < *this); }
    bool operator>=(const CMyOleDateTime &other) const { return !(*this < other); }
    /// By raw values: half a second or more apart. Not the opposite of ==.
    bool operator!=(const CMyOleDateTime &other) const;

    /// The result is valid whatever the operands are: test them before.
    CMyOleDateTime operator+(const CMyOleDateTimeSpan &span) const;
    CMyOleDateTime operator-(const CMyOleDateTimeSpan &span) const;
    CMyOleDateTime &operator+=(const CMyOleDateTimeSpan &span);
    CMyOleDateTime &operator-=(const CMyOleDateTimeSpan &span);
    CMyOleDateTimeSpan operator-(const CMyOleDateTime &other) const;

    /// Whole years until today; false and -1 when there is no sensible age.
    bool GetAge(int &years) const;
    /// Clears every field finer than the unit: 'M' minute, 'H' hour, 'd' day, 'm' month, 'y' year.
    bool Truncate(char unit);
    CMyOleDateTime GetTruncate(char unit) const;
    void ResetTime();
    /// The night a time belongs to: from noon to noon, named after the day on which it starts.
    bool ToNCDate();
    CMyOleDateTime GetNCDate() const;
    void GetNCDateString(QString &out) const;
    /// The last day of a month stays the last day.
    DateStatus AddMonths(int months);
    DateStatus AddWeeks(int weeks);
    /// kind 12: YYMMDDhhmmss as text; 6 and 5: two-byte fields with a BCD value in the second byte.
    DateStatus SetDateTimeFromBuffer(const unsigned char *buffer, int kind);

    bool GetLocalTime12_24mode();
    /// strftime-like: %d %m %Y %y %H %I %M %S %p %a %A %b %B %j %%.
    QString Format(const QString &pattern) const;
    static QString FormatDayMonthYear(int day, int month, int year);
    QString FormatDate(int withDayName, int shortDayName, unsigned short languageId) const;
    static QString FormatDateTime(int day, int month, int year, int hour, int minute);
    QString FormatDateTime(bool withSeconds) const;

private:
    double m_value = 0;
    DateStatus m_status = DateStatus::Valid;
    bool m_12HourClock = false;
};

/// A date with milliseconds, for high-resolution samples.
class CMilliSecDateTime
{
public:
    CMilliSecDateTime() = default;
    CMilliSecDateTime(int year, int month, int day, int hour, int minute, int second, unsigned milliseconds);

    bool operator==(const CMilliSecDateTime &other) const;
    bool operator<(const CMilliSecDateTime &other) const;
    bool operator>(const CMilliSecDateTime &other) const { return other < *this; }
    CMilliSecDateTime &operator+=(const CMyOleDateTimeSpan &span);
    /// Drops fractions of a second of the date.
    CMilliSecDateTime operator+(const CMyOleDateTimeSpan &span) const;

    CMyOleDateTime GetDt() const { return m_date; }
    CMyOleDateTime &Dt() { return m_date; }
    int GetYear() const { return m_date.GetYear(); }
    int GetMonth() const { return m_date.GetMonth(); }
    int GetDay() const { return m_date.GetDay(); }
    int GetHour() const { return m_date.GetHour(); }
    int GetMinute() const { return m_date.GetMinute(); }
    int GetSecond() const { return m_date.GetSecond(); }
    unsigned GetMilliSecond() const { return m_milliseconds; }
    DateStatus GetStatus() const { return m_date.GetStatus(); }
    void SetStatus(DateStatus status) { m_date.SetStatus(status); }
    void IncMilliSeconds(int milliseconds);
    bool IsValid() const { return m_date.isValid() && m_milliseconds < 1000; }
    QString FormatCString(const QString &pattern, bool withMilliseconds) const;
    QString FormatFullCString(int = 0, int = 0) const;

private:
    void ConvertMsExcedent();

    CMyOleDateTime m_date;
    unsigned m_milliseconds = 0;
};

/// Reads the compact date and time texts of devices and card files.
class CDateTimeTools
{
public:
    /// YYMMDD or YYYYMMDD.
    static bool ParseDate(const QString &text, int &year, int &month, int &day);
    /// hhmmss or hhmm.
    static bool ParseTime(const QString &text, int &hour, int &minute, int &second);
    static bool StringToDate(const QString &text, CMyOleDateTime &date);
    static bool StringToTime(const QString &text, CMyOleDateTime &time);
    static bool StringToDateTime(const QString &date, const QString &time, CMyOleDateTime &result);
    /// "dd/mm/yy hh:mm:ss" into "yymmdd" and "hhmmss".
    static bool SplitDateTime(const QString &text, QString &date, QString &time);
};
