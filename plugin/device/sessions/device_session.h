#pragma once

#include "gearbase/data/download/session.h"
#include "plugin/device/sessions/session_events.h"
#include "plugin/device/settings/settings_record.h"

#include <QByteArrayView>

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

/// Minutes for each value of a byte.
using Histogram = std::array<int, 256>;
void addHistogram(Histogram &sum, const Histogram &histogram);
/// 0 without a minute.
double meanOf(const Histogram &histogram);

/// What both families count of the minutes that one filter keeps. Leaks in hundredths of a litre per second.
struct ZoneFigures {
    int ZoneMinutes = 0;
    int LeakOverflowMinutes = 0; ///< at or over the limit leak
    int LeakMin = 256;           ///< 256 and -256 while there is no minute
    int LeakMax = -256;
    Histogram LeakHistogram{};

    void addMinute(int leak, int limitLeak);
    ZoneFigures &operator+=(const ZoneFigures &other);
    double leakPercentile(unsigned percent) const;
    double overflowPercent() const { return ZoneMinutes > 0 ? LeakOverflowMinutes * 100.0 / ZoneMinutes : 0; }
};

/// Where a family's session record keeps its figures: sizes and positions in bytes.
struct SessionLayout {
    int header, runningHeader, minute;
    int meanLeak;
    int events; ///< obstructive and central apnoeas, the same hypopnoeas, snores, runs
    int settingsChanges, previousSession, maskOff, timeInRamp, minuteCount;
    int eventSeconds; ///< apnoeas and hypopnoeas outside the ramp, the same in it
    int settings;
    // Only in the header of a session in progress
    int cycles; ///< invalid, normal, intermediate, flow-limited
    int pressureSum, pressureSamples, leakSum, leakSamples;
};

/// What the sessions of both families share: the figures of the header, the one-minute curves, the events by
/// zone. Pressures in tenths of cmH2O, leaks in hundredths of a litre per second.
class DeviceSession : public CKestoBaseSession
{
public:
    std::uint32_t GetPreviousSessionPointer() const override;
    unsigned Get1mnBlocNumber() const override { return word(m_layout->minuteCount); }
    /// 0 outside the curves.
    std::int16_t GetCurveData(unsigned curve, unsigned minute) const override;
    bool operator<(const DeviceSession &other) const { return GetDateTime() < other.GetDateTime(); }
    bool operator>(const DeviceSession &other) const { return GetDateTime() > other.GetDateTime(); }

    // The header
    int GetDurationHour() const { return byte(13); }
    int GetDurationMin() const { return byte(15); }
    int GetDureeUtileHeure() const { return byte(17); }
    int GetDureeUtileMinute() const { return byte(19); }
    int getucDureeSeanceManquanteSeconde() const { return byte(m_layout->header - 3); }
    int GetPressionmoyenneSeance() const { return byte(meanPressureAt); }
    int GetFuitemoyenneSeance() const { return byte(m_layout->meanLeak); }
    unsigned GetNombrePauseSncObs() const { return word(m_layout->events); }
    unsigned GetNombrePauseSncCent() const { return word(m_layout->events + 2); }
    unsigned GetNombreHypopneeSncObs() const { return word(m_layout->events + 4); }
    unsigned GetNombreHypopneeSncCent() const { return word(m_layout->events + 6); }
    unsigned GetNombreRonflementSnc() const { return word(m_layout->events + 8); }
    unsigned GetNombreRunSnc() const { return word(m_layout->events + 10); }
    int GetCompteurChangeReglage() const { return byte(m_layout->settingsChanges); }
    unsigned GetTempsEnInfo01() const { return word(m_layout->maskOff); }  ///< minutes with the mask off
    unsigned GetTimeInRampe() const { return word(m_layout->timeInRamp); } ///< minutes
    // Seconds outside the ramp, then in it
    unsigned GetSecondInApneaCounter() const { return word(m_layout->eventSeconds); }
    unsigned GetSecondInHypopneaCounter() const { return word(m_layout->eventSeconds + 2); }
    unsigned GetSecondInApneaCounterJustInRampe() const { return word(m_layout->eventSeconds + 4); }
    unsigned GetSecondInHypopneaCounterJustInRampe() const { return word(m_layout->eventSeconds + 6); }
    int GetPressionCPAP() const { return byte(m_layout->settings); }
    int GetConfortPressure() const { return byte(m_layout->settings + 4); }
    /// The ramp time that was set, in minutes; how long the session was in its ramp says GetTimeInRampe().
    int GetRampDuration() const { return byte(m_layout->settings + 6); }
    int GetMaxRampTime() const { return byte(m_layout->settings + 8); }
    int GetEnableDisableFlag() const { return byte(m_layout->settings + 10); }
    int GetSessionChecksum() const { return byte(m_layout->header - 1); }
    std::uint32_t GetPCSessionChecksum() const { return m_checksum; } ///< as computed here

