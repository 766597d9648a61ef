#pragma once

#include "common/graphs/titled/titled_view.h"
#include "common/graphs/waveforms/wave_layout.h"

/// A waveform graph below a title band. Controls, mouse and keys are those of the derived views.
/// The operations are the graph's (wave_graph.h); each change is painted.
class CBarTitledWaveForm : public CBarTitledView
{
public:
    using CBarTitledView::CBarTitledView;

    void AddChannel(const WaveChannelSpec &design);
    void AddSecondUnit(int row, const QString &unit, const QString &format, double factor);
    void SetTwinChannel(int row, int twinRow);
    void AddPropagationZone(int row, int zoneRow);
    void ClearPropagationZone(int row);
    void SetAbsGradEachMinute();
    void SetLegendFont(const QString &face);

    /// True: REFUSED, the view is empty.
    bool FillData(WaveTimes times, std::vector<SharedSamples> samples);
    void ClearData();

    void SetStartOfDisplayDC(int sample);
    /// The start stays; the count is cut at the last sample.
    void SetDiplayedPointCountDC(int count);
    void SetCursorPosInDtArray(int sample);

    const CWaveFormGraph &getWaveFormGraph() const { return m_Graph; }
    int GetChannelCount() const { return m_Graph.GetChannelCount(); }
    const CWaveFormChannel &GetChannel(int row) const { return m_Graph.GetChannel(row); }
    int GetTotalValueCount() const { return m_Graph.GetTotalValueCount(); }
    CMyOleDateTime GetTimeAt(int sample) const { return m_Graph.GetTimeAt(sample); }
    int GetStartOfDisplayDC() const { return m_Graph.GetStartOfDisplayDC(); }
    int GetDisplayedPointCountDC() const { return m_Graph.GetDisplayedPointCountDC(); }
    int GetCursorPosInDtArray() const { return m_Graph.GetCursorPosInDtArray(); }
    /// For the present size; also outside a paint event.
    WaveLayout waveLayout() const;

    void SetPDFTitle(const QString &title) { m_Graph.SetPDFTitle(title); }
    void SetPDFPointsToDisplay(int first, int count) { m_Graph.SetPDFPointsToDisplay(first, count); }
    void SetPDFMaxPageSize(int samples) { m_Graph.SetPDFMaxPageSize(samples); }
    void ExportPDF(CPDFDocument &document, double &y, int samplesPerPage);
    void ExportPDF(CPDFDocument &document, double &y, const std::vector<int> &pageLengths);
    /// The window on show.
    void DrawWaveFormPartPDF(CPDFDocument &document) { m_Graph.DrawWaveFormPartPDF(document); }
    void DrawWaveFormPartPDF(CPDFDocument &document, int first, int count) const;

protected:
    /// Kept free by every layout.
    void setScrollRoom(int pixels) { m_scrollRoom = pixels; }
    /// After each resize, and whenever the rows have changed.
    virtual void DefineControlsRect() = 0;
    virtual void AdjustControlsToData() {}
    /// After start, count or cursor were set through this class.
    virtual void windowWasSet() { update(); }
    /// A derived view paints over it.
    void DrawContent(QPainter &painter, const QRect &working) override;
    void resizeEvent(QResizeEvent *event) override;

    /// Call update() after changing it.
    CWaveFormGraph m_Graph;

private:
    void rowsChanged();

    QString m_legendFont = "Arial";
    int m_scrollRoom = 0;
};
