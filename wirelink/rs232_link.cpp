#include "wirelink/rs232_link.h"

#include "common/foundation/files/profile_settings.h"

#include <sys/ioctl.h>

using namespace std::chrono_literals;

namespace
{

constexpr int echoDiffers = 4;
constexpr int attempts = 3;
constexpr auto pauseAfterError = 250ms;

constexpr std::uint32_t echoSpeeds[] = {38400, 19200, 9600, 4800, 2400, 1200};
constexpr std::uint32_t plainSpeeds[] = {115200, 57600, 38400, 19200, 9600, 4800};

/// Empty for a port that cannot exist.
QString devicePath(const QString &port)
{
    const QString name = portName(port);
    return name.isEmpty() || name.startsWith('/') ? name : "/dev/" + name;
}

} // namespace

CRS232Link::CRS232Link(SerialPortType type, const QString &port, std::uint32_t speed)
    : TerminalLink(type, {.missing = 2,
                          .refused = 3,
                          .readTimeOut = 1,
                          .writeTimeOut = 1,
                          .readFailure = 6,
                          .writeFailure = 6}),
      m_port(port), m_speed(speed)
{
}

void CRS232Link::Open()
{
    openTerminal(devicePath(m_port), m_speed);
}

std::uint32_t CRS232Link::DetectSpeed()
{
    return hasEcho() ? searchSpeed(echoSpeeds, "Z", pauseAfterError)
                     : searchSpeed(plainSpeeds, frame("@Z"), pauseAfterError);
}

void CRS232Link::SendFrame(QByteArrayView command, int ms)
{
    const QByteArray bytes = frame(command);
    for (int attempt = 1;; ++attempt) {
        try {
            return sendOnce(bytes, ms);
        } catch (const CSerialLinkException &) {
            if (attempt == attempts || !pause(pauseAfterError))
                throw;
        }
    }
}

void CRS232Link::sendOnce(const QByteArray &frame, int ms)
{
    FlushTXBuffer();
    FlushRXBuffer();
    const int ready = TIOCM_DTR;
    ::ioctl(m_descriptor, TIOCMBIS, &ready); // adapters without this wire refuse it
    if (!hasEcho())
        return Write(frame);

    QByteArray echo;
    for (const char byte : frame) {
        FlushRXBuffer();
        Write({&byte, 1});
        Read(echo, 1, ms);
        if (echo.front() != byte)
            throw CSerialLinkException(echoDiffers);
    }
}
