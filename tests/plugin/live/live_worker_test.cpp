#include "plugin/device/answer_lengths.h"
#include "plugin/live/link_hold.h"
#include "tests/support/simulated_device.h"
#include "wirelink/rs232_link.h"

#include <QTest>
#include <gtest/gtest.h>

#include <random>

namespace
{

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
                worker->setMode(DevicePanel());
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
                    inner.leavePaused();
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

} // namespace
