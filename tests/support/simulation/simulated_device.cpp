#include "tests/support/simulation/simulated_device.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <stdexcept>
#include <utility>

#include <fcntl.h>
#include <poll.h>
#include <stdlib.h>
#include <termios.h>
#include <unistd.h>

using namespace std::chrono;

namespace
{

constexpr qsizetype floodSize = 70000;
constexpr qsizetype streamBacklog = 1024; ///< frames that are overdue wait for the line unwritten
constexpr milliseconds idle(20);

struct Speed {
    std::uint32_t speed;
    speed_t terminal;
    char serialCode, bridgeCode; ///< of the command that changes it; 0 where there is none
};
constexpr std::array speeds{
    Speed{1200, B1200, '1', 0},     Speed{2400, B2400, '2', 0},     Speed{4800, B4800, '3', 0},
    Speed{9600, B9600, '4', 0},     Speed{19200, B19200, '5', 0},   Speed{38400, B38400, '6', '1'},
    Speed{57600, B57600, '7', '2'}, Speed{115200, B115200, 0, '3'}, Speed{230400, B230400, 0, '4'},
    Speed{460800, B460800, 0, '5'}, Speed{921600, B921600, 0, '6'},
};

char sumOf(const QByteArray &text)
{
    return static_cast<char>(std::accumulate(text.begin(), text.end(), 0));
}

} // namespace

SimulatedDevice::SimulatedDevice(const DeviceDescription &device) : SimulatedDevice(device, Line{}) {}

SimulatedDevice::SimulatedDevice(const DeviceDescription &device, const Line &line)
    : m_commands(device), m_echo(line.echo), m_bytesPerSecond(line.bytesPerSecond), m_speed(line.speed)
{
    m_terminal = ::posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
    char name[64] = "";
    if (m_terminal < 0 || ::grantpt(m_terminal) != 0 || ::unlockpt(m_terminal) != 0 ||
        ::ptsname_r(m_terminal, name, sizeof name) != 0)
        throw std::runtime_error("no pseudo-terminal");
    m_port = QString::fromLatin1(name);
    m_otherEnd = ::open(name, O_RDWR | O_NOCTTY | O_CLOEXEC);
    termios settings{};
    ::tcgetattr(m_otherEnd, &settings);
    ::cfmakeraw(&settings);
    ::tcsetattr(m_otherEnd, TCSANOW, &settings);
    m_thread = std::jthread([this](const std::stop_token &stop) { run(stop); });
}

SimulatedDevice::~SimulatedDevice()
{
    m_thread.request_stop();
    m_thread.join();
    ::close(m_otherEnd);
    if (m_terminal >= 0)
        ::close(m_terminal);
}

void SimulatedDevice::run(const std::stop_token &stop)
{
    while (!stop.stop_requested() && m_terminal >= 0) {
        const bool isPaced = m_bytesPerSecond > 0;
        const short events = m_waiting.isEmpty() || isPaced ? POLLIN : POLLIN | POLLOUT;
        pollfd line{m_terminal, events, 0};
        ::poll(&line, 1, isPaced && !m_waiting.isEmpty() ? 1 : static_cast<int>(idle.count()));

        std::array<char, 4096> buffer{};
        const ssize_t count = ::read(m_terminal, buffer.data(), buffer.size());
        const std::lock_guard lock(m_mutex);
        if (count > 0 && hears())
            std::for_each_n(buffer.begin(), count, [this](char byte) { receive(byte); });
        sendStream();
        sendWaiting();
        sendStream(); // so that overdue frames follow without a rest
    }
}

void SimulatedDevice::sendWaiting()
{
    const auto now = steady_clock::now();
    const auto carried = duration<double>(now - std::exchange(m_lastSent, now)).count() * m_bytesPerSecond;
    if (m_waiting.isEmpty() || m_terminal < 0)
        return;
    const qsizetype size = m_bytesPerSecond > 0
                               ? std::clamp<qsizetype>(std::llround(carried), 1, m_waiting.size())
                               : m_waiting.size();
    const ssize_t sent = ::write(m_terminal, m_waiting.constData(), static_cast<std::size_t>(size));
    m_waiting.remove(0, std::max<ssize_t>(sent, 0));
}

/// At another speed than its own a device understands nothing.
bool SimulatedDevice::hears() const
{
    termios settings{};
    const auto own = std::ranges::find(speeds, m_speed, &Speed::speed);
    return own == speeds.end() ||
           (::tcgetattr(m_terminal, &settings) == 0 && ::cfgetospeed(&settings) == own->terminal);
}

void SimulatedDevice::receive(char byte)
{
    const bool isSum = m_received.endsWith('\r');
    if (!isSum && (byte == '@' || !m_received.isEmpty()))
        m_received.append(byte);
    if (m_received == "@")
        m_commands.streamRate = 0;
    if (m_echo)
        sendEcho(byte, isSum);
    if (isSum && !takeCommand(byte))
        m_received = byte == '@' ? "@" : "";
}

void SimulatedDevice::sendEcho(char byte, bool isSum)
{
    const QByteArray command = m_received.mid(m_received.lastIndexOf('@'));
    const bool isThird = command.size() == 3 && !isSum;
    if (isThird && spoils(Fault::EchoLost, command))
        return;
    const bool changed = isThird && spoils(Fault::EchoChanged, command);
    m_waiting.append(static_cast<char>(changed ? byte ^ 0x20 : byte));
}

