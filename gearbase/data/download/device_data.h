#pragma once

#include "common/foundation/patient/analysis_thresholds.h"
#include "common/foundation/patient/device_data_bases.h"
#include "common/foundation/therapy/detection_parameters.h"
#include "common/foundation/therapy/respiratory_event.h"
#include "gearbase/data/download/date_filtered_array.h"
#include "gearbase/data/download/device_settings.h"
#include "gearbase/data/download/device_stack.h"
#include "gearbase/data/download/session.h"
#include "gearbase/data/download/stack_record.h"
#include "gearbase/data/recording/breath_cycle.h"
#include "gearbase/data/recording/scored_nights.h"

#include <QByteArray>
#include <QRect>
#include <QString>

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <tuple>
#include <utility>
#include <vector>

class CChannelSpecManager;
class CKestoOxyReportSrcCalculator;
class ChannelSpec;

/// What was found in the signals of a recording.
struct FoundInSignals {
    std::vector<RespiratoryFlowCycle> m_flowCycles; ///< with their rate
    std::vector<RespiratoryFlowCycle> m_cycles;     ///< of the second breath channel
    std::vector<RespiratoryFlowCycle> m_workCycles, m_thoraxCycles,
        m_abdomenCycles; ///< of the automatic detection
    std::vector<Event> m_events, m_ramps;
    std::vector<Event> m_displaced; ///< automatic ones under a mark by hand: they come back when it goes
    ScoredNights m_scored;          ///< as last read or stored
    std::optional<Event> m_selectedEvent;
    bool m_desaturationsDetected = false; ///< by the patient's threshold, in place of the stored ones
    CMyOleDateTimeSpan m_maskOffDuration;
    std::vector<Event> m_maskOff; ///< whole, also where a zone excludes it
};

/// The signals of a recording and what was found in them: a copy begins without all of it.
struct LoadedRecording : FoundInSignals {
    LoadedRecording();
    LoadedRecording(const LoadedRecording &) : LoadedRecording() {}
    LoadedRecording &operator=(const LoadedRecording &other);
    LoadedRecording &operator=(LoadedRecording &&other) noexcept;
    ~LoadedRecording();

    std::unique_ptr<CChannelSpecManager> m_channels;
    std::vector<Event> m_zones;
    std::shared_ptr<CKestoOxyReportSrcCalculator> m_reportCalculator; ///< reads the data set that made it
    bool m_signalsReady = false;
};

/// Everything downloaded from one device of the auto-CPAP and bilevel families: the raw download, the
/// sessions, dated settings and stacks cut out of it, identity and counters, and the signals and events of a
/// recording. Counts and indices of sessions and settings are those of the period chosen with
/// SetFilterBounds(). Used by one thread at a time.
class CKestoBaseData : public CPPCData, protected LoadedRecording
{
public:
    // Not here: each file that sees a download would compile them anew.
    CKestoBaseData();
    CKestoBaseData(const CKestoBaseData &);
    virtual CKestoBaseData &operator=(const CKestoBaseData &);
    ~CKestoBaseData() override;

