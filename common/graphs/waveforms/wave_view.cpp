#include "common/graphs/waveforms/wave_view.h"

#include "common/graphs/canvas/painter_canvas.h"
#include "common/graphs/waveforms/wave_drawing.h"

#include <QPainter>

void CBarTitledWaveForm::rowsChanged()
{
    DefineControlsRect();
    update();
}

void CBarTitledWaveForm::AddChannel(const WaveChannelSpec &design)
{
    m_Graph.AddChannel(design);
    AdjustControlsToData();
    rowsChanged();
}

void CBarTitledWaveForm::AddSecondUnit(int row, const QString &unit, const QString &format, double factor)
{
    m_Graph.GetChannel(row).SetSecondUnit(unit, format, factor);
    rowsChanged();
}

void CBarTitledWaveForm::SetTwinChannel(int row, int twinRow)
{
    m_Graph.SetTwin(row, twinRow);
    update();
}

void CBarTitledWaveForm::AddPropagationZone(int row, int zoneRow)
{
    m_Graph.AddPropagationZone(row, zoneRow);
    update();
}

void CBarTitledWaveForm::ClearPropagationZone(int row)
{
    m_Graph.ClearPropagationZone(row);
    update();
}

void CBarTitledWaveForm::SetAbsGradEachMinute()
{
    m_Graph.SetAbsGradEachMinute();
    update();
}

void CBarTitledWaveForm::SetLegendFont(const QString &face)
{
    m_legendFont = face;
    rowsChanged();
}

bool CBarTitledWaveForm::FillData(WaveTimes times, std::vector<SharedSamples> samples)
{
    const bool refused = m_Graph.FillData(std::move(times), std::move(samples));
    AdjustControlsToData();
    update();
    return refused;
}

void CBarTitledWaveForm::ClearData()
{
    m_Graph.ClearData();
    AdjustControlsToData();
    update();
}

void CBarTitledWaveForm::SetStartOfDisplayDC(int sample)
{
    m_Graph.SetStartOfDisplayDC(sample);
    windowWasSet();
}

void CBarTitledWaveForm::SetDiplayedPointCountDC(int count)
{
    m_Graph.SetDiplayedPointCountDC(count, true);
    windowWasSet();
}

void CBarTitledWaveForm::SetCursorPosInDtArray(int sample)
{
    m_Graph.SetCursorPosInDtArray(sample);
    windowWasSet();
}

void CBarTitledWaveForm::ExportPDF(CPDFDocument &document, double &y, int samplesPerPage)
{
    m_Graph.ExportPDF(document, y, samplesPerPage);
}

void CBarTitledWaveForm::ExportPDF(CPDFDocument &document, double &y, const std::vector<int> &pageLengths)
{
    m_Graph.ExportPDF(document, y, pageLengths);
}

void CBarTitledWaveForm::DrawWaveFormPartPDF(CPDFDocument &document, int first, int count) const
{
    m_Graph.DrawWaveFormPartPDF(document, first, count);
}

WaveLayout CBarTitledWaveForm::waveLayout() const
{
    QImage forMeasuring(1, 1, QImage::Format_RGB32);
    QPainter painter(&forMeasuring);
    PainterCanvas canvas(painter);
    WaveSurface surface(canvas, m_legendFont);
    return screenLayout(m_Graph, surface, CDoubleRect(GetWorkingRect()), m_scrollRoom);
}

void CBarTitledWaveForm::DrawContent(QPainter &painter, const QRect &working)
{
    if (working.isEmpty())
        return;
    painter.fillRect(working, Qt::white);
    const WaveLayout layout = waveLayout();
    PainterCanvas canvas(painter);
    WaveSurface surface(canvas, m_legendFont);
    drawWaveforms(surface, m_Graph, layout);
    drawWaveSelection(surface, m_Graph, layout);
    drawWaveCursor(surface, m_Graph, layout);
}

void CBarTitledWaveForm::resizeEvent(QResizeEvent *event)
{
    CBarTitledView::resizeEvent(event);
    DefineControlsRect();
}
