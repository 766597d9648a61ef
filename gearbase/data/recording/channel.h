#pragma once

#include "common/foundation/files/shared_names.h"

#include <QPoint>
#include <QRgb>
#include <QString>

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <utility>
#include <vector>

/// How a channel's samples are scaled and written. Recordings may name other numbers from 0 to 32.
enum ChannelType : std::int32_t {
    PositionType = 1,
    EffortType = 2,
    VolumeType = 6,
    MarkerType = 10,
    PressureType = 11,
    FlowType = 12,
    WaveType = 13,
    SaturationType = 16,
    HeartRateType = 17,
    OffsetType = 20, ///< samples count from the minimum, unscaled
    DetectionType = 21,
    CommandType = 22,
    RateType = 23,
    ShareType = 24,
    LeakType = 25
};

/// One signal of a recording: its samples, their physical range, and how it is named and drawn.
/// A sample of -1 is missing.
class ChannelSpec
{
public:
    using Samples = std::vector<std::int32_t>;

    /// A rectangle whose right and bottom edges belong to the drawing.
    struct Area {
        int left = 1, top = 1, right = 1, bottom = 1;
    };
    /// Marked stretches, in seconds from the start of the recording.
    struct MarkerTable {
        std::vector<float> starts, durations;
    };
    struct Sum {
        std::int64_t sum = 0;
        int count = 0;
    };

    ChannelSpec() = default;
    /// Without samples. A rate below 1 becomes 1; "SPO" always ends at 100.
    ChannelSpec(const QString &code, int minimum, int maximum, int rate, int bits, int order, int type,
                float gain = 1, float offset = 0);

    std::int32_t minimum = 0; ///< physical value of a raw 0
    std::int32_t maximum = 0; ///< physical value of full scale
    std::int32_t bits = 0;    ///< 8, 12 or 16
    std::int32_t order = 0;   ///< its number in the recording, or its place in the default map
    std::int32_t type = 0;    ///< ChannelType
    float gain = 1;
    float offset = 0; ///< percent of half the raw range
    bool visible = false;
    bool inProfile = false; ///< shown in the view of the whole night
    QString sourceName;     ///< "Chan" and the number in the recording
    /// First and end sample of each recording that was made without this channel.
    std::vector<std::pair<std::size_t, std::size_t>> absences;

    int rate() const { return m_rate; } ///< samples per second
    std::size_t sampleCount() const { return m_signal.size(); }

    // Samples
    /// Makes room for `count` samples; new ones are 0.
    void BuildDataSignal(std::size_t count) { m_signal.resize(count); }
    Samples &GetDataSignal() { return m_signal; }
    const Samples &GetDataSignal() const { return m_signal; }
    /// The first sample for an index beyond the end.
    int GetDataSignalValue(std::size_t index) const { return m_signal[index < m_signal.size() ? index : 0]; }
    void SetDataSignalValue(std::size_t index, int value) { m_signal[index] = value; }
    void ClearDataSignal() { m_signal = {}; }
    bool IsDataSignalEmpty() const { return m_signal.empty(); }
    bool IsAMissingBlocks(std::size_t index) const
    {
        return index < m_signal.size() && m_signal[index] == -1;
    }
    /// Takes over the samples of a channel of the same length.
    void CopyChannelVisuBuffer(const ChannelSpec &other);

    // Results of analyses, one value a sample. Build one only where it is needed: a night has millions.
    void BuildResultBuffer() { m_results[0].assign(m_signal.size(), 0); }
    void BuildResult2Buffer() { m_results[1].assign(m_signal.size(), 0); }
    void BuildResult3Buffer() { m_results[2].assign(m_signal.size(), 0); }
    Samples &GetDataResult() { return m_results[0]; }
    Samples &GetDataResult2() { return m_results[1]; }
    Samples &GetDataResult3() { return m_results[2]; }
    const Samples &GetDataResult() const { return m_results[0]; }
    const Samples &GetDataResult2() const { return m_results[1]; }
    const Samples &GetDataResult3() const { return m_results[2]; }
    void ClearResultBuffer() { m_results[0] = {}; }
    void ClearResult2Buffer() { m_results[1] = {}; }
    void ClearResult3Buffer() { m_results[2] = {}; }
    bool IsDataResultEmpty() const { return m_results[0].empty(); }
    void CopyVisuToResult() { m_results[0] = m_signal; }
    /// Forgets samples, results and everything computed from them.
    void Clear();

