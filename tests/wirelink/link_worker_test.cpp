#include "common/foundation/files/profile_file.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/patience.h"
#include "tests/support/simulation/simulated_device.h"
#include "wirelink/link_worker.h"
#include "wirelink/usb_link.h"

#include <QElapsedTimer>
#include <gtest/gtest.h>

#include <random>
#include <thread>

using namespace std::chrono_literals;

namespace
{

using Fault = SimulatedDevice::Fault;

template <typename Condition>
bool becomesTrue(Condition condition)
{
    return QTest::qWaitFor(condition, patience);
}

/// Of whatever ends early, in ms: all that would follow takes longer.
constexpr int early = 2900;

class LinkWorker : public testing::Test
{
protected:
    LinkWorker() { connectTo(device.port()); }
    ~LinkWorker() override { appProfile().removeSection("CONNECTION"); }

    static void connectTo(const QString &port)
    {
        appProfile().setText("CONNECTION", "Type", "EXT");
        appProfile().setText("CONNECTION", "EXTPort", port);
    }

    SimulatedDevice device;
};

TEST_F(LinkWorker, FindsTheDeviceAndLendsItsLink)
{
    ProtocolRSThread worker;
    worker.CreateDeviceThread();
    ASSERT_TRUE(worker.IsBegin());
    EXPECT_FALSE(worker.GetRunState());
    worker.FindDevice(); // on this thread
    EXPECT_TRUE(worker.isFound());
    worker.SetType(ProtocolRSThread::FindTheDevice);
    worker.RunThread();
    ASSERT_TRUE(becomesTrue([&] { return worker.GetType() == ProtocolRSThread::Idle; }));
    EXPECT_TRUE(worker.isFound());
    EXPECT_EQ(worker.GetDeviceTypeHW(), DeviceTypeSWtoHW(DeviceType::Auto2700));

    worker.Stop();
    EXPECT_FALSE(worker.GetBusyState());
    {
        NewProtocol borrower;
        worker.SetThreadProtocol(&borrower);
        EXPECT_EQ(borrower.GetSerialLink(), worker.protocol()->GetSerialLink());
        EXPECT_EQ(borrower.GetPortType(), CSerialLink::EXT);
        EXPECT_EQ(borrower.GetDeviceType(), DeviceType::Auto2700);
        borrower.Echo();
    }
    worker.SetType(ProtocolRSThread::KeepAlive);
    device.forgetFrames();
    worker.Start();
    EXPECT_TRUE(becomesTrue([&] { return device.frames().size() >= 3; }))
        << "the borrower left the link open";

    device.fail(Fault::WrongSum, SimulatedDevice::always);
    EXPECT_TRUE(becomesTrue([&] { return !worker.GetBusyState(); }))
        << "a failed keep-alive pauses the worker";
    EXPECT_EQ(worker.messageId(), Txt::ChecksumErrorCPAPPC);
}

TEST_F(LinkWorker, SaysWhyALinkCannotBeOpened)
{
    ProtocolRSThread worker;
    connectTo("/dev/no-such-port");
    QElapsedTimer time;
    time.start();
    int calls = 0;
    worker.CreateDeviceThread({}, [&] {
        EXPECT_FALSE(worker.CanStop());
        return ++calls < 3;
    });
    EXPECT_LT(time.elapsed(), early) << "cancelling ends the pause between two attempts";
    EXPECT_FALSE(worker.IsBegin());
    EXPECT_TRUE(worker.CanStop());
    EXPECT_EQ(worker.messageId(), Txt{});

    worker.CreateDeviceThread();
    EXPECT_FALSE(worker.IsBegin());
    EXPECT_EQ(worker.messageId(), Txt::SerialPortDoesNotExist);

    appProfile().setText("CONNECTION", "Type", "BT");
    worker.CreateDeviceThread([]() -> BluetoothDevice { throw CSerialLinkException(LinkError::NoRadio); });
    EXPECT_FALSE(worker.IsBegin());
    EXPECT_EQ(worker.messageId(), Txt::BeforeBeingAbleToConnectADevice);
    const BluetoothDevice paired{1, "CORVANE-1", 1, true};
    worker.CreateDeviceThread([&] { return paired; }, [&] { return ++calls < 10; });
    EXPECT_FALSE(worker.IsBegin());
    EXPECT_FALSE(worker.forgetfulDevice()) << "nobody is there who could have forgotten";

    connectTo(device.port());
    worker.CreateDeviceThread();
    EXPECT_TRUE(worker.IsBegin());
    EXPECT_EQ(worker.messageId(), Txt{});
}

/// It waits for one exchange at most, however many would follow.
TEST_F(LinkWorker, StopsInTheMiddleOfWhateverASilentDeviceMakesItRepeat)
{
    device.fail(Fault::Silence, SimulatedDevice::always);
    QElapsedTimer time;
    {
        ProtocolRSThread worker;
        worker.CreateDeviceThread();
        worker.SetType(ProtocolRSThread::FindTheDevice);
        worker.RunThread();
        std::this_thread::sleep_for(50ms);
        time.start();
        worker.Stop();
        EXPECT_LT(time.elapsed(), early) << "a search";
        EXPECT_EQ(worker.GetType(), ProtocolRSThread::FindTheDevice);
        device.recover();
        worker.Start();
        EXPECT_TRUE(becomesTrue([&] { return worker.isFound(); })) << "taken up again";
    }

    device.fail(Fault::Silence, SimulatedDevice::always);
    appProfile().setText("CONNECTION", "Type", "USB");
    CUSBLink::setPortFinder([this] { return device.port(); });
    ProtocolRSThread worker;
    time.start();
    worker.CreateDeviceThread({}, [] { return false; });
    EXPECT_LT(time.elapsed(), early) << "the opening of a bridge";
    CUSBLink::setPortFinder({});

    appProfile().setText("CONNECTION", "Type", "RS232");
    appProfile().setText("CONNECTION", "RS232Port", device.port());
    appProfile().setNumber("CONNECTION", "TimeoutInSec", 1);
    worker.CreateDeviceThread();
    worker.SetType(ProtocolRSThread::KeepAlive);
    worker.RunThread();
    std::this_thread::sleep_for(50ms);
    time.start();
    worker.Stop();
    EXPECT_LT(time.elapsed(), early) << "a frame without its echo";
}

TEST_F(LinkWorker, ReturnsFromEveryCallInAnyOrder)
{
    std::mt19937 random(1);
    for (int round = 0; round < 40; ++round) {
        SimulatedDevice other;
        connectTo(other.port());
        ProtocolRSThread worker;
        const auto press = [&](unsigned seed) {
            std::mt19937 own(seed);
            for (int i = 0; i < 12; ++i) {
                switch (own() % 7) {
                case 0:
                    worker.CreateDeviceThread({}, [&] { return own() % 5 != 0; });
                    break;
                case 1:
                    worker.Start();
                    break;
                case 2:
                    worker.Stop();
                    break;
                case 3:
                    worker.Kill();
                    break;
                case 4:
                    worker.SetType(static_cast<ProtocolRSThread::ThreadType>(own() % 3));
                    break;
                case 5:
                    worker.clearMessage();
                    break;
                default:
                    std::this_thread::sleep_for(std::chrono::milliseconds(own() % 20));
                }
            }
        };
        worker.CreateDeviceThread();
        worker.RunThread();
        if (round % 10 == 0)
            other.fail(Fault::Closed);
        std::jthread second(press, random());
        press(random());
    }
}

} // namespace
