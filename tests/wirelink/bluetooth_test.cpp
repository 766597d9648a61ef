#include "common/foundation/files/profile_file.h"
#include "wirelink/bluetooth_finder.h"
#include "wirelink/bluetooth_link.h"
#include "wirelink/protocol_error.h"

#include <QElapsedTimer>
#include <gtest/gtest.h>

#include <cstring>
#include <thread>

#include <sys/socket.h>
#include <unistd.h>

using namespace std::chrono_literals;

namespace
{

/// The far end of a connection is a socket of this process; `reachable` connections succeed.
struct Air {
    int reachable = 0;
    int farEnd = -1;
    int error = ECONNABORTED;  ///< of the other connections
    bool breaksAtOnce = false; ///< the next connection
    std::vector<std::uint64_t> forgotten{};
    std::chrono::milliseconds time{0};      ///< passes while the link pauses
    std::chrono::milliseconds takenUntil{}; ///< the channel, by the connection before
    const char *oldAnswer = nullptr;        ///< comes when it is connected again
    std::jthread answering{};

    ~Air() { hangUp(); }
    void answerLate(const char *answer)
    {
        answering = std::jthread([=, this] {
            std::this_thread::sleep_for(100ms);
            EXPECT_GT(::write(farEnd, answer, strlen(answer)), 0);
        });
    }
    void hangUp()
    {
        answering = {};
        if (farEnd >= 0)
            ::close(std::exchange(farEnd, -1));
    }
};

class LinkThroughAir : public CBTLink
{
public:
    explicit LinkThroughAir(Air &air, bool wasPaired = false)
        : CBTLink({0x112233445566, "CORVANE-1", 1, wasPaired},
                  [&air](std::uint64_t address) { air.forgotten.push_back(address); }),
          m_air(air)
    {
        setWait([&air](std::chrono::milliseconds time) {
            air.time += time;
            return true;
        });
    }

private:
    int connectOnce(Time) override
    {
        int ends[2];
        if (m_air.time < m_air.takenUntil) {
            errno = EBUSY;
            return -1;
        }
        if (m_air.reachable-- <= 0 ||
            ::socketpair(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0, ends) != 0) {
            errno = m_air.error;
            return -1;
        }
        m_air.hangUp();
        m_air.farEnd = ends[0];
        if (std::exchange(m_air.breaksAtOnce, false))
            m_air.hangUp();
        if (m_air.oldAnswer)
            m_air.answerLate(m_air.oldAnswer);
        return ends[1];
    }
    Time now() const override { return Time(m_air.time); }

