#pragma once

#include "gearbase/data/download/device_data.h"
#include "gearbase/data/download/download_header.h"
#include "gearbase/data/download/flow_buffer.h"
#include "plugin/device/download/accessory_record.h"
#include "plugin/device/settings/settings_record.h"

#include <QByteArray>
#include <QString>

#include <functional>
#include <memory>
#include <optional>
#include <vector>

struct EVENT_DATA;

/// Everything that one download of an auto-CPAP or bilevel device produced, with the settings in force, the
/// flow recordings and what the device said of its accessories.
class CKestoAutoData : public CKestoBaseData
{
public:
    CKestoAutoData();
    CKestoAutoData(const CKestoAutoData &);
    CKestoAutoData &operator=(const CKestoAutoData &);
    ~CKestoAutoData() override;
    CKestoAutoData &operator=(const CKestoBaseData &other) override;

    /// Stores the type here and in both settings records, which keep their values.
    void SetDeviceType(DeviceType type) override;
    void Serialize(Archive &archive) override;

    /// Cuts the raw download into sessions, settings, stacks and texts. Answers the number of sessions,
    /// 0 when none was valid, -1 for a missing, foreign or damaged download. Shows nothing: workers call it.
    /// Needs the download's date: it dates the current settings, unless a card's last session does.
    int SortSessionFromDLD() override;
    int ConcatenateWith(const CPPCData &other, int index, int count) override;
    void ClearParsedData() override;

    CPPCSettings *GetCurrentSettings() override { return &m_device.currentSettings; }
    CKestoAutoSettings &currentSettings() { return m_device.currentSettings; }
    const CKestoAutoSettings &currentSettings() const { return m_device.currentSettings; }
    CKestoAutoSettings &defaultSettings() { return m_device.defaultSettings; }
    const CKestoAutoSettings &defaultSettings() const { return m_device.defaultSettings; }
    int GetApparentSettingsCount() const override;
    const QString &GetInventoryNumber() const { return m_device.inventoryNumber; }
    void SetInventoryNumber(const QString &number) { m_device.inventoryNumber = number; }
    /// Pressure bounds of the auto mode in force at that date; false for other modes and models.
    bool GetSettingsMinMaxPressure(const CMyOleDateTime &date, unsigned &minimum, unsigned &maximum,
                                   bool acceptEarlier) const;

    // Flow recordings
    const CKestoFlowHRInterpreter &GetFlowHR() const { return m_flow.GetFlowHR(); }
    bool RunFlowHRInterpreter() { return m_flow.RunFlowHRInterpreter(); }
    bool RunFlowHRInterpreter(int &first, int &last) { return m_flow.RunFlowHRInterpreter(first, last); }
    void DestroyFlowHRRAW() { m_flow.Reset(); }
    /// Start of the newest flow recording of each merged download.
    const std::vector<CMyOleDateTime> &GetLastFlowHR() const { return m_lastFlowDates; }
    /// From a place in GetLastFlowHR() to the number for RunFlowHRInterpreter(): an area may have no date.
    int flowAreaOfDate(int index) const { return m_flowAreasOfDates.at(static_cast<std::size_t>(index)); }

    /// Pressure in tenths of cmH2O to its class: 0 up to 3 cmH2O, 18 from 21 on.
    static int GetTabPressureIndex(float pressure);
    /// 16-bit words that the curves of the running session take; 0 for a block that is too short. It begins
    /// with the mark of the session.
    unsigned GetSizeofSessionCurvesBuffer(const QByteArray &currentSessionBlock) const;
    int GetEventsCHForHDDisplay() const override { return isBilevel(GetDeviceType()) ? 2 : 4; }

    // What the device says of its use and its accessory
    void SetComplianceStatistics(const QByteArray &answer) { m_statistics = answer; }
    void parseComplianceStatistics(std::vector<QString> &lines) const;
    void SetAccessoryData(const QByteArray &answer);
    const AccessoryConfig &GetAccessoryCFG() const { return m_accessory; }
    AccessoryConfig &GetAccessoryCFG() { return m_accessory; }
    AccessoryConfig::Type GetAccessoryType() const { return m_accessory.type; }
    const QString &GetAccessoryString() const { return m_accessory.name; }
    bool isAccessoryCompatible() const;

