#pragma once

#include "tests/support/simulation/device_commands.h"

#include <QByteArrayList>

#include <mutex>
#include <thread>

/// A device at the other end of a pseudo-terminal, answering on a thread of its own until it goes.
class SimulatedDevice
{
public:
    struct Line {
        bool echo = false;       ///< the device's own serial line returns every byte it gets
        std::uint32_t speed = 0; ///< the only one at which it answers, until it is told another; 0: any
        int bytesPerSecond = 0;  ///< of its answers; 0: as many as the terminal takes
    };
    enum class Fault {
        Silence,
        WrongSum,
        ShortAnswer, ///< half of it, and nothing more
        EchoLost,    ///< of the third byte of a command
        EchoChanged,
        Flood,  ///< more bytes than any answer has, without a carriage return
        Closed, ///< in the middle of an answer; for good
    };
    static constexpr int always = -1;

    explicit SimulatedDevice(const DeviceDescription &device = {});
    SimulatedDevice(const DeviceDescription &device, const Line &line);
    ~SimulatedDevice();
    SimulatedDevice(const SimulatedDevice &) = delete;
    SimulatedDevice &operator=(const SimulatedDevice &) = delete;

    /// The terminal to open.
    QString port() const { return m_port; }

    /// Spoils the exchanges of the next `times` commands, of one letter only if it is given, after so many
    /// that still succeed.
    void fail(Fault fault, int times = 1, char letter = 0, int after = 0);
    /// Ends all faults. A closed line stays closed.
    void recover();
    /// `answer` runs on the device's thread and must not call the device.
    void setAnswer(char letter, DeviceCommands::Answer answer);
    /// The patient or a programmed set changes the device: it obeys as if the command had come over the line,
    /// but does not count it. Answers what it would have sent.
    QByteArray operate(const QByteArray &command);
    /// Another memory, for instance with one more session.
    void setMemory(const DeviceDescription &device);

    /// Moves the device's time on at once: blocks and frames fall due, a session in progress grows. The
    /// clock that it tells stays as it is.
    void advance(Sleeper::Time time);
    /// Its time no longer passes by itself, and is the sum of what it was advanced by.
    void holdTime();
    /// The next ones are never sent; their counters are used up.
    void leaveOutBlocks(int count);
    void leaveOutFrames(int count);
    /// With the settings and the state of this moment.
    Sleeper sleeper() const;
    bool isStreaming() const;

    /// The commands that arrived whole, from "@" on.
    QByteArrayList frames() const;
    /// Those of them that change something in the device.
    QByteArrayList writes() const;
    void forgetFrames();
    std::vector<int> erased() const;
    MemoryImage memory() const;
    DeviceSettings settings() const;
    /// At which it answers now.
    std::uint32_t speed() const;

private:
    void run(const std::stop_token &stop);
    bool hears() const;
    void receive(char byte);
    void sendEcho(char byte, bool isSum);
    bool takeCommand(char sum);
    void obey(const QByteArray &command);
    void changeSpeed(const QByteArray &command);
    void send(const QByteArray &text);
    void sendStream();
    void sendWaiting();
    bool spoils(Fault fault, const QByteArray &command);

    mutable std::mutex m_mutex;
    DeviceCommands m_commands;
    const bool m_echo;
    const int m_bytesPerSecond;
    std::uint32_t m_speed;
    QByteArrayList m_frames;
    std::optional<Fault> m_fault;
    int m_faultsLeft = 0, m_successesLeft = 0;
    char m_faultLetter = 0;

    int m_terminal = -1;
    int m_otherEnd = -1; ///< held open, so that the line lives on between two connections
    QString m_port;
    QByteArray m_received;
    QByteArray m_waiting; ///< to be sent
    std::chrono::steady_clock::time_point m_lastSent;
    std::jthread m_thread;
};
