#include "plugin/device/settings/settings_record.h"

#include <gtest/gtest.h>

#include <functional>

namespace
{

using Settings = CKestoAutoSettings;

QByteArray bytes(const char *hexadecimal)
{
    return QByteArray::fromHex(hexadecimal);
}

std::string shown(const QByteArray &block)
{
    return block.toHex(' ').toStdString();
}

/// One prescription on its way from a device; `block` has not a byte more than is needed.
struct Carrier {
    const char *name;
    QByteArray block;
    std::function<bool(Settings &, const QByteArray &)> decode;
};

/// Settings stand in the low bytes of the words that end a header.
QByteArray sessionHeader(qsizetype first, const QByteArray &settings)
{
    QByteArray header(first, '\x55');
    for (const char byte : settings)
        header.append(byte).append('\x55');
    header.chop(1);
    return header;
}

// Set pressure 9.0, mask type B with 30 l/min, 5.0 to 16.0, ramp from 4.5 in 13 minutes (a carriage return),
// 30 at most, apnoea command up to 12.0. Device mode 2C is 38 in the record, memory 90 is 84.
const std::vector<Carrier> autoCarriers{
    {"configuration",
     bytes("5A 9E 32 A0 2D 0D 1E 78 1B 99 6F 90  01 02  2B"
           "53 54 41 4E 44 42 59 20 00 20 20 20 20 20 20 B0"),
     &Settings::SetCurrentConfiguration},
    {"settings block", bytes("5A 9E 32 A0 2D 0D 1E 78 1B 99 2C 90"), &Settings::SetSettings},
    {"stack entry", bytes("5A 9E 2D 0D 1E 1B A0 32 2C 90 78 99"), &Settings::SetStackEntry},
    {"session header", sessionHeader(57, bytes("5A 9E 2D 0D 1E 1B A0 32 2C 90 78 99")),
     &Settings::SetSessionEcho},
    {"programmed set", bytes("5A 9E 2D 0D 1E 1B A0 32 2C 90 78 99") + QByteArray(37, '\1'),
     &Settings::SetProgrammedSet},
    {"defaults",
     bytes("40 74 5A 9E 32 A0 0D 1E 1B 04") + QByteArray(23, '\1') + bytes("28 C8 90 2C 01 01 78") +
         QByteArray(11, '\1') + bytes("2D 99 01 03 01 07"),
     &Settings::SetDefaultValues},
};

const char *const bilevelPrescription = "5A 9E 2D 0D 1E 18 32 96 78 7D 06 07 04 99";
const std::vector<Carrier> bilevelCarriers{
    {"configuration",
     bytes(bilevelPrescription) + bytes("07 01 02 2B"
                                        "53 54 41 4E 44 42 59 20 00 20 20 20 20 20 20 B0"),
     &Settings::SetCurrentConfiguration},
    {"settings block", bytes(bilevelPrescription), &Settings::SetSettings},
    {"stack entry", bytes(bilevelPrescription), &Settings::SetStackEntry},
    {"session header", sessionHeader(69, bytes(bilevelPrescription)), &Settings::SetSessionEcho},
    {"programmed set", bytes(bilevelPrescription) + QByteArray(10, '\1'), &Settings::SetProgrammedSet},
    {"defaults", "@t" + bytes(bilevelPrescription) + QByteArray(19, '\1'), &Settings::SetDefaultValues},
};

/// Where a parameter of the algorithm stands: in the answer to "@t", in the joined advanced blocks and in a
/// programmed set as the device keeps it; -1 where it is missing.
struct Parameter {
    int (AlgorithmParameters::*get)() const;
    int defaults, advanced, programmed;
};
using P = AlgorithmParameters;
const std::vector<Parameter> parameters{
    {&P::GetNormalLimit, 10, 14, 17},
    {&P::GetFlowLimit, 11, 15, 18},
    {&P::GetExpertLimit, 12, 16, 19},
    {&P::GetSurfaceLimit, 13, 17, 20},
    {&P::GetPondFl, 14, 18, -1},
    {&P::GetPondInt, 15, 19, -1},
    {&P::GetPondNml, 16, 20, -1},
    {&P::GetIncremFl, 17, 21, 24},
    {&P::GetDecremFl, -1, 22, -1},
    {&P::GetTempsMaxRonflHaut, 18, -1, -1},
    {&P::GetDureePressionHaute, 19, 0, 31},
    {&P::GetIncremRonflHyp, 20, 8, 26},
    {&P::GetPressionHauteMaxi, 21, 9, 27},
    {&P::GetTempsMiniRonfHaut, 22, 10, 28},
    {&P::GetTpsAttenteRonfl, 23, 5, 30},
    {&P::GetIncreRonfl, 24, 2, 29},
    {&P::GetTpsPause, 25, 3, 37},
    {&P::GetIncrePause, 26, 1, 35},
    {&P::GetDeltaTpsAug, 27, 7, 36},
    {&P::GetPourcentDimAmplHypop, 28, 12, 32},
    {&P::GetTpsMiniHypop, 29, 13, 33},
    {&P::GetIncremHypop, 30, 11, 34},
    {&P::GetDeltaTpsDim, 31, 6, 40},
    {&P::GetDecremConsigne, 32, 4, 39},
    {&P::GetSeuilDetPauseCentrale, 37, 23, 41},
    {&P::GetDecremConsSlow, 38, 24, 42},
    {&P::GetPresMaxCmdPause, 39, -1, 15},
    {&P::GetCoefficient_A_fuite, 40, 26, 43},
    {&P::GetCoefficient_B_fuite, 41, 27, 44},
    {&P::GetRunRefractoryPeriode, 42, 28, 45},
    {&P::GetCmdSurXiemeRun, 43, 29, 46},
    {&P::GetCmdSurNiemeCycleEnRun, 44, 30, 47},
    {&P::GetNbreCycleMaxRunBas, 45, 31, 48},
    {&P::GetDeltaTmpEvent, 46, 32, 49},
    {&P::GetMaskPressureLimit, 47, 33, 50},
    {&P::GetMaxCmdOnSnoring, 48, 34, 51},
    {&P::GetSensibiliteInspi, 49, 35, 52},
    {&P::GetSensibiliteExpi, 50, 36, 53},
};

/// Every byte tells its own position, from 100 on.
QByteArray numbered(int size)
{
    QByteArray block;
    for (int i = 0; i < size; ++i)
        block.append(static_cast<char>(100 + i));
    return block;
}

/// The settings that a carrier brings: whole or not at all.
Settings carried(const Carrier &carrier, DeviceType type)
{
    Settings settings(type);
    const Settings before = settings;
    EXPECT_FALSE(carrier.decode(settings, carrier.block.chopped(1)));
    EXPECT_TRUE(settings == before);
    EXPECT_TRUE(carrier.decode(settings, carrier.block));
    return settings;
}

} // namespace