    // Identity and counters
    void GetInfosPat(QByteArray &out) const override { out = m_patientBlock; }
    void SetInfosPat(const QByteArray &block) { m_patientBlock = block; }
    void SetRawData(const QByteArray &bytes) override { m_rawData = bytes; }
    int GetRawData(QByteArray &out) const override;
    const QByteArray &rawData() const { return m_rawData; }
    QString GetSerialNumber() const override { return m_serialNumber; }
    void SetSerialNumber(const QString &serialNumber) override { m_serialNumber = serialNumber; }
    DeviceType GetDeviceType() const override { return m_deviceType; }
    QString GetDeviceTypeLabel() const override { return text(DeviceTypeToIDS(m_deviceType)); }
    void SetDeviceType(DeviceType type) override { m_deviceType = type; }
    CMyOleDateTime GetDownloadDateTime() const override { return m_downloadDate; }
    void SetDateTimeDownload(const CMyOleDateTime &date) { m_downloadDate = date; }
    void SetComplianceDuration(const CMyOleDateTimeSpan &duration) override
    {
        m_complianceDuration = duration;
    }
    CMyOleDateTimeSpan GetComplianceDuration() const { return m_complianceDuration; }
    CMyOleDateTime GetDateTime1stCompliance() const { return m_firstCompliance; }
    void SetDateTime1stCompliance(const CMyOleDateTime &date) { m_firstCompliance = date; }
    CMyOleDateTimeSpan GetHourMeterAt1stCompliance() const { return m_hourMeterAtFirst; }
    void SetHourMeterAt1stCompliance(const CMyOleDateTimeSpan &span) { m_hourMeterAtFirst = span; }
    CMyOleDateTimeSpan GetHourMeter() const { return m_hourMeter; }
    void SetHourMeter(const CMyOleDateTimeSpan &span) { m_hourMeter = span; }
    const QString &GetNotes() const { return m_notes; }
    void SetNotes(const QString &notes) { m_notes = notes; }
    unsigned GetTotalSessionsCount() const override { return m_totalSessions; }
    void SetTotalSessionsCount(unsigned count) { m_totalSessions = count; }
    const QString &GetSoftwareVersion() const { return m_softwareVersion; }
    void SetSoftwareVersion(const QString &version) { m_softwareVersion = version; }
    /// The last 7 characters of a version that begins with "VER", else empty.
    QString GetNumSoftwareVersion() const;
    /// Such as 1.0203; negative for a version that does not begin with "VER:", 0 for another form.
    double GetSoftVersionInDoubleFormat() const;
    COMPLIANCE_ORIGIN GetComplianceOrigin() const override { return m_origin; }
    void SetComplianceOrigin(COMPLIANCE_ORIGIN origin) override { m_origin = origin; }

    // Files
    void Serialize(Archive &archive) override;
    /// False before a file has been loaded.
    bool CheckClassVersion() const { return m_readVersion == Archive::classVersion; }
    virtual bool IsSerializeVersionDeprecated() const { return !CheckClassVersion(); }
    /// The folder of the data file.
    void SetSourcePath(const QString &path) override { m_sourcePath = path; }
    const QString &GetSourcePath() const { return m_sourcePath; }
    /// The file with the detection parameters of this recording; empty without a source path.
    QString GetAlgoFileName() const;
    bool IsDocLoaded() const { return m_loaded; }
    void SetDocLoaded(bool loaded) { m_loaded = loaded; }
    bool IsModified() const { return m_modified; }
    void SetModifiedFlag(bool modified) { m_modified = modified; }
    /// Replaces the index by an empty one.
    CSLDataOxyIndex *CreateOxyIndex();

    // Sessions and settings
    int GetSessionCount() const override { return m_sessions.GetViewCount(); }
    int GetSettingsCount() const override { return m_settings.GetViewCount(); }
    CKestoBaseSession *GetSession(int viewIndex) override;
    CKestoBaseSession *GetSession(const CMyOleDateTime &start) const;
    CKestoBaseSettings *GetSettings(int viewIndex) const;
    /// The record of that date; with `acceptEarlier` the one in force then.
    CKestoBaseSettings *GetSettings(const CMyOleDateTime &date, bool acceptEarlier) const;
    int GetNotOKSessionCount() const { return static_cast<int>(m_invalidSessions.size()); }
    CKestoBaseSession *GetNotOKSession(int index) const;
    const DateFilteredArray<CKestoBaseSession> &sessions() const { return m_sessions; }
    const DateFilteredArray<CKestoBaseSettings> &settings() const { return m_settings; }
    /// All sessions that were decoded, also those set aside, the one recorded last first.
    std::vector<const CKestoBaseSession *> recorded() const;
    CMyOleDateTime GetLastSessionNCDate() const override;
    struct Nights {
        CMyOleDateTime first, last;
    };
    /// From the first night to the last one before the download, whatever the period shown: a wrong clock has
    /// dated the others, or somebody has tried the device on. All when that leaves none; nothing without a
    /// session.
    std::optional<Nights> nightsInUse() const;
    /// After the device was set up; only where that date is set.
    CMyOleDateTime firstNight() const;
    /// The last one that was over when the data were read; not set without a download date.
    CMyOleDateTime nightBeforeDownload() const;

