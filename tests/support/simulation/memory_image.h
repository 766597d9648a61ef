#pragma once

#include "tests/support/simulation/device_description.h"

/// The memory of a device, written from its description. Addresses and sizes count 16-bit words, which are
/// stored high byte first; a character takes the low byte of a word.
class MemoryImage
{
public:
    struct Area {
        std::uint32_t address = 0;
        std::uint32_t words = 0;
    };

    explicit MemoryImage(const DeviceDescription &device);

    bool isBilevel() const { return m_bilevel; }
    const QByteArray &bytes() const { return m_bytes; }
    std::uint32_t base() const { return m_base; }
    std::uint32_t words() const { return static_cast<std::uint32_t>(m_bytes.size() / 2); }
    bool contains(const Area &area) const;
    /// Both need an area inside the memory.
    QByteArray read(const Area &area) const;
    void write(std::uint32_t address, QByteArrayView bytes);
    /// One byte for each word.
    QByteArray readLowBytes(const Area &area) const;
    void writeLowBytes(std::uint32_t address, QByteArrayView bytes);

    /// What a download consists of: the header of 76 bytes (`origin` 1 link, 3 memory card) and the memory.
    QByteArray download(int origin = 1) const;

    /// The session in progress as it is now, at the write position.
    void writeRunning(const TherapySession &session, const DeviceSettings &settings);
    /// It has ended, and counts as the newest stored one.
    void storeRunning(const TherapySession &session, const DeviceSettings &settings);

    void eraseSessions();
    void eraseCompliance();
    void eraseStacks();
    void clear(const Area &area);

    // Places inside the device data.
    static constexpr std::uint32_t serialNumberAt = 0, inventoryNumberAt = 20, informationsAt = 35,
                                   errorsAt = 68, hourMeterAt = 98, randomCodeAt = 105,
                                   humidifierErrorsAt = 118, accessoryErrorsAt = 154;

    Area identity, patient, currentSession, compliance, configuration, dates;
    Area settingsStack, programmedSettings, flow, ring;
    std::uint32_t sessionWords = 0;
    std::uint32_t settingsWords = 0;
    int settingsCount = 0;
    int newestSettings = 0;
    std::uint32_t programmedWords = 0;
    static constexpr int programmedCount = 5;
    std::uint32_t flowEnd = 0;       ///< just behind the newest recording
    std::uint32_t newestSession = 0; ///< its mark; 0 when there is none
    std::uint32_t writePosition = 0; ///< of the session ring: the oldest data, or the session in progress
    int storedSessions = 0;

private:
    Area reserve(std::uint32_t words);
    void writeWord(std::uint32_t address, int value);
    int readWord(std::uint32_t address) const;
    void appendSession(const TherapySession &session, const DeviceSettings &settings);
    void writeNewestSession();
    void writeIdentity(const DeviceDescription &device);
    void writeStack(std::uint32_t at, const std::vector<StackEntry> &entries);
    void writePatient(const DeviceDescription &device);
    void writeConfiguration(const DeviceDescription &device);
    void writeSettings(const DeviceDescription &device);
    void writeFlow(const DeviceDescription &device);
    void writeSessions(const DeviceDescription &device);
    std::uint32_t writeToRing(std::uint32_t address, QByteArrayView bytes);

    static constexpr std::uint32_t m_base = 0x020000;
    bool m_bilevel;
    QByteArray m_bytes;
};

/// The settings block in its two orders: as configuration and as stored with sessions and in the settings
/// stack. Bilevel devices have one order for both.
QByteArray configurationBlock(const DeviceSettings &settings, bool bilevel);
QByteArray storedBlock(const DeviceSettings &settings, bool bilevel);
DeviceSettings fromConfigurationBlock(const QByteArray &block, bool bilevel, const DeviceSettings &before);