TEST(SettingsCodec, EveryCarrierOfAnAutoPrescriptionMeansTheSame)
{
    for (const DeviceType type : {DeviceType::Auto2700, DeviceType::Auto2730}) {
        for (const Carrier &carrier : autoCarriers) {
            SCOPED_TRACE(carrier.name);
            const Settings s = carried(carrier, type);
            EXPECT_EQ(s.GetConsPressure(), 90);
            EXPECT_EQ(s.GetTheoreticalMaskLeakCode(), 2);
            EXPECT_EQ(s.GetTheoreticalMaskLeakValue(), 30);
            EXPECT_EQ(s.GetMinPressure(), 50);
            EXPECT_EQ(s.GetMaxPressure(), 160);
            EXPECT_EQ(s.GetComfortPressure(), 45U);
            EXPECT_EQ(s.GetRampTime(), 13U);
            EXPECT_EQ(s.GetMaxRampTime(), 30U);
            EXPECT_EQ(s.GetPresMaxCmdPause(), 120);
            EXPECT_EQ(s.GetEnableDisableFlag(), 0x1B);
            EXPECT_EQ(s.GetCalibrationFlag(), 0x99);
            EXPECT_EQ(s.GetModeAutoCPAP(), 0x38);
            EXPECT_EQ(s.GetAutoCPAPMemory(), 0x84);
        }
    }
    // The flags of the stack and of a session also tell which accessories were there.
    for (const Carrier &carrier : {autoCarriers[2], autoCarriers[3]}) {
        Settings recorded;
        ASSERT_TRUE(carrier.decode(recorded, carrier.block));
        EXPECT_TRUE(recorded.IsHumidifierPCB() && recorded.GetHeatedTubePlugged()) << carrier.name;
    }
}