    /// A session that the list does not accept goes to the invalid ones; the answers are those of
    /// DateFilteredArray.
    int AddSession(std::unique_ptr<CKestoBaseSession> session);
    int AddInvalidSession(std::unique_ptr<CKestoBaseSession> session);
    int AddSettings(std::unique_ptr<CKestoBaseSettings> settings);
    /// Records read from the device that have no date yet; the newest is added first.
    void AddTempSettings(std::unique_ptr<CKestoBaseSettings> settings);
    void RemoveAllTempSettings();
    /// Gives the undated records the dates at which the sessions report a change, and files them.
    void TimeStampAndRegisterSettings();
    virtual void DestroySettings();
    virtual void DestroySessions();
    /// Forgets everything cut out of the download; the download and the identity stay.
    virtual void ClearParsedData();

    /// Where the sessions lie in a download; addresses and sizes in 16-bit words.
    struct SessionRing {
        std::uint32_t imageAddress, ringAddress, ringSize, newestSession, writePosition, recordWords;
        qsizetype imageOffset; ///< bytes in front of the image
    };
    /// Walks from the newest record back, then adds the sessions in the order in which they were recorded.
    /// Answers how many it decoded, -1 when the ring or the newest record does not lie where it should.
    int ParseSessions(const SessionRing &ring, COMPLIANCE_ORIGIN origin);
    int SortSessionFromDLD() override { return -1; }

    // Periods and merging
    bool IsConcatenable() const override { return true; }
    bool IsFiltrable() const override { return true; }
    /// Adds another download of the same device: 0, or -1 with nothing changed. Merge in the order of
    /// inReadingOrder(): of two sessions that overlap, that of the download added last stays.
    int ConcatenateWith(const CPPCData &other, int index, int count) override;
    void SetFilterBounds(const CMyOleDateTime &from, const CMyOleDateTime &to) override;
    bool GetFilterBounds(CMyOleDateTime &from, CMyOleDateTime &to) const
    {
        return m_sessions.GetFilterBounds(from, to);
    }
    /// Tells the user how many sessions are not shown: others overlap them, or they have no date or sound
    /// data.
    void DisplaySessionOverlapProblem() const;

    // Stacks
    void AddInfoToStack(const CKestoDeviceInfo &entry);
    void AddErrorToStack(const CKestoDeviceError &entry);
    void AddHHErrorToStack(const CKestoDeviceHHError &entry);
    void AddAccessoriesErrorStack(const CDeviceAccessoriesError &entry);
    /// From answers of a device. False when the answer is too short; the entries that fit are added.
    bool SetInfosErrorsFromBuffer(const QByteArray &answer);
    bool SetHHErrorsFromBuffer(const QByteArray &answer);
    bool SetAccessoriesErrorsFromBuffer(const QByteArray &answer);
    /// From the raw download, at an offset in bytes.
    void LoadDeviceInfosStack(qsizetype offset);
    void LoadDeviceErrorsStack(qsizetype offset);
    void LoadDeviceHHErrorsStack(qsizetype offset);
    void LoadDeviceAccessoriesErrorsStack(qsizetype offset);
    int GetInfosStackCount() const { return m_infos.count(); }
    int GetErrorsStackCount() const { return m_errors.count(); }
    int GetHHErrorsStackCount() const { return m_humidifierErrors.count(); }
    int GetAccessoriesErrorsStackCount() const { return m_accessoryErrors.count(); }
    const CKestoDeviceInfo *GetInfoAt(int index) const;
    const CKestoDeviceError *GetErrorAt(int index) const;
    const CKestoDeviceHHError *GetHHErrorAt(int index) const;
    const CDeviceAccessoriesError *GetAccessoriesErrorAt(int index) const;
    /// The dated entries of the stacks as digits, for the data server.
    QByteArray GetInfosStackString() const;
    QByteArray GetErrorsStackString() const;
    QByteArray GetErrorsHHStackString() const;
    QByteArray GetErrorsSDStackString() const;
    void SetDeviceErrorStackCounter(unsigned index, unsigned value);
    void SetHHErrorStackCounter(unsigned index, unsigned value);
    unsigned GetDeviceErrorCounter(unsigned index) const;
    unsigned GetHHErrorCounter(unsigned index) const;
    void CopyStacks(const CKestoBaseData &source);
    void ClearInfoErrorStacks();

