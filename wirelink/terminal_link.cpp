#include "wirelink/terminal_link.h"

#include "wirelink/protocol_error.h"

#include <QFile>

#include <algorithm>
#include <cerrno>
#include <utility>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/ioctl.h>
#include <termios.h>
#include <unistd.h>

namespace
{

constexpr int probeMs = 500;

constexpr std::pair<std::uint32_t, speed_t> speedCodes[] = {
    {1200, B1200},     {2400, B2400},     {4800, B4800},    {9600, B9600},
    {19200, B19200},   {38400, B38400},   {57600, B57600},  {115200, B115200},
    {230400, B230400}, {460800, B460800}, {921600, B921600}};

} // namespace

void TerminalLink::openTerminal(const QString &path, std::uint32_t speed)
{
    Close();
    m_descriptor = ::open(QFile::encodeName(path).constData(), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
    // The exclusive mode does not stop the administrator, the lock does.
    if (!isOpen() || ::flock(m_descriptor, LOCK_EX | LOCK_NB) != 0) {
        const int error = errno;
        if (isOpen())
            ::close(std::exchange(m_descriptor, -1)); // not Close(): input and mode are the owner's
        if (error == ENOENT || error == ENOTDIR || error == ENXIO || error == ENODEV)
            throw CSerialLinkException(m_codes.missing);
        if (error == EACCES || error == EPERM)
            throw CSerialLinkException(LinkError::PortForbidden);
        if (error == EBUSY || error == EWOULDBLOCK)
            throw CSerialLinkException(m_codes.refused);
        throw CSerialLinkException(m_codes.readFailure);
    }
    try {
        ::ioctl(m_descriptor, TIOCEXCL);
        TerminalLink::SetSpeed(speed);
    } catch (const CSerialLinkException &) {
        Close();
        throw;
    }
}

void TerminalLink::SetSpeed(std::uint32_t speed)
{
    const auto code = std::ranges::find(speedCodes, speed, &std::pair<std::uint32_t, speed_t>::first);
    termios settings{};
    if (code == std::end(speedCodes) || ::tcgetattr(m_descriptor, &settings) != 0)
        throw CSerialLinkException(m_codes.writeFailure);

    ::cfmakeraw(&settings);
    settings.c_iflag &= ~static_cast<tcflag_t>(IXOFF | IXANY);
    settings.c_cflag &= ~static_cast<tcflag_t>(CSTOPB | CRTSCTS);
    settings.c_cflag |= CLOCAL | CREAD | HUPCL;
    settings.c_cc[VMIN] = 1; // an empty line is then told apart from a closed one
    settings.c_cc[VTIME] = 0;
    ::cfsetspeed(&settings, code->second);

    // The call succeeds when it could set anything at all, and the driver may keep another speed.
    termios actual{};
    if (::tcsetattr(m_descriptor, TCSANOW, &settings) != 0 || ::tcgetattr(m_descriptor, &actual) != 0 ||
        ::cfgetospeed(&actual) != code->second)
        throw CSerialLinkException(m_codes.writeFailure);
}

std::uint32_t TerminalLink::searchSpeed(std::span<const std::uint32_t> speeds, QByteArrayView probe,
                                        std::chrono::milliseconds time)
{
    const qsizetype letter = probe.indexOf('Z');
    QByteArray answer;
    for (const std::uint32_t speed : speeds) {
        try {
            SetSpeed(speed);
            FlushTXBuffer();
            FlushRXBuffer();
            Write(probe);
            Read(answer, probe.size(), probeMs);
            if (answer.at(letter) == 'Z')
                return speed;
        } catch (const CSerialLinkException &) {
            if (!pause(time))
                throw;
        }
    }
    return 0;
}
