#pragma once

#include "common/foundation/patient/oximetry_index.h"
#include "common/foundation/values/date_time.h"

#include <QByteArray>
#include <QString>

#include <cstdint>
#include <vector>

class ProfileFile;

/// What loading or checking a channel file ended with.
enum class CHANNEL_RES : std::int32_t {
    Ok = 0,
    Missing = 1,
    Incorrect = 2,
    TooLarge = 3,
    WrongSize = 4,
    FileError = 5, ///< could not be read or written
    NoSeparator = 6,
    OtherSerialNumber = 8,
    OtherTimestamp = 9,
    BadBlocks = 10, ///< a warning
    MarkedInvalid = 11,
    OtherDuration = 12,
    OtherSize = 13,
    OtherChecksum = 14
};

/// The state of a channel file, as the oximetry index stores it.
enum class ChannelStatus : std::uint32_t {
    Valid = 0,
    InError = 1,
    BadBlocks = 2, ///< usable; the bad blocks read as missing
    NotFound = 3,
    NotLoaded = 4,
    ForeignHeader = 5
};

/// One channel of a recorder's data set: its description and its file, a scrambled header and blocks of ten
/// seconds with a checksum each. Recorders number their blocks (version 2); archived files leave the numbers
/// out and have no gaps.
class COxyChannel
{
public:
    static constexpr int CHANFILEHDSIZE = 38;
    static constexpr int BLOCKDURATION = 10; ///< seconds
    static constexpr QLatin1StringView CHANPFX{"Chan"};

    struct IniChannelData {
        int index = -1;
        QString name; ///< channel code and extension of the file
        QString description;
        int type = 0;
        QString unit;
        int minimum = 0;
        int maximum = 0;
        int frequency = 8; ///< samples per second
        int bits = 8;      ///< 8: one byte a sample, else two
        CMyOleDateTime start = CMyOleDateTime::invalid();

        bool operator==(const IniChannelData &other) const = default;
    };
    /// Numbers of the first and last block of a recorder's file.
    struct BlockRange {
        int first = 65536;
        int last = 0;
        bool endsWithinBlock = false;
    };

    /// From section Chan<n> of the set's INI file; corrects the unit and type of "HRT" there.
    bool SetupFromIniFile(ProfileFile &ini, int number);
    /// From the default channels, with the start of the set.
    bool SetupFromConstant(const ProfileFile &ini, int number);
    /// Minimum, maximum and start do not count.
    bool IniChannelDataMatch(const IniChannelData &other) const;

    CHANNEL_RES LoadHeader(const QString &path);
    CHANNEL_RES Load(const QString &path);
    /// Also compares the file with what was stored when it was archived.
    CHANNEL_RES Load(const QString &path, const COxChanProperties &stored);
    /// The loaded file against its set: header, then the checksum of every block.
    CHANNEL_RES CheckChannel(const QString &serialNumber, const QString &date, const QString &time);
    /// The header alone.
    CHANNEL_RES CheckHeader(const QString &serialNumber, const QString &date, const QString &time);
    /// Frees the file's bytes; description and status stay.
    void Release();

    /// The blocks of an archived file of this channel; empty where one is padding or has a wrong checksum.
    std::vector<QByteArrayView> goodBlocks(QByteArrayView file) const;

    // These two throw FileError when they cannot write, and leave syncFolder() to the caller.
    /// Writes a recorder's file in the archived form and tells which blocks it held. Incorrect also when it
    /// cannot be read to its end.
    CHANNEL_RES CopyV2(const QString &source, const QString &destination, BlockRange &range);
    /// Adds empty blocks in front of and behind the archived file; false when that could not be read.
    bool FillWithDefaultblocks(int front, int back);
    /// Appends one number a sample for `count` blocks of the loaded file: -1 where a sample is missing,
    /// `defaultValue` in a bad block.
    void CopyChannelBuffer(std::vector<std::int32_t> &out, int defaultValue, int count);

    static CMyOleDateTimeSpan ComputeDuration(std::int64_t blocks);
    int ComputeNbBlocks(std::int64_t fileSize) const;
    int BytesPerSample() const { return m_description.bits == 8 ? 1 : 2; }
    int BytesPerSecond() const { return BytesPerSample() * m_description.frequency; }
    int SamplesPerBlock() const { return m_description.frequency * BLOCKDURATION; }

    const QString &path() const { return m_path; } ///< of the archived file
    const QString &GetName() const { return m_description.name; }
    int GetIdx() const { return m_description.index; }
    const IniChannelData &GetIniData() const { return m_description; }
    ChannelStatus GetStatus() const { return m_status; }
    void SetInError() { m_status = ChannelStatus::InError; }
    static bool IsInvalidStatus(ChannelStatus status)
    {
        return status != ChannelStatus::Valid && status != ChannelStatus::BadBlocks;
    }
    bool IsInvalid() const { return IsInvalidStatus(m_status); }
    int GetVersion() const { return m_version; } ///< 1 or 2, -1 without a header
    std::uint32_t GetFileSize() const { return m_fileSize; }
    std::uint32_t GetCkSum() const { return m_checksum; }
    int GetBlockSize() const { return m_blockSize; } ///< with its checksum
    int GetNbBlocks() const { return m_blocks; }
    CMyOleDateTimeSpan GetDurationSpan() const { return m_duration; }
    const std::vector<std::uint32_t> &GetBlocksInError() const { return m_blocksInError; }
    bool IsLoaded() const { return !m_file.isEmpty(); }
    bool IsTruncated() const { return m_truncated; }
    void SetTruncated(bool truncated) { m_truncated = truncated; }
    bool HasSPO2Data() const { return m_hasSpO2; }
    bool HasCORDIXData() const { return m_hasCordix; }
    /// As the oximetry index stores it.
    COxChanProperties properties() const;

private:
    void readStart(const ProfileFile &ini);
    void sizeBlocks();
    CHANNEL_RES takeHeader(QByteArray firstBytes);
    CHANNEL_RES refuse(CHANNEL_RES result);
    CHANNEL_RES compareHeader(const QByteArray &header, const QString &serialNumber, const QString &date,
                              const QString &time);
    QByteArrayView blockAt(int index) const;
    void appendSamples(std::vector<std::int32_t> &out, QByteArrayView data);

    IniChannelData m_description;
    QString m_path; ///< of the archived file
    bool m_truncated = false;
    ChannelStatus m_status = ChannelStatus::NotLoaded;
    std::uint32_t m_checksum = 0;
    int m_blockSize = 0;
    int m_blocks = 0;
    CMyOleDateTimeSpan m_duration;
    std::uint32_t m_fileSize = 0;
    QByteArray m_file; ///< with its header unscrambled
    std::vector<std::uint32_t> m_blocksInError;
    int m_version = -1;
    QByteArray m_header; ///< unscrambled
    bool m_hasSpO2 = false, m_hasCordix = false;
};
