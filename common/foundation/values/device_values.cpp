#include "common/foundation/values/device_values.h"

#include "common/foundation/files/shared_names.h"
#include "common/foundation/texts/texts.h"
#include "common/foundation/values/date_time.h"

#include <QStringList>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>
#include <stdexcept>

namespace
{

constexpr double kilogramsPerPound = 0.4535924;
constexpr double centimetresPerInch = 2.54;

int digitValue(unsigned char digit)
{
    if (digit >= '0' && digit <= '9')
        return digit - '0';
    return digit >= 'A' && digit <= 'F' ? digit - 'A' + 10 : 0;
}

/// The number a text begins with, 0 when there is none.
double leadingNumber(const QString &text)
{
    const QByteArray digits = text.trimmed().toLatin1();
    double value = 0;
    std::from_chars(digits.constData(), digits.constData() + digits.size(), value);
    return value;
}

} // namespace

int wholeNumber(double value)
{
    using Limits = std::numeric_limits<int>;
    if (std::isnan(value))
        return 0;
    return static_cast<int>(std::clamp<double>(value, Limits::min(), Limits::max()));
}

int CDM::Round(double value)
{
    return wholeNumber(value > 0 ? std::floor(value + 0.5) : std::ceil(value - 0.5));
}

int CDM::Round(float value)
{
    return wholeNumber(value > 0 ? std::floor(value + 0.5F) : std::ceil(value - 0.5F));
}

double CDM::Round(double value, unsigned n)
{
    if (n == 0)
        return Round(value);
    const double scale = 10.0 * n;
    return Round(value * scale) / scale;
}

float CDM::Round(float value, unsigned n)
{
    if (n == 0)
        return static_cast<float>(Round(value));
    const float scale = static_cast<float>(n) * 10.0F;
    return static_cast<float>(Round(value * scale)) / scale;
}

int CDM::htoi(const unsigned char *data, int count)
{
    if (!data || count > 7)
        return 0;
    int value = 0;
    for (int i = 0; i < count; ++i)
        value = value * 16 + digitValue(data[i]);
    return value;
}

int CDM::htoi(const QString &text)
{
    const QByteArray digits = text.toLatin1();
    return htoi(reinterpret_cast<const unsigned char *>(digits.constData()), static_cast<int>(digits.size()));
}

bool CDM::itoh(std::uint32_t value, unsigned char *buffer, int offset, int count)
{
    if (!buffer || count < 1 || count > 8 || (count < 8 && value >> (4 * count)) != 0)
        return false;
    for (int i = count - 1; i >= 0; --i, value >>= 4)
        buffer[offset + i] = static_cast<unsigned char>("0123456789ABCDEF"[value & 0x0F]);
    return true;
}

std::uint32_t CDM::Btoi(const unsigned char *data, int offset, int count, bool bigEndian)
{
    if (!data || count > 4)
        return 0;
    std::uint32_t value = 0;
    for (int i = 0; i < count; ++i)
        value = value << 8 | data[offset + (bigEndian ? i : count - 1 - i)];
    return value;
}

bool CDM::itoB(std::uint32_t value, unsigned char *buffer, int offset, int count, bool bigEndian)
{
    if (!buffer || count < 1 || count > 4 || (count < 4 && value >> (8 * count) != 0))
        return false;
    for (int i = 0; i < count; ++i, value >>= 8)
        buffer[offset + (bigEndian ? count - 1 - i : i)] = static_cast<unsigned char>(value);
    return true;
}

int CDM::ASCII_BCD8_ToInt(char high, char low)
{
    const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
    return isDigit(high) && isDigit(low) ? (high - '0') * 10 + low - '0' : -1;
}

unsigned char CDM::ConvertHexaBytetoBCD(unsigned char value)
{
    return static_cast<unsigned char>(value % 100 / 10 * 16 + value % 10);
}

