#pragma once

#include "gearbase/data/card/file_mover.h"
#include "gearbase/data/recording/recorder_channel.h"

#include <QString>

#include <optional>
#include <stop_token>
#include <utility>
#include <vector>

class CSLDataOxyIndex;

/// One high-resolution recording on its way from the memory card through the import's archive into the
/// patient's folder. On the card a folder "DATA..." with an INI file and a file for each channel, all named
/// after the folder; later <date>/<time>.ini and <date>/<time>.<channel>.
class COxySet : public COxyBase
{
public:
    static constexpr unsigned OXYSET_SERIAL_NO_MATCH = 101; ///< the set of another device
    static constexpr unsigned OXYSET_BAD_BLOCKS = 102;
    static constexpr unsigned OXYSET_BAD_VERSION = 103; ///< no high-resolution data
    static constexpr unsigned OXYSET_LEFT_OUT = 104;    ///< nothing of it is archived; other sets can be
    static constexpr QLatin1StringView CHANPFX{"Chan"};
    static constexpr QLatin1StringView CMD{"CMD"};
    static constexpr QLatin1StringView NSD{"NSD"};

    COxySet() = default;
    /// date yymmdd, time hhmmss, id: the folder's name. All of them come from the card.
    COxySet(const QString &serialNumber, const QString &date, const QString &time, const QString &id);

    const QString &GetSerial() const { return m_serialNumber; }
    const QString &GetDate() const { return m_date; }
    const QString &GetId() const { return m_id; }
    const std::vector<COxyChannel> &GetChannels() const { return m_channels; }
    /// Of at most half a day: one wrong bit in the number of a block can make it last for days.
    std::pair<CMyOleDateTime, CMyOleDateTime> period() const;
    bool isListedIn(const CSLDataOxyIndex &index) const;
    /// The files on the card from which the INI file and the channels were archived.
    std::vector<QString> sourceFiles() const;

    /// Whether the header of a channel file names the device, whatever the INI file says.
    bool isNamedInChannels(const QString &cardFolder);

    // One after the other. A false ends the import when GetLastResult() is "failed" or "cancelled": the card
    // has gone, or the disk is full.
    bool CheckIniFile(const QString &cardFolder, const std::stop_token &stop);
    bool CheckHDVersion(const QString &cardFolder);
    /// Archives all channels over the same time. What it wrote is removed when it fails or is stopped.
    bool CopySet(const QString &cardFolder, const QString &archiveFolder, const std::stop_token &stop);
    /// Reads the archived files again; problems only become records.
    bool CheckChanFiles(const QString &archiveFolder, const std::stop_token &stop);
    /// All files or none. Left out when a file of the same second is there, and each of the two has
    /// something that the other lacks.
    bool Move(const QString &sourceFolder, const QString &destinationFolder,
              const std::stop_token &stop = {});
    bool AddToIndex(CSLDataOxyIndex &index) const;

    /// The folder of the set's day below `base`, with the serial number as one level or, when it is long and
    /// `split` is set, as two. Empty when the serial number is no folder name.
    QString GetPath(const QString &base, bool split) const;
    /// Describes the command and the NSD channel in the archived INI file when only their files are there.
    void InsertMissingChannels(const QString &archiveFolder) const;
    void Clear() override;

    /// False for what cannot be a recorder's INI file: no file, or above 1 MB. Ask before reading one from a
    /// card.
    static bool isIniFile(const QString &path);
    /// False only for a folder without a recording or with one of another device; true where that is unclear.
    static bool mayHoldRecordingOf(const QString &serialNumber, const QString &cardFolder, const QString &id);

private:
    bool listCardFiles(const QString &cardFolder);
    QString cardFile(const QString &extension) const;
    QString channelFile(const QString &channel) const;
    QString missingFile(const QString &extension) const;
    QString archivedFile(const QString &folder, const QString &extension) const;
    void leaveOut(const QString &file, const char *where);
    bool leaveSetOut(const QString &file, const char *where);
    enum class Owner { Device, Unclear, Another, Nobody };
    Owner findOwner(const QString &cardFolder);
    bool convertChannels(const QString &archiveFolder, const std::stop_token &stop);
    bool alignChannels(const std::vector<COxyChannel::BlockRange> &ranges);
    void checkChannelFile(COxyChannel &channel, const QString &path);
    enum class Kept { Archived, Filed, Neither };
    Kept chooseFile(COxyChannel &channel, const QString &archived, const QString &filed) const;

    QString m_serialNumber, m_date, m_time, m_id;
    QString m_cardFolder;                   ///< the set's own
    std::optional<QStringList> m_cardFiles; ///< listed once: a file that goes later is missed
    std::vector<COxyChannel> m_channels;
};
