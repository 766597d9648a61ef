#include "common/foundation/files/profile_file.h"
#include "common/foundation/files/profile_settings.h"
#include "common/foundation/files/stored_file.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

TEST(ProfileSettings, TheConnectionNamesTheLinkToOpen)
{
    const struct {
        const char *type, *port;
        const char *shownType;
        std::uint32_t speed;
        const char *shownPort, *favourites;
    } cases[] = {
        {"", "", "USB", 115200, "", ""},
        {"bt", "", "BT", 0, "", "<12>"},
        {"WIFI", "COM1", "USB", 921600, "", ""},
        {"RS232", "COM3", "RS232", 9600, "ttyS2", ""},
        {"RS232", "com254", "RS232", 9600, "ttyS253", ""},
        {"RS232", "COM255", "RS232", 9600, "", ""},
        {"RS232", "COM", "RS232", 9600, "", ""},
        {"RS232", "NOCOM", "RS232", 9600, "", ""},
        {"EXT", "/dev/ttyUSB0", "EXT", 57600, "/dev/ttyUSB0", ""},
    };
    for (const auto &expected : cases) {
        const TestHome home;
        ProfileFile &profile = appProfile();
        const ProfileFile::Changes together(profile);
        profile.setText("CONNECTION", "Type", expected.type);
        profile.setText("CONNECTION", "USBSpeed", "115200");
        profile.setText("CONNECTION", "EXTSpeed", "57600");
        profile.setText("CONNECTION", "RS232Port", expected.port);
        profile.setText("CONNECTION", "EXTPort", expected.port);
        profile.setText("CONNECTION", "BTFavDevices", "<12>");
        const CIniMgr::Link link = CIniMgr().GetLink();
        EXPECT_EQ(link.type, expected.shownType);
        EXPECT_EQ(link.speed, expected.speed) << expected.type;
        EXPECT_EQ(link.port, expected.shownPort) << expected.port;
        EXPECT_EQ(link.favourites, expected.favourites);
    }
    const TestHome home;
    for (const auto &[stored, seconds] : {std::pair{30, 30}, {45, 0}, {-1, 0}}) {
        appProfile().setNumber("CONNECTION", "TimeoutInSec", stored);
        EXPECT_EQ(CIniMgr().GetLink().timeoutInSeconds, seconds);
    }
}

TEST(ProfileSettings, WhatIsStoredIsReadAgain)
{
    const TestHome home;
    CIniMgr settings;
    EXPECT_TRUE(CIniMgr::AnalysisPeriodEndIsLastSessionDate()) << "the default is written";
    EXPECT_TRUE(CIniMgr::savePeriodSelectionDate(PERIOD_END_DATE_SELECTION::DownloadDate));
    EXPECT_TRUE(settings.StoreConnectionSection({"EXT", "1", "p", "2", "ttyUSB1", "3"}));
    EXPECT_TRUE(settings.StoreBTFavDevices("<1><2>"));
    EXPECT_TRUE(CIniMgr::saveProviderData({"/logo.png", "Care", "Zoé", "1 Main Street\nTown"}));

    const ProfileFile stored(appProfile().path());
    EXPECT_EQ(stored.text("CONNECTION", "BTFavDevices"), "<1><2>");
    EXPECT_EQ(stored.text("Provider", "LogoFile"), "/logo.png");
    const CIniMgr again;
    EXPECT_TRUE(CIniMgr::AnalysisPeriodEndIsDLDDate());
    EXPECT_EQ(again.GetLink().port, "ttyUSB1");
    EXPECT_EQ(again.GetConnectionSection().rs232Speed, "2");
    EXPECT_EQ(CIniMgr::getProviderData().freeText, "1 Main Street\nTown");
    EXPECT_EQ(CIniMgr::getProviderData().techName, "Zoé");
    EXPECT_EQ(CIniMgr::getProviderData().logoFile, "/logo.png");
    writeWholeFile(home.file("logo.png"), {});
    EXPECT_EQ(CIniMgr::getProviderData().logoFile, home.file("logo.png")) << "the profile came with its folder";
}
