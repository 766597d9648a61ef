#include "wirelink/serial_link.h"

#include "common/foundation/values/clock.h"

#include <algorithm>
#include <cerrno>
#include <numeric>

#include <poll.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <termios.h>
#include <unistd.h>

using namespace std::chrono;

namespace
{

constexpr int malformedAnswer = 1; ///< the same number on every kind of port
constexpr qsizetype longestAnswer = 65535;
constexpr int writeStallMs = 1000; ///< no byte went out for that long
constexpr milliseconds nextLook = 50ms;

/// A plain write to a socket that the other side has closed would end the program by a signal.
ssize_t writeSome(int descriptor, QByteArrayView bytes)
{
    const auto size = static_cast<std::size_t>(bytes.size());
    const ssize_t sent = ::send(descriptor, bytes.data(), size, MSG_NOSIGNAL);
    return sent < 0 && errno == ENOTSOCK ? ::write(descriptor, bytes.data(), size) : sent;
}

} // namespace

CSerialLink::~CSerialLink()
{
    Close();
}

void CSerialLink::Close() noexcept
{
    if (!isOpen())
        return;
    // Without the flush a terminal waits up to 30 s for bytes that a dead device never takes.
    ::tcflush(m_descriptor, TCIOFLUSH);
    ::ioctl(m_descriptor, TIOCNXCL);
    ::close(m_descriptor);
    m_descriptor = -1;
}

void CSerialLink::fail(int code)
{
    transferFailed();
    throw CSerialLinkException(code);
}

void CSerialLink::Write(QByteArrayView bytes)
{
    while (!bytes.isEmpty()) {
        const ssize_t written = writeSome(m_descriptor, bytes);
        if (written > 0) {
            bytes = bytes.sliced(written);
        } else if (written < 0 && errno == EAGAIN) {
            pollfd line{m_descriptor, POLLOUT, 0};
            if (::poll(&line, 1, writeStallMs) == 0)
                fail(m_codes.writeTimeOut);
        } else if (written == 0 || errno != EINTR) {
            fail(m_codes.writeFailure);
        }
    }
}

/// Waits for the first bytes only; 0 when none came. A closed line reads as "end" or fails, however often it
/// is polled.
qsizetype CSerialLink::readIfAny(char *buffer, qsizetype size, Time deadline)
{
    while (true) {
        const ssize_t count = ::read(m_descriptor, buffer, static_cast<std::size_t>(size));
        if (count > 0)
            return count;
        if (count == 0 || (errno != EAGAIN && errno != EINTR))
            fail(m_codes.readFailure);

        const auto left = ceil<milliseconds>(deadline - steady_clock::now()).count();
        if (left <= 0)
            return 0;
        pollfd line{m_descriptor, POLLIN, 0};
        ::poll(&line, 1, static_cast<int>(left));
    }
}

milliseconds CSerialLink::patience() const
{
    return m_isPatient && m_wait ? m_patience : 0ms;
}

qsizetype CSerialLink::readSome(char *buffer, qsizetype size, Time deadline)
{
    qsizetype count = readIfAny(buffer, size, deadline);
    while (count == 0 && steady_clock::now() < deadline + patience() && pause(0ms))
        count = readIfAny(buffer, size, steady_clock::now() + nextLook);
    if (count == 0)
        fail(m_codes.readTimeOut);
    return count;
}

QByteArray CSerialLink::ReadAvailable(int ms)
{
    char bytes[4096];
    return {bytes, readIfAny(bytes, sizeof bytes, steady_clock::now() + milliseconds(ms))};
}

void CSerialLink::Read(QByteArray &out, qsizetype count, int ms)
{
    const Time deadline = steady_clock::now() + milliseconds(ms);
    out.resize(count);
    qsizetype received = 0;
    try {
        while (received < count)
            received += readSome(out.data() + received, count - received, deadline);
    } catch (const CSerialLinkException &) {
        out.truncate(received);
        throw;
    }
}

void CSerialLink::ReadUntil(QByteArray &out, char end, int ms)
{
    const Time deadline = steady_clock::now() + milliseconds(ms);
    out.clear();
    // Byte by byte: what follows the end belongs to the next read.
    for (char byte = 0; out.isEmpty() || byte != end; out.append(byte)) {
        if (out.size() == longestAnswer)
            fail(malformedAnswer);
        if (!out.isEmpty() && steady_clock::now() > deadline + patience())
            fail(m_codes.readTimeOut);
        readSome(&byte, 1, deadline);
    }
}

void CSerialLink::SetSpeed(std::uint32_t) {}

bool CSerialLink::pause(milliseconds time) const
{
    if (m_wait)
        return m_wait(time);
    Clock::sleep(time);
    return true;
}

QByteArray CSerialLink::frame(QByteArrayView command)
{
    const auto end = std::find(command.begin(), command.end(), '\0');
    QByteArray frame(command.data(), end - command.begin());
    const int sum = std::accumulate(frame.cbegin(), frame.cend(), 0);
    return frame.append('\r').append(static_cast<char>(sum));
}

void CSerialLink::SendFrame(QByteArrayView command, int)
{
    FlushTXBuffer();
    FlushRXBuffer();
    Write(frame(command));
}

void CSerialLink::FlushRXBuffer()
{
    // A terminal may hold bytes that the flush does not reach yet, a socket knows no flush: read what is
    // left. The limit ends this on a line where bytes keep coming.
    ::tcflush(m_descriptor, TCIFLUSH);
    char dropped[4096];
    for (qsizetype count = 0; count < longestAnswer;) {
        const ssize_t read = ::read(m_descriptor, dropped, sizeof dropped);
        if (read > 0)
            count += read;
        else if (read < 0 && errno == EAGAIN)
            return;
        else if (read == 0 || errno != EINTR)
            fail(m_codes.readFailure);
    }
}

void CSerialLink::FlushTXBuffer()
{
    if (::tcflush(m_descriptor, TCOFLUSH) != 0 && errno != ENOTTY && errno != EINVAL && errno != EOPNOTSUPP)
        fail(m_codes.writeFailure);
}

bool CSerialLink::SetParameter(const QString &, const QString &)
{
    return false;
}

bool CSerialLink::GetParameter(const QString &, QString &)
{
    return false;
}
