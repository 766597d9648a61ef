#include "wirelink/bluetooth_link.h"

#include "wirelink/protocol_error.h"

#include <QBluetoothAddress>

#include <algorithm>
#include <array>
#include <cerrno>
#include <utility>

#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

using namespace std::chrono_literals;
using std::chrono::steady_clock;

namespace
{

constexpr auto connectingTime = 60s;
constexpr auto reconnectingTime = 10s;
constexpr auto longestBusyTime = 10s; ///< a device that refuses for longer is not busy
constexpr auto longestRest = 2s;      ///< of an old answer; a device that streams goes on
constexpr int quietMs = 200;          ///< a radio pauses within an answer, too
/// The radio repeats what a device out of reach has missed: nothing is lost, it only comes later.
constexpr auto longestDelay = 5s;

constexpr int serialPortProtocol = 3;

/// The system's address of a channel on a device, or of a radio, where 0 is any channel.
struct ChannelAddress {
    ChannelAddress(std::uint64_t address, std::uint8_t channel) : channel(channel)
    {
        for (std::size_t i = 0; i < device.size(); ++i)
            device[i] = static_cast<std::uint8_t>(address >> (8 * i));
    }

    sa_family_t family = AF_BLUETOOTH;
    std::array<std::uint8_t, 6> device{}; ///< least significant byte first
    std::uint8_t channel;
    std::uint8_t padding = 0;
};
static_assert(sizeof(ChannelAddress) == 10);

/// The system keeps the channel after a connection until the device has confirmed its end, up to 20 s.
constexpr int channelTaken = EBUSY;

/// The device may only be out of reach for the moment.
bool isWorthRepeating(int error)
{
    constexpr int errors[] = {ENETUNREACH, EHOSTUNREACH, EHOSTDOWN, ETIMEDOUT, ECONNREFUSED, channelTaken};
    return std::ranges::find(errors, error) != std::end(errors);
}

/// The device does not know this computer any more.
bool saysNotPaired(int error)
{
    return error == EBADE || error == EACCES;
}

} // namespace

CBTLink::CBTLink(const BluetoothDevice &device, RemovePairing removePairing)
    : CSerialLink(BT,
                  {.missing = LinkError::ConnectingFailed,
                   .refused = LinkError::ConnectingFailed,
                   .readTimeOut = LinkError::ReceivingFailed,
                   .writeTimeOut = LinkError::SendingFailed,
                   .readFailure = LinkError::ReceivingFailed,
                   .writeFailure = LinkError::SendingFailed},
                  longestDelay),
      m_device(device), m_removePairing(std::move(removePairing))
{
}

CBTLink::~CBTLink()
{
    Close();
    if (!m_favourites.contains(m_device.addressText()))
        m_removePairing(m_device.address);
}

void CBTLink::Open()
{
    const Time deadline = now() + connectingTime;
    Time refusedSince = now();
    Close();
    // Whatever the device still has to say to the connection before.
    backlog() = {.isOwed = true, .holdsMarker = true};
    while (true) {
        m_descriptor = connectOnce(deadline);
        if (isOpen())
            return;
        const int error = errno;
        if (error != ECONNREFUSED)
            refusedSince = now();
        if (m_device.wasPaired && (saysNotPaired(error) || now() - refusedSince >= longestBusyTime))
            throw CSerialLinkException(LinkError::PairingFailed);
        if (!isWorthRepeating(error) || now() >= deadline || !pause(100ms))
            throw CSerialLinkException(LinkError::ConnectingFailed);
    }
}

int CBTLink::connectOnce(Time deadline)
{
    const int descriptor =
        ::socket(AF_BLUETOOTH, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, serialPortProtocol);
    if (descriptor < 0)
        return -1;

    const ChannelAddress radio(m_device.radio, 0), device(m_device.address, m_device.channel);
    int error = 0;
    if (::bind(descriptor, reinterpret_cast<const sockaddr *>(&radio), sizeof radio) != 0 ||
        ::connect(descriptor, reinterpret_cast<const sockaddr *>(&device), sizeof device) != 0)
        error = errno;
    while (error == EINPROGRESS) {
        pollfd line{descriptor, POLLOUT, 0};
        socklen_t size = sizeof error;
        if (::poll(&line, 1, 100) > 0)
            ::getsockopt(descriptor, SOL_SOCKET, SO_ERROR, &error, &size);
        else if (steady_clock::now() >= deadline || !pause(0ms))
            error = ETIMEDOUT;
    }
    if (error == 0)
        return descriptor;
    ::close(descriptor);
    errno = error;
    return -1;
}

void CBTLink::reconnectIfLost()
{
    pollfd line{m_descriptor, POLLRDHUP, 0};
    if (isOpen() && ::poll(&line, 1, 0) == 0)
        return;
    Close();
    const Time deadline = now() + reconnectingTime;
    do
        m_descriptor = connectOnce(deadline);
    while (!isOpen() && errno == channelTaken && patience() > 0ms && now() < deadline && pause(100ms));
    if (!isOpen())
        throw CSerialLinkException(LinkError::ConnectingFailed);
    dropOldAnswers();
}

/// What the device still had to say to the connection before.
void CBTLink::dropOldAnswers()
{
    const auto end = steady_clock::now() + longestRest;
    while (!ReadAvailable(quietMs).isEmpty() && steady_clock::now() < end && pause(0ms)) {
    }
}

void CBTLink::Write(QByteArrayView bytes)
{
    reconnectIfLost();
    CSerialLink::Write(bytes);
}

void CBTLink::SendFrame(QByteArrayView command, int ms)
{
    reconnectIfLost();
    CSerialLink::SendFrame(command, ms);
}

bool CBTLink::SetParameter(const QString &name, const QString &value)
{
    if (name.compare("BTFavDevices", Qt::CaseInsensitive) != 0)
        return false;
    m_favourites = value;
    return true;
}

bool CBTLink::GetParameter(const QString &name, QString &value)
{
    value.clear();
    if (name.compare("BTFmtDeviceAddr", Qt::CaseInsensitive) == 0)
        value = m_device.addressText();
    if (name.compare("BTDeviceAddr", Qt::CaseInsensitive) == 0)
        value = QBluetoothAddress(m_device.address).toString();
    return !value.isEmpty();
}
