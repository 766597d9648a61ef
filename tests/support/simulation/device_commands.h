#pragma once

#include "tests/support/simulation/device_time.h"
#include "tests/support/simulation/memory_image.h"
#include "tests/support/simulation/sleeper.h"

#include <functional>
#include <map>

/// What a device answers to each command. Settings and texts that are written can be read back, erasing
/// empties the memory. Commands and answers are whole texts from "@" on, without carriage return and sum.
class DeviceCommands
{
public:
    /// Gets what follows the letter; answers the whole answer, an empty one being silence.
    using Answer = std::function<QByteArray(const QByteArray &parameters)>;

    explicit DeviceCommands(const DeviceDescription &device);
    DeviceCommands(const DeviceCommands &) = delete;
    DeviceCommands &operator=(const DeviceCommands &) = delete;

    QByteArray answer(const QByteArray &command);
    void setAnswer(char letter, Answer answer) { m_answers[letter] = std::move(answer); }

    void setMemory(const DeviceDescription &device);

    /// Of the block of the first ten seconds.
    static constexpr int firstBlockCounter = 7;

    Sleeper sleeper() const;
    /// The next frame of the stream that ":" starts, if one is due. The first has the counter 0.
    std::optional<QByteArray> streamFrame();
    void leaveOutBlocks(int count);
    /// By the minutes that have passed.
    void growSession();

    MemoryImage memory;
    DeviceSettings settings;
    std::vector<int> erased; ///< the masks, in their order
    int streamRate = 0;      ///< frames a second, 0 when none are sent
    int framesToLeaveOut = 0;
    DeviceTime time;

private:
    /// A value of fixed length that one letter reads and another one writes, as text or in hexadecimal
    /// digits.
    void addText(char read, char write, const QByteArray &value);
    void addBytes(char read, char write, const QByteArray &value);
    void addEcho(char letter, qsizetype length);
    void addIdentity(const DeviceDescription &device);
    void addClock();
    void addSettings();
    void addProgrammedSettings();
    void addMemory();
    void addStacks();
    void addErasing();
    void addLive();
    void addCalibration();
    void addAccessories();

    QByteArray configuration() const;
    QByteArray writeConfiguration(const QByteArray &parameters);
    QByteArray defaultSettings() const;
    QByteArray writeProgrammedSettings(const QByteArray &parameters);
    QByteArray writeMemory(const QByteArray &parameters);
    QByteArray readMemory(const QByteArray &parameters) const;
    QByteArray erase(const QByteArray &parameters);
    void eraseSessions();
    void storeSession();
    int dueBlock() const;
    QByteArray realTimeBlock() const;
    QByteArray statistics() const;
    QByteArray writeWifi(const QByteArray &parameters);

    DeviceDescription m_device;
    std::map<char, Answer> m_answers;
    std::map<char, QByteArray> m_values; ///< by the letter that reads them
    double m_clockOffset = 0;            ///< days ahead of the present time
    bool m_online = false;
    bool m_ramp = false;
    Accessory m_accessory;
    std::size_t m_accessoryAnswers = 0;
    int m_answersUntilConnected = -1;

    Sleeper::Time m_grownUntil{}, m_streamStart{};
    int m_framesDue = 0;
    int m_firstCounter = firstBlockCounter;
    int m_blockBeforeGap = 0, m_blockAfterGap = 0;
};