TEST(SettingsCodec, EveryCarrierOfABilevelPrescriptionMeansTheSame)
{
    for (const DeviceType type : {DeviceType::Bilevel2710, DeviceType::Bilevel2720}) {
        for (const Carrier &carrier : bilevelCarriers) {
            SCOPED_TRACE(carrier.name);
            const Settings s = carried(carrier, type);
            EXPECT_EQ(s.GetPairoConsPressure(), 90);
            EXPECT_EQ(s.GetTheoreticalMaskLeak(), 0x9E);
            EXPECT_EQ(s.GetPairoComfortPressure(), 45);
            EXPECT_EQ(s.GetPairoRampTime(), 13);
            EXPECT_EQ(s.GetPairoMaxRampTime(), 30);
            EXPECT_EQ(s.GetEnableDisableFlag(), 0x18);
            EXPECT_EQ(s.GetEPAP(), 50);
            EXPECT_EQ(s.GetIPAP(), 150);
            EXPECT_EQ(s.GetBackupFrequency(), 120);
            EXPECT_EQ(s.GetIERatio(), 125);
            EXPECT_EQ(s.GetPairoSensibiliteInspi(), 6);
            EXPECT_EQ(s.GetPairoSensibiliteExpi(), 7);
            EXPECT_EQ(s.GetRiseTime(), 4);
            EXPECT_EQ(s.GetCalibrationFlag(), 0x99);
        }
    }
}

TEST(SettingsCodec, ConfigurationIsWrittenAsItWasRead)
{
    struct Case {
        DeviceType type;
        const Carrier &read;
        const char *written;
    };
    // Recording has a bit of its own, which auto-CPAP devices get as 0 and bilevel ones unchanged.
    const Case cases[] = {
        {DeviceType::Auto2700, autoCarriers[0], "5a 9e 32 a0 2d 0d 1e 78 1b 99 6d"},
        {DeviceType::Bilevel2720, bilevelCarriers[0], "5a 9e 2d 0d 1e 18 32 96 78 7d 06 07 04 99 47"},
    };
    for (const auto &[type, read, written] : cases) {
        Settings s(type);
        ASSERT_TRUE(read.decode(s, read.block));
        EXPECT_TRUE(s.IsOnline() && s.IsComplianceActivated() && s.IsRampActivated());
        EXPECT_EQ(s.GetSessionCount(), 513U);
        EXPECT_TRUE(s.IsAccessorySDpresent() && s.IsAccessoryBTpresent() && s.IsAccessoryWIFIpresent() &&
                    s.GetHeatedTubePlugged());
        EXPECT_FALSE(s.IsAccessoryMODEMpresent() || s.IsHumidifierPCB());
        EXPECT_EQ(s.GetLCD(), QString::fromLatin1("STANDBY \0      \xB0", 16));

        QByteArray out("@#");
        ASSERT_TRUE(s.Get(out));
        EXPECT_EQ(shown(out), "40 23 " + std::string(written));
    }
}

TEST(SettingsCodec, ParametersStandAtTheirPlaceInEveryBlock)
{
    Settings defaults, advanced, programmed;
    ASSERT_TRUE(defaults.SetDefaultValues(numbered(57)));
    ASSERT_TRUE(advanced.SetAdvancedSettings(numbered(38)));
    ASSERT_TRUE(programmed.SetProgrammedSet(numbered(56).sliced(5)));
    const Settings fresh;
    for (std::size_t i = 0; i < parameters.size(); ++i) {
        SCOPED_TRACE(i);
        const auto &[get, inDefaults, inAdvanced, inProgrammed] = parameters[i];
        const auto expected = [&](int place) { return place < 0 ? std::invoke(get, fresh) : 100 + place; };
        EXPECT_EQ(std::invoke(get, defaults), expected(inDefaults));
        EXPECT_EQ(std::invoke(get, advanced), expected(inAdvanced));
        EXPECT_EQ(std::invoke(get, programmed), expected(inProgrammed));
    }
    EXPECT_EQ(defaults.GetHumidifierLevel(), 109);
    EXPECT_EQ(defaults.GetLimMiniPressure(), 133);
    EXPECT_EQ(defaults.GetLimMaxiPressure(), 134);
    EXPECT_TRUE(defaults.GetAutoOn());
    EXPECT_EQ(defaults.GetHeatedTubeLevel(), 154);
    EXPECT_FALSE(defaults.GetBluetooth()); // only 1 is on
    EXPECT_EQ(defaults.GetLCDContrast(), 156);

    QByteArray command, flowLimitation, titration;
    ASSERT_TRUE(advanced.GetAdvancedSettings(command, flowLimitation, titration));
    QByteArray expected = numbered(38);
    expected[25] = expected[37] = 0;
    EXPECT_EQ(shown(command + flowLimitation + titration), shown(expected));
}

