#include "common/controls/dialogs/wifi_scan.h"

#include <gtest/gtest.h>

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