    // Signals of a recording
    CChannelSpecManager &GetChannelMgr() { return *m_channels; }
    const CChannelSpecManager &GetChannelMgr() const { return *m_channels; }
    int GetChannelIndex(const QString &code) const;
    bool IsOXYChannelLoaded() const;
    CMyOleDateTime GetStartRecordTime() const;
    CMyOleDateTime GetEndRecordTime() const;
    int GetRecordDuration() const; ///< seconds
    bool NoCORDIXData() const;
    bool HasOximeter() const { return m_hasOximeter; }
    void SetOximeter(bool has) { m_hasOximeter = has; }
    bool IsPVarnDataReady() const { return m_signalsReady; }
    int GetPageMiddle() const { return m_pageMiddle; }
    void SetPageMiddle(int sample) { m_pageMiddle = sample; }

    /// Events out of the marker channels; false, with nothing changed, when one of them is missing.
    virtual bool BuildRespEventFromDeviceDETsignals();
    void BuildRespiratoryRateSignal(int channelIndex);
    void ClassifyAPN();
    bool DESatDetector(bool force, int threshold);
    using Period = std::pair<CMyOleDateTime, CMyOleDateTime>;
    void GetSessionRamps(std::vector<Period> &out) const;
    /// False when the periods at most touch.
    static bool GetPeriodsIntersection(const Period &a, const Period &b, Period &out);
    /// Takes the ramps from the sessions in place of those found in the recording.
    void RampDetector();
    const std::vector<Event> &ramps() const { return m_ramps; }
    /// Finds the "mask disconnected" periods outside the excluded zones.
    void ParseIn01();
    bool isMaskOffAt(float time) const; ///< also where a zone excludes it
    void DoEvtConnectionWithDesat(const AlgoAdvParameters &parameters);
    /// The same by what scored each recording.
    void linkDesaturations();
    virtual void UpdateOxyReport(const AnalyzeParameters &parameters);
    /// Makes the report's calculator and computes its figures.
    virtual void PrepareOxyReport() = 0;
    /// Prepares a loaded recording; once for each loading.
    virtual bool ProcessHDData(const AnalyzeParameters &) { return false; }
    virtual void ExtractRampfromLeak() {}
    virtual int GetEventsCHForHDDisplay() const = 0;
    const std::shared_ptr<CKestoOxyReportSrcCalculator> &reportCalculator() const
    {
        return m_reportCalculator;
    }
    CMyOleDateTimeSpan GetdtsinINFO01() const { return m_maskOffDuration; }
    const std::vector<RespiratoryFlowCycle> &flowCycles() const { return m_flowCycles; }

    // Events
    const std::vector<Event> &GetAllEvents() const { return m_events; }
    /// Those of the automatic analysis that scored all that is open; none when parts had another or none.
    std::optional<AlgoAdvParameters> detection() const;
    /// What each of the open recordings has.
    std::vector<Scoring> scorings() const;
    /// For taking back a change that could not be stored.
    using ScoredEvents = std::tuple<std::vector<Event>, std::vector<Event>, ScoredNights, bool>;
    ScoredEvents scoredEvents() const;
    void restoreEvents(ScoredEvents events);
    /// Whether the recording of that time was made with the channel, which is a place in their common list.
    bool hasChannelAt(float time, int channel) const;
    /// False when it could not be stored.
    bool AddandSaveEvent(const Event &event);
    /// The event drawn in exactly that rectangle becomes the selected one; null when there is none.
    const Event *FindAndSelectEvent(const QRect &rect);
    void SetSelectedEvent(const Event &event);
    const Event *GetSelectedEvent() const { return m_selectedEvent ? &*m_selectedEvent : nullptr; }
    void ClearSelectedEvent() { m_selectedEvent.reset(); }
    /// False when that could not be stored.
    bool DeleteSelectedEvent();
    void DeleteAllEvent(const Event &pattern);
    /// Empty without a source path or a recording.
    QString GetManualEventPathFileName() const;
    /// False when the files could not be written; the user has been told.
    bool SaveEvtsToDisk();
    void ReadEvtsFromDisk();
    /// Takes in what others have stored since. False, and the user has been told, when a file cannot be read.
    bool fetchEvents();
    void ExportVUREvents() const;

