#include "common/foundation/files/profile_file.h"
#include "plugin/device/protocol/answer_lengths.h"
#include "plugin/live/link/link_hold.h"
#include "tests/plugin/live/view/live_window.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/simulation/simulated_device.h"
#include "wirelink/bluetooth_link.h"
#include "wirelink/rs232_link.h"

#include <QElapsedTimer>
#include <gtest/gtest.h>

#include <fcntl.h>

#include <atomic>
#include <random>
#include <thread>

namespace
{

DevicePanel panelOfTheDevice()
{
    DevicePanel panel;
    panel.settings.SetSerialNumber(DeviceDescription().serialNumber);
    return panel;
}

/// Also for the thread sanitizer.
TEST(LiveWorker, ReturnsFromEveryCallInAnyOrderAndLeavesNoKeyDown)
{
    SimulatedDevice device;
    QWidget window;
    qsizetype keys = 0;
    for (unsigned seed = 0; seed < 8; ++seed) {
        device.forgetFrames();
        const auto worker = std::make_shared<LiveWorker>();
        const auto connectLink = [&](CKestoAutoProtocol &protocol) {
            const auto link = std::make_shared<CRS232Link>(CSerialLink::EXT, device.port(), 115200);
            link->Open();
            protocol.SetSerialLink(link);
            protocol.SetDeviceType(DeviceTypeSWtoHW(DeviceType::Auto2700));
            protocol.SetDeviceDictionnary(GetCommandDictionary(DeviceType::Auto2700));
        };
        LinkHold(worker, &window).run(connectLink);

        std::mt19937 random(seed);
        int echoes = 0;
        for (int i = 0; i < 12; ++i) {
            switch (random() % 5) {
            case 0:
                worker->setMode(panelOfTheDevice());
                break;
            case 1:
                worker->setMode(KeepAlive());
                break;
            case 2: {
                LinkHold outer(worker, &window), inner(worker, &window);
                inner.run([&](CKestoAutoProtocol &protocol) {
                    protocol.Echo();
                    ++echoes;
                });
                if (random() % 2)
                    inner.resume();
                break;
            }
            case 3:
                worker->pressKey(0x010);
                break;
            default:
                QTest::qWait(static_cast<int>(random() % 150));
            }
            worker->takeResults();
        }
        worker->stop();
        EXPECT_THROW(LinkHold(worker, &window).run([&](CKestoAutoProtocol &) { ++echoes; }),
                     LinkHold::Cancelled);

        const QByteArrayList frames = device.frames();
        EXPECT_GE(frames.count("@Z"), echoes);
        keys += frames.count("@[010");
        EXPECT_EQ(frames.count("@[010"), frames.count("@[000"));
        EXPECT_GE(frames.lastIndexOf("@[000"), frames.lastIndexOf("@[010"));
    }
    EXPECT_GT(keys, 0);
}

/// The connection to a device in the same room.
class NearDevice : public CBTLink
{
public:
    explicit NearDevice(QString port)
        : CBTLink({0x112233445566, "CORVANE-1", 1}, [](std::uint64_t) {}), m_port(std::move(port))
    {
    }

    std::chrono::milliseconds connectingTime{};

private:
    int connectOnce(Time) override
    {
        std::this_thread::sleep_for(connectingTime);
        return ::open(qPrintable(m_port), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
    }

    const QString m_port;
};

TEST(LiveWorker, ReleasesAKeyOverAWeakConnectionHoweverLongItTakes)
{
    appProfile().setText("CONNECTION", "Type", "BT");
    appProfile().setNumber("CONNECTION", "TimeoutInSec", 1);
    std::atomic<int> lost = 0;
    SimulatedDevice device;
    device.setAnswer('[', [&lost](const QByteArray &mask) {
        return mask == "000" && ++lost <= 4 ? QByteArray() : QByteArray("@[");
    });
    QWidget window;
    const auto worker = std::make_shared<LiveWorker>();
    LinkHold(worker, &window).run([&](CKestoAutoProtocol &protocol) {
        EXPECT_THROW(protocol.Build(), ProtocolException) << "no device was chosen, but the kind of link";
        const auto link = std::make_shared<NearDevice>(device.port());
        link->Open();
        protocol.SetSerialLink(link);
        protocol.SetDeviceType(DeviceTypeSWtoHW(DeviceType::Auto2700));
        protocol.SetDeviceDictionnary(GetCommandDictionary(DeviceType::Auto2700));
    });
    worker->pressKey(0x010);
    worker->setMode(panelOfTheDevice());
    EXPECT_TRUE(QTest::qWaitFor([&] { return lost > 4; }, patience));
    EXPECT_FALSE(worker->hasEnded());

    // Silent from the first command of a reading on: behind a later one that would never be asked again.
    device.fail(SimulatedDevice::Fault::Silence, SimulatedDevice::always, 'M');
    device.forgetFrames();
    ASSERT_TRUE(QTest::qWaitFor([&] { return device.frames().contains("@M"); }, patience));
    device.fail(SimulatedDevice::Fault::Silence, SimulatedDevice::always);
    QElapsedTimer time;
    time.start();
    worker->stop();
    EXPECT_LT(time.elapsed(), 1900) << "after the answer that is waited for nothing else is asked";
    appProfile().removeSection("CONNECTION");
}

class OverBluetooth : public LiveWindow
{
protected:
    OverBluetooth()
    {
        lent.CreateDeviceThread();
        appProfile().setText("CONNECTION", "Type", "BT");
        appProfile().setNumber("CONNECTION", "TimeoutInSec", 1);
        protocol = lent.protocol();
        protocol->SetSerialLink(link);
        protocol->Build();
        lent.FindDevice();
    }

    const std::shared_ptr<NearDevice> link = std::make_shared<NearDevice>(device.port());
    std::shared_ptr<NewProtocol> protocol;
};

TEST_F(OverBluetooth, ConnectingAgainMayTakeLongerThanAnAnswer)
{
    protocol->SetBTNoExceptionMode(true);
    device.fail(Fault::Silence, 1);
    EXPECT_THROW(protocol->Echo(), ProtocolException);
    link->connectingTime = std::chrono::milliseconds(1100);
    EXPECT_NO_THROW(protocol->ReadSerialNumber());
}

TEST_F(OverBluetooth, WhatTheConnectionBeforeIsOwedIsNoAnswerToTheNextOne)
{
    std::atomic_bool isAsked = false;
    device.setAnswer('i', [&isAsked](const QByteArray &) {
        isAsked = true;
        std::this_thread::sleep_for(std::chrono::milliseconds(400));
        return QByteArray("@iV 1.2");
    });
    link->SendFrame("@i", 0);
    ASSERT_TRUE(QTest::qWaitFor([&] { return isAsked.load(); }, patience));
    link->Open();
    protocol->SetSpecificTryCount(1);
    EXPECT_NO_THROW(protocol->ReadSerialNumber());
}

TEST_F(OverBluetooth, ThePanelDoesNotAskWhoseDeviceItIs)
{
    view->setLinkWorker(&lent);
    EXPECT_TRUE(QTest::qWaitFor([this] { return letters().contains("M!d+bKKM"); }, patience));
}

TEST_F(OverBluetooth, AFavouriteStaysOneWhenTheTakeOverFails)
{
    ASSERT_TRUE(protocol->AddBTFavDevice());
    device.setAnswer('i', [](const QByteArray &) { return QByteArray("@03"); });
    view->setLinkWorker(&lent);
    ASSERT_FALSE(isReady());
    view->setLinkWorker(nullptr);
    EXPECT_TRUE(protocol->IsBTFavDevice());
}

} // namespace
