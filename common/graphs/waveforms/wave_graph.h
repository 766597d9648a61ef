#pragma once

#include "common/graphs/waveforms/wave_channel.h"
#include "common/graphs/waveforms/wave_times.h"

class CPDFDocument;

/// Signals over common time stamps, with the window on show, a cursor and a selection. A plain value:
/// wave_layout.h places it, wave_drawing.h draws it. A row that does not exist throws std::out_of_range.
class CWaveFormGraph
{
public:
    /// Empties all samples: channels come before the data.
    void AddChannel(const WaveChannelSpec &design);
    int GetChannelCount() const { return static_cast<int>(m_channels.size()); }
    CWaveFormChannel &GetChannel(int row) { return m_channels.at(row); }
    const CWaveFormChannel &GetChannel(int row) const { return m_channels.at(row); }
    const std::vector<CWaveFormChannel> &channels() const { return m_channels; }
    /// The marks or the shade of `row` are drawn across `zoneRow`.
    void AddPropagationZone(int row, int zoneRow);
    void ClearPropagationZone(int row) { GetChannel(row).ClearPropagationZone(); }
    void SetTwin(int row, int twinRow);
    /// The row in which a channel is seen: its own or its twin's. Nothing for zones and what is hidden.
    std::optional<int> rowShowing(int row) const;

    /// One array for each channel, in their order; further channels stay empty. All samples are shown, with
    /// the cursor in the middle. True: REFUSED, since the arrays do not fit, and the graph is empty.
    bool FillData(WaveTimes times, std::vector<SharedSamples> samples);
    void ClearData();
    /// Appends one sample by copying all: for a few only. Channels without a value get a missing one.
    void AddBloc(const CMilliSecDateTime &time, const std::vector<std::uint32_t> &values, bool enabled);

    const WaveTimes &times() const { return m_times; }
    int GetTotalValueCount() const { return m_times.size(); }
    /// These three throw std::invalid_argument for a sample that does not exist.
    CMilliSecDateTime GetMilliSecTimeAt(int sample) const { return m_times.at(sample); }
    CMyOleDateTime GetTimeAt(int sample) const { return m_times.at(sample).GetDt(); }
    bool IsDateEnabled(int sample) const { return m_times.isEnabled(sample) || !m_disableMask; }
    /// -1 when no sample has this stamp; 0 without samples.
    int GetPosInDtArray(const CMilliSecDateTime &time) const;

    void SetStartOfDisplayDC(int sample);
    int GetStartOfDisplayDC() const { return m_start; }
    /// A window that reaches beyond the samples is cut, or without `keepStart` first moved back.
    void SetDiplayedPointCountDC(int count, bool keepStart);
    int GetDisplayedPointCountDC() const { return m_displayed; }
    /// The window, as far as its samples exist.
    SampleRange shownSamples() const { return existing(m_start, m_displayed); }
    SampleRange existing(int first, int count) const;

    void SetCursorPosInDtArray(int sample) { m_cursor = sample; }
    int GetCursorPosInDtArray() const { return m_cursor; }
    void SetSelectionInDtArray(int first, int count);
    int GetSelectionStartPosInDtArray() const { return m_selectionStart; }
    int GetSelectionCountInDtArray() const { return m_selectionCount; }

    /// Hatches the samples that are not enabled.
    void SetDisableMask(bool on) { m_disableMask = on; }
    bool IsDisableMaskON() const { return m_disableMask; }
    /// On the screen: no legend at all; no time legend.
    void SetDrawWithoutLegend(bool without) { m_withoutLegend = m_withoutTimeLegend = without; }
    bool IsDrawWithoutLegend() const { return m_withoutLegend; }
    void SetDrawWithoutLegendX(bool without) { m_withoutTimeLegend = without; }
    bool IsDrawWithoutLegendX() const { return m_withoutTimeLegend; }
    /// Time marks count minutes and seconds in place of hours and minutes.
    void SetAbsGradEachMinute() { m_marksEachMinute = true; }
    bool marksEachMinute() const { return m_marksEachMinute; }

    /// The samples across a page; a shorter page keeps that scale.
    void SetPDFMaxPageSize(int samples) { m_samplesPerPage = samples; }
    int GetPDFMaxPageSize() const { return m_samplesPerPage; }
    /// Negative: from the first sample; up to the last.
    void SetPDFPointsToDisplay(int first, int count);
    SampleRange printedSamples() const;
    void SetPDFTitle(const QString &title) { m_pdfTitle = title; }
    const QString &pdfTitle() const { return m_pdfTitle; }

    /// Whole pages of the current size, the first on the current one if that is blank; y ends at the bottom
    /// margin. Without samples nothing is printed. Less than one sample a page means one page.
    void ExportPDF(CPDFDocument &document, double &y, int samplesPerPage);
    void ExportPDF(CPDFDocument &document, double &y, const std::vector<int> &pageLengths);
    /// Over the whole current page: the window on show, or these samples.
    void DrawWaveFormPartPDF(CPDFDocument &document);
    void DrawWaveFormPartPDF(CPDFDocument &document, int first, int count) const;

    bool operator==(const CWaveFormGraph &) const = default;

private:
    void checkRow(int row) const;

    std::vector<CWaveFormChannel> m_channels;
    WaveTimes m_times;
    int m_start = 0, m_displayed = 0, m_cursor = 0;
    int m_selectionStart = 0, m_selectionCount = 0;
    bool m_disableMask = false, m_withoutLegend = false, m_withoutTimeLegend = false,
         m_marksEachMinute = false;

    int m_samplesPerPage = 0, m_firstPrinted = -1, m_printedCount = -1;
    QString m_pdfTitle;
};