    // Identity and appearance
    const QString &GetName() const { return m_code; } ///< the channel code, such as "FLW"
    bool NameIsEmpty() const { return m_code.isEmpty(); }
    const QString &GetUnit() const { return m_unit; }
    const QString &GetDisplayName() const { return m_displayName; }
    void SetDisplayName(const QString &name) { m_displayName = name; }
    QString GetDisplayNameAndUnit() const;
    QRgb GetColor() const { return m_color; }
    /// `noFixedColor` leaves the channel its own.
    void UpdateColor(QRgb color);
    static constexpr QRgb noFixedColor = 0xFF010101;
    void SetAutoGain() { m_autoGain = true; }
    void ClearAutoGain() { m_autoGain = false; }
    bool GetAutoGain() const { return m_autoGain; }
    void SetPadding(int all) { m_padding = {all, all, all, all}; }
    void SetPadding(int a, int b, int bottom, int d) { m_padding = {a, b, bottom, d}; }
    int GetPaddingB() const { return m_padding[2]; }

    /// Code, name, unit and colour of a known channel; another code is its own name. Case matters.
    void LoadChannelString(const QString &code);
    /// Names the channel made of one bit of "Y17".
    void SetBilevelY17DisplayName(unsigned bit);
    void SetDevEvtChannelName() { m_code = GetDevEvtCH_Name(); }

    bool IsCH_SNG() const { return is(GetSNGCH_Name()); }
    bool IsCH_POS() const { return is(GetPositionCH_Name()); }
    bool IsCH_SPO() const { return is(GetSPOCH_Name()); }
    bool IsCH_ABD() const { return is(GetABDCH_Name()); }
    bool IsCH_THO() const { return is(GetTHOCH_Name()); }
    bool IsCH_DET() const { return is(GetDETCh_Name()); }
    bool IsCH_FLOW() const { return is(GetFlowCH_Name()); }
    bool IsCH_PRE() const { return is(GetPressureCH_Name()); }
    bool IsCH_R_R() const { return is(GetR_RCH_Name()); }
    bool IsCH_DevEvt() const { return is(GetDevEvtCH_Name()); }
    bool IsLeakChannel() const { return is(GetLeakCH_Name()); }

    static constexpr QLatin1StringView GetSPOCH_Name() { return "SPO"_L1; }
    static constexpr QLatin1StringView GetPulseCH_Name() { return "PLS"_L1; }
    static constexpr QLatin1StringView GetSNGCH_Name() { return "SNG"_L1; }
    static constexpr QLatin1StringView GetFlowCH_Name() { return "FLW"_L1; }
    static constexpr QLatin1StringView GetDevEvtCH_Name() { return "W00"_L1; }
    static constexpr QLatin1StringView GetPressureCH_Name() { return "PRE"_L1; }
    static constexpr QLatin1StringView GetLeakCH_Name() { return "LK"_L1; }
    static constexpr QLatin1StringView GetTHOCH_Name() { return "THO"_L1; }
    static constexpr QLatin1StringView GetABDCH_Name() { return "ABD"_L1; }
    static constexpr QLatin1StringView GetPositionCH_Name() { return "POS"_L1; }
    static constexpr QLatin1StringView GetHeartCH_Name() { return "HRT"_L1; }
    static constexpr QLatin1StringView GetArteFactSPOCH_Name() { return "STS"_L1; }
    static constexpr QLatin1StringView GetNSDCH_Name() { return "NSD"_L1; }
    static constexpr QLatin1StringView GetCommandCH_Name() { return "Y17"_L1; }
    static constexpr QLatin1StringView GetIndicatorsBilCH_Name() { return "Y17"_L1; }
    static constexpr QLatin1StringView GetDETCh_Name() { return "DET"_L1; }
    static constexpr QLatin1StringView GetVTICH_Name() { return "VTI"_L1; }
    static constexpr QLatin1StringView GetR_RCH_Name() { return "R_R"_L1; }
    static constexpr QLatin1StringView GetRQPCH_Name() { return "RQP"_L1; }
    static constexpr QLatin1StringView GetMSKDiscCH_Name() { return "MSK"_L1; }
    static constexpr QLatin1StringView GetHFreqCH_Name() { return "HFR"_L1; }
    static constexpr QLatin1StringView GetRMPCH_Name() { return "RMP"_L1; }
    static constexpr QLatin1StringView GetSPontCycCH_Name() { return "S_F"_L1; }

