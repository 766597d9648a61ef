#include "plugin/device/protocol/answer_lengths.h"
#include "plugin/device/protocol/device_protocol.h"
#include "tests/support/simulation/simulated_device.h"
#include "wirelink/rs232_link.h"

#include <gtest/gtest.h>

#include <functional>

namespace
{

using Protocol = CKestoAutoProtocol;
using Settings = CKestoAutoSettings;

constexpr DeviceType families[] = {DeviceType::Auto2700, DeviceType::Bilevel2720};

DeviceDescription unused(DeviceType type)
{
    DeviceDescription device;
    device.type = type;
    return device;
}

/// A device with the program connected to it.
struct Connection {
    explicit Connection(DeviceType type) : Connection(unused(type)) {}
    explicit Connection(const DeviceDescription &description) : device(description)
    {
        const auto link = std::make_shared<CRS232Link>(CSerialLink::EXT, device.port(), 115200);
        link->Open();
        protocol.SetSerialLink(link);
        protocol.SetDeviceType(DeviceTypeSWtoHW(description.type));
        protocol.SetDeviceDictionnary(GetCommandDictionary(description.type));
    }

    void answerWith(char letter, const QByteArray &answer)
    {
        device.setAnswer(letter, [=](const QByteArray &) { return answer; });
    }

    SimulatedDevice device;
    Protocol protocol;
};

QByteArray bytes(const char *hexadecimal)
{
    return QByteArray::fromHex(hexadecimal);
}

/// Every byte tells its own position, from 100 on.
QByteArray numbered(int size)
{
    QByteArray block;
    for (int i = 0; i < size; ++i)
        block.append(static_cast<char>(100 + i));
    return block;
}

void readEverything(Protocol &protocol, Settings &settings)
{
    protocol.ReadDeviceCurrentConfiguration(settings);
    protocol.ReadAdvancedSettings(settings);
    protocol.ReadDeviceUserSettings(settings);
}

} // namespace