    // The header of a session in progress; 0 for stored ones
    unsigned GetNombreCycleNonValide() const { return word(m_layout->cycles); }
    unsigned GetNombreCycleNormal() const { return word(m_layout->cycles + 2); }
    unsigned GetNombreCycleIntermediaire() const { return word(m_layout->cycles + 4); }
    unsigned GetNombreCycleFlowLimite() const { return word(m_layout->cycles + 6); }
    std::uint32_t GetSommeAllPressure() const { return doubleWord(m_layout->pressureSum); }
    unsigned GetComptEchToutePressSansInfo1() const { return word(m_layout->pressureSamples); }
    unsigned GetLeakSampleCounterSnc() const { return word(m_layout->leakSamples); }
    std::uint32_t GetLeakSampleSumSnc() const { return doubleWord(m_layout->leakSum); }

    /// The settings in force, as the record tells them.
    const CKestoAutoSettings &GetSettings() const { return m_settings; }
    /// The ends of the minutes in which settings changed.
    const std::vector<CMyOleDateTime> &GetArrayDatesChangeSettings() const { return m_settingsChanges; }
    unsigned GetDatesChangeSettingsCount() const { return static_cast<unsigned>(m_settingsChanges.size()); }

    // Events and minutes by zone
    const CEventsTable &Get_AllEvents() const { return m_events; }
    static unsigned GetEventTypeCount() { return SessionEventTypeCount; }
    unsigned Get_Events_OverLimitLeak(SESSION_EVT_TYPE type) const
    {
        return m_events.Get_OverLimitLeak(type);
    }
    unsigned Get_Events_InRampAndOverLimitLeak(SESSION_EVT_TYPE type) const
    {
        return m_events.Get_InRampAndOverLimitLeak(type);
    }
    /// For the figures by pressure or rate, which take no filter of their own.
    void Set_DurationFilter(DURATION_FILTER filter) { m_filter = filter; }
    void Set_DurationFilter(bool excludeRamp, bool excludeOverLeak)
    {
        m_filter = durationFilter(excludeRamp, excludeOverLeak);
    }
    int Get_nbPointByDurationDFilter(DURATION_FILTER filter) const { return zone(filter).ZoneMinutes; }
    int Get_Analysis_Zone_Duration(bool excludeRamp, bool excludeOverLeak) const
    {
        return zone(durationFilter(excludeRamp, excludeOverLeak)).ZoneMinutes;
    }
    int GetLeakOverflowCount(DURATION_FILTER filter) const { return zone(filter).LeakOverflowMinutes; }
    int Get_MinutesByLeak(DURATION_FILTER filter, unsigned leak) const
    {
        return entryAt(zone(filter).LeakHistogram, leak);
    }
    double Get_FuiteMoyenneSeance(DURATION_FILTER filter) const { return meanOf(zone(filter).LeakHistogram); }

protected:
    explicit DeviceSession(const SessionLayout &layout) : m_layout(&layout) {}
    /// Reads the header. A record without a whole one is invalid data.
    DeviceSession(const SessionLayout &layout, int number, QByteArrayView record, DeviceType type,
                  const QString &softwareVersion, COMPLIANCE_ORIGIN origin, bool inProgress);

    virtual const ZoneFigures &zone(DURATION_FILTER filter) const = 0;

    int byte(qsizetype at) const { return CBitConverter::ToU8(m_header, at); }
    unsigned word(qsizetype at) const { return CBitConverter::ToU16BE(m_header, at); }
    std::uint32_t doubleWord(qsizetype at) const { return CBitConverter::ToU32LE_BE(m_header, at); }
    void setByte(qsizetype at, int value);

    /// The minutes behind the header. None, and invalid data, when the record does not hold as many as it
    /// says or their count does not fit the duration.
    std::optional<QByteArrayView> minutesOf(QByteArrayView record, bool countFits);
    void addToCurves(std::span<const std::uint8_t> minute);
    void noteSettingsChange(qsizetype minute);
    /// Compares the sum of a stored record and keeps the record when it is right.
    void checkSum(QByteArrayView record, int headerWords, QByteArrayView minutes);
    /// The part of a curve between two dates.
    std::span<const std::uint8_t> curveBetween(std::size_t curve, const CMyOleDateTime &from,
                                               const CMyOleDateTime &to) const;
    bool liesWithin(const CMyOleDateTime &from, const CMyOleDateTime &to) const;

    static constexpr int meanPressureAt = 21;

    const SessionLayout *m_layout;
    bool m_inProgress = false;
    QByteArray m_header; ///< with the mean values as corrected here
    std::uint32_t m_checksum = 0;
    CKestoAutoSettings m_settings;
    std::vector<std::vector<std::uint8_t>> m_curves;
    CEventsTable m_events;
    DURATION_FILTER m_filter = AllMinutes;

private:
    void readTimes();

    std::vector<CMyOleDateTime> m_settingsChanges;
};
