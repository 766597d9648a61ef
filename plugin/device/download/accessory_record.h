#pragma once

#include <QByteArray>
#include <QString>

#include <vector>

/// The accessory plugged into a device, as its answer describes it: a Bluetooth oximeter or polygraph, a
/// modem or a WiFi module. Answers add up: a communication box reports its sections in turn into the same
/// record.
class AccessoryConfig
{
public:
    enum class Type { None = 0, Ble = 1, Modem = 2, WiFi = 3 };

    /// Fewer than four lines leave the record as it was.
    void Parse(const QString &text);
    /// An answer has been parsed, also one that says "no accessory".
    bool isPresent() const { return m_parsed; }

    /// Of a state code of the radio link; an unknown one stays as it is.
    static QString GetConnectionStatusText(const QString &code);
    QString GetSecurityText() const;
    bool isBox() const { return isTelva || isTelvaPlus; }

    Type type = Type::None;
    bool hasBle = false, hasModem = false, hasWiFi = false;
    QString name;       ///< "Accessory CORDIX" ...
    QString familyName; ///< "TELVA", "TELVA+", "CORDIX", "MODEM", "WIFI"
    bool isFamilyKnown = false, isTelva = false, isTelvaPlus = false;
    QString version;          ///< as received
    QString displayedVersion; ///< as shown beside the family
    QString randomCode, deviceMac, oximeterMac;

    struct {
        QString version, qorm, qbx, connection, secondOximeterMac, secondConnection;
    } ble;
    struct {
        QString version, serialNumber, imei, networkQuality, errorRate;
    } modem;
    struct {
        int security = 0;
        QString ssid, password, mac, version;
        bool enabled = false;
    } wifi;

    // Texts for a person; the network key never stands in them.
    QString deviceText, bleText, modemText, wifiText;

private:
    void parseBle(const std::vector<QString> &lines);
    void parseModem(const std::vector<QString> &lines);
    void parseWiFi(const std::vector<QString> &lines);
    void recogniseFamily(bool isBle);

    bool m_parsed = false;
};

/// Twelve digits with their colons; "--" without any.
QString macAddress(const QString &hex12);