TEST(DeviceProtocol, EveryWriteSendsExactlyTheseFrames)
{
    struct Case {
        DeviceType type;
        std::function<void(Protocol &, Settings &)> write;
        QByteArrayList frames;
    };
    constexpr DeviceType automatic = DeviceType::Auto2700, bilevel = DeviceType::Bilevel2710;
    const auto configuration = [](Protocol &p, Settings &s) {
        s.SetModeAutoCPAP(0x38, false); // 2C on the device
        p.WriteConfiguration(s);
    };
    const auto advanced = [](Protocol &p, Settings &s) {
        s.SetAdvancedSettings(numbered(38));
        p.WriteAdvancedSettings(s);
    };
    const auto user = [](Protocol &p, Settings &s) {
        s.SetUserSettings(bytes("FF 04 03 07 01"));
        p.WriteUserConfig(s);
    };
    const auto programmed = [](Protocol &p, Settings &s) {
        s.SetConfigDateTime({2025, 12, 31, 9, 7, 0});
        p.WriteConfigReglage(3, s);
    };
    const QByteArray zeros(64 + 126, '0');
    const Case cases[] = {
        {automatic, configuration, {"@#508028C8280F2D820C012C"}},
        {bilevel, configuration, {"@#508028000018329664780505030100"}},
        {automatic,
         advanced,
         {"@P6465666768696A6B6C6D6E6F7071", "@s72737475767778797A", "@v7B7C007E7F80818283848586878800"}},
        {bilevel, advanced, {"@P000066676800000000006E007071", "@s727374750000000000"}},
        {automatic, user, {"@cFF04030701"}},
        {bilevel, user, {"@cFF04030701"}},
        {automatic,
         programmed,
         {"@]A035080280F2D0CC8283C3C82010000000000000000000000070A140032",
          "@]B03640A140F0A000A0A00001932000000000000000000007C3112250907"}},
        {bilevel, programmed, {"@]A035080280000183296647805050300000000000732640A5000B8", "@]B033112250907"}},
        {automatic,
         [](Protocol &p, Settings &) { EXPECT_TRUE(p.WritePressureAndWait(100)); },
         {"@!", "@#50002896280D2D64180000", "@#6400289664000064180001", "@?"}},

        {automatic, [](Protocol &p, Settings &) { p.WriteInventoryNumber("AB 12"); }, {"@RAB 12     "}},
        {automatic, [](Protocol &p, Settings &) { p.WriteInventoryNumber("12345678901"); }, {"@R1234567890"}},
        {bilevel,
         [](Protocol &p, Settings &) { p.WriteDataInDeviceMemory(0, 0x0123FA, numbered(27)); },
         {"@I00C0123FA6465666768696A6B6C6D6E6F707172737475767778797A7B", "@I0010124067C7D"}},
        {automatic,
         [](Protocol &p, Settings &) {
             p.EraseAll(), p.EraseSession(), p.EraseGlobalCompliance(), p.ResetToDefaultSettings();
             p.EraseInfoErrorStack(), p.EraseBTPairings(), p.ErasePatientInfo();
             p.EraseDevicePrivateSettings(), p.EraseSettingsConfig(), p.EraseWIFIConfig(), p.EraseSDFormat();
         },
         {"@oFFFF", "@o0001", "@o0002", "@o0004", "@o0008", "@o0010", "@o0020", "@o0040", "@o0080", "@o0100",
          "@o0200"}},
        {automatic, [](Protocol &p, Settings &) { p.WriteBluetoothStatus(false); }, {"@K", "@H0001"}},
        {automatic, [](Protocol &p, Settings &) { p.WriteWIFIStatus(false); }, {"@K", "@H0100"}},
        {automatic,
         [](Protocol &p, Settings &) { p.WriteWIFIModuleParameters("3", QStringLiteral("Gießen"), "ké"); },
         {"@L33476965C39F656E" + zeros.first(50) + "6BC3A9" + zeros.first(120)}},
        {automatic,
         [](Protocol &p, Settings &) { p.WriteWIFIModuleParameters("2", QString(40, 'A'), "0A1B2C3D4E"); },
         {"@L32" + QByteArray("41").repeated(32) + "0A1B2C3D4E" + zeros.first(116)}},
        {automatic,
         [](Protocol &p, Settings &) {
             p.WriteProdMod({1, 171, 255});
         },
         {"@V01ABFF"}},
        {automatic, [](Protocol &p, Settings &) { p.ReBootDevice(); }, {"@D55AA"}},
    };
    for (const auto &[type, write, frames] : cases) {
        SCOPED_TRACE(frames.front().toStdString());
        Connection connection(type);
        connection.answerWith('I', "@I");
        connection.answerWith('K', "@K0101");
        Settings settings(type);
        write(connection.protocol, settings);
        EXPECT_EQ(connection.device.frames(), frames);
        EXPECT_FALSE(connection.protocol.GetLastCommandSended().contains("0A1B2C3D4E")); // a key
    }
}

TEST(DeviceProtocol, SettingsComeBackAsTheyWereWritten)
{
    struct Case {
        DeviceType type;
        const char *block; ///< with a ramp of 13 minutes: the carriage return
    };
    for (const auto &[type, block] :
         {Case{DeviceType::Auto2700, "5A 9E 32 A0 2D 0D 1E 78 1B 99 38 04"},
          Case{DeviceType::Auto2730, "5A 9E 32 A0 2D 0D 1E 78 1B 99 38 04"},
          Case{DeviceType::Bilevel2710, "5A 9E 2D 0D 1E 18 32 96 78 7D 06 07 04 99"},
          Case{DeviceType::Bilevel2720, "5A 9E 2D 0D 1E 18 32 96 78 7D 06 07 04 99"}}) {
        SCOPED_TRACE(static_cast<int>(type));
        Connection connection(type);
        Protocol &protocol = connection.protocol;
        Settings before;
        readEverything(protocol, before);
        EXPECT_EQ(before.GetDeviceType(), type);

        Settings edited = before;
        ASSERT_TRUE(edited.SetSettings(bytes(block)));
        ASSERT_TRUE(edited.SetAdvancedSettings(numbered(38)));
        ASSERT_TRUE(edited.SetUserSettings(bytes("FF 04 03 07 01")));
        protocol.WriteAdvancedSettings(edited);
        protocol.WriteConfiguration(edited);
        protocol.WriteUserConfig(edited);

        Settings after;
        readEverything(protocol, after);
        EXPECT_TRUE(after == edited);
        EXPECT_FALSE(after == before);

        // Therapy is switched without any other change.
        EXPECT_FALSE(protocol.WriteDeviceOnline(true));
        EXPECT_TRUE(protocol.WriteDeviceOnline(false));
        readEverything(protocol, after);
        EXPECT_TRUE(after == edited);
    }
}