    /// The channels that a recorder writes, in their canonical order: shapes without names and samples.
    static const std::map<int, ChannelSpec> &DefaultChannelMap();
    /// Key of a code in that map, whatever its case, or -1.
    static int GetChanneldefaultProps(const QString &code);

    // Drawing. The program's own views draw with SignalDrawing, and ask only for DisplayMinMax() here.
    /// Scales for a drawing area, a window in seconds and the physical bounds of the view.
    void SetDisplayCoeff(const Area &area, int start, int length, int low, int high);
    /// Where sample `index` with the raw value `value` is drawn.
    QPoint GetCurrentPoint(int value, std::size_t index) const;
    /// A drawn point back into sample index and sample.
    QPoint ConvertScreentoData(const QPoint &point) const;
    /// The samples of the page of one second that begins `offset` seconds after `start`; the end is behind
    /// it.
    std::pair<std::int64_t, std::int64_t> ConvertStartEndPage(int start, int offset) const;
    /// The whole curve for fast drawing: x from 0 to 3600, y from 0 (high) to 2048 (low). The window lasts
    /// `seconds` from the start of the recording.
    void SetCondensedCurveData(int seconds, int low, int high);
    const std::vector<QPoint> &condensedCurve() const { return m_condensed; }
    void ClearCondensedCurveBuffer() { m_condensed = {}; }
    /// Whether a view shows the range of values beside the curve.
    bool DisplayMinMax() const;

    // Values; times in seconds from the start of the recording. The last sample is never used.
    float GetRealValue(int raw) const;
    QString GetFmtValue(int value) const;
    QString GetFmtValueAndUnit(int value) const { return GetFmtValue(value) + m_unit; }
    /// The value of the sample at point.x(), as ConvertScreentoData() gives it.
    QString ConvertPointValueToString(const QPoint &point) const;
    int GetValueAtTime(float time) const;
    int GetMinValue(float time, float duration) const;
    Sum GetSigma(float time, float duration) const;
    int GetPressureValueAt(float time) const; ///< -1 unless the code is "CPA"
    int GetPosition(float time) const;        ///< position code, 7 unknown
    static QString GetBatteryString(int level);
    /// Splits the samples of "POS" into the position and, in the first result buffer, the battery level.
    void ParsePOSITION_BATT();

    // Marked stretches, from one mark a sample. Each table belongs to one code; another one is refused.
    void SetMVEDefault(const std::vector<int> &marks, int rate);
    void SetMVODefault(const std::vector<int> &marks, int rate);
    void SetHRTArtefact(const std::vector<int> &marks, int rate);
    const MarkerTable &mveTable() const { return m_mve; }
    const MarkerTable &heartArtefacts() const { return m_heartArtefacts; }

private:
    bool is(QLatin1StringView code) const { return m_code.compare(code, Qt::CaseInsensitive) == 0; }
    bool mapsBounds() const;
    std::pair<double, double> rawBounds(int low, int high, double fullScale) const;
    void scaleHeight(double lowest, double highest);
    void scaleToWindow(std::int64_t from, std::int64_t to);
    double fullScale() const;
    std::int64_t indexAt(float time) const;
    std::optional<int> sampleAt(float time) const;
    bool mayMark(QLatin1StringView code) const;

    std::int32_t m_rate = 1;
    Samples m_signal;
    std::array<Samples, 3> m_results;
    QString m_code, m_unit, m_displayName;
    QRgb m_color = 0xFF000000;
    bool m_autoGain = false;
    bool m_isPercent = false; ///< full scale is 100
    std::array<int, 4> m_padding{};
    Area m_area;
    double m_xScale = 0, m_xOffset = 0, m_yScale = 0, m_yOffset = 0;
    std::vector<QPoint> m_condensed;
    MarkerTable m_mve, m_mvo, m_heartArtefacts;
};
