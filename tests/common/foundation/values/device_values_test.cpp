#include "common/foundation/therapy/device_type.h"
#include "common/foundation/values/date_time.h"
#include "common/foundation/values/device_values.h"

#include <gtest/gtest.h>

#include <limits>

TEST(DeviceValues, FieldsAreReadAndWrittenToTheDigit)
{
    const std::pair<const char *, int> hexadecimal[] = {{"001A", 26},           {"010A", 266},   {"001a", 16},
                                                        {"FFFFFFF", 0xFFFFFFF}, {"00000001", 0}, {"", 0}};
    for (const auto &[digits, value] : hexadecimal)
        EXPECT_EQ(CDM::htoi(QString(digits)), value) << digits;

    const struct {
        std::uint32_t value;
        int count;
        const char *digits, *bigEndian; ///< what is written into "########"
    } written[] = {
        {0x1A, 4, "#001A###", "230000001a232323"},       {0x12345, 4, "########", "2300012345232323"},
        {0xFFFFFFFF, 4, "########", "23ffffffff232323"}, {256, 1, "########", "2323232323232323"},
        {255, 1, "########", "23ff232323232323"},        {1, 0, "########", "2323232323232323"},
    };
    for (const auto &field : written) {
        QByteArray digits(8, '#'), bytes(8, '#');
        auto *digitBuffer = reinterpret_cast<unsigned char *>(digits.data());
        auto *byteBuffer = reinterpret_cast<unsigned char *>(bytes.data());
        const bool isWritten = CDM::itoh(field.value, digitBuffer, 1, field.count);
        EXPECT_EQ(digits, field.digits);
        EXPECT_EQ(isWritten, digits != QByteArray(8, '#'));
        const bool fits = CDM::itoB(field.value, byteBuffer, 1, field.count, true);
        EXPECT_EQ(bytes.toHex(), field.bigEndian);
        if (fits) {
            EXPECT_EQ(CDM::Btoi(byteBuffer, 1, field.count, true), field.value);
            EXPECT_TRUE(CDM::itoB(field.value, byteBuffer, 1, field.count, false));
            EXPECT_EQ(CDM::Btoi(byteBuffer, 1, field.count, false), field.value);
        }
    }
    for (const auto &[byte, number] : {std::pair{0x25, 25}, {0x2A, 2}, {0xA5, 0}, {0x0A, 0}})
        EXPECT_EQ(CDM::ConvertBCDbytetoHexa(static_cast<unsigned char>(byte)), number);
    EXPECT_EQ(CDM::ConvertHexaBytetoBCD(125), 0x25);
    EXPECT_EQ(CDM::ASCII_BCD8_ToInt('0', '9'), 9);
    EXPECT_EQ(CDM::ASCII_BCD8_ToInt('1', 'A'), -1);
    EXPECT_DOUBLE_EQ(CDM::GetVersionFormatDouble("0310"), 3.1);
    EXPECT_DOUBLE_EQ(CDM::GetVersionFormatDouble("310"), -1);
}

TEST(DeviceValues, RoundHalfAwayFromZero)
{
    EXPECT_EQ(CDM::Round(-2.5), -3);
    EXPECT_EQ(CDM::Round(2.5F), 3);
    EXPECT_EQ(CDM::Round(1e300), std::numeric_limits<int>::max());
    EXPECT_EQ(CDM::Round(std::numeric_limits<double>::quiet_NaN()), 0);
    EXPECT_DOUBLE_EQ(CDM::Round(2.346, 0), 2);
    EXPECT_DOUBLE_EQ(CDM::Round(2.346, 1), 2.3);
    EXPECT_DOUBLE_EQ(CDM::Round(2.346, 10), 2.35);
}

TEST(DeviceValues, UnitsAndTexts)
{
    QString address, blank;
    CDM::MakeMACaddress("0a1b2c3d4e5f", address);
    CDM::MakeMACaddress("0a1b2c3d4e5", blank);
    const std::pair<QString, const char *> cases[] = {
        {CDM::DurationToString(CMyOleDateTimeSpan(1, 2, 3, 4), 1564), "1 d 02:03:04 (1564 min.)"},
        {CDM::DurationToString(CMyOleDateTimeSpan(0, 1, 30, 0), 90), "01:30:00 ( 90 min.)"},
        {CDM::VolumIncl_ToString_ml(49.6, true), "500 ml"},
        {CDM::VolumIncl_ToString_ml(49.6, false), "500 "},
        {CDM::ConvertKilogramsTolb(68), "149.9"},
        {CDM::ConvertCentimetersToInches(27), "10.6"},
        {CDM::StringToHexa("Az"), "417A"},
        {CDM::HexaToString("417A4"), "Az"},
        {address, "0a:1b:2c:3d:4e:5f"},
        {blank, "  :  :  :  :  :  "},
    };
    for (const auto &[text, expected] : cases)
        EXPECT_EQ(text.toStdString(), expected);
    EXPECT_EQ(CDM::ConvertLbsToKilograms("151.9"), 69);
    EXPECT_EQ(CDM::ConvertInchToCentimeters("10.5"), 27);
    EXPECT_EQ(CDM::ConvertInchToCentimeters("nan"), 0);
    EXPECT_EQ(CDM::SplitString("a,,b,", ","), (std::vector<QString>{"a", "", "b", ""}));
    EXPECT_EQ(CDM::SplitString("", ","), std::vector<QString>{""});
}

TEST(DeviceValues, TheOximetersAddressIsFoundInAConfiguration)
{
    const std::pair<const char *, const char *> cases[] = {
        {"BDA=no\n[Oximeter]\nBDA=00:1C:05:FF:4B:0A\n", "001C05FF4B0A"},
        {"[Oximeter]\nBDA=00:1C:05:FF:4B:0", "old"},
        {"[Oximeter]\n", "old"},
        {"BDA=00:1C:05:FF:4B:0A", "old"}};
    for (const auto &[text, expected] : cases) {
        QByteArray configuration = text;
        QString address = "old";
        CDM::GetDeviceMACBLE(configuration, address);
        EXPECT_EQ(address, expected) << text;
    }
}

TEST(DeviceType, EveryCodeByteNamesOneModel)
{
    int known = 0;
    for (int byte = 0; byte < 256; ++byte) {
        const auto code = static_cast<DEVICE_TYPE_HARDWARE>(byte);
        const DeviceType type = DeviceTypeHWtoSW(code);
        if (type == DeviceType::None)
            continue;
        ++known;
        EXPECT_EQ(DeviceTypeSWtoHW(type), code);
    }
    EXPECT_EQ(known, 20);
    const std::tuple<char, DeviceType, Txt> models[] = {{'"', DeviceType::T2400, Txt::Unknown_2083},
                                                        {'3', DeviceType::Auto2700, Txt::Nuvo},
                                                        {'6', DeviceType::Bilevel2720, Txt::NuvoPairoST},
                                                        {'4', DeviceType::None, Txt::Unknown_2083},
                                                        {',', DeviceType::None, Txt::Unknown_2083}};
    for (const auto &[byte, type, name] : models) {
        EXPECT_EQ(DeviceTypeHWtoSW(static_cast<DEVICE_TYPE_HARDWARE>(byte)), type) << byte;
        EXPECT_EQ(DeviceTypeToIDS(type), name) << byte;
    }
    EXPECT_EQ(static_cast<int>(DeviceTypeSWtoHW(static_cast<DeviceType>(2705))), 2705);
}