TEST(DeviceProtocol, WhatDoesNotFitIsRefusedBeforeAnythingIsSent)
{
    const std::function<void(Protocol &, Settings &)> refused[] = {
        [](Protocol &p, Settings &s) { s.SetDeviceType(DeviceType::None), p.WriteConfiguration(s); },
        [](Protocol &p, Settings &s) { s.SetExpertLimit(256), p.WriteAdvancedSettings(s); },
        [](Protocol &p, Settings &s) { p.WriteConfigReglage(1, s); }, // without a date
        [](Protocol &p, Settings &s) {
            s.SetConfigDateTime({2025, 12, 31, 9, 7, 0});
            s.SetFlowLimit(-1);
            p.WriteConfigReglage(1, s);
        },
        [](Protocol &p, Settings &s) {
            Settings other(s.IsBilevel() ? DeviceType::Auto2700 : DeviceType::Bilevel2720);
            p.WriteConfiguration(other);
        },
        [](Protocol &p, Settings &) { p.WritePressureAndWait(256); },
        [](Protocol &p, Settings &) { p.WriteMotorParam({.flowSensorGain = 256}); },
        [](Protocol &p, Settings &) { p.WriteMotorParam({.maxSupplyCurrent = 65536}); },
        [](Protocol &p, Settings &) { p.WriteMotorParam({.prChangeSpeed = 256}); },
        [](Protocol &p, Settings &) { p.WriteDataInDeviceMemory(0, 0xFFFFF8, QByteArray(48, 'x')); },
        [](Protocol &p, Settings &) { p.WriteDataInDeviceMemory(16, 0, "xx"); },
        [](Protocol &p, Settings &) { p.WriteInventoryNumber("A\rB"); },
        [](Protocol &p, Settings &) {
            p.WriteInventoryNumber(QStringLiteral("č"));
        }, // its low byte ends a command
        [](Protocol &p, Settings &) { p.WriteWIFIModuleParameters("12", "home", "key"); },
        [](Protocol &p, Settings &) { p.WriteWIFIModuleParameters("", "home", "key"); },
        [](Protocol &p, Settings &) { p.WriteWIFIModuleParameters("2", "home", "0A1G"); },
        [](Protocol &p, Settings &) { p.WriteWIFIModuleParameters("3", "Ho\rme", "key"); },
        [](Protocol &p, Settings &) {
            p.WriteProdMod({1, 2, 256});
        },
    };
    for (const DeviceType type : families) {
        Connection connection(type);
        connection.answerWith('q', "@52"); // what the device said before is not the reason
        connection.protocol.SetSpecificTryCount(1);
        EXPECT_THROW(connection.protocol.Reset10secondRealTimeBufferCounter(), ProtocolException);
        connection.device.forgetFrames();
        for (const auto &write : refused) {
            SCOPED_TRACE(testing::Message() << static_cast<int>(type) << ", " << &write - refused);
            Settings settings(type);
            try {
                write(connection.protocol, settings);
                ADD_FAILURE() << "accepted";
            } catch (const ProtocolException &error) {
                EXPECT_EQ(error.error, ProtocolError::CommandFormat);
                EXPECT_EQ(error.message(), Txt::IncorrectCommandFormat);
            }
            EXPECT_EQ(connection.device.frames(), QByteArrayList{});
        }
    }
}

