#pragma once

#include <QByteArray>
#include <QString>

#include <cstdint>
#include <vector>

class CMyOleDateTime;
class CMyOleDateTimeSpan;

/// Cut to a whole number; what is too large becomes the largest, what is no number 0.
int wholeNumber(double value);

/// Conversions between the fields of device frames and memory images, values and texts.
class CDM
{
public:
    /// Half away from zero.
    static int Round(double value);
    static int Round(float value);
    /// Scales by 10 x n, not by a power of ten: n = 1 keeps one decimal, n = 10 two.
    static double Round(double value, unsigned n);
    static float Round(float value, unsigned n);

    /// Upper-case hexadecimal digits, most significant first; any other byte counts 0; more than 7 digits
    /// give 0.
    static int htoi(const unsigned char *data, int count);
    static int htoi(const QString &text);
    /// Exactly `count` digits; false, with nothing written, when the value needs more.
    static bool itoh(std::uint32_t value, unsigned char *buffer, int offset, int count);
    static std::uint32_t Btoi(const unsigned char *data, int offset, int count, bool bigEndian);
    static bool itoB(std::uint32_t value, unsigned char *buffer, int offset, int count, bool bigEndian);
    static int ASCII_BCD8_ToInt(char high, char low);
    /// 0x25 gives 25; a nibble above 9 ends the number.
    static int ConvertBCDbytetoHexa(unsigned char value);
    /// 25 gives 0x25; hundreds are dropped.
    static unsigned char ConvertHexaBytetoBCD(unsigned char value);
    static double GetVersionFormatDouble(const QString &text);

    static QString StringToHexa(const QString &text);
    static QString HexaToString(const QString &hex);
    /// An empty text gives one empty part.
    static std::vector<QString> SplitString(const QString &text, const QString &separator);
    static void MakeMACaddress(const QString &hex12, QString &out);
    /// The oximeter's Bluetooth address in a device configuration; shortens `config`.
    static void GetDeviceMACBLE(QByteArray &config, QString &out);
    /// `position` becomes the index of the last byte of the first occurrence, or the length of `data`.
    static bool FindSequence(const QByteArray &data, const QByteArray &pattern, int &position);
    static void AddFinalCharToString(QString &text, unsigned char count, QChar character);
    static QString GetFileExtension(const QString &path);

    static QString ConvertKilogramsTolb(int kilograms);
    static int ConvertLbsToKilograms(const QString &pounds);
    static QString ConvertCentimetersToInches(int centimetres);
    static int ConvertInchToCentimeters(const QString &inches);
    /// Hundredths of a litre per second to litres per minute.
    static double Convert100e_LSEC_LMIN(double flow) { return flow / 100 * 60; }
    static double ConvertLMIN_LSEC(double flow) { return flow / 60; }
    static double DegToRadians(double degrees) { return degrees * 6.283185307179586 / 360; }
    static int CalculNombreHeuresEntieres(int hours, int partial);
    static QString DurationToString(const CMyOleDateTimeSpan &span, unsigned minutes);
    /// A volume held in tens of millilitres.
    static QString VolumIncl_ToString_ml(double volume, bool withUnit);
};
