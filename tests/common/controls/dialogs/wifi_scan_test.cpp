#include "common/controls/dialogs/wifi_scan.h"

#include "common/controls/dialogs/background_work.h"
#include "common/foundation/values/clock.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/patience.h"

#include <QDBusMessage>
#include <QDBusObjectPath>
#include <QDBusServer>
#include <QDBusVirtualObject>
#include <QScopeGuard>
#include <gtest/gtest.h>

#include <set>

namespace
{

/// It searches from the second `begins` to the second `ends` by the clock, when asked or, if it was not ready
/// then, by itself. What it finds is known from then on.
struct Radio {
    QByteArray finds;
    int begins, ends;
    qlonglong lastScan = 12345;
    bool isManaged = true;
};

/// On a bus of its own. It has forgotten every network but the one that the computer is in.
class NetworkManager : public QDBusVirtualObject
{
public:
    NetworkManager(bool isWifiOn, std::vector<Radio> radios)
        : m_isWifiOn(isWifiOn), m_radios(std::move(radios))
    {
        QObject::connect(&m_server, &QDBusServer::newConnection, this, [this](QDBusConnection connection) {
            m_isReached =
                connection.registerVirtualObject("/org/freedesktop", this, QDBusConnection::SubPath);
        });
    }
    ~NetworkManager() override { QDBusConnection::disconnectFromPeer("program"); }

    QDBusConnection connect()
    {
        const QDBusConnection bus = QDBusConnection::connectToPeer(m_server.address(), "program");
        EXPECT_TRUE(QTest::qWaitFor([this] { return m_isReached; }, patience));
        return bus;
    }

    QString introspect(const QString &) const override { return {}; }
    bool handleMessage(const QDBusMessage &message, const QDBusConnection &connection) override
    {
        if (message.member() == "RequestScan")
            m_asked.insert(message.path());
        else if (message.member() == "GetManagedObjects")
            connection.send(message.createReply(QVariant::fromValue(objects())));
        return true;
    }

private:
    using Objects = QMap<QDBusObjectPath, QMap<QString, QVariantMap>>;

    Objects objects() const
    {
        const QString manager = "org.freedesktop.NetworkManager", path = "/org/freedesktop/NetworkManager/";
        const double now = (Clock::uptime() - m_start).days() * 86400 + 0.01;
        Objects objects;
        const auto add = [&](const QByteArray &name, int strength, uint rsnFlags) {
            objects[QDBusObjectPath(path + "AccessPoint/" + QString::number(objects.size()))]
                   [manager + ".AccessPoint"] = {
                       {"Ssid", name}, {"Strength", strength}, {"RsnFlags", rsnFlags}};
        };
        objects[QDBusObjectPath(path.chopped(1))][manager] = {{"WirelessEnabled", m_isWifiOn}};
        add("Home", 90, 0x488);
        add("Home", 60, 0x188);
        for (const Radio &radio : m_radios) {
            const QString device = path + "Devices/" + radio.finds;
            const bool searches = radio.begins > 0 || m_asked.contains(device);
            const bool hasBegun = searches && now > radio.begins, hasEnded = searches && now > radio.ends;
            // The manager notes the beginning of the very first search, too.
            const qlonglong lastScan = hasEnded                         ? 20000 + radio.ends
                                       : hasBegun && radio.lastScan < 0 ? 20000 + radio.begins
                                                                        : radio.lastScan;
            objects[QDBusObjectPath(device)] = {{manager + ".Device", {{"Managed", radio.isManaged}}},
                                                {manager + ".Device.Wireless", {{"LastScan", lastScan}}}};
            if (hasEnded)
                add(radio.finds, 50, 0x188);
        }
        return objects;
    }

    const bool m_isWifiOn;
    const std::vector<Radio> m_radios;
    const CMyOleDateTimeSpan m_start = Clock::uptime();
    std::set<QString> m_asked;
    bool m_isReached = false;
    QDBusServer m_server{"unix:tmpdir=/tmp"};
};

} // namespace

TEST(WifiScan, NamesTheSecurityOfAnAccessPoint)
{
    const struct {
        bool isPrivate;
        std::uint32_t wpa, rsn;
        const char *name;
    } cases[] = {
        {false, 0, 0, "OPEN"},        {true, 0, 0, "WEP"},
        {true, 0x144, 0, "WPA"},      {true, 0x244, 0x288, "WPA2"},
        {true, 0x144, 0x188, "WPA2"}, {true, 0, 0x488, "Vendor-specific algorithm"},
        {true, 0x144, 0x488, "WPA"},  {true, 0x44, 0x88, "WEP"},
    };
    for (const auto &[isPrivate, wpa, rsn, name] : cases)
        EXPECT_EQ(wifiSecurityName(isPrivate, wpa, rsn), name) << std::hex << wpa << ' ' << rsn;
}

TEST(WifiScan, ReadsTheNameOfAnAccessPoint)
{
    EXPECT_EQ(reportedNetwork({{"Ssid", QByteArray("Anna’s iPhone")}}).ssid, "Anna’s iPhone");
}

TEST(WifiScan, WaitsUntilEachRadioHasSearched)
{
    Clock::set({2024, 3, 10, 9, 0, 0});
    const auto end = qScopeGuard(&Clock::reset);
    const struct {
        const char *name;
        bool isWifiOn;
        std::vector<Radio> radios;
        const char *found;
        int seconds;
        bool isCancelled = false;
    } cases[] = {
        {"in a network", true, {{"Guests", 0, 3}}, "Home Guests", 3},
        {"just switched on", true, {{"Guests", 2, 6, -1}}, "Home Guests", 6},
        {"two radios", true, {{"Guests", 0, 5}, {"Attic", 0, 3}}, "Home Guests Attic", 5},
        {"too slow", true, {{"Guests", 0, 60}}, "Home", 15},
        {"cancelled", true, {{"Guests", 0, 3}}, "Home", 0, true},
        {"switched off", false, {{"Guests", 0, 3}}, "Home", 0},
        {"left to others", true, {{"Guests", 0, 3, -1, false}}, "Home", 0},
        {"no card", true, {}, "Home", 0},
    };
    for (const auto &[name, isWifiOn, radios, found, seconds, isCancelled] : cases) {
        SCOPED_TRACE(name);
        NetworkManager manager(isWifiOn, radios);
        CWIFIWrapper wifi(manager.connect());
        std::stop_source stop;
        if (isCancelled)
            stop.request_stop();
        const CMyOleDateTimeSpan start = Clock::uptime();
        QWidget window;
        workAside(&window, [&] { EXPECT_TRUE(wifi.ScanVisibleWIFINetwork(stop.get_token())); });
        EXPECT_NEAR((Clock::uptime() - start).GetTotalSeconds(), seconds, 0.5);
        QStringList names;
        for (const WifiNetwork &network : wifi.GetListWLAN()) {
            names << network.ssid;
            EXPECT_EQ(network.security, "WPA2") << "which a device can join";
        }
        EXPECT_EQ(names.join(' '), found);
    }
}
