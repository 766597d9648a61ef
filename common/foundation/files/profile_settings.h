#pragma once

#include <QString>

#include <cstdint>

/// When an analysis period ends.
enum class PERIOD_END_DATE_SELECTION { Unset = 0, DownloadDate = 1, LastSessionDate = 2 };

/// Typed access to what the libraries need of the application's profile: the connection, the care provider
/// and the end of the analysis period.
class CIniMgr
{
public:
    /// Reads the profile; writes the end of the analysis period when it is missing.
    CIniMgr();

    struct Connection {
        QString type; ///< "USB", "BT", "EXT" or "RS232"
        QString usbSpeed, rs232Port, rs232Speed, extPort, extSpeed;
    };
    /// The link to open. Port names are names of the system ("ttyUSB0"); "COM3" in an old profile is ttyS2.
    struct Link {
        QString type;
        std::uint32_t speed = 0;
        QString port; ///< empty: none
        QString favourites;
        int timeoutInSeconds = 0; ///< 0: none
    };

    const QString &GetConnectionType() const { return m_connection.type; }
    const Connection &GetConnectionSection() const { return m_connection; }
    Link GetLink() const;
    const QString &GetBTFavDevices() const { return m_favourites; }
    bool StoreConnectionSection(const Connection &connection);
    bool StoreBTFavDevices(const QString &favourites);

    /// The names of the detection channels, 0 to 6.
    static QString getChannelDetName(int index);

    struct Provider {
        QString logoFile, name, techName, freeText;
    };
    static Provider getProviderData();
    static bool saveProviderData(const Provider &provider);

    static bool AnalysisPeriodEndIsDLDDate();
    static bool AnalysisPeriodEndIsLastSessionDate();
    static PERIOD_END_DATE_SELECTION getPeriodSelectionDate();
    static bool savePeriodSelectionDate(PERIOD_END_DATE_SELECTION selection);

private:
    bool Store() const;

    Connection m_connection;
    QString m_favourites;
    int m_timeoutInSeconds = 0;
};

/// "COM1" of an old profile is the system's first serial port; empty when the text names no port.
QString portName(const QString &stored);

/// Centimetres and kilograms; otherwise inches and pounds.
bool usesMetricUnits();
/// False when the profile could not be written.
bool storeMetricUnits(bool metric);
