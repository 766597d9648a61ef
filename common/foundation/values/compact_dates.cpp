#include "common/foundation/values/date_time.h"

#include "common/foundation/texts/texts.h"
#include "common/foundation/values/device_values.h"

#include <algorithm>

// Milliseconds

CMilliSecDateTime::CMilliSecDateTime(int year, int month, int day, int hour, int minute, int second,
                                     unsigned milliseconds)
    : m_date(year, month, day, hour, minute, second), m_milliseconds(milliseconds)
{
    ConvertMsExcedent();
}

void CMilliSecDateTime::ConvertMsExcedent()
{
    if (m_milliseconds < 1000)
        return;
    m_date += CMyOleDateTimeSpan::fromSeconds(m_milliseconds / 1000);
    m_milliseconds %= 1000;
}

bool CMilliSecDateTime::operator==(const CMilliSecDateTime &other) const
{
    return m_date == other.m_date && m_milliseconds == other.m_milliseconds;
}

bool CMilliSecDateTime::operator<(const CMilliSecDateTime &other) const
{
    return m_date < other.m_date || (m_date == other.m_date && m_milliseconds < other.m_milliseconds);
}

CMilliSecDateTime &CMilliSecDateTime::operator+=(const CMyOleDateTimeSpan &span)
{
    m_date += span;
    return *this;
}

CMilliSecDateTime CMilliSecDateTime::operator+(const CMyOleDateTimeSpan &span) const
{
    const CMyOleDateTime::Fields f = (m_date + span).fields();
    return CMilliSecDateTime(f.year, f.month, f.day, f.hour, f.minute, f.second, m_milliseconds);
}

void CMilliSecDateTime::IncMilliSeconds(int milliseconds)
{
    const int total = static_cast<int>(m_milliseconds) + milliseconds;
    const int wholeSeconds = total < 0 ? -((999 - total) / 1000) : 0;
    if (wholeSeconds != 0)
        m_date += CMyOleDateTimeSpan::fromSeconds(wholeSeconds);
    m_milliseconds = static_cast<unsigned>(total - wholeSeconds * 1000);
    ConvertMsExcedent();
}

QString CMilliSecDateTime::FormatCString(const QString &pattern, bool withMilliseconds) const
{
    const QString date = m_date.Format(pattern);
    return withMilliseconds ? date + formatText(QStringLiteral(" %03dms"), m_milliseconds) : date;
}

QString CMilliSecDateTime::FormatFullCString(int, int) const
{
    return m_date.FormatDateTime(false) + FormatCString(QStringLiteral("%S"), true);
}

// Compact texts

namespace
{

bool allDigits(const QString &text)
{
    return std::ranges::all_of(text, [](QChar c) { return c >= '0' && c <= '9'; });
}

} // namespace

bool CDateTimeTools::ParseDate(const QString &text, int &year, int &month, int &day)
{
    if ((text.size() != 6 && text.size() != 8) || !allDigits(text))
        return false;
    const qsizetype yearDigits = text.size() - 4;
    year = text.left(yearDigits).toInt() + (yearDigits == 2 ? 2000 : 0);
    month = text.mid(yearDigits, 2).toInt();
    day = text.right(2).toInt();
    return CMyOleDateTime(year, month, day, 0, 0, 0).isValid();
}

bool CDateTimeTools::ParseTime(const QString &text, int &hour, int &minute, int &second)
{
    if ((text.size() != 6 && text.size() != 4) || !allDigits(text))
        return false;
    hour = text.left(2).toInt();
    minute = text.mid(2, 2).toInt();
    second = text.mid(4).toInt();
    return hour < 24 && minute < 60 && second < 60;
}

bool CDateTimeTools::StringToDate(const QString &text, CMyOleDateTime &date)
{
    int year = 0, month = 0, day = 0;
    return ParseDate(text, year, month, day) &&
           date.SetDateTime(year, month, day, 0, 0, 0) == DateStatus::Valid;
}

bool CDateTimeTools::StringToTime(const QString &text, CMyOleDateTime &time)
{
    int hour = 0, minute = 0, second = 0;
    return ParseTime(text, hour, minute, second) &&
           time.SetDateTime(1899, 12, 30, hour, minute, second) == DateStatus::Valid;
}

bool CDateTimeTools::StringToDateTime(const QString &date, const QString &time, CMyOleDateTime &result)
{
    int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;
    return ParseDate(date, year, month, day) && ParseTime(time, hour, minute, second) &&
           result.SetDateTime(year, month, day, hour, minute, second) == DateStatus::Valid;
}

bool CDateTimeTools::SplitDateTime(const QString &text, QString &date, QString &time)
{
    if (text.size() != 17)
        return false;
    const auto parts = CDM::SplitString(text, " ");
    if (parts.size() != 2)
        return false;
    const auto dateFields = CDM::SplitString(parts[0], "/");
    const auto timeFields = CDM::SplitString(parts[1], ":");
    if (dateFields.size() < 3 || timeFields.size() < 3)
        return false;
    date = dateFields[2] + dateFields[1] + dateFields[0];
    time = timeFields[0] + timeFields[1] + timeFields[2];
    return true;
}
