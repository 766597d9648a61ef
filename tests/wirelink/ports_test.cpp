#include "tests/support/simulation/simulated_device.h"
#include "wirelink/protocol_error.h"
#include "wirelink/rs232_link.h"
#include "wirelink/usb_link.h"

#include <QElapsedTimer>
#include <QTemporaryFile>
#include <gtest/gtest.h>

#include <memory>

#include <sys/fsuid.h>

namespace
{

using Fault = SimulatedDevice::Fault;
using Type = CSerialLink::SerialPortType;

std::unique_ptr<CSerialLink> makeLink(Type type, const QString &port, std::uint32_t speed = 38400)
{
    if (type != Type::USB)
        return std::make_unique<CRS232Link>(type, port, speed);
    CUSBLink::setPortFinder([port] { return port; });
    return std::make_unique<CUSBLink>();
}

/// The number of the link error, 0 when there is none.
template <typename Action>
int errorOf(Action action)
{
    try {
        action();
        return 0;
    } catch (const CSerialLinkException &error) {
        return error.code;
    }
}

class Ports : public testing::Test
{
protected:
    ~Ports() override { CUSBLink::setPortFinder({}); }
};

TEST_F(Ports, FindTheSpeedAtWhichTheDeviceAnswers)
{
    struct Case {
        Type type;
        std::uint32_t speed;
        std::uint32_t found;
    };
    for (const auto &[type, speed, found] :
         {Case{Type::RS232, 38400, 38400}, Case{Type::RS232, 9600, 9600}, Case{Type::EXT, 57600, 57600},
          Case{Type::USB, 921600, 921600}, Case{Type::USB, 230400, 230400}, Case{Type::USB, 1200, 0}}) {
        SCOPED_TRACE(testing::Message() << "type " << type << ", speed " << speed);
        const SimulatedDevice device({}, {.echo = type == Type::RS232, .speed = speed});
        const auto link = makeLink(type, device.port());
        link->Open();
        EXPECT_EQ(link->DetectSpeed(), found);
        if (found == 0)
            continue;
        link->SendFrame("@g", 1000);
        QByteArray answer;
        link->Read(answer, 5, 1000);
        EXPECT_EQ(answer, "@g3\r\xDA");
    }
}

TEST_F(Ports, TakeNoiseForNoDevice)
{
    SimulatedDevice device;
    device.setAnswer('Z', [](const QByteArray &) { return "@?"; });
    const auto link = makeLink(Type::USB, device.port());
    link->Open();
    EXPECT_EQ(link->DetectSpeed(), 0U);
}

TEST_F(Ports, RefuseAPortThatIsMissingTakenOrNone)
{
    const SimulatedDevice device;
    const auto owner = makeLink(Type::EXT, device.port());
    owner->Open();
    owner->Open(); // closes first
    owner->SendFrame("@g", 1000);
    QByteArray answer;
    owner->Read(answer, 1, 1000);
    struct Case {
        QString port;
        int serial, usb;
    };
    for (const auto &[port, serial, usb] :
         {Case{device.port(), 3, 3}, Case{"/dev/no-such-port", 2, 263}, Case{"", 2, 263}}) {
        SCOPED_TRACE(port.toStdString());
        EXPECT_EQ(errorOf([&] { makeLink(Type::RS232, port)->Open(); }), serial);
        EXPECT_EQ(errorOf([&] { makeLink(Type::USB, port)->Open(); }), usb);
    }
    for (const char *port : {"NOCOM", "COM0", "COM255"})
        EXPECT_EQ(errorOf([&] { makeLink(Type::EXT, port)->Open(); }), 2) << port;

    EXPECT_EQ(errorOf([&] { owner->Read(answer, 4, 1000); }), 0) << "the owner keeps his input";
    owner->Close();
    EXPECT_EQ(errorOf([&] { makeLink(Type::EXT, device.port())->Open(); }), 0);
}

TEST_F(Ports, TellWhoMayNotOpenThem)
{
    QTemporaryFile port;
    ASSERT_TRUE(port.open() && port.setPermissions({}));
    const QString path = port.fileName();
    const auto user = static_cast<uid_t>(::setfsuid(65534)); // the administrator may open everything
    for (const Type type : {Type::RS232, Type::USB})
        EXPECT_EQ(errorOf([&] { makeLink(type, path)->Open(); }), LinkError::PortForbidden);
    ::setfsuid(user);
}

TEST_F(Ports, EndAFailedExchangeInTimeWithItsNumber)
{
    struct Case {
        const char *name;
        Type type;
        Fault fault;
        int error, timeOut;
        qint64 atLeast, atMost;
        QByteArray received;
    };
    for (const auto &[name, type, fault, error, timeOut, atLeast, atMost, received] :
         {Case{"serial silence", Type::EXT, Fault::Silence, 1, 300, 300, 10000, ""},
          Case{"bridge silence", Type::USB, Fault::Silence, 258, 300, 300, 10000, ""},
          Case{"short answer", Type::USB, Fault::ShortAnswer, 258, 300, 300, 10000, "@"},
          Case{"serial closed", Type::EXT, Fault::Closed, 6, 30000, 0, 10000, "@"},
          Case{"bridge closed", Type::USB, Fault::Closed, 264, 30000, 0, 10000, "@"}}) {
        SCOPED_TRACE(name);
        SimulatedDevice device;
        const auto link = makeLink(type, device.port());
        link->Open();
        device.fail(fault, SimulatedDevice::always);
        QByteArray answer;
        QElapsedTimer clock;
        clock.start();
        EXPECT_EQ(errorOf([&] {
                      link->SendFrame("@g", timeOut);
                      link->Read(answer, 4, timeOut);
                  }),
                  error);
        EXPECT_GE(clock.elapsed(), atLeast);
        EXPECT_LE(clock.elapsed(), atMost);
        // A closing port may drop what it still holds.
        const bool lostUnread = fault == Fault::Closed && answer.isEmpty();
        EXPECT_TRUE(answer == received || lostUnread) << answer.toStdString();
    }
}

TEST_F(Ports, ReadToTheEndCharacterAndNoFurther)
{
    SimulatedDevice device;
    const auto link = makeLink(Type::EXT, device.port());
    link->Open();
    QByteArray answer, sum;
    link->SendFrame("@M", 1000);
    link->ReadUntil(answer, '\r', 1000);
    link->Read(sum, 1, 1000);
    EXPECT_EQ(answer, "@MA1B2C3;0013431A2B3C;0013431A2B3D;Z\r");

    device.fail(Fault::Flood);
    link->SendFrame("@M", 1000);
    EXPECT_EQ(errorOf([&] { link->ReadUntil(answer, '\r', 60000); }), 1);
    EXPECT_EQ(answer.size(), 65535);
}

TEST_F(Ports, RepeatAFrameWhoseEchoFails)
{
    struct Case {
        Fault fault;
        int times;
        int error;
    };
    for (const auto &[fault, times, error] : {Case{Fault::EchoLost, 1, 0}, Case{Fault::EchoChanged, 2, 0},
                                              Case{Fault::EchoLost, 3, 1}, Case{Fault::EchoChanged, 3, 4}}) {
        SCOPED_TRACE(testing::Message() << "fault " << static_cast<int>(fault) << ", " << times << " times");
        SimulatedDevice device({}, {.echo = true});
        const auto link = makeLink(Type::RS232, device.port());
        link->Open();
        device.fail(fault, times);
        EXPECT_EQ(errorOf([&] { link->SendFrame("@o0001", 200); }), error);
        QByteArray answer;
        if (error == 0)
            link->Read(answer, 4, 1000);
        EXPECT_EQ(device.frames(), error == 0 ? QByteArrayList{"@o0001"} : QByteArrayList{});
    }
}

TEST_F(Ports, KnowOnlyTheSpeedsOfTheirKind)
{
    const SimulatedDevice device;
    const auto usb = makeLink(Type::USB, device.port());
    usb->Open();
    EXPECT_EQ(errorOf([&] { usb->SetSpeed(9600); }), 264);
    usb->Close();
    const auto serial = makeLink(Type::EXT, device.port());
    serial->Open();
    EXPECT_EQ(errorOf([&] { serial->SetSpeed(9600); }), 0);
    EXPECT_EQ(errorOf([&] { serial->SetSpeed(12345); }), 6);
}

} // namespace