    // Excluded zones
    /// replaceIndex: a zone to take away first, or -1. Times in seconds.
    void SaveZI(int replaceIndex, float duration, float start);
    void EraseZI(int index);
    bool GetZIindex(float time, int &index, Event &out) const;
    int GetInvalidZoneCount(double &totalSeconds) const;
    /// One byte a sample, 1 where it is excluded.
    std::vector<std::uint8_t> FillZIBuffer(std::size_t sampleCount, int rate, bool gapAndInvalidOnly,
                                           bool withRamps) const;
    /// The same for all zones and the periods with the mask off.
    std::vector<std::uint8_t> timeNotAnalysed(std::size_t sampleCount, int rate, bool withRamps) const;
    std::vector<Event> GetZIToStore() const;
    const std::vector<Event> &zones() const { return m_zones; }
    void AppendZIList(const std::vector<Event> &zones, bool replace);
    void ProcessZIDesat(bool force, int threshold);
    bool ShowZIDesat(float from, float to, bool show);

protected:
    /// In place of a record of the same date.
    void replaceSettings(std::unique_ptr<CKestoBaseSettings> settings);
    /// Dates at which a settings change took effect, newest first. The flag: the oldest is only a session's
    /// start.
    virtual void GetSettingsDatesArray(std::vector<CMyOleDateTime> &, bool &) const {}
    /// Decodes one record with the curves behind it; `address` becomes that of the session before. Null:
    /// skipped.
    virtual std::unique_ptr<CKestoBaseSession> CreateAndParseSession(int number, const QByteArray &record,
                                                                     int recordWords, std::uint32_t &address,
                                                                     COMPLIANCE_ORIGIN origin) = 0;
    void FilterEventOverLap();
    void removeEvents(const std::function<bool(const Event &)> &condition);
    void addEvents(std::vector<Event> events);
    /// The events by hand that displace others. addMarks() puts them back.
    std::vector<Event> takeMarks();
    void addMarks(std::vector<Event> marks);
    /// The automatic events over which no mark lies any more.
    void returnDisplacedEvents();
    /// All that is open has been analysed.
    void setDetection(const AlgoAdvParameters &parameters);
    /// Everything found in the signals of the one before; the excluded zones stay.
    void forgetRecording();
    void addRamp(float start, float duration, EventOrigin origin);
    ChannelSpec *channel(const QString &code);
    /// The number of the firmware; of that model alone.
    std::optional<int> firmwareOf2700() const;
    /// What events shown on that channel hold.
    std::uint8_t displayChannel(const QString &code) const;

    DeviceType m_deviceType = DeviceType::None;

private:
    void addRecorded(std::vector<std::unique_ptr<CKestoBaseSession>> newestFirst);
    void sortEvents();
    void classifyApnoea(Event &apnoea, std::size_t &next, const std::vector<std::int32_t> &commands,
                        const std::vector<std::int32_t> &mask) const;
    std::size_t recordingAt(float time) const;
    std::span<Event> eventsOf(std::size_t recording);
    void linkEvents(std::span<Event> events, const AlgoAdvParameters *given = nullptr);
    bool accompaniesOthers(const Event &event) const;
    void displaceEvents();
    void takeStoredEvents();
    QString nightFilesPrefix() const;
    void ZICleaning();

    COMPLIANCE_ORIGIN m_origin = COMPLIANCE_ORIGIN::None;
    QString m_sourcePath;
    std::int32_t m_readVersion = 0;
    bool m_loaded = false, m_modified = false, m_hasOximeter = false;
    int m_pageMiddle = 0;
    int m_lastDesaturationThreshold = -1, m_lastZoneThreshold = -1;
    CMyOleDateTime m_downloadDate;
    QString m_serialNumber, m_notes, m_softwareVersion;
    DateFilteredArray<CKestoBaseSettings> m_settings;
    DateFilteredArray<CKestoBaseSession> m_sessions{CMyOleDateTimeSpan::fromSeconds(1)};
    CMyOleDateTime m_lastStart; ///< of the session recorded last, apart from naps that were set aside
    RecordList<CKestoBaseSession> m_invalidSessions;
    RecordList<CKestoBaseSettings> m_undatedSettings;
    CMyOleDateTimeSpan m_complianceDuration, m_hourMeterAtFirst, m_hourMeter;
    CMyOleDateTime m_firstCompliance;
    unsigned m_totalSessions = 0;
    QByteArray m_patientBlock, m_rawData;
    DeviceStack<CKestoDeviceInfo> m_infos;
    DeviceStack<CKestoDeviceError> m_errors;
    DeviceStack<CKestoDeviceHHError> m_humidifierErrors;
    DeviceStack<CDeviceAccessoriesError> m_accessoryErrors;
    std::vector<unsigned> m_deviceErrorCounters, m_humidifierErrorCounters;
};
