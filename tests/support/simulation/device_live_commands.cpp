#include "tests/support/simulation/device_commands.h"

#include <thread>

using namespace std::chrono_literals;

// What changes with the device's time: the sleeper's signals and the session in progress.

Sleeper DeviceCommands::sleeper() const
{
    return {m_device.type, settings, m_online, m_ramp};
}

void DeviceCommands::addLive()
{
    m_answers[':'] = [this](const QByteArray &parameters) {
        streamRate = parameters.isEmpty() ? 25 : parameters.toInt();
        m_streamStart = time.now();
        m_framesDue = 0;
        return QByteArray("@:");
    };
    m_answers['p'] = [this](const QByteArray &) { return realTimeBlock(); };
    m_answers['q'] = [this](const QByteArray &) {
        m_firstCounter = 1 - dueBlock();
        return QByteArray("@q");
    };
    m_answers['F'] = [this](const QByteArray &) {
        std::this_thread::sleep_for(10ms); // no real line is as quick as a pseudo-terminal
        return "@F" + sleeper().sample(time.now());
    };
    m_answers['k'] = [this](const QByteArray &) { return "@k" + sleeper().realCurves(time.now()); };
    addEcho('[', 3);
    m_answers['='] = [](const QByteArray &) { return "@=" + QByteArray(31, '\0'); };
    addEcho('V', 6);
    addEcho('D', 4);
}

int DeviceCommands::dueBlock() const
{
    return static_cast<int>(time.now() / Sleeper::blockTime);
}

void DeviceCommands::leaveOutBlocks(int count)
{
    m_blockBeforeGap = dueBlock();
    m_blockAfterGap = m_blockBeforeGap + count + 1;
}

/// The same one until the next is due. Each value takes a word.
QByteArray DeviceCommands::realTimeBlock() const
{
    const int number = dueBlock() < m_blockAfterGap ? m_blockBeforeGap : dueBlock();
    QByteArray answer("@p\0\0", 4);
    for (const char value : sleeper().block(m_firstCounter + number, number * Sleeper::blockTime))
        answer.append('\0').append(value);
    return answer;
}

std::optional<QByteArray> DeviceCommands::streamFrame()
{
    while (streamRate > 0) {
        const Sleeper::Time due = m_streamStart + m_framesDue * 1000ms / streamRate;
        if (due > time.now())
            break;
        const int counter = m_framesDue++ & 0xFF;
        if (framesToLeaveOut == 0)
            return "@:" + sleeper().frame(counter, due);
        --framesToLeaveOut;
    }
    return {};
}

void DeviceCommands::growSession()
{
    if (!m_device.running || time.now() < m_grownUntil + 1min)
        return;
    auto &minutes = m_device.running->minutes;
    for (; time.now() >= m_grownUntil + 1min; m_grownUntil += 1min)
        minutes.push_back(sleeper().minute(static_cast<int>(minutes.size())));
    memory.writeRunning(*m_device.running, settings);
}

void DeviceCommands::storeSession()
{
    if (!m_device.running)
        return;
    memory.storeRunning(*m_device.running, settings);
    m_device.sessions.push_back(*std::exchange(m_device.running, {}));
}

void DeviceCommands::eraseSessions()
{
    memory.eraseSessions();
    m_device.sessions.clear();
    m_device.running.reset();
    m_online = false;
}
