#include "gearbase/data/download/leak_tools.h"
#include "tests/support/plain_device.h"

#include <gtest/gtest.h>

TEST(Session, ComparesWhatTheDeviceCounts)
{
    const CMyOleDateTime start(2024, 3, 5, 22, 0, 0);
    const auto lasting = [&](double seconds) {
        PlainSession session(start, 0);
        session.SetGlobalDuration(CMyOleDateTimeSpan::fromSeconds(seconds));
        return session;
    };
    EXPECT_TRUE(lasting(3600) == lasting(3600.4));
    EXPECT_FALSE(lasting(3600) == lasting(3600.6));
    PlainSession otherRecord = lasting(3600);
    otherRecord.SetData("record", COMPLIANCE_ORIGIN::SdCard);
    EXPECT_TRUE(otherRecord == lasting(3600));

    otherRecord.ResetSession();
    EXPECT_EQ(otherRecord.SessionStateToString(), "Empty");
    EXPECT_EQ(otherRecord.GetNCDate().value(), 0);
    EXPECT_TRUE(otherRecord.GetData().isEmpty());
    otherRecord.SetState(static_cast<SESSION_STATE>(7));
    EXPECT_EQ(otherRecord.SessionStateToString(), "N/A");
}

TEST(Settings, FormatsPressures)
{
    const struct {
        CPAP_PRESSURE_UNIT unit;
        double raw;
        const char *pressure, *effective;
    } cases[] = {
        {CPAP_PRESSURE_UNIT::CmH2O, 100, "10.0", "10.0 cmH2O"},
        {CPAP_PRESSURE_UNIT::HPa, 100, "9.8", "9.8 hPA"},
        {CPAP_PRESSURE_UNIT::HPa, 75, "7.3", "7.3 hPA"}, // computed in single precision
        {CPAP_PRESSURE_UNIT::HPa, 30, "2.9", "< 3.9 hPA"},
        {CPAP_PRESSURE_UNIT::CmH2O, 250, "25.0", "> 20.0 cmH2O"},
        {CPAP_PRESSURE_UNIT::CmH2O, 255.9, "25.6", "> 20.0 cmH2O"},
        {CPAP_PRESSURE_UNIT::CmH2O, 256, "", "> 20.0 cmH2O"},
        {CPAP_PRESSURE_UNIT::CmH2O, 0, "0.0", ""},
        {CPAP_PRESSURE_UNIT::CmH2O, -0.1, "", ""},
    };
    for (const auto &[unit, raw, pressure, effective] : cases) {
        PlainSettings settings;
        settings.SetPressureUnit(unit);
        EXPECT_EQ(settings.FormatPressure(raw, false), pressure) << raw;
        EXPECT_EQ(settings.FormatPEff(raw), effective) << raw;
    }
}

TEST(Settings, PacksTheHumidifier)
{
    const struct {
        int flags, mode, level;
        bool validated;
        int packed;
    } cases[] = {{0x03, 255, 3, false, 0x03},
                 {0x05, 1, 5, true, 0x25},
                 {0x02, 0, 2, false, 0x02},
                 {0x24, 7, 4, true, 0x24},
                 {0x00, 2, 0, true, 0x20}};
    for (const auto &[flags, mode, level, validated, packed] : cases) {
        PlainSettings settings;
        settings.SetHumidifierSetting(static_cast<std::uint8_t>(flags), static_cast<std::uint8_t>(mode));
        EXPECT_EQ(settings.GetHumidifierLevel(), level);
        EXPECT_EQ(settings.IsValidatedHH(), validated) << flags;
        EXPECT_EQ(settings.GetHumidifierSetting(), packed) << flags;
    }
}

TEST(Settings, ListsTheGroups)
{
    PlainSettings settings;
    settings.SetTimeShift(-6);
    std::vector<QString> lines;
    settings.GetStrSettings(lines, 0xFFFF);
    EXPECT_EQ(lines, (std::vector<QString>{
                         "New patient and complete reconfiguration of the device.", "Time shift :  - 01:30",
                         "Modification of patient information  : yes", "Bluetooth enabled", "Modem OFF"}));
    const std::pair<int, const char *> languages[] = {{0, "French"}, {18, "Russian"}, {19, "20"},
                                                      {31, "32"},    {32, ""},        {-1, ""}};
    for (const auto &[number, name] : languages) {
        settings.SetLanguage(static_cast<CPAP_LANGUAGE>(number));
        EXPECT_EQ(settings.GetLanguageStr(), name) << number;
    }
}

TEST(Settings, SurviveAnArchive)
{
    PlainSettings settings;
    settings.SetSerialNumber("K2700-0042");
    settings.SetDate({2024, 3, 5, 22, 0, 0});
    settings.SetComfortPressure(55);
    settings.SetTimeShift(-6);
    settings.SetPermanentHH(false);
    settings.SetTimeStampReliable();
    settings.SetAutoOn(false);
    settings.setModem();
    Archive written = Archive::writing("settings");
    settings.Serialize(written);

    PlainSettings loaded;
    loaded.SetBluetooth(false); // not stored, as the modem is not
    Archive read = Archive::reading(written.bytes(), "settings");
    loaded.Serialize(read);
    EXPECT_EQ(read.bytesLeft(), 0);
    EXPECT_EQ(loaded.GetNCDate(), settings.GetNCDate());
    EXPECT_FALSE(loaded.IsModemON());
    EXPECT_FALSE(loaded == settings);
    loaded.setModem();
    loaded.SetBluetooth(true);
    EXPECT_TRUE(loaded == settings);
    EXPECT_TRUE(PlainSettings(loaded).IsPermanentHH()); // every copy sets it
}

TEST(Leaks, AreCorrectedForTheMask)
{
    const struct {
        int mask, leak, pressure, residual;
    } cases[] = {
        {30, 40, 100, 0}, {30, 100, 100, 54}, {19, 100, 100, 100}, {61, 255, 255, 255}, {60, 255, 100, 164}};
    for (const auto &[mask, leak, pressure, residual] : cases) {
        CDeviceDataManipulation tools;
        tools.KCoefficientCalculation(static_cast<std::uint8_t>(mask));
        EXPECT_EQ(tools.ResidualLeakCalculation(static_cast<std::uint8_t>(leak),
                                                static_cast<std::uint8_t>(pressure)),
                  residual)
            << mask;
    }
    std::array<int, 256> histogram{};
    histogram[0] = histogram[5] = 10;
    EXPECT_EQ(CDeviceDataManipulation::ComputePercentile(histogram, 20, 50), 0);
    EXPECT_EQ(CDeviceDataManipulation::ComputePercentile(histogram, 20, 95), 5);
    std::array<int, 256> oneMinute{};
    oneMinute[80] = 1;
    EXPECT_EQ(CDeviceDataManipulation::ComputePercentile(oneMinute, 1, 90), 80);
    EXPECT_EQ(CDeviceDataManipulation::FormatLeakinMin(50, true), "30 l/min");
    EXPECT_EQ(CDeviceDataManipulation::FormatLeakinMin(256, true), "");
}