TEST(DeviceProtocol, AnswersHaveTheLengthThatTheDeviceSends)
{
    for (const DeviceType type : families) {
        Connection connection(type);
        for (const char letter : QByteArray("!%&+/=?ABFJKMOQTYZbdegikmnpqrtwxy}")) {
            connection.protocol.SetSpecificTryCount(1);
            connection.protocol.SetSpecificTimeOut(300);
            EXPECT_NO_THROW(connection.protocol.SendCommand(QByteArray("@") + letter)) << letter;
        }
    }
    EXPECT_TRUE(GetCommandDictionary(DeviceType::T2400).empty());
}

TEST(DeviceProtocol, FindsWhatTheDeviceKeeps)
{
    for (const DeviceType type : families) {
        SCOPED_TRACE(static_cast<int>(type));
        DeviceDescription description = describeNights(type, 3, {2024, 3, 1, 22, 0, 0});
        description.complianceMinutes = 300 * 60 + 59;
        description.countedSessions = 400;
        description.firstUse = {2023, 10, 12, 9, 30, 0};
        description.meterAtFirstUse = 90;
        description.informations = {{0xA5, {2024, 2, 29, 23, 59, 0}}};
        Connection connection(description);
        Protocol &protocol = connection.protocol;
        const MemoryImage memory = connection.device.memory();

        EXPECT_EQ(protocol.ReadInventoryNumber().toLatin1(), description.inventoryNumber);
        EXPECT_EQ(protocol.ReadSessionSize(), int(memory.sessionWords));
        EXPECT_EQ(protocol.ReadCardType(), 1);

        const SessionMemory sessions = protocol.ReadSRAMSizeAdr();
        EXPECT_EQ(sessions.words, memory.words());
        EXPECT_EQ(sessions.ringAddress, memory.ring.address);
        EXPECT_EQ(sessions.ringWords, memory.ring.words);
        EXPECT_EQ(sessions.writePosition, memory.writePosition);
        EXPECT_EQ(sessions.imageAddress, memory.base());

        const auto expectArea = [](const DeviceArea &found, const MemoryImage::Area &expected) {
            EXPECT_EQ(found.words, expected.words);
            EXPECT_EQ(found.address, expected.address);
        };
        expectArea(protocol.ReadSizeAdrInfosPatient(), memory.patient);
        expectArea(protocol.ReadSizeAdrCurrentSession(), memory.currentSession);

        const ComplianceCounters use = protocol.ReadGlobalOBS();
        EXPECT_EQ(use.hours * 100 + use.minutes, 30059);
        EXPECT_EQ(use.sessions, 400);
        const FirstCompliance first = protocol.ReadConfigData();
        EXPECT_EQ(first.date, CMyOleDateTime(2023, 10, 12, 9, 30, 0));
        EXPECT_EQ(first.hours * 100 + first.minutes, 130);

        const SettingsStack stack = protocol.ReadSettingsStackData();
        EXPECT_EQ(stack.address, memory.settingsStack.address);
        EXPECT_EQ(stack.count, memory.settingsCount);
        EXPECT_EQ(stack.entryWords, int(memory.settingsWords));
        EXPECT_EQ(stack.newest, memory.newestSettings);
        const ProgrammedSettings programmed = protocol.ReadConfigReglageProgrammee();
        EXPECT_EQ(programmed.address, memory.programmedSettings.address);
        EXPECT_EQ(programmed.entryWords, memory.programmedWords);
        EXPECT_EQ(programmed.count, MemoryImage::programmedCount);
        EXPECT_EQ(programmed.current, 0);

        QByteArray errors;
        protocol.ReadInfoErrorStack(errors);
        EXPECT_EQ(errors.size(), 60);
        EXPECT_TRUE(errors.contains(QByteArray("\xA5\x1D\x02\x18\x17\x3B")))
            << errors.toHex(' ').toStdString();

        // A download begins with these answers.
        QByteArray header = memory.download().first(20);
        protocol.ReadAllDataAddress(header);
        protocol.ReadRAMFlashDateBufferInfo(header);
        protocol.ReadSettingsStackInfoBuffer(header);
        protocol.ReadFlowBufferInfo(header);
        EXPECT_EQ(header.toHex(' '), memory.download().first(76).toHex(' '));

        Settings defaults;
        protocol.ReadDefaultParameters(defaults);
        EXPECT_EQ(defaults.GetDeviceType(), type);
        EXPECT_EQ(defaults.IsBilevel() ? defaults.GetPairoLowestPr() : defaults.GetLimMiniPressure(),
                  defaults.IsBilevel() ? 30 : 40);
        EXPECT_EQ(defaults.IsBilevel() ? defaults.GetPairoHighestPr() : defaults.GetLimMaxiPressure(),
                  defaults.IsBilevel() ? 250 : 200);
    }
}

