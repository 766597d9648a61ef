#include "plugin/device/download/download_data.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

namespace
{

using Type = AccessoryConfig::Type;

class AccessoryRecord : public testing::Test
{
protected:
    TestHome m_home;
};

const QByteArray identity = "@MA1B2C3;0013431A2B3C;0013431A2B3D;";

TEST_F(AccessoryRecord, EachKindIsRecognised)
{
    const struct {
        QByteArray fields;
        Type type;
        QString name, family, version;
        bool onBilevel;
    } cases[] = {
        {"Z", Type::None, "", "", "", false},
        {"A;0203;q;b;1;0013431A2B3E;0", Type::Ble, "Accessory CORDIX", "CORDIX", "2.03", true},
        {"a;9105;q;b;1", Type::Ble, "Accessory CORDIX", "TELVA+", "1.05", true},
        {"A;8105;q;b;1", Type::Ble, "Accessory CORDIX", "TELVA", "1.05", true},
        {"B;1802;SN;IMEI;TVP_V_x2_05", Type::Modem, "Accessory Modem", "TELVA+", "2.05", true},
        {"B;1802;SN;IMEI;2G_V_x1_00", Type::Modem, "Accessory Modem", "MODEM", "1.00", true},
        {"C;3;home;secret42;001122334455;TV_V_x1_07;1", Type::WiFi, "Accessory WIFI", "TELVA", "1.07", true},
        {"C;3;home;secret42;001122334455;XX_V_x1_07;0", Type::WiFi, "Accessory WIFI", "WIFI", "1.07", false},
    };
    for (const auto &[fields, type, name, family, version, onBilevel] : cases) {
        SCOPED_TRACE(fields.toStdString());
        CKestoAutoData data;
        EXPECT_FALSE(data.GetAccessoryCFG().isPresent());
        data.SetAccessoryData(identity + fields);
        const AccessoryConfig &accessory = data.GetAccessoryCFG();
        EXPECT_TRUE(accessory.isPresent());
        EXPECT_EQ(data.GetAccessoryType(), type);
        EXPECT_EQ(data.GetAccessoryString(), name);
        EXPECT_EQ(accessory.familyName, family);
        EXPECT_EQ(accessory.isFamilyKnown, !family.isEmpty());
        EXPECT_EQ(accessory.displayedVersion, version);
        EXPECT_EQ(
            accessory.deviceText,
            "Random code : A1B2C3\n\nMAC Appareil : 00:13:43:1A:2B:3C\n\nMAC SPO2 : 00:13:43:1A:2B:3D\n\n");
        data.SetDeviceType(DeviceType::Auto2700);
        EXPECT_TRUE(data.isAccessoryCompatible());
        data.SetDeviceType(DeviceType::Bilevel2710);
        EXPECT_EQ(data.isAccessoryCompatible(), onBilevel);
    }
}

TEST_F(AccessoryRecord, DescribesItselfWithoutTheKeyOfTheNetwork)
{
    CKestoAutoData data;
    data.SetAccessoryData(identity + "C;3;家;secret42;001122334455;TVP_V_x2_05;1");
    const AccessoryConfig &accessory = data.GetAccessoryCFG();
    EXPECT_EQ(accessory.wifiText, "Accessoire WIFI\n\nSec : 3\n\nSSID : 家\n\nPWD : ********\n\n"
                                  "MAC : 001122334455\n\nversion : TVP_V_x2_05");
    EXPECT_EQ(accessory.wifi.password, "secret42");
    EXPECT_EQ(accessory.wifi.security, 3);
    EXPECT_TRUE(accessory.wifi.enabled);

    data.SetAccessoryData(identity + QByteArray("B;1802;SN\n1;IM\0EI;1.0", 21));
    EXPECT_EQ(
        accessory.modemText,
        QString::fromUtf8("Accessoire Modem\n\nQualité réseau Taux erreur : 18 \n\nTaux erreur : 02 \n\n"
                          "Modem SN : SN1\n\nIMEI : IMEI\n\nversion soft : 1.0\n\n"));
    data.SetAccessoryData(identity + "A;0203;7;8;1;0013431A2B3E;0");
    EXPECT_EQ(accessory.bleText,
              "Accessoire BLE\n\nVersion : 0203\n\nQORM : 7\n\nQBX : 8\n\nConnection : 1\n\n"
              "MAC OXIMETER : 0013431A2B3E\n\nConnection : 0\n\n");
}

TEST_F(AccessoryRecord, ASemicolonInNameOrKeyShiftsNothing)
{
    const struct {
        QByteArray network, mac, end;
        QString key;
    } cases[] = {{"home;sec;ret", "001122334455", "", "sec;ret"},
                 {"home;2;secret", "00:11:22:33:44:55", "", "2;secret"},
                 {"home;;a;AABBCCDDEEFF;", "001122334455", ";", ";a;AABBCCDDEEFF;"},
                 {"home;sec;ret", "", "", "sec;ret"},
                 {"home;sec;ret", "", ";", "sec;ret"},
                 {"home;secret", "", ";", "secret"},
                 {"home;secret", "001122334455", ";more;fields", "secret"}};
    for (const auto &[network, mac, end, key] : cases) {
        SCOPED_TRACE((network + ' ' + mac + end).toStdString());
        CKestoAutoData data;
        data.SetAccessoryData(identity + "C;3;" + network + ';' + mac + ";TV_V_x1_07;0" + end);
        const auto &wifi = data.GetAccessoryCFG().wifi;
        EXPECT_EQ((QStringList{wifi.ssid, wifi.password, wifi.mac, wifi.version}),
                  (QStringList{"home", key, mac, "TV_V_x1_07"}));
        EXPECT_FALSE(wifi.enabled);
    }
}

TEST_F(AccessoryRecord, ShortAnswersLeaveWhatIsKnown)
{
    CKestoAutoData data;
    const AccessoryConfig &accessory = data.GetAccessoryCFG();
    for (const QByteArray &answer : {QByteArray(), QByteArray("@M"), QByteArray("@M1;2;3")}) {
        data.SetAccessoryData(answer);
        EXPECT_FALSE(accessory.isPresent());
        EXPECT_EQ(accessory.randomCode, "");
    }
    data.SetAccessoryData(identity + "B;1802;SN;IMEI;1.0");
    data.SetAccessoryData(identity + "A;0203;7"); // no whole description of a Bluetooth accessory
    EXPECT_EQ(data.GetAccessoryType(), Type::Modem);
    data.SetAccessoryData(identity + "A;0203;7;8;1"); // without its second oximeter
    EXPECT_EQ(data.GetAccessoryType(), Type::Ble);
    EXPECT_EQ(accessory.ble.secondOximeterMac, "");
    data.SetAccessoryData(identity + "Z");
    EXPECT_EQ(data.GetAccessoryType(), Type::None);
}

} // namespace
