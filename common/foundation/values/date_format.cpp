#include "common/foundation/values/date_time.h"

#include "common/foundation/texts/interface_language.h"
#include "common/foundation/texts/texts.h"

#include <QLocale>
#include <QStringList>

#include <array>
#include <optional>

// Dates and spans as texts for a person.

namespace
{

constexpr std::array dayNames{Txt::Sunday,   Txt::Monday, Txt::Tuesday, Txt::Wednesday,
                              Txt::Thursday, Txt::Friday, Txt::Saturday};
constexpr std::array shortDayNames{Txt::Su, Txt::Mo, Txt::Tu, Txt::We, Txt::Th, Txt::Fr, Txt::Sa};

QString twoDigits(int value)
{
    return QString::number(value).rightJustified(2, '0');
}

int fullYear(int year)
{
    return year >= 1 && year <= 99 ? year + 2000 : year;
}

/// Replaces each "%" and letter by `field(letter)`; a letter without a field stands for itself.
template <typename Field>
QString fill(const QString &pattern, Field field)
{
    QString out;
    for (qsizetype i = 0; i < pattern.size(); ++i) {
        if (pattern[i] == '%' && i + 1 < pattern.size()) {
            ++i;
            out += field(pattern[i].toLatin1()).value_or(QString(pattern[i]));
        } else {
            out += pattern[i];
        }
    }
    return out;
}

} // namespace

QString CMyOleDateTimeSpan::Format(const QString &pattern) const
{
    if (!isValid())
        return {};
    return fill(pattern, [this](char letter) -> std::optional<QString> {
        switch (letter) {
        case 'D':
            return QString::number(GetDays());
        case 'H':
            return twoDigits(GetHours());
        case 'M':
            return twoDigits(GetMinutes());
        case 'S':
            return twoDigits(GetSeconds());
        default:
            return std::nullopt;
        }
    });
}

bool CMyOleDateTime::GetLocalTime12_24mode()
{
    // Quoted parts are fixed text: some languages write a plain "h" between hours and minutes.
    const QStringList parts = QLocale::system().timeFormat(QLocale::ShortFormat).split('\'');
    m_12HourClock = false;
    for (qsizetype i = 0; i < parts.size(); i += 2)
        m_12HourClock |= parts[i].contains('h');
    return m_12HourClock;
}

QString CMyOleDateTime::Format(const QString &pattern) const
{
    const Fields f = fields();
    if (f.year < 0)
        return m_status == DateStatus::Null ? QString() : text(Txt::InvalidDateTime);
    const auto weekday = static_cast<std::size_t>(GetDayOfWeek() - 1);
    const QLocale locale = QLocale::system();
    return fill(pattern, [&](char letter) -> std::optional<QString> {
        switch (letter) {
        case 'd':
            return twoDigits(f.day);
        case 'm':
            return twoDigits(f.month);
        case 'Y':
            return QString::number(f.year);
        case 'y':
            return twoDigits(f.year % 100);
        case 'H':
            return twoDigits(f.hour);
        case 'I':
            return twoDigits((f.hour + 11) % 12 + 1);
        case 'M':
            return twoDigits(f.minute);
        case 'S':
            return twoDigits(f.second);
        case 'p':
            return f.hour < 12 ? locale.amText() : locale.pmText();
        case 'A':
            return text(dayNames[weekday]);
        case 'a':
            return text(shortDayNames[weekday]);
        case 'B':
            return locale.standaloneMonthName(f.month, QLocale::LongFormat);
        case 'b':
            return locale.standaloneMonthName(f.month, QLocale::ShortFormat);
        case 'j':
            return QString::number((GetTruncate('d') - GetTruncate('y')).GetDays() + 1)
                .rightJustified(3, '0');
        default:
            return std::nullopt;
        }
    });
}

QString CMyOleDateTime::FormatDayMonthYear(int day, int month, int year)
{
    return CMyOleDateTime(fullYear(year), month, day, 0, 0, 0).Format(text(Txt::DatePattern));
}

QString CMyOleDateTime::FormatDate(int withDayName, int shortDayName, unsigned short languageId) const
{
    const QString date = Format(text(Txt::DatePattern));
    if (withDayName == 0 || fields().year < 0)
        return date;
    const auto weekday = static_cast<std::size_t>(GetDayOfWeek() - 1);
    const QString name = text(shortDayName != 0 ? shortDayNames[weekday] : dayNames[weekday]);
    return languageId == InterfaceLanguage::Japanese ? date + " (" + name + ')' : name + ' ' + date;
}

QString CMyOleDateTime::FormatDateTime(int day, int month, int year, int hour, int minute)
{
    return CMyOleDateTime(fullYear(year), month, day, hour, minute, 0).FormatDateTime(false);
}

QString CMyOleDateTime::FormatDateTime(bool withSeconds) const
{
    return Format(text(withSeconds ? Txt::DateTimePattern : Txt::DateDashHourPattern));
}