TEST(DeviceProtocol, DamagedAnswersAreErrorsAndChangeNothing)
{
    Connection connection(DeviceType::Auto2700);
    Protocol &protocol = connection.protocol;
    const auto answerWithBlocks = [&](const QByteArray &words) {
        connection.answerWith('w', "@w" + QByteArray(34, '0') + (words + "020000").repeated(2) +
                                       QByteArray(10, '0'));
    };

    // Blocks without room for their values, or larger than any answer, are not even read.
    for (const char *words : {"0000", "0002", "7FFF"}) {
        answerWithBlocks(words);
        connection.device.forgetFrames();
        EXPECT_THROW(protocol.ReadGlobalOBS(), ProtocolException);
        EXPECT_THROW(protocol.ReadConfigData(), ProtocolException);
        EXPECT_EQ(connection.device.frames(), (QByteArrayList{"@w", "@w"}));
    }
    answerWithBlocks("0003");
    connection.answerWith('U', "@U" + bytes("0102 003C 0304"));
    const ComplianceCounters use = protocol.ReadGlobalOBS();
    EXPECT_EQ(use.hours, 0x0102);
    EXPECT_EQ(use.minutes, 59);

    Protocol unprepared; // takes answers of any length
    unprepared.SetSerialLink(protocol.GetSerialLink());
    unprepared.SetDeviceType(DeviceTypeSWtoHW(DeviceType::Bilevel2710));
    connection.answerWith('!', "@!short");
    Settings settings;
    const Settings before = settings;
    EXPECT_THROW(unprepared.ReadDeviceCurrentConfiguration(settings), ProtocolException);
    EXPECT_TRUE(settings == before);
    EXPECT_EQ(settings.GetDeviceType(), DeviceType::Auto2700);
}

TEST(DeviceProtocol, LiveValuesHaveTheirScale)
{
    Connection connection(DeviceType::Auto2700);
    Protocol &protocol = connection.protocol;

    QByteArray answer("@p\x01\x02"), values;
    for (int i = 0; i < 1502; ++i) {
        answer.append('\r').append(static_cast<char>(i));
        values.append(static_cast<char>(i));
    }
    QByteArray block = "former";
    connection.answerWith('p', "@p!");
    EXPECT_FALSE(protocol.Read10secondRealTimeBuffer(block));
    EXPECT_EQ(block, "former");
    connection.answerWith('p', answer);
    EXPECT_TRUE(protocol.Read10secondRealTimeBuffer(block));
    EXPECT_TRUE(block == values);

    connection.answerWith('F', "@F" + bytes("50 5A 64 96 23 FF 00 1E"));
    const CKestoAutoSample sample = protocol.ReadSample();
    EXPECT_EQ((std::vector{sample.pressure, sample.blowerSpeed, sample.prescribedPressure, sample.flow,
                           sample.blowerTemperature, sample.flowLimitationBase, sample.leaks}),
              (std::vector{80, 280, 100, 150, 35, -300, 30}));

    connection.answerWith('?', "@?" + bytes("50 78 012C 0064 014A 23 FFF6 03ED 1E 32 28"));
    const DEVICE_VAR now = protocol.ReadDeviceVariable();
    EXPECT_EQ((std::vector{now.pressure, now.voltage, now.speed, now.current, now.linearFlow,
                           now.motorTemperature, now.adcPressure, now.maskPressure, now.humidifierTemperature,
                           now.humidifierCurrent, now.heatedTubeCurrent}),
              (std::vector{80, 120, 300, 141, 330, 35, -10, 1005, 30, 50, 40}));

    EXPECT_EQ(protocol.ReadDeviceVoltageReference(), (std::array{2.5, 3.3, 5.0, 24.0, 1.5, 5.0}));
    EXPECT_TRUE(protocol.ReadBluetoothStatus());
    EXPECT_FALSE(protocol.ReadWIFIStatus());
    EXPECT_TRUE(protocol.ReadSPO2AndAccessoryProperty().startsWith("@MA1B2C3;"));
}

