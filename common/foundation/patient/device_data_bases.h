#pragma once

#include "common/foundation/patient/oximetry_index.h"
#include "common/foundation/storage/archive.h"
#include "common/foundation/therapy/device_type.h"
#include "common/foundation/values/date_time.h"

#include <QByteArray>
#include <QString>

#include <cmath>
#include <memory>

/// How compliance data reached the system.
enum class COMPLIANCE_ORIGIN : std::int32_t {
    None = 0,
    DirectLink = 1,
    MemoryCard = 2,
    SdCard = 3,
    Merged = 4
};

/// Anything that starts at a date and lasts a while: sessions, settings records, stack entries.
class TimeStampedElement
{
public:
    virtual ~TimeStampedElement() = default;

    virtual CMyOleDateTime GetDateTime() const = 0;
    virtual CMyOleDateTime GetNCDate() const = 0;
    virtual CMyOleDateTimeSpan GetGlobalDuration() const = 0;     ///< nominal
    virtual CMyOleDateTimeSpan GetRealGlobalDuration() const = 0; ///< actual
    /// The same content, apart from the time stamp.
    virtual bool IsContentEqual(const TimeStampedElement &other) const = 0;
    virtual std::unique_ptr<TimeStampedElement> clone() const = 0;

    /// The same start to the second and the same nominal duration within half a second.
    virtual bool IsTimeStampEqual(const TimeStampedElement &other) const
    {
        return GetDateTime() == other.GetDateTime() && GetGlobalDuration() == other.GetGlobalDuration();
    }
    virtual CMyOleDateTime GetEndDateTime() const { return GetDateTime() + GetRealGlobalDuration(); }

protected:
    TimeStampedElement() = default;
    TimeStampedElement(const TimeStampedElement &) = default;
    TimeStampedElement &operator=(const TimeStampedElement &) = default;
};

/// One therapy session of any device family.
class CPPCSession
{
public:
    virtual ~CPPCSession() = default;

    virtual void SetNumber(unsigned number) = 0;
    virtual CMyOleDateTime GetDateTime() const = 0;
    virtual CMyOleDateTime GetNCDate() const = 0;
    virtual CMyOleDateTimeSpan GetGlobalDuration() const = 0;
    virtual CMyOleDateTimeSpan GetRealGlobalDuration() const = 0;
    virtual CMyOleDateTimeSpan GetUsageDuration() const = 0;
    virtual COMPLIANCE_ORIGIN GetDataOrigin() const = 0;
    virtual void Serialize(Archive &archive) = 0;
};

/// One settings record of any device family.
class CPPCSettings
{
public:
    virtual ~CPPCSettings() = default;

    virtual void Assign(const CPPCSettings &other) = 0;
    virtual void Serialize(Archive &archive) = 0;
    virtual DeviceType GetDeviceType() const = 0;
};

/// Everything downloaded from one device of any family.
class CPPCData
{
public:
    CPPCData() = default;
    virtual ~CPPCData() = default;
    CPPCData(const CPPCData &other);
    CPPCData &operator=(const CPPCData &other);

    virtual void GetInfosPat(QByteArray &out) const = 0; ///< the device's patient block
    virtual void SetRawData(const QByteArray &bytes) = 0;
    virtual int GetRawData(QByteArray &out) const = 0;
    virtual QString GetSerialNumber() const = 0;
    virtual void SetSerialNumber(const QString &serialNumber) = 0;
    virtual DeviceType GetDeviceType() const = 0;
    virtual QString GetDeviceTypeLabel() const = 0;
    virtual void SetDeviceType(DeviceType type) = 0;
    virtual CMyOleDateTime GetDownloadDateTime() const = 0;
    virtual void ASCIIExport(QString &out) const = 0;
    virtual int GetSessionCount() const = 0;
    virtual int GetSettingsCount() const = 0;
    virtual int GetApparentSettingsCount() const = 0;
    virtual void SetComplianceDuration(const CMyOleDateTimeSpan &duration) = 0;
    virtual unsigned GetTotalSessionsCount() const = 0;
    virtual bool IsDataModified() const { return false; }
    virtual CPPCSession *GetSession(int index) = 0; ///< owned by the data set; null outside the list
    virtual CMyOleDateTime GetLastSessionNCDate() const = 0;
    virtual void Serialize(Archive &archive) = 0;
    virtual int SortSessionFromDLD() = 0;
    virtual CPPCSettings *GetCurrentSettings() = 0; ///< owned by the data set; null without any
    virtual bool IsConcatenable() const { return false; }
    virtual bool IsFiltrable() const { return false; }
    /// -1 when nothing was merged.
    virtual int ConcatenateWith(const CPPCData &, int, int) { return -1; }
    virtual void SetFilterBounds(const CMyOleDateTime &, const CMyOleDateTime &) {}
    virtual COMPLIANCE_ORIGIN GetComplianceOrigin() const { return COMPLIANCE_ORIGIN::None; }
    virtual void SetComplianceOrigin(COMPLIANCE_ORIGIN) {}
    virtual void SetSourcePath(const QString &) {}
    virtual void GetComplianceExtraInfo() {}

    void SetMergedData() { m_merged = true; }
    bool IsMergeData() const { return m_merged; }
    CSLDataOxyIndex *GetOxyIndex() { return m_oxyIndex.get(); }
    const CSLDataOxyIndex *GetOxyIndex() const { return m_oxyIndex.get(); }
    bool HasOxyData() const { return m_oxyIndex != nullptr; }

protected:
    bool m_merged = false;
    std::unique_ptr<CSLDataOxyIndex> m_oxyIndex; ///< null without oximetry data
};
