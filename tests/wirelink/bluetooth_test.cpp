#include "common/foundation/files/profile_file.h"
#include "wirelink/bluetooth_finder.h"
#include "wirelink/bluetooth_link.h"
#include "wirelink/protocol_error.h"

#include <gtest/gtest.h>

#include <sys/socket.h>
#include <unistd.h>

namespace
{

/// The far end of a connection is a socket of this process; `reachable` connections succeed.
struct Air {
    int reachable = 0;
    int farEnd = -1;
    int error = ECONNABORTED; ///< of the other connections
    std::vector<std::uint64_t> forgotten{};

    ~Air() { hangUp(); }
    void hangUp()
    {
        if (farEnd >= 0)
            ::close(std::exchange(farEnd, -1));
    }
};

class LinkThroughAir : public CBTLink
{
public:
    explicit LinkThroughAir(Air &air)
        : CBTLink({0x112233445566, "CORVANE-1", 1},
                  [&air](std::uint64_t address) { air.forgotten.push_back(address); }),
          m_air(air)
    {
    }

private:
    int connectOnce(Time) override
    {
        int ends[2];
        if (m_air.reachable-- <= 0 ||
            ::socketpair(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0, ends) != 0) {
            errno = m_air.error;
            return -1;
        }
        m_air.hangUp();
        m_air.farEnd = ends[0];
        return ends[1];
    }

    Air &m_air;
};

TEST(BluetoothLink, ConnectsOnceMoreWhenTheConnectionWasLost)
{
    Air air{.reachable = 3, .error = EHOSTDOWN};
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