int CDM::ConvertBCDbytetoHexa(unsigned char value)
{
    const int high = value >> 4, low = value & 0x0F;
    if (high > 9)
        return 0;
    if (low > 9)
        return high;
    return high * 10 + low;
}

double CDM::GetVersionFormatDouble(const QString &text)
{
    const double version = text.size() == 4 ? text.toDouble() : 0;
    return version > 0 ? version / 100 : -1;
}

QString CDM::StringToHexa(const QString &text)
{
    QString hex;
    for (const QChar c : text)
        hex += QString::number(c.unicode(), 16).toUpper().rightJustified(2, '0');
    return hex;
}

QString CDM::HexaToString(const QString &hex)
{
    QString text;
    for (qsizetype i = 0; i + 1 < hex.size(); i += 2)
        text += QChar(static_cast<char16_t>(htoi(hex.mid(i, 2))));
    return text;
}

std::vector<QString> CDM::SplitString(const QString &text, const QString &separator)
{
    const QStringList parts = separator.isEmpty() ? QStringList(text) : text.split(separator);
    return {parts.begin(), parts.end()};
}

void CDM::MakeMACaddress(const QString &hex12, QString &out)
{
    out = "  :  :  :  :  :  ";
    if (hex12.size() != 12)
        return;
    for (int pair = 0; pair < 6; ++pair)
        out.replace(pair * 3, 2, hex12.mid(pair * 2, 2));
}

void CDM::GetDeviceMACBLE(QByteArray &config, QString &out)
{
    constexpr int addressLength = 17;
    int end = 0;
    if (!FindSequence(config, "[Oximeter]", end))
        return;
    config.remove(0, end + 1);
    if (!FindSequence(config, "BDA=", end) || config.size() < end + 1 + addressLength)
        return;
    QString address;
    for (int i = 0; i < addressLength; ++i)
        if (i % 3 != 2)
            address += QLatin1Char(config[end + 1 + i]);
    out = address;
}

bool CDM::FindSequence(const QByteArray &data, const QByteArray &pattern, int &position)
{
    if (pattern.isEmpty())
        throw std::invalid_argument("an empty pattern occurs nowhere");
    const qsizetype found = data.indexOf(pattern);
    position = static_cast<int>(found < 0 ? data.size() : found + pattern.size() - 1);
    return found >= 0;
}

void CDM::AddFinalCharToString(QString &text, unsigned char count, QChar character)
{
    text += QString(count, character);
}

QString CDM::GetFileExtension(const QString &path)
{
    const qsizetype point = path.lastIndexOf('.');
    return point < 0 ? QString() : path.mid(point + 1);
}

QString CDM::ConvertKilogramsTolb(int kilograms)
{
    return QString::number(kilograms / kilogramsPerPound, 'f', 1);
}

int CDM::ConvertLbsToKilograms(const QString &pounds)
{
    return Round(leadingNumber(pounds) * kilogramsPerPound);
}

QString CDM::ConvertCentimetersToInches(int centimetres)
{
    return QString::number(centimetres / centimetresPerInch, 'f', 1);
}

int CDM::ConvertInchToCentimeters(const QString &inches)
{
    return Round(leadingNumber(inches) * centimetresPerInch);
}

int CDM::CalculNombreHeuresEntieres(int hours, int partial)
{
    return std::min(partial != 0 ? hours + 1 : hours, 24);
}

QString CDM::DurationToString(const CMyOleDateTimeSpan &span, unsigned minutes)
{
    const QString duration = span.Format(text(span.GetDays() > 0 ? Txt::DaysTimePattern : Txt::TimePattern));
    return duration + formatText(QStringLiteral(" (%3u %s)"), minutes, text(Txt::Min_2284));
}

QString CDM::VolumIncl_ToString_ml(double volume, bool withUnit)
{
    return QString::number(Round(volume) * 10) + ' ' + (withUnit ? QString(g_UnitMl) : QString());
}
