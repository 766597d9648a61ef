#include "common/graphs/waveforms/wave_graph.h"

#include <algorithm>
#include <stdexcept>

void CWaveFormGraph::checkRow(int row) const
{
    if (row < 0 || row >= GetChannelCount())
        throw std::out_of_range("waveform graph: no such row");
}

void CWaveFormGraph::AddChannel(const WaveChannelSpec &design)
{
    ClearData();
    m_channels.emplace_back(design);
}

void CWaveFormGraph::AddPropagationZone(int row, int zoneRow)
{
    checkRow(zoneRow);
    GetChannel(row).AddPropagationZone(zoneRow);
}

void CWaveFormGraph::SetTwin(int row, int twinRow)
{
    checkRow(twinRow);
    GetChannel(row).SetTwin(twinRow);
}

std::optional<int> CWaveFormGraph::rowShowing(int row) const
{
    // A twin may have a twin; more steps than channels go round in a circle.
    for (int step = 0; step < GetChannelCount() && row >= 0 && row < GetChannelCount(); ++step) {
        const CWaveFormChannel &channel = m_channels[row];
        if (channel.GetImportance() == 0 || channel.GetType() == CHANNEL_TYPE::CHANNEL_ZONE)
            break;
        if (channel.hasOwnRow())
            return row;
        row = channel.GetTwin().value_or(-1);
    }
    return std::nullopt;
}

bool CWaveFormGraph::FillData(WaveTimes times, std::vector<SharedSamples> samples)
{
    ClearData();
    const auto fits = [&times](const SharedSamples &array) { return array && array->size() == times.size(); };
    if (samples.size() > m_channels.size() || !std::ranges::all_of(samples, fits))
        return true;
    m_times = std::move(times);
    for (std::size_t row = 0; row < samples.size(); ++row)
        m_channels[row].setSamples(std::move(samples[row]));
    m_displayed = m_times.size();
    m_cursor = m_times.size() / 2;
    return false;
}

void CWaveFormGraph::ClearData()
{
    m_times = {};
    for (CWaveFormChannel &channel : m_channels)
        channel.setSamples(nullptr);
    m_start = m_displayed = m_cursor = 0;
}

void CWaveFormGraph::AddBloc(const CMilliSecDateTime &time, const std::vector<std::uint32_t> &values,
                             bool enabled)
{
    if (!values.empty())
        checkRow(static_cast<int>(values.size()) - 1);
    m_times.append(time, 0, 1, enabled);
    for (std::size_t row = 0; row < m_channels.size(); ++row) {
        const WaveSamples &before = m_channels[row].samples();
        std::vector<std::uint32_t> all(m_times.size(), noSample);
        for (int i = 0; i < before.size(); ++i)
            all[i] = before[i];
        if (row < values.size())
            all.back() = values[row];
        m_channels[row].setSamples(std::make_shared<WaveSamples>(std::move(all)));
    }
    m_cursor = m_times.size() / 2;
}

int CWaveFormGraph::GetPosInDtArray(const CMilliSecDateTime &time) const
{
    const WaveTimes::Instant instant = WaveTimes::instant(time);
    const std::optional<int> nearest = m_times.nearest(instant);
    if (!nearest)
        return 0;
    return m_times.instantAt(*nearest) == instant ? *nearest : -1;
}

void CWaveFormGraph::SetStartOfDisplayDC(int sample)
{
    m_start = std::clamp(sample, 0, m_times.size());
}

void CWaveFormGraph::SetDiplayedPointCountDC(int count, bool keepStart)
{
    count = std::clamp(count, 0, m_times.size());
    if (!keepStart)
        m_start = std::min(m_start, m_times.size() - count);
    m_displayed = std::min(count, m_times.size() - m_start);
}

SampleRange CWaveFormGraph::existing(int first, int count) const
{
    const int from = std::clamp(first, 0, m_times.size());
    return {from,
            static_cast<int>(std::clamp<std::int64_t>(std::int64_t{first} + count, from, m_times.size()))};
}

void CWaveFormGraph::SetSelectionInDtArray(int first, int count)
{
    m_selectionStart = first;
    m_selectionCount = count;
}

void CWaveFormGraph::SetPDFPointsToDisplay(int first, int count)
{
    m_firstPrinted = first;
    m_printedCount = count;
}

SampleRange CWaveFormGraph::printedSamples() const
{
    return existing(std::max(m_firstPrinted, 0), m_printedCount < 0 ? m_times.size() : m_printedCount);
}
