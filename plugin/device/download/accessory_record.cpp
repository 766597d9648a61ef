#include "plugin/device/download/accessory_record.h"

#include "common/foundation/texts/texts.h"
#include "common/foundation/values/device_values.h"
#include "plugin/device/download/accessory_lines.h"

namespace
{

/// One line of a description, followed by an empty one.
QString paragraph(Txt pattern, const QString &value)
{
    return formatText(pattern, value, QStringLiteral("\n\n"));
}

QString lineAt(const std::vector<QString> &lines, std::size_t index)
{
    return index < lines.size() ? lines[index] : QString();
}

} // namespace

void AccessoryConfig::Parse(const QString &answer)
{
    const std::vector<QString> lines = accessoryLines(answer);
    if (lines.size() < 4)
        return;
    m_parsed = true;
    version.clear();
    randomCode = lines[0];
    deviceMac = lines[1];
    oximeterMac = lines[2];
    deviceText = paragraph(Txt::AccessoryRandomCode, randomCode) +
                 paragraph(Txt::AccessoryDeviceMac, macAddress(deviceMac)) +
                 paragraph(Txt::AccessoryOximeterMac, macAddress(oximeterMac));

    const QString kind = lines[3].toUpper();
    if (kind == "Z")
        type = Type::None;
    if (lines.size() >= 8) {
        name = text(Txt::Accessory);
        if (kind == "A")
            parseBle(lines);
        else if (kind == "B")
            parseModem(lines);
        else if (kind == "C")
            parseWiFi(lines);
    }
    recogniseFamily(kind == "A");
}

void AccessoryConfig::parseBle(const std::vector<QString> &lines)
{
    type = Type::Ble;
    hasBle = true;
    name += " CORDIX";
    version = lines[4];
    ble = {lines[4], lines[5], lines[6], lines[7], {}, {}};
    bleText = text(Txt::AccessoryBle) + "\n\n" + paragraph(Txt::AccessoryVersion, ble.version) +
              paragraph(Txt::AccessoryQorm, ble.qorm) + paragraph(Txt::AccessoryQbx, ble.qbx) +
              paragraph(Txt::AccessoryConnection, ble.connection);
    if (CDM::GetVersionFormatDouble(ble.version) >= 2.0) {
        ble.secondOximeterMac = lineAt(lines, 8);
        ble.secondConnection = lineAt(lines, 9);
        bleText += paragraph(Txt::AccessorySecondOximeterMac, ble.secondOximeterMac) +
                   paragraph(Txt::AccessoryConnection, ble.secondConnection);
    }
}

void AccessoryConfig::parseModem(const std::vector<QString> &lines)
{
    type = Type::Modem;
    hasModem = true;
    name += " Modem";
    version = lines[7];
    modem = {lines[7], lines[5], lines[6], lines[4].left(2), lines[4].right(2)};
    modemText = text(Txt::AccessoryModem) + "\n\n" +
                paragraph(Txt::AccessoryNetworkQuality, modem.networkQuality) +
                paragraph(Txt::AccessoryErrorRate, modem.errorRate) +
                paragraph(Txt::AccessoryModemSerialNumber, modem.serialNumber) +
                paragraph(Txt::AccessoryImei, modem.imei) + paragraph(Txt::AccessorySoftware, modem.version);
}

void AccessoryConfig::parseWiFi(const std::vector<QString> &lines)
{
    type = Type::WiFi;
    hasWiFi = true;
    name += " WIFI";
    wifi.security = lines[4].toInt();
    if (lines[5].size() > 1)
        wifi.ssid = QString::fromUtf8(lines[5].toLatin1());
    if (lines[6].size() > 1)
        wifi.password = lines[6];
    wifi.mac = lines[7];
    wifi.version = version = lineAt(lines, 8);
    const QString state = lineAt(lines, 9);
    wifi.enabled = !state.isEmpty() && state != "0";
    const QString hidden = wifi.password.isEmpty() ? QString() : QStringLiteral("********");
    wifiText = text(Txt::AccessoryWiFi) + "\n\n" + "Sec : " + lines[4] + "\n\n" + "SSID : " + wifi.ssid +
               "\n\n" + "PWD : " + hidden + "\n\n" + "MAC : " + wifi.mac + "\n\n" +
               "version : " + wifi.version;
}

void AccessoryConfig::recogniseFamily(bool isBle)
{
    if (isBle) {
        isTelvaPlus |= version.startsWith('9');
        isTelva |= version.startsWith('8');
        displayedVersion = version.right(3);
        if (!displayedVersion.isEmpty())
            displayedVersion.insert(1, '.');
    } else {
        const QString family = version.section('_', 0, 0);
        isTelva |= family == "TV";
        isTelvaPlus |= family == "TVP";
        displayedVersion = version.mid(version.indexOf("_V_") + 4, 4).replace('_', '.');
    }

    if (isTelva)
        familyName = "TELVA";
    else if (isTelvaPlus)
        familyName = "TELVA+";
    else if (type == Type::Ble)
        familyName = "CORDIX";
    else if (type == Type::Modem)
        familyName = "MODEM";
    else if (type == Type::WiFi)
        familyName = "WIFI";
    isFamilyKnown = !familyName.isEmpty() || ((isTelva || isTelvaPlus) && !bleText.isEmpty());
}

QString AccessoryConfig::GetConnectionStatusText(const QString &code)
{
    return code == "00"   ? text(Txt::OFF)
           : code == "01" ? text(Txt::ON)
           : code == "02" ? text(Txt::RadioConnected)
                          : code;
}

QString AccessoryConfig::GetSecurityText() const
{
    constexpr Txt names[] = {Txt::SecurityOpen, Txt::SecurityAutomatic, Txt::SecurityWep, Txt::SecurityWpa,
                             Txt::SecurityWpa2};
    return text(names[wifi.security > 0 && wifi.security < std::ssize(names) ? wifi.security : 0]);
}

QString macAddress(const QString &hex12)
{
    if (hex12.trimmed().isEmpty())
        return QStringLiteral("--");
    QString address;
    CDM::MakeMACaddress(hex12, address);
    return address;
}
