#include "common/foundation/files/profile_file.h"
#include "common/foundation/values/date_time.h"
#include "tests/support/simulation/simulated_device.h"
#include "wirelink/protocol.h"
#include "wirelink/rs232_link.h"
#include "wirelink/usb_link.h"

#include <QElapsedTimer>
#include <gtest/gtest.h>

#include <thread>

using namespace std::chrono_literals;

namespace
{

using Fault = SimulatedDevice::Fault;

/// What the user is told, Txt{} when nothing went wrong.
template <typename Action>
Txt messageOf(Action action)
{
    try {
        action();
        return Txt{};
    } catch (const ProtocolException &error) {
        return error.message();
    }
}

class Protocol : public testing::Test
{
protected:
    Protocol()
    {
        const auto link = std::make_shared<CRS232Link>(CSerialLink::EXT, device.port(), 115200);
        link->Open();
        protocol.SetSerialLink(link);
        protocol.SetDeviceDictionnary(
            {{"A", {3, 5}}, {"O", {3, 17}}, {"p", {3, 12}}, {"e", {3, 63}}, {":", {5, 3}}});
        protocol.setWait([this](std::chrono::milliseconds) { return ++pauses; });
    }

    void answerWith(char letter, const QByteArray &answer)
    {
        device.setAnswer(letter, [=](const QByteArray &) { return answer; });
    }