TEST(SettingsCodec, BilevelParametersStandAtTheirPlaceInEveryBlock)
{
    Settings defaults(DeviceType::Bilevel2710), advanced(DeviceType::Bilevel2710),
        programmed(DeviceType::Bilevel2710);
    ASSERT_TRUE(defaults.SetDefaultValues(numbered(35)));
    ASSERT_TRUE(advanced.SetAdvancedSettings(numbered(23)));
    ASSERT_TRUE(programmed.Set_FromPreprogBilevelConfig(numbered(29), 5));
    const auto values = [](const Settings &s) {
        return std::vector{s.GetNormalLimit(),          s.GetFlowLimit(),         s.GetExpertLimit(),
                           s.GetSurfaceLimit(),         s.GetTempsMiniRonfHaut(), s.GetPourcentDimAmplHypop(),
                           s.GetTpsMiniHypop(),         s.GetTpsPause(),          s.GetPourcentDimAmpPause(),
                           s.GetSeuilDetPauseCentrale()};
    };
    EXPECT_EQ(values(defaults), (std::vector{116, 117, 118, 119, 120, 121, 122, 123, 124, 125}));
    EXPECT_EQ(values(advanced), (std::vector{114, 115, 116, 117, 110, 112, 113, 103, 104, 102}));
    EXPECT_EQ(values(programmed), (std::vector{119, 120, 121, 122, 123, 124, 125, 126, 127, 128}));
    EXPECT_EQ(defaults.GetPairoLowestPr(), 128);
    EXPECT_EQ(defaults.GetPairoHighestPr(), 129);
    EXPECT_EQ(defaults.GetHeatedTubeLevel(), 132);

    QByteArray command, flowLimitation, titration, pauses;
    ASSERT_TRUE(advanced.GetAdvancedSettings(command, flowLimitation, titration));
    EXPECT_EQ(shown(command), "00 00 66 67 68 00 00 00 00 00 6e 00 70 71");
    EXPECT_EQ(shown(flowLimitation), "72 73 74 75 00 00 00 00 00");
    EXPECT_TRUE(titration.isEmpty());
    ASSERT_TRUE(advanced.GetPairoAdvancedSettings(pauses));
    EXPECT_EQ(shown(pauses), "66 67 68 6e 70 71");
}

TEST(SettingsCodec, ProgrammedSetsCarryNumberSumAndDate)
{
    const CMyOleDateTime date(2025, 12, 31, 9, 7, 0);
    struct Case {
        DeviceType type;
        const char *first, *second;
    };
    const Case cases[] = {
        {DeviceType::Auto2700,
         "0a 50 80 28 0f 2d 0c c8 28 3c 3c 82 01 00 00 00 00 00 00 00 00 00 00 00 07 0a 14 00 32",
         "10 64 0a 14 0f 0a 00 0a 0a 00 00 19 32 00 00 00 00 00 00 00 00 00 00 7c 31 12 25 09 07"},
        {DeviceType::Bilevel2710,
         "0a 50 80 28 00 00 18 32 96 64 78 05 05 03 00 00 00 00 00 07 32 64 0a 50 00 b8",
         "0a 31 12 25 09 07"},
    };
    for (const auto &[type, first, second] : cases) {
        Settings s(type);
        QByteArray a, b;
        EXPECT_FALSE(s.GetProgrammedSet(10, a, b)); // no date
        s.SetConfigDateTime(date);
        ASSERT_TRUE(s.GetProgrammedSet(10, a, b));
        EXPECT_EQ(shown(a), first);
        EXPECT_EQ(shown(b), second);
    }
    EXPECT_EQ(Settings().Get_ChecksumAuto(), 124);
    EXPECT_EQ(Settings(DeviceType::Bilevel2720).Get_ChecksumBilevel(), 184);
}

TEST(SettingsCodec, EditedMaskAndCircuitReachABilevelDevice)
{
    Settings s(DeviceType::Bilevel2720);
    s.SetTheoreticalMaskLeak(1, 30);
    s.SetCalibTube15mm(true);
    s.SetHCPlusConfig(1, true, 2);
    QByteArray entry;
    ASSERT_TRUE(s.Get_PreprogBilevelConfig(entry));
    EXPECT_EQ(shown(entry.first(14)), "50 5e 28 00 00 18 32 96 64 78 05 05 03 b9");

    // Back to the device's defaults: what is programmed next are these.
    ASSERT_TRUE(s.SetDefaultValues(bilevelCarriers.back().block));
    QByteArray block;
    ASSERT_TRUE(s.Get(block));
    EXPECT_EQ(shown(block.first(14)), shown(bytes(bilevelPrescription)));
    EXPECT_TRUE(s.IsModeBilevel() && s.IsLockON());
}

