#pragma once

#include "common/foundation/patient/device_data_bases.h"

#include <QByteArray>

#include <array>
#include <cstdint>
#include <optional>

/// The 76 bytes in front of a device's memory image: where everything lies in it.
/// Addresses and sizes count 16-bit words of the device memory.
struct DownloadHeader {
    static constexpr qsizetype size = 76;

    struct Block {
        std::uint32_t size = 0;
        std::uint32_t address = 0;
    };
    enum BlockName {
        DeviceData = 0,
        PatientInformation,
        CurrentSession,
        GlobalCompliance,
        Configuration,
        DateBuffer
    };

    COMPLIANCE_ORIGIN origin = COMPLIANCE_ORIGIN::None;
    std::uint32_t imageAddress = 0; ///< of the first word behind the header
    std::uint32_t memorySize = 0;
    std::uint32_t ringAddress = 0, ringSize = 0; ///< the ring of sessions
    std::uint32_t newestSession = 0;
    std::uint32_t writePosition = 0; ///< where the oldest data begin
    std::uint8_t sessionRecordWords = 0;
    std::uint32_t firstBlockField = 0; ///< first field of the answer that lists the blocks; nobody reads it
    std::array<Block, 6> blocks;       ///< by BlockName
    std::uint32_t settingsStackAddress = 0;
    std::uint8_t settingsStackCount = 0, settingsEntryWords = 0, newestSettingsEntry = 0;
    /// Six hexadecimal digits each, as the device sent them: start and size of the flow area, end of the
    /// newest header.
    std::array<std::array<char, 6>, 3> flowArea{};

    std::uint32_t flowAddress() const { return flowField(0); }
    std::uint32_t flowSize() const { return flowField(1); }
    std::uint32_t newestFlowEnd() const { return flowField(2); }

    const Block &block(BlockName name) const { return blocks[name]; }
    /// Place of a word in header and image together; below the image it is negative.
    std::int64_t offsetOf(std::uint32_t address) const
    {
        return size + 2 * (static_cast<std::int64_t>(address) - imageAddress);
    }

    /// 76 bytes; a value too large for its field leaves zeros.
    QByteArray toBytes() const;
    /// Nothing when there are fewer than 76 bytes.
    static std::optional<DownloadHeader> fromBytes(const QByteArray &download);

private:
    std::uint32_t flowField(std::size_t index) const;
};