    SimulatedDevice device;
    NewProtocol protocol;
    int pauses = 0;
};

TEST_F(Protocol, TakesOnlyWholeAnswersAndNamesWhatWentWrong)
{
    struct Case {
        const char *name;
        QByteArray command, answer;
        std::optional<Fault> fault;
        int error, linkError; ///< 0: the command succeeds
        Txt message;
        QByteArray received;
    };
    const QByteArray binary("@O\r@\0\r5678901\r\r\r", 16);
    const QByteArray memory("@U\r\0\r\r", 6);
    const Case cases[] = {
        {"text", "@i", "@iV 1.2", {}, 0, 0, Txt{}, "@iV 1.2"},
        {"carriage returns in fixed length", "@O", binary, {}, 0, 0, Txt{}, binary},
        {"fixed length, like an error", "@A", "@A2\r", {}, 0, 0, Txt{}, "@A2\r"},
        {"carriage returns in memory", "@U00000000002", memory, {}, 0, 0, Txt{}, memory},
        {"nothing ready", "@p", "@p!", {}, 0, 0, Txt{}, ""},
        {"ready", "@p", "@p!\r5678901", {}, 0, 0, Txt{}, "@p!\r5678901"},
        {"wrong sum", "@g", "@g3", Fault::WrongSum, 103, 0, Txt::ChecksumErrorCPAPPC, "@g3"},
        {"error", "@i", "@01", {}, 105, 0, Txt::IncorrectCommandFormat, "@01"},
        {"error instead of memory", "@U00000000002", "@A7", {}, 121, 0, Txt::DeviceErrorInternal, "@A7"},
        {"error instead of fixed length", "@O", "@52", {}, 118, 0, Txt::DeviceErrorBlowerTemperature, "@52"},
        {"unknown error", "@i", "@A1", {}, 110, 0, Txt::UnknownErrorCode, "@A1"},
        {"nearly empty", "@i", "", Fault::ShortAnswer, 111, 1, Txt::TimeoutError, ""},
        {"longer than fixed", "@g", "@g34", {}, 111, 1, Txt::TimeoutError, ""},
        {"memory of another size", "@U00000000002", "@U12345", {}, 100, 1, Txt::UnknownError, ""},
        {"short", "@i", "@iV 1.2", Fault::ShortAnswer, 111, 1, Txt::TimeoutError, ""},
        {"silence", "@i", "@i", Fault::Silence, 111, 1, Txt::TimeoutError, ""},
        {"flood", "@i", "@i", Fault::Flood, 111, 1, Txt::TimeoutError, ""},
        {"closed", "@i", "@iV 1.2", Fault::Closed, 111, 6, Txt::ProtocolUnknownError, ""},
    };
    for (const Case &expected : cases) {
        SCOPED_TRACE(expected.name);
        protocol.Echo(); // back into step
        answerWith(expected.command.at(1), expected.answer);
        if (expected.fault)
            device.fail(*expected.fault);
        protocol.SetSpecificTryCount(1);
        protocol.SetSpecificTimeOut(300);
        QElapsedTimer time;
        time.start();
        int error = 0, linkError = 0;
        Txt message{};
        try {
            protocol.SendCommand(expected.command);
        } catch (const ProtocolException &failure) {
            error = static_cast<int>(failure.error);
            linkError = failure.code;
            message = failure.message();
            EXPECT_EQ(protocol.GetMsgStrID(), message);
        }
        EXPECT_LT(time.elapsed(), 2900) << "the usual time for one answer is longer";
        EXPECT_EQ(error, expected.error);
        EXPECT_EQ(linkError, expected.linkError);
        EXPECT_EQ(message, expected.message);
        EXPECT_EQ(protocol.GetDataReceived(), expected.received);
    }
}

TEST_F(Protocol, RepeatsAFailedCommandWithinItsLimits)
{
    struct Case {
        const char *name;
        int tries, faults;
        int sent;
        bool succeeds;
    };
    for (const auto &[name, tries, faults, sent, succeeds] :
         {Case{"usual", 0, 2, 3, true}, Case{"usual, too many", 0, 3, 3, false}, Case{"one", 1, 1, 1, false},
          Case{"five", 5, 4, 5, true}, Case{"out of range", 12, 3, 3, false}}) {
        SCOPED_TRACE(name);
        protocol.Echo(); // back into step
        device.forgetFrames();
        device.fail(Fault::WrongSum, faults);
        protocol.SetSpecificTryCount(tries);
        EXPECT_EQ(messageOf([&] { protocol.Echo(); }) == Txt{}, succeeds);
        EXPECT_EQ(device.frames().size(), sent);
    }

    device.recover();
    protocol.Echo();
    device.fail(Fault::Silence, 2);
    protocol.SetSpecificTimeOut(50);
    protocol.Echo(); // the short time holds for all attempts of this command
    EXPECT_TRUE(protocol.GetLastCommandSended().contains("Timeout : 50"));
    protocol.Echo();
    EXPECT_TRUE(protocol.GetLastCommandSended().contains("Timeout : 3000"));

    device.fail(Fault::WrongSum, 1);
    device.forgetFrames();
    protocol.setWait([](std::chrono::milliseconds) { return false; });
    EXPECT_EQ(messageOf([&] { protocol.Echo(); }), Txt::ChecksumErrorCPAPPC) << "a pause cut short ends it";
    EXPECT_EQ(device.frames().size(), 1);
}

TEST_F(Protocol, NeverTakesALateAnswerForThatOfTheNextCommand)
{
    const struct {
        const char *name;
        std::chrono::milliseconds first, later;
        QByteArray noise;
        int tries;
        bool isRefused = false; ///< at first
    } cases[] = {{"the first answer comes late", 300ms, 300ms, "", 3},
                 {"noise before the first answer", 0ms, 300ms, "xx", 3},
                 {"the command is given up", 500ms, 0ms, "", 1},
                 {"an error comes late, and another answer after it", 900ms, 300ms, "", 2, true}};
    for (const auto &test : cases) {
        SCOPED_TRACE(test.name);
        // Each answer tells the address that was asked for, behind bytes that look like the answer to "@Z".
        device.setAnswer('U', [test, asked = std::make_shared<int>(0)](const QByteArray &parameters) {
            std::this_thread::sleep_for(++*asked == 1 ? test.first : test.later);
            if (*asked == 1 && test.isRefused)
                return QByteArray("@52");
            return (*asked == 1 ? test.noise : "") + "@U@Z\r\x9A" + parameters.mid(5, 2);
        });
        QByteArray memory;
        protocol.SetSpecificTimeOut(test.first == 300ms ? 250 : 400);
        protocol.SetSpecificTryCount(test.tries);
        messageOf([&] { protocol.ReadRAMdata(0, 1, 3, memory); });
        NewProtocol borrower;
        borrower.SetSerialLink(protocol.GetSerialLink());
        memory.clear();
        for (const std::uint32_t block : {2, 3})
            borrower.ReadRAMdata(0, block, 3, memory);
        EXPECT_EQ(memory.replace("@Z\r\x9A", ""), "0203");
    }
}

TEST_F(Protocol, NamesTheErrorThatADeviceAnswersToEveryCommand)
{
    for (const char letter : {'Z', 'i'})
        answerWith(letter, "@52");
    protocol.setWait([](std::chrono::milliseconds time) { return time == 0ms; }); // one attempt each
    for (int command = 0; command < 2; ++command) // the second one has to get into step
        EXPECT_EQ(messageOf([&] { protocol.SendCommand("@i"); }), Txt::DeviceErrorBlowerTemperature);
}

TEST_F(Protocol, NeverTakesAnOldEchoForTheEndOfWhatIsOwed)
{
    // The device stalls once and then takes its time: the echoes that it owes come one by one.
    device.setAnswer('Z', [asked = std::make_shared<int>(0)](const QByteArray &) {
        std::this_thread::sleep_for(++*asked == 1 ? 700ms : 300ms);
        return QByteArray("@Z");
    });
    device.setAnswer('U', [](const QByteArray &parameters) {
        std::this_thread::sleep_for(300ms);
        return "@U" + parameters.mid(5, 2);
    });
    protocol.SetSpecificTimeOut(100);
    protocol.SetSpecificTryCount(1);
    EXPECT_NE(messageOf([&] { protocol.Echo(); }), Txt{});
    protocol.SetSpecificTimeOut(100);
    protocol.SetSpecificTryCount(1);
    EXPECT_NE(messageOf([&] { protocol.SendAtOnce("@Z"); }), Txt{});

    QByteArray memory;
    protocol.SetSpecificTimeOut(100);
    protocol.SetSpecificTryCount(1);
    EXPECT_NE(messageOf([&] { protocol.ReadRAMdata(0, 1, 1, memory); }), Txt{});
    for (const std::uint32_t block : {2, 3})
        protocol.ReadRAMdata(0, block, 1, memory);
    EXPECT_EQ(memory, "0203");
    EXPECT_EQ(device.frames().mid(0, 4), (QByteArrayList{"@Z", "@Z", "@Z", "@g"}));
}

TEST_F(Protocol, GetsIntoStepOnceAndOnlyBeforeACommandThatCanWait)
{
    answerWith('i', "@i");
    device.fail(Fault::WrongSum, 1);
    protocol.SendCommand("@g");
    protocol.SendAtOnce("@i");
    protocol.SetSpecificTimeOut(700);
    protocol.SendCommand("@g");
    EXPECT_TRUE(protocol.GetLastCommandSended().contains("Timeout : 700"));
    protocol.SetSpecificTimeOut(700);
    EXPECT_EQ(messageOf([&] { protocol.WriteSettings({}); }), Txt::IncorrectCommandFormat);
    protocol.SendCommand("@i");
    EXPECT_TRUE(protocol.GetLastCommandSended().contains("Timeout : 3000"))
        << "the refused one has used it up";
    EXPECT_EQ(device.frames(), (QByteArrayList{"@g", "@g", "@i", "@Z", "@g", "@i"}));
}

TEST_F(Protocol, GetsIntoStepOnALineThatReturnsEveryByte)
{
    SimulatedDevice echoing({}, {.echo = true});
    const auto link = std::make_shared<CRS232Link>(CSerialLink::RS232, echoing.port(), 38400);
    link->Open();
    protocol.SetSerialLink(link);
    echoing.fail(Fault::WrongSum, 1);
    protocol.SetSpecificTryCount(1);
    EXPECT_NE(messageOf([&] { protocol.Echo(); }), Txt{});
    EXPECT_EQ(messageOf([&] { protocol.ReadSerialNumber(); }), Txt{});
    EXPECT_EQ(echoing.frames(), (QByteArrayList{"@Z", "@Z", "@g", "@&"}));
}

TEST_F(Protocol, ChangesItsSpeedTogetherWithADeviceThatStillOwesAnAnswer)
{
    device.setAnswer('i', [](const QByteArray &) {
        std::this_thread::sleep_for(400ms);
        return QByteArray("@iV 1.2");
    });
    protocol.SetSpecificTimeOut(100);
    protocol.SetSpecificTryCount(1);
    EXPECT_NE(messageOf([&] { protocol.SendCommand("@i"); }), Txt{});
    EXPECT_EQ(messageOf([&] { protocol.SetLinkSpeed(9600); }), Txt{});
    EXPECT_EQ(protocol.GetSpeed(), 9600u);
}

TEST_F(Protocol, StopsAtOnceOnALineThatKeepsTalking)
{
    SimulatedDevice talking({}, {.bytesPerSecond = 5000});
    talking.setAnswer('g', [](const QByteArray &) { return QByteArray(60000, 'x'); });
    const auto link = std::make_shared<CRS232Link>(CSerialLink::EXT, talking.port(), 115200);
    link->Open();
    protocol.SetSerialLink(link);
    protocol.setWait([this](std::chrono::milliseconds) { return ++pauses < 3; });
    QElapsedTimer time;
    time.start();
    for (int command = 0; command < 2; ++command) // the second one tries to get into step
        EXPECT_NE(messageOf([&] { protocol.ReadDeviceType(); }), Txt{});
    EXPECT_LT(time.elapsed(), 10000) << "one answer takes longer";
}

TEST_F(Protocol, LetsALongLateAnswerPassBeforeItTriesAgain)
{
    SimulatedDevice slow({}, {.bytesPerSecond = 11520});
    int asked = 0;
    slow.setAnswer('U', [&asked](const QByteArray &) {
        std::this_thread::sleep_for(++asked == 1 ? 1100ms : 0ms);
        return "@U" + QByteArray(10000, 'x');
    });
    const auto link = std::make_shared<CRS232Link>(CSerialLink::EXT, slow.port(), 115200);
    link->Open();
    protocol.SetSerialLink(link);
    protocol.setWait({});
    protocol.SetSpecificTimeOut(1000);
    QByteArray memory;
    protocol.ReadRAMdata(0, 0, 5000, memory);
    EXPECT_EQ(memory, QByteArray(10000, 'x'));
}

TEST_F(Protocol, SendsCheckedFieldsAndNothingElse)
{
    struct Case {
        std::function<void(NewProtocol &)> action;
        QByteArray sent; ///< empty: refused
    };
    QByteArray memory;
    const Case cases[] = {
        {[](auto &p) { p.WriteSerialNumber("AB"); }, "@*AB" + QByteArray(18, ' ')},
        {[](auto &p) { p.WriteSerialNumber("1234567890123456789012345"); }, "@*12345678901234567890"},
        {[](auto &p) { p.WritePatientReference(QStringLiteral("Zoé")); }, "@SZo\xE9     "},
        {[](auto &p) { p.WritePatientReference(QStringLiteral("Łukasz")); }, ""},
        {[](auto &p) { p.WritePatientReference("A\rB"); }, ""},
        {[](auto &p) { p.WriteHourMeter(300, 59); }, "@-012C3B"},
        {[](auto &p) { p.WriteHourMeter(65536, 0); }, ""},
        {[](auto &p) { p.WriteHourMeter(-1, 0); }, ""},
        {[](auto &p) { p.WriteHourMeter(CMyOleDateTimeSpan(2, 1, 59, 59)); }, "@-00313B"},
        {[](auto &p) {
             p.WriteDeviceDateTime({2024, 3, 3, 7, 8, 9}, false);
         },
         "@a07;03;03;24;07;08;09"},
        {[](auto &p) {
             p.WriteDeviceDateTime({2024, 3, 4, 17, 8, 9}, true);
         },
         "@a11;04;03;24;17;08;09"},
        {[](auto &p) { p.WriteDeviceDateTime(CMyOleDateTime::null(), false); }, ""},
        {[](auto &p) { p.WriteSettings(QByteArray("\x0A\xFF", 2)); }, "@#0AFF"},
        {[](auto &p) { p.WriteSettings({}); }, ""},
        {[&](auto &p) { p.ReadRAMdata(0, 0x1234AB, 16, memory); }, "@U01234AB0010"},
        {[&](auto &p) { p.ReadRAMdata(1, 0, 16, memory); }, ""},
        {[&](auto &p) { p.ReadRAMdata(0, 0x1000000, 16, memory); }, ""},
        {[](auto &p) { p.SendCommand("@Z\r@o0001"); }, ""},
        {[](auto &p) { p.SendCommand(QByteArrayView("@Z\0@o0001", 9)); }, "@Z"},
    };
    for (const char letter : QByteArray("*S-a#"))
        answerWith(letter, QByteArray("@") + letter);
    device.setAnswer('U', [](const QByteArray &) { return "@U" + QByteArray(32, '\r'); });
    answerWith('i', "@52");
    EXPECT_EQ(messageOf([&] { protocol.Echo(), protocol.ReadEmbeddedSoftwareVersion(); }),
              Txt::DeviceErrorBlowerTemperature);
    protocol.Echo(); // back into step

    for (const Case &expected : cases) {
        SCOPED_TRACE(expected.sent.toStdString());
        device.forgetFrames();
        const Txt message = messageOf([&] { expected.action(protocol); });
        EXPECT_EQ(message, expected.sent.isEmpty() ? Txt::IncorrectCommandFormat : Txt{});
        EXPECT_EQ(device.frames(),
                  expected.sent.isEmpty() ? QByteArrayList{} : QByteArrayList{expected.sent});
    }
    EXPECT_EQ(memory, QByteArray(32, '\r'));
}

TEST_F(Protocol, ReadsTheValuesOfTheDevice)
{
    CMyOleDateTime date;
    bool clock12Hours = true;
    answerWith('b', "@b05;29;02;24;23;59;58");
    protocol.ReadDeviceDateTime(date, clock12Hours);
    EXPECT_EQ(date, CMyOleDateTime(2024, 2, 29, 23, 59, 58));
    EXPECT_FALSE(clock12Hours);
    for (const char *wrong : {"@b05;00;02;24;23;59;58", "@b05;29;02;23;23;59;58", "@b05;2 ;02;24;23;59;58"}) {
        answerWith('b', wrong);
        EXPECT_EQ(messageOf([&] { protocol.ReadDeviceDateTime(date); }),
                  Txt::IncorrectDateHourPleaseReProgramIt);
    }
    answerWith('b', "@b05;29;02;24;23;59");
    EXPECT_EQ(messageOf([&] { protocol.ReadDeviceDateTime(date); }), Txt::IncorrectCommandFormat);
    EXPECT_EQ(date, CMyOleDateTime(2024, 2, 29, 23, 59, 58)) << "a failed read changes nothing";

    int hours = 0, minutes = 0;
    answerWith('+', "@+\x01\x02\x3B");
    protocol.ReadHourMeter(hours, minutes);
    EXPECT_EQ(hours * 100 + minutes, 25859);

    for (const auto &[answer, number] : {std::pair("@&SN 12   ", "SN 12"), std::pair("@&    ", " ")}) {
        answerWith('&', answer);
        EXPECT_EQ(protocol.ReadSerialNumber(), number);
    }

    QByteArray stack;
    answerWith('e', "@e" + QByteArray("\x12\x31\x12\x23\x10\x45").repeated(10));
    protocol.ReadHumidifierErrorStack(stack);
    EXPECT_EQ(stack, QByteArray("\x12\x1F\x0C\x17\x0A\x2D").repeated(10));

    // One block more than whole ones; each has its own address in front.
    answerWith('J', "@J000100007001ABCDEF");
    device.setAnswer('U', [](const QByteArray &parameters) {
        const qsizetype words = parameters.last(4).toInt(nullptr, 16);
        return "@U" + parameters.mid(1, 6).leftJustified(2 * words, '\r', true);
    });
    QByteArray flow;
    protocol.GetFlowBuffer(flow);
    EXPECT_EQ(flow.size(), 2 * 0x7001);
    EXPECT_TRUE(flow.startsWith("000100") && flow.endsWith("\r00"));
}

TEST_F(Protocol, FindsItsWayBackIntoADamagedStream)
{
    const QByteArray frame = "@:1234\r" + QByteArray(1, char('@' + ':' + '1' + '2' + '3' + '4'));
    // Frames come by themselves: here in one go behind the answer to the command that starts them.
    answerWith(':', "@:\r\x7A" + frame + frame.sliced(1) + frame + frame.chopped(4) + frame + frame + "x");
    protocol.StartStreaming(4);

    QByteArray samples(12, ' ');
    int row = 0;
    for (int i = 0; i < 3; ++i)
        protocol.GetStreamingSamples(4, samples, row);
    EXPECT_EQ(samples, "123412341234");
    EXPECT_EQ(row, 3);
    EXPECT_THROW(protocol.GetStreamingSamples(4, samples, row), std::invalid_argument);
    protocol.StopStreaming();
}

TEST_F(Protocol, KeepsTheKeyOfANetworkOutOfItsDiagnosis)
{
    answerWith('M', "@MC;secret");
    answerWith('K', "@K0100");
    protocol.SendCommand("@M");
    EXPECT_EQ(protocol.GetLastCommandSended(), QStringLiteral("@M\nTimeout : 3000\nOctets reçus : 10"));
    protocol.SendCommand("@K");
    EXPECT_TRUE(protocol.GetLastCommandSended().endsWith("\n30 [ 0 ] \n30 [ 0 ] "));
}

class Search : public testing::Test
{
protected:
    ~Search() override
    {
        CUSBLink::setPortFinder({});
        appProfile().removeSection("CONNECTION");
    }

