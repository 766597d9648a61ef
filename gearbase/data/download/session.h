#pragma once

#include "common/foundation/patient/device_data_bases.h"

#include <QByteArray>
#include <QString>

#include <cstdint>
#include <optional>
#include <vector>

class CKestoBaseSettings;

enum class SESSION_STATE : std::int32_t { Empty = 0, Ok = 1, InvalidData = 2, ChecksumError = 3 };

/// One therapy session of the auto-CPAP and bilevel families; the device families decode its raw record.
class CKestoBaseSession : public CPPCSession, public TimeStampedElement
{
public:
    void SetNumber(unsigned number) override { m_number = number; }
    CMyOleDateTime GetDateTime() const override { return m_start; }
    CMyOleDateTime GetNCDate() const override { return m_night; }
    CMyOleDateTimeSpan GetGlobalDuration() const override { return m_globalDuration; }
    CMyOleDateTimeSpan GetRealGlobalDuration() const override { return m_realDuration; }
    CMyOleDateTimeSpan GetUsageDuration() const override { return m_usageDuration; }
    COMPLIANCE_ORIGIN GetDataOrigin() const override { return m_origin; }
    void Serialize(Archive &) override {} ///< sessions are rebuilt from the raw download

    /// Ring address of the session before this one.
    virtual std::uint32_t GetPreviousSessionPointer() const { return 0; }
    virtual unsigned Get1mnBlocNumber() const { return 1; }
    /// One value of a one-minute curve.
    virtual std::int16_t GetCurveData(unsigned curve, unsigned minute) const;
    virtual void ResetSession();
    virtual void SetData(const QByteArray &record, COMPLIANCE_ORIGIN origin);
    const QByteArray &GetData() const { return m_record; }
    /// Bytes of the whole record with its marks, by its own count of minutes; 0 when it does not hold them.
    qsizetype sizeInRing() const { return m_sizeInRing; }
    /// By how much its checksum is wrong; nothing where sizeInRing() is 0.
    std::optional<std::uint8_t> sumError() const { return m_sumError; }

    /// State, number, start and the three durations count.
    virtual bool operator==(const CKestoBaseSession &other) const;
    bool IsContentEqual(const TimeStampedElement &other) const override;

    void SetState(SESSION_STATE state) { m_state = state; }
    SESSION_STATE GetState() const { return m_state; }
    QString SessionStateToString() const;
    unsigned GetNumber() const { return m_number; }
    /// Sets the night, too.
    void SetDateTime(const CMyOleDateTime &start);
    void SetGlobalDuration(const CMyOleDateTimeSpan &duration) { m_globalDuration = duration; }
    void SetUsingDuration(const CMyOleDateTimeSpan &duration) { m_usageDuration = duration; }
    void SetRampDuration(const CMyOleDateTimeSpan &duration) { m_rampDuration = duration; }
    CMyOleDateTimeSpan GetRampDuration() const { return m_rampDuration; }
    void SetDataOrigin(COMPLIANCE_ORIGIN origin) { m_origin = origin; }

protected:
    CMyOleDateTimeSpan m_realDuration; ///< measured; filled by the device families
    qsizetype m_sizeInRing = 0;
    std::optional<std::uint8_t> m_sumError;

private:
    SESSION_STATE m_state = SESSION_STATE::Empty;
    unsigned m_number = 0;
    CMyOleDateTime m_start, m_night;
    CMyOleDateTimeSpan m_globalDuration, m_usageDuration, m_rampDuration;
    COMPLIANCE_ORIGIN m_origin = COMPLIANCE_ORIGIN::None;
    QByteArray m_record;
};

/// Statistics of a night or a period, computed by the device families.
class CKestoAvgBaseSession
{
public:
    virtual ~CKestoAvgBaseSession() = default;

    CMyOleDateTime GetDateTime() const { return m_date; }
    CMyOleDateTimeSpan GetGlobalDuration() const { return m_globalDuration; }
    CMyOleDateTimeSpan GetMinGlobalDuration() const { return m_minGlobalDuration; }
    CMyOleDateTimeSpan GetMaxGlobalDuration() const { return m_maxGlobalDuration; }
    CMyOleDateTimeSpan GetUsageDuration() const { return m_usageDuration; }
    CMyOleDateTimeSpan GetMaxUsageDuration() const { return m_maxUsageDuration; }
    /// Usage in percent of the session duration.
    double GetDUTpercentage() const;

    virtual unsigned GetDatesChangeSettingsCount() const = 0;
    virtual double DisplayAvgValue() const = 0;
    virtual unsigned GetSettingsChanges() const = 0;
    virtual const CKestoBaseSettings *GetLastsettingsOnAVSession() const = 0;
    virtual const CKestoBaseSession *GetSessionPtrAt(int index) const = 0;
    virtual int GetSessionCount() const = 0;
    virtual int ProcessAverageSession(const std::vector<const CKestoAvgBaseSession *> &nights,
                                      const CMyOleDateTime &from, const CMyOleDateTime &to) = 0;
    virtual int ProcessAverageSession(const std::vector<const CKestoBaseSession *> &sessions,
                                      const CMyOleDateTime &from, const CMyOleDateTime &to) = 0;
    virtual int ProcessAverageSession(const std::vector<const CKestoAvgBaseSession *> &nights) = 0;
    virtual int ProcessAverageSession(const std::vector<const CKestoBaseSession *> &sessions) = 0;
    virtual void Set_DurationFilter(bool excludeRamp, bool excludeOverLeak) = 0;
    virtual void ProcessPercentiles(unsigned pressurePercent, unsigned leakPercent, double &pressure,
                                    double &leak) const = 0;
    virtual unsigned GetDaysMinUsageDuration(unsigned hours) const = 0;
    virtual unsigned Get_AH_OVLK() const = 0;
    virtual CMyOleDateTimeSpan GetUsageUnderLimitLeak() const = 0;
    virtual CMyOleDateTimeSpan GetTimeInRamp() const = 0;
    virtual CMyOleDateTimeSpan GetINFO1Duration() const = 0;
    virtual void Update_Events_Counters(bool excludeRamp, bool excludeOverLeak, bool withoutCentralApnoeas,
                                        bool withoutCentralHypopnoeas) = 0;

protected:
    void InitMembers();

    CMyOleDateTime m_date;
    CMyOleDateTimeSpan m_globalDuration, m_minGlobalDuration, m_maxGlobalDuration;
    CMyOleDateTimeSpan m_usageDuration, m_minUsageDuration, m_maxUsageDuration;
};