TEST(SettingsCodec, UserSettingsGoBothWays)
{
    struct Case {
        const char *read, *written;
        CPAP_PRESSURE_UNIT unit;
    };
    for (const auto &[read, written, unit] :
         {Case{"ff 04 03 07 02", "ff 04 03 07 01", CPAP_PRESSURE_UNIT::HPa},
          Case{"01 00 06 05 00", "00 00 06 05 00", CPAP_PRESSURE_UNIT::CmH2O}}) {
        Settings s(DeviceType::Bilevel2710);
        EXPECT_FALSE(s.SetUserSettings(bytes(read).chopped(1)));
        ASSERT_TRUE(s.SetUserSettings(bytes(read)));
        EXPECT_EQ(s.GetPressureUnit(), unit);
        EXPECT_EQ(s.GetBileveSettings()[stPAIRO_SETTINGS::HeatedTube], s.GetHeatedTubeLevel());
        QByteArray out;
        ASSERT_TRUE(s.GetUserSettings(out));
        EXPECT_EQ(shown(out), written);
    }
}

TEST(SettingsCodec, AValueThatDoesNotFitIsRefusedEverywhere)
{
    struct Case {
        const char *name;
        std::function<void(Settings &)> spoil;
        std::function<bool(Settings &, QByteArray &)> encode;
    };
    const Case cases[] = {
        {"configuration", [](Settings &s) { s.SetMaxPressure(256); }, &Settings::Get},
        {"advanced", [](Settings &s) { s.SetSensibiliteExpi(-1); },
         [](Settings &s, QByteArray &out) { return s.GetAdvancedSettings(out, out, out); }},
        {"programmed set", [](Settings &s) { s.SetRampTime(300); },
         [](Settings &s, QByteArray &out) { return s.GetProgrammedSet(1, out, out); }},
        {"card", [](Settings &s) { s.SetComfortPressure(4000000000U); },
         [](Settings &s, QByteArray &out) { return s.GetCardSettings(0, out); }},
        {"changes", [](Settings &s) { s.SetMaxPressure(256); },
         [](Settings &s, QByteArray &) {
             Settings held;
             return held.takeChanges(Settings(), s) || !(held == Settings());
         }},
    };
    for (const auto &[name, spoil, encode] : cases) {
        SCOPED_TRACE(name);
        Settings s;
        s.SetConfigDateTime(CMyOleDateTime(2025, 1, 1, 0, 0, 0));
        spoil(s);
        QByteArray out;
        EXPECT_FALSE(encode(s, out));
        EXPECT_TRUE(out.isEmpty());
    }

    Settings bilevel(DeviceType::Bilevel2720);
    const Settings before = bilevel;
    const std::function<void()> setters[] = {
        [&] { bilevel.SetIPAP(256); },
        [&] { bilevel.SetConsPressure(-1); },
        [&] { bilevel.SetTheoreticalMaskLeak(256); },
        [&] { bilevel.SetTheoreticalMaskLeak(1, 64); }, // would become mask type B
        [&] { bilevel.SetHCPlusConfig(1, true, 4); },
        [&] { bilevel.SetHeatedTubeLevel(256); },
        [&] { bilevel.SetPourcentDimAmpPause(256); },
    };
    for (const auto &set : setters)
        EXPECT_THROW(set(), std::invalid_argument);
    EXPECT_TRUE(bilevel == before);
}

TEST(SettingsCodec, OtherFamiliesHaveNoSettingsBlock)
{
    Settings s(DeviceType::T2600);
    const Settings before = s;
    QByteArray out;
    EXPECT_FALSE(s.SetSettings(numbered(60)) || s.SetCurrentConfiguration(numbered(60)) ||
                 s.SetDefaultValues(numbered(60)));
    EXPECT_FALSE(s.Get(out));
    EXPECT_TRUE(out.isEmpty() && s == before);
}

TEST(SettingsCodec, ServerTexts)
{
    const QByteArray end = "0000"
                           "20" +
                           QByteArray("20").repeated(20);
    Settings s;
    ASSERT_TRUE(s.SetSettings(autoCarriers[1].block));
    s.SetHeatedTubePlugged(true);
    EXPECT_EQ(s.GetSettingsStringFromProtocole(), "5A9E32A02D0D1E781B992C84" + end);

    Settings bilevel(DeviceType::Bilevel2710);
    ASSERT_TRUE(bilevel.SetSettings(bytes(bilevelPrescription)));
    bilevel.SetHeatedTubePlugged(true);
    EXPECT_EQ(bilevel.GetSettingsStringFromProtocole(), "5A9E2D0D1E183296787D06070499" + end);

    ASSERT_TRUE(s.SetUserSettings(bytes("FF 04 03 07 02")));
    EXPECT_EQ(s.GetUserParams(), "0104030701");
}
