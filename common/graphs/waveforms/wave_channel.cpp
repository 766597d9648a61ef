#include "common/graphs/waveforms/wave_channel.h"

#include "common/foundation/texts/texts.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

namespace
{

using enum CHANNEL_TYPE;

double digits(double value)
{
    if (value == 0)
        return 1;
    return std::round(std::log10(std::abs(value)) + 0.5) + (value < 0 ? 1 : 0);
}

std::vector<SampleRange> zonesOf(const WaveSamples &samples)
{
    std::vector<SampleRange> zones;
    for (int i = 0, end = 0; i < samples.size(); i = end) {
        end = samples.endOfValueAt(i);
        if (samples[i] == noSample || (samples[i] & insideZoneBit) == 0)
            continue;
        if (zones.empty() || zones.back().end != i)
            zones.push_back({i, i});
        zones.back().end = end;
    }
    return zones;
}

std::vector<int> changesOf(const WaveSamples &samples)
{
    std::vector<int> changes;
    for (int i = 0; i < samples.size(); i = samples.endOfValueAt(i)) {
        if (i == 0 || samples[i] != samples[i - 1])
            changes.push_back(i);
    }
    return changes;
}

/// What is rounded to zero has no sign.
QString number(const QString &format, double value)
{
    const QString size = formatText(format, std::abs(value));
    return size == formatText(format, 0.0) ? size : formatText(format, value);
}

} // namespace

CWaveFormChannel::CWaveFormChannel(WaveChannelSpec design)
    : m_design(std::move(design)),
      m_widestLegendValue(digits(m_design.max) > digits(m_design.min) ? m_design.max : m_design.min)
{
    SetImportance(m_design.importance);
}

void CWaveFormChannel::SetImportance(int importance)
{
    m_design.importance = std::clamp(importance, 0, 255);
}

void CWaveFormChannel::SetYAxisRange(double min, double max)
{
    m_design.min = min;
    m_design.max = max;
}

void CWaveFormChannel::SetSecondUnit(const QString &unit, const QString &format, double factor)
{
    m_secondUnit = unit;
    m_secondFormat = format;
    m_secondFactor = factor;
}

bool CWaveFormChannel::hasOwnRow() const
{
    return GetType() != CHANNEL_TWIN && GetType() != CHANNEL_ZONE;
}

bool CWaveFormChannel::isDrawnAsCurve() const
{
    if (GetType() == CHANNEL_EVENT)
        return m_design.min != m_design.max;
    return GetType() == CHANNEL_CURVE || GetType() == CHANNEL_TWIN;
}

bool CWaveFormChannel::isDrawnAsChanges() const
{
    return GetType() == CHANNEL_CHANGE && !m_zoneRows.empty();
}

std::optional<int> CWaveFormChannel::GetTwin() const
{
    return m_zoneRows.empty() ? std::nullopt : std::optional(m_zoneRows.front());
}

void CWaveFormChannel::setSamples(SharedSamples shared)
{
    m_samples = std::move(shared);
    if (GetType() == CHANNEL_ZONE)
        m_zones = zonesOf(samples());
    if (GetType() == CHANNEL_CHANGE)
        m_changes = changesOf(samples());
}

const WaveSamples &CWaveFormChannel::samples() const
{
    static const WaveSamples none{HeldSamples()};
    return m_samples ? *m_samples : none;
}

std::uint32_t CWaveFormChannel::GetAt(int sample) const
{
    if (sample < 0 || sample >= GetDataCount())
        throw std::invalid_argument("waveform channel: no such sample");
    return samples()[sample];
}

QString CWaveFormChannel::legendText(double value) const
{
    if (!std::isfinite(value))
        return "--";
    return m_design.integerLegend ? formatText(m_design.format, std::llround(value))
                                  : number(m_design.format, value);
}

QString CWaveFormChannel::valueText(double value) const
{
    const QString first = legendText(value) + ' ' + m_design.unit;
    if (!HaveChannelSecondUnit())
        return first;
    return first + " (" + number(m_secondFormat, value * m_secondFactor) + ' ' + m_secondUnit + ')';
}

QString CWaveFormChannel::GetMaxYLegendTag() const
{
    return GetType() == CHANNEL_CURVE || GetType() == CHANNEL_TWIN ? legendText(m_widestLegendValue)
                                                                   : QString();
}

QString CWaveFormChannel::GetValueTagAt(SampleRange range) const
{
    range = {std::max(range.first, 0), std::min(range.end, GetDataCount())};
    if (range.count() <= 0)
        return {};
    if (isDrawnAsChanges()) {
        const std::uint32_t last = samples()[range.end - 1];
        return last == noSample ? QString() : legendText(last & changeCodeBits);
    }
    if (GetType() != CHANNEL_EVENT || isDrawnAsCurve())
        return {};
    double sum = 0;
    for (int i = range.first, end = 0; i < range.end; i = end) {
        end = std::min(samples().endOfValueAt(i), range.end);
        sum += samples()[i] == noSample ? 0 : double(samples()[i]) * (end - i);
    }
    return sum == 0 ? QString() : legendText(sum);
}