/// What was begun and not ended may stand in front of the command.
bool SimulatedDevice::takeCommand(char sum)
{
    const QByteArray text = m_received.chopped(1);
    for (qsizetype at = 0; at >= 0; at = text.indexOf('@', at + 1)) {
        const QByteArray command = text.mid(at);
        if (sumOf(command) == sum) {
            m_received.clear();
            obey(command);
            return true;
        }
    }
    if (sum != '@')
        send("@00");
    return false;
}

void SimulatedDevice::obey(const QByteArray &command)
{
    m_frames.append(command);
    if (command.startsWith("@E") && command.size() == 3)
        return changeSpeed(command);
    const QByteArray answer = m_commands.answer(command);
    const QByteArray half = answer.first(answer.size() / 2);
    if (spoils(Fault::Silence, command))
        return;
    if (spoils(Fault::WrongSum, command)) {
        m_waiting += answer + '\r' + static_cast<char>(sumOf(answer) + 1);
    } else if (spoils(Fault::ShortAnswer, command)) {
        m_waiting += half;
    } else if (spoils(Fault::Flood, command)) {
        m_waiting += QByteArray(floodSize, 'x');
    } else if (spoils(Fault::Closed, command)) {
        m_waiting += half;
        sendWaiting();
        std::this_thread::sleep_for(idle); // what was sent arrives before the line goes
        ::close(std::exchange(m_terminal, -1));
    } else if (!answer.isEmpty()) {
        send(answer);
    }
}

/// The answer still goes out at the old speed.
void SimulatedDevice::changeSpeed(const QByteArray &command)
{
    const auto next =
        std::ranges::find(speeds, command.back(), m_echo ? &Speed::serialCode : &Speed::bridgeCode);
    if (next == speeds.end())
        return send("@02");
    send("@E");
    m_speed = m_speed == 0 ? 0 : next->speed;
}

void SimulatedDevice::send(const QByteArray &text)
{
    m_waiting += text + '\r' + sumOf(text);
}

void SimulatedDevice::sendStream()
{
    while (m_waiting.size() < streamBacklog) {
        const std::optional<QByteArray> frame = m_commands.streamFrame();
        if (!frame)
            return;
        send(*frame);
    }
}

/// Whether this exchange suffers from the fault; if so, it counts as one.
bool SimulatedDevice::spoils(Fault fault, const QByteArray &command)
{
    if (m_fault != fault || m_faultsLeft == 0 || (m_faultLetter != 0 && command.at(1) != m_faultLetter))
        return false;
    if (m_successesLeft > 0) {
        --m_successesLeft;
        return false;
    }
    if (m_faultsLeft > 0)
        --m_faultsLeft;
    return true;
}

void SimulatedDevice::fail(Fault fault, int times, char letter, int after)
{
    const std::lock_guard lock(m_mutex);
    m_fault = fault;
    m_faultsLeft = times;
    m_faultLetter = letter;
    m_successesLeft = after;
}

void SimulatedDevice::recover()
{
    const std::lock_guard lock(m_mutex);
    m_fault.reset();
}

void SimulatedDevice::setAnswer(char letter, DeviceCommands::Answer answer)
{
    const std::lock_guard lock(m_mutex);
    m_commands.setAnswer(letter, std::move(answer));
}

QByteArray SimulatedDevice::operate(const QByteArray &command)
{
    const std::lock_guard lock(m_mutex);
    return m_commands.answer(command);
}

void SimulatedDevice::setMemory(const DeviceDescription &device)
{
    const std::lock_guard lock(m_mutex);
    m_commands.setMemory(device);
}

void SimulatedDevice::advance(Sleeper::Time time)
{
    const std::lock_guard lock(m_mutex);
    m_commands.time.advance(time);
    m_commands.growSession();
}

void SimulatedDevice::holdTime()
{
    const std::lock_guard lock(m_mutex);
    m_commands.time.hold();
}

void SimulatedDevice::leaveOutBlocks(int count)
{
    const std::lock_guard lock(m_mutex);
    m_commands.leaveOutBlocks(count);
}

void SimulatedDevice::leaveOutFrames(int count)
{
    const std::lock_guard lock(m_mutex);
    m_commands.framesToLeaveOut = count;
}

Sleeper SimulatedDevice::sleeper() const
{
    const std::lock_guard lock(m_mutex);
    return m_commands.sleeper();
}

bool SimulatedDevice::isStreaming() const
{
    const std::lock_guard lock(m_mutex);
    return m_commands.streamRate > 0;
}

QByteArrayList SimulatedDevice::frames() const
{
    const std::lock_guard lock(m_mutex);
    return QByteArrayList(m_frames.begin(), m_frames.end()); // not shared with the device's thread
}

QByteArrayList SimulatedDevice::writes() const
{
    QByteArrayList frames = this->frames();
    frames.removeIf(
        [](const QByteArray &frame) { return !QByteArrayView("#PsvcaS*-R{NHLIo]VD").contains(frame.at(1)); });
    return frames;
}

void SimulatedDevice::forgetFrames()
{
    const std::lock_guard lock(m_mutex);
    m_frames.clear();
}

std::vector<int> SimulatedDevice::erased() const
{
    const std::lock_guard lock(m_mutex);
    return m_commands.erased;
}

MemoryImage SimulatedDevice::memory() const
{
    const std::lock_guard lock(m_mutex);
    return m_commands.memory;
}

DeviceSettings SimulatedDevice::settings() const
{
    const std::lock_guard lock(m_mutex);
    return m_commands.settings;
}

std::uint32_t SimulatedDevice::speed() const
{
    const std::lock_guard lock(m_mutex);
    return m_speed;
}
