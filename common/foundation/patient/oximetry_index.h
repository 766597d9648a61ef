#pragma once

#include "common/foundation/storage/archive.h"
#include "common/foundation/values/date_time.h"

#include <QString>

#include <cstdint>
#include <map>
#include <vector>

/// What is known of one archived channel file of a recording.
class COxChanProperties
{
public:
    QString name; ///< three-letter channel code
    std::int32_t index = 0;
    CMyOleDateTimeSpan duration;
    std::uint32_t fileSize = 0;
    std::uint32_t checksum = 0;
    std::uint32_t status = 4;
    bool truncated = false;
    std::vector<std::uint32_t> blocksInError;

    bool operator==(const COxChanProperties &other) const = default;
    void Serialize(Archive &archive);
};

/// The catalogue of the recordings archived in a patient's folder, and for every night which sources were
/// recorded. The recordings go into the device data file, the nights into the patient's companion file.
class CSLDataOxyIndex
{
public:
    using COxChanMapStruct = std::map<QString, COxChanProperties>; ///< by channel name
    using Sets = std::map<QString, COxChanMapStruct>;              ///< by time text
    using Index = std::map<QString, Sets>;                         ///< by date text

    // Not here: each file that sees a patient or a download would compile them anew.
    CSLDataOxyIndex();
    CSLDataOxyIndex(const CSLDataOxyIndex &);
    CSLDataOxyIndex &operator=(const CSLDataOxyIndex &);
    ~CSLDataOxyIndex();

    /// Stores one channel and marks its night; false when the channel was there and has been overwritten.
    bool AddData(const QString &date, const QString &time, const COxChanProperties &channel, bool hasSpO2,
                 bool hasCORDIX);
    bool AddData(const QString &date, const QString &time, const COxChanProperties &channel);

    bool HasData() const { return !m_index.empty(); }
    bool HasData(const QString &date) const;
    const Index &GetIndex() const { return m_index; }
    Index &GetIndex() { return m_index; }
    const Sets *GetSets(const QString &date) const;
    const COxChanMapStruct *GetChans(const QString &date, const QString &time) const;
    /// Start of every recording and the status of its night.
    void GetDates(std::map<CMyOleDateTime, QString> &out) const;

    bool MergeData(const CSLDataOxyIndex &other);

    /// night: "%y%m%d"
    void SetSPO2_CORDIX_status(const QString &night, bool hasSpO2, bool hasCORDIX);
    QString GetDayExtra(const QString &night, bool noneAsEmpty) const;
    QString GetSPO2_CORDIX_status() const;
    /// The picture that stands for a night's sources.
    QString GetDataTypeRes(const QString &night) const;
    static QString Get_SPO2_CORDIX_status_resID(const QString &status, const QString &other);
    bool HasSPO2() const { return m_hasSpO2; }
    bool HasCORDIX() const { return m_hasCordix; }

    bool operator==(const CSLDataOxyIndex &other) const;
    /// Empties the recordings, not the nights.
    void Clear();
    /// Reads or writes the nights in the companion of the archive's file, too.
    void Serialize(Archive &archive);

    static bool Exists(const QString &path);

private:
    std::map<QString, QString> m_days;
    Index m_index;
    bool m_flag = false;
    bool m_hasSpO2 = false;
    bool m_hasCordix = false;
};