    Air &m_air;
};

TEST(BluetoothLink, ConnectsOnceMoreWhenTheConnectionWasLost)
{
    Air air{.reachable = 4, .error = EHOSTDOWN, .breaksAtOnce = true};
    LinkThroughAir link(air);
    link.Open();
    link.SendFrame("@Z", 100);
    char sent[8] = "";
    EXPECT_EQ(::read(air.farEnd, sent, sizeof sent), 4);

    air.hangUp();
    QByteArray answer;
    EXPECT_THROW(link.Read(answer, 1, 100), CSerialLinkException);
    link.SendFrame("@g", 100);
    EXPECT_EQ(::read(air.farEnd, sent, sizeof sent), 4);
    EXPECT_EQ(QByteArray(sent, 4), "@g\r\xA7");

    link.setPatient(false);
    EXPECT_THROW(link.Read(answer, 1, 10), CSerialLinkException);
    EXPECT_FALSE(link.isOpen()) << "after a time-out";
    link.Write("@");
    EXPECT_EQ(::read(air.farEnd, sent, sizeof sent), 1);

    air.hangUp();
    try {
        link.SendFrame("@g", 100);
        ADD_FAILURE() << "sent to nobody";
    } catch (const CSerialLinkException &error) {
        EXPECT_EQ(error.code, LinkError::ConnectingFailed);
    }
    EXPECT_EQ(air.reachable, -1) << "one attempt";
}

TEST(BluetoothLink, WaitsForADeviceThatIsOutOfReachForTheMoment)
{
    Air air{.reachable = 3};
    LinkThroughAir link(air);
    link.Open();
    QByteArray answer;
    for (const bool isLine : {false, true}) {
        air.answerLate("@Z\r");
        EXPECT_NO_THROW(isLine ? link.ReadUntil(answer, '\r', 20) : link.Read(answer, 3, 20));
        EXPECT_EQ(answer, "@Z\r");
    }
    link.setWait([](std::chrono::milliseconds) { return false; });
    QElapsedTimer time;
    time.start();
    EXPECT_THROW(link.Read(answer, 1, 20), CSerialLinkException);
    EXPECT_LT(time.elapsed(), 2000) << "cut short";
}

TEST(BluetoothLink, WaitsUntilTheConnectionBeforeHasEnded)
{
    const struct {
        std::chrono::seconds taken;
        bool isPatient, succeeds;
    } cases[] = {{9s, true, true}, {11s, true, false}, {1s, false, false}};
    for (const auto &test : cases) {
        SCOPED_TRACE(test.taken.count());
        Air air{.reachable = 1, .takenUntil = test.taken, .oldAnswer = "@Z\r"};
        LinkThroughAir link(air);
        link.setPatient(test.isPatient);
        if (!test.succeeds) {
            EXPECT_THROW(link.SendFrame("@g", 100), CSerialLinkException);
            continue;
        }
        link.SendFrame("@g", 100);
        air.answerLate("@g2\r");
        QByteArray answer;
        link.Read(answer, 4, 1000);
        EXPECT_EQ(answer, "@g2\r");
    }
}

TEST(BluetoothLink, TellsADeviceThatHasForgottenThisComputerFromOneOutOfReach)
{
    constexpr int pairAnew = LinkError::PairingFailed, giveUp = LinkError::ConnectingFailed;
    const struct {
        int error;
        bool wasPaired;
        int outcome, seconds;
    } cases[] = {
        {EBADE, true, pairAnew, 0},    {EBADE, false, giveUp, 0},          {EACCES, true, pairAnew, 0},
        {EACCES, false, giveUp, 0},    {ECONNREFUSED, true, pairAnew, 10}, {ECONNREFUSED, false, giveUp, 60},
        {EHOSTDOWN, true, giveUp, 60}, {ETIMEDOUT, true, giveUp, 60},      {ECONNABORTED, true, giveUp, 0},
        {EBUSY, true, giveUp, 60},     {EBUSY, false, giveUp, 60},
    };
    for (const auto &expected : cases) {
        SCOPED_TRACE(testing::Message() << strerror(expected.error) << ", " << expected.wasPaired);
        Air air{.error = expected.error};
        try {
            LinkThroughAir(air, expected.wasPaired).Open();
            ADD_FAILURE() << "connected to nobody";
        } catch (const CSerialLinkException &failure) {
            EXPECT_EQ(failure.code, expected.outcome);
        }
        EXPECT_EQ(air.time / 1s, expected.seconds);
    }
}

TEST(BluetoothLink, TriesToConnectUntilItsWaitIsCutShort)
{
    Air air{.error = EHOSTDOWN};
    LinkThroughAir link(air);
    int pauses = 0;
    link.setWait([&pauses](std::chrono::milliseconds) { return ++pauses < 3; });
    EXPECT_THROW(link.Open(), CSerialLinkException);
    EXPECT_EQ(pauses, 3);
}

TEST(BluetoothLink, KeepsOnlyFavouritesPaired)
{
    Air air;
    for (const char *favourites : {"<1><18838586676582>", "<1>"}) {
        LinkThroughAir link(air);
        EXPECT_TRUE(link.SetParameter("btfavdevices", favourites));
        QString address;
        EXPECT_TRUE(link.GetParameter("btfmtdeviceaddr", address));
        EXPECT_EQ(address, "<18838586676582>");
        EXPECT_TRUE(link.GetParameter("btdeviceaddr", address));
        EXPECT_EQ(address, "11:22:33:44:55:66");
    }
    EXPECT_EQ(air.forgotten, std::vector<std::uint64_t>{0x112233445566});
}

TEST(BluetoothFinder, KnowsTheDevicesByTheBeginningOfTheirName)
{
    EXPECT_TRUE(CBTFindThread::isKnownName("CORVANE-1234"));
    EXPECT_FALSE(CBTFindThread::isKnownName("XYZ-corvane"));
    EXPECT_FALSE(CBTFindThread::isKnownName(""));
    appProfile().setText("CONNECTION", "DeviceName", "XYZ");
    EXPECT_TRUE(CBTFindThread::isKnownName("xyz-corvane"));
    appProfile().removeSection("CONNECTION");
}

} // namespace