    void ASCIIExport(QString &out) const override;

    // Recordings: preparation of the signals
    bool ProcessHDData(const AnalyzeParameters &parameters) override;
    void ExtractRampfromLeak() override;
    bool BuildDetectionsSignals();
    bool ParseCommands(const ChannelSpec &commands);
    bool BuildBilevelIndicators();
    void ProcessResidualLeak();
    void Invert_THO_ABD();
    void ParsePosition();
    void SortEventOnPosition();
    void PrepareOxyReport() override;
    double ProcessSpontaneaousCycles() const; ///< share of spontaneous breaths; -1 without a breath
    void BuildRespiratoryRateFromFlowSignal(const AlgoAdvParameters &parameters);
    /// Makes the report calculator of the device families; set once by whoever has it.
    using CalculatorFactory = std::function<std::shared_ptr<CKestoOxyReportSrcCalculator>(CKestoAutoData &)>;
    static void setCalculatorFactory(CalculatorFactory factory);

    // Recordings: automatic detection
    /// False, and nothing changes, when the signals are not ready, or when breaths that it needs are lost,
    /// which it tells. False, too, when its events could not be stored.
    bool DoAutoAnalysis(const AlgoAdvParameters &parameters);
    /// The longest hole in the flow or the device's marks of the breaths; once it is excluded, there may be
    /// another. None while each recording lacks a minute of its analysed time at most.
    std::optional<Period> lostBreaths() const;
    void RUNIFLDetector(const AlgoAdvParameters &parameters);
    /// Writes how the latest analysis told obstructive from central apnoeas.
    bool SaveDebugdata(const QString &suffix) const;

protected:
    void GetSettingsDatesArray(std::vector<CMyOleDateTime> &dates, bool &oldestIsSessionStart) const override;
    std::unique_ptr<CKestoBaseSession> CreateAndParseSession(int number, const QByteArray &record,
                                                             int recordWords, std::uint32_t &address,
                                                             COMPLIANCE_ORIGIN origin) override;

private:
    QByteArray settingsEntry(const DownloadHeader &header, int age) const;
    void ParseLastSettingsBuf(const DownloadHeader &header);
    /// Corrects the dated settings by what the accepted sessions say of theirs.
    void followSessions();
    void takeFlowArea(const DownloadHeader &header);
    void takeSettingsOfNewestSession(const DownloadHeader &header);
    void restoreMaskLeak();
    void takeTextsAndStacks(const DownloadHeader &header);
    /// The low bytes of `count` words from a device address on; shorter where the image ends.
    QByteArray lowBytes(const DownloadHeader &header, std::int64_t address, int count) const;

    void BreathCycleOnFlow(const AlgoAdvParameters &parameters);
    void THO_ABDDetector(const AlgoAdvParameters &parameters);
    void FlowAPNDetector(const AlgoAdvParameters &parameters);
    void FlowHYPDetector(const AlgoAdvParameters &parameters);
    void ClassifyAPNvsTHO_ABD();
    void ClassifyHYPvsRFL_LID_THO_ABD();
    /// Whether a belt shows breathing during the event; `next` is the cycle at which to go on searching.
    bool SearchCycleDuringEventOnTHO_ABD(const std::vector<RespiratoryFlowCycle> &cycles, const Event &event,
                                         std::size_t &next);
    void addDetected(const EVENT_DATA &found, EventClass eventClass, EventSubClass subClass);

    /// What the device held when it was read: merged downloads have it from the latest.
    struct DeviceState {
        QString inventoryNumber;
        CKestoAutoSettings currentSettings, defaultSettings;
    };

    DeviceState m_device;
    CKestoDataFlowHR m_flow;
    QByteArray m_statistics;
    AccessoryConfig m_accessory;
    std::vector<CMyOleDateTime> m_lastFlowDates;
    std::vector<int> m_flowAreasOfDates;
    std::vector<QString> m_classificationLog;
};