    void configure(const QString &type, const QString &port, int speed)
    {
        CUSBLink::setPortFinder([=] { return port; });
        appProfile().setText("CONNECTION", "Type", type);
        appProfile().setText("CONNECTION", type + "Port", port);
        appProfile().setNumber("CONNECTION", type + "Speed", speed);
    }
};

TEST_F(Search, BringsTheDeviceToTheSpeedOfTheProfile)
{
    struct Case {
        const char *type;
        int profile;
        std::uint32_t before, after;
        QByteArray command;
    };
    for (const auto &[type, profile, before, after, command] :
         {Case{"RS232", 9600, 38400, 9600, "@E4"}, Case{"RS232", 115200, 38400, 38400, ""},
          Case{"USB", 57600, 921600, 57600, "@E2"}, Case{"USB", 921600, 921600, 921600, ""},
          Case{"EXT", 9600, 115200, 115200, ""}}) {
        SCOPED_TRACE(testing::Message() << type << " " << profile);
        SimulatedDevice device({}, {.echo = type == QByteArray("RS232"), .speed = before});
        configure(type, device.port(), profile);
        NewProtocol protocol;
        EXPECT_EQ(protocol.FindDevice(), DeviceTypeSWtoHW(DeviceType::Auto2700));
        EXPECT_EQ(device.speed(), after);
        QByteArrayList sent = device.frames();
        sent.removeAll("@Z");
        sent.removeAll("@g");
        EXPECT_EQ(sent, command.isEmpty() ? QByteArrayList{} : QByteArrayList{command});
        if (type != QByteArray("EXT")) {
            EXPECT_EQ(protocol.GetSpeed(), after);
        }
    }
}

TEST_F(Search, WaitsForNoEchoAsLongAsForTheEndOfACommand)
{
    SimulatedDevice device({}, {.echo = true});
    configure("RS232", device.port(), 38400);
    appProfile().setNumber("CONNECTION", "TimeoutInSec", 1);
    NewProtocol protocol;
    protocol.Build();
    device.fail(Fault::EchoLost, SimulatedDevice::always);
    protocol.SetSpecificTryCount(1);
    QElapsedTimer time;
    time.start();
    EXPECT_EQ(messageOf([&] { protocol.WritePatientReference("REF"); }), Txt::TimeoutError);
    EXPECT_LT(time.elapsed(), 10000) << "the device has a minute to answer";
}

TEST_F(Search, TellsSilenceFromAMissingPort)
{
    const SimulatedDevice device({}, {.echo = false, .speed = 1200}); // searched at higher speeds only
    configure("USB", device.port(), 38400);
    NewProtocol protocol;
    EXPECT_EQ(protocol.FindDevice(), DEVICE_TYPE_HARDWARE::None);

    for (const char *type : {"RS232", "USB", "EXT"}) {
        SCOPED_TRACE(type);
        configure(type, "/dev/no-such-port", 38400);
        NewProtocol other;
        int attempts = 1;
        other.setWait([&](std::chrono::milliseconds) { return ++attempts; });
        EXPECT_EQ(messageOf([&] { other.Build(); }), type == QByteArray("USB")
                                                         ? Txt::NoRegisteredDeviceDetectedOnUSB
                                                         : Txt::SerialPortDoesNotExist);
        EXPECT_EQ(attempts, 10);
    }
}

} // namespace