TEST(DeviceProtocol, StreamsFramesOfItsFamily)
{
    for (const auto &[type, size] :
         {std::pair(DeviceType::Auto2730, 29), std::pair(DeviceType::Bilevel2720, 31)}) {
        Connection connection(type);
        connection.protocol.StartStreaming(100);
        const QByteArray first = connection.protocol.ReadChannelSample();
        const QByteArray second = connection.protocol.ReadChannelSample();
        connection.protocol.StopStreaming();
        EXPECT_EQ(first.size(), size);
        EXPECT_EQ(second.at(0), first.at(0) + 1);
    }
}

TEST(DeviceProtocol, CalibrationIsReadAndWrittenWhole)
{
    Connection connection(DeviceType::Auto2700);
    Protocol &protocol = connection.protocol;
    _PARAM_MOTEUR motor = protocol.ReadMotorParam();
    EXPECT_EQ(motor.setpointType, 1);
    EXPECT_EQ(motor.maxSupplyCurrent, 375);
    EXPECT_EQ(motor.prChangeSpeed, 10);
    const SensorCalibration pressure = protocol.ReadPressureSensorType_GainAndOffset();
    const SensorCalibration flow = protocol.ReadFlowSensorType_GainAndOffset();
    EXPECT_EQ(pressure.gain, DefaultSensorsValue::GetPressureSensorGain().factory);
    EXPECT_EQ(pressure.offset, DefaultSensorsValue::GetPressureSensorOffset().factory);
    EXPECT_EQ(flow.gain, DefaultSensorsValue::GetFlowSensorGain().factory);
    EXPECT_EQ(flow.offset, DefaultSensorsValue::GetFlowSensorOffset().factory);

    connection.device.forgetFrames();
    motor.pressureSensorOffset = 2100;
    motor.maxSupplyCurrent = 400;
    protocol.WriteMotorParam(motor);
    EXPECT_TRUE(protocol.ReadMotorParam() == motor);
    protocol.SetSendMaxPowerSupply(false);
    protocol.WriteMotorParam(motor);
    const QByteArray frame = "@{46A5140F030504"
                             "01"
                             "320F5353"
                             "0A282828"
                             "06145F14"
                             "0834"
                             "0201"
                             "0D7A"
                             "64"
                             "1E1E"
                             "0A";
    EXPECT_EQ(connection.device.frames(), (QByteArrayList{frame, "@N0190", "@}", frame}));

    for (const auto &[answer, flowFault, pressureFault] :
         {std::tuple("@A00", false, false), std::tuple("@A01", true, false),
          std::tuple("@A10", false, true)}) {
        connection.answerWith('A', answer);
        const SensorFaults faults = protocol.AutoCalibration();
        EXPECT_EQ(faults.flow, flowFault) << answer;
        EXPECT_EQ(faults.pressure, pressureFault) << answer;
    }
}

TEST(SensorLimits, HoldBothEndsOfEveryRange)
{
    constexpr auto accepts = DefaultSensorsValue::CheckValues;
    EXPECT_TRUE(accepts(513, 2000, 100, 3450));
    EXPECT_TRUE(accepts(0, 1001, 0, 1451) && accepts(1000, 2999, 200, 5449));
    EXPECT_FALSE(accepts(-1, 2000, 100, 3450) || accepts(1001, 2000, 100, 3450));
    EXPECT_FALSE(accepts(513, 1000, 100, 3450) || accepts(513, 3000, 100, 3450));
    EXPECT_FALSE(accepts(513, 2000, -1, 3450) || accepts(513, 2000, 201, 3450));
    EXPECT_FALSE(accepts(513, 2000, 100, 1450) || accepts(513, 2000, 100, 5450));
}
