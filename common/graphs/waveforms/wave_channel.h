#pragma once

#include "common/graphs/canvas/color.h"
#include "common/graphs/waveforms/wave_samples.h"

#include <QString>

enum class CHANNEL_TYPE {
    CHANNEL_CURVE,
    CHANNEL_EVENT,  ///< a mark where the sample is not 0; with a Y range a curve among the events
    CHANNEL_CHANGE, ///< a mark across its propagation zones where the code changes; without zones events
    CHANNEL_TWIN,   ///< a curve in the row of another channel
    CHANNEL_ZONE    ///< shades its propagation zones
};

/// Bits of the samples of zone and change channels.
inline constexpr std::uint32_t insideZoneBit = 0x80;
inline constexpr std::uint32_t changeCodeBits = 0xFFFF;
inline constexpr std::uint32_t emphasisedChangeBit = 0x10000;

struct WaveChannelSpec {
    int importance; ///< its share of the height; 0 hides it
    QString name;
    CHANNEL_TYPE type;
    CColor color;
    QString unit, format;
    bool integerLegend;
    double min, max, step;
    double offset, scale; ///< value = sample x scale + offset
    bool nameOnTop;
    std::vector<QString> pictures = {}; ///< icons in place of the numbers of the legend, lowest first

    bool operator==(const WaveChannelSpec &) const = default;
};

/// The samples from `first` to before `end`.
struct SampleRange {
    int first = 0, end = 0;

    int count() const { return end - first; }
    bool operator==(const SampleRange &) const = default;
};

/// One signal of a waveform graph: its samples, how they are scaled and labelled, and the rows it acts on.
/// Rows are indexes into the channels of the same graph.
class CWaveFormChannel
{
public:
    explicit CWaveFormChannel(WaveChannelSpec design);

    const WaveChannelSpec &design() const { return m_design; }
    const QString &GetName() const { return m_design.name; }
    CHANNEL_TYPE GetType() const { return m_design.type; }
    int GetImportance() const { return m_design.importance; }
    void SetImportance(int importance);
    /// The legend keeps its width.
    void SetYAxisRange(double min, double max);
    void SetSecondUnit(const QString &unit, const QString &format, double factor);
    bool HaveChannelSecondUnit() const { return !m_secondUnit.isEmpty(); }

    /// Twins and zones have none.
    bool hasOwnRow() const;
    bool isDrawnAsCurve() const;
    bool isDrawnAsChanges() const;

    void AddPropagationZone(int row) { m_zoneRows.push_back(row); }
    void ClearPropagationZone() { m_zoneRows.clear(); }
    const std::vector<int> &propagationZones() const { return m_zoneRows; }
    /// The twin is the first and only propagation zone.
    void SetTwin(int row) { m_zoneRows = {row}; }
    std::optional<int> GetTwin() const;

    /// Null empties the channel.
    void setSamples(SharedSamples samples);
    const WaveSamples &samples() const;
    int GetDataCount() const { return samples().size(); }
    /// Throws std::invalid_argument for a sample that does not exist.
    std::uint32_t GetAt(int sample) const;
    /// Of a zone channel: what it shades, ascending.
    const std::vector<SampleRange> &zones() const { return m_zones; }
    /// Of a change channel: its first sample and all that differ from the one before, ascending.
    const std::vector<int> &changes() const { return m_changes; }

    double valueOf(std::uint32_t sample) const { return sample * m_design.scale + m_design.offset; }
    /// A number of the Y legend.
    QString legendText(double value) const;
    /// A value with its unit, and again in the second unit.
    QString valueText(double value) const;
    double widestLegendValue() const { return m_widestLegendValue; }
    /// Empty for all but curves and twins.
    QString GetMaxYLegendTag() const;
    /// The number of events in these samples, or the last code of changes; empty where there is neither.
    QString GetValueTagAt(SampleRange range) const;

    bool operator==(const CWaveFormChannel &) const = default;

private:
    WaveChannelSpec m_design;
    double m_widestLegendValue;
    QString m_secondUnit, m_secondFormat;
    double m_secondFactor = 1;
    std::vector<int> m_zoneRows;

    SharedSamples m_samples;
    std::vector<SampleRange> m_zones;
    std::vector<int> m_changes;
};
