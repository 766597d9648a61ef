#include "plugin/reports/waveforms/linked_waveforms.h"

#include "common/pdf_report/reports/report_models.h"
#include "gearbase/analysis/waveforms/condensed_view.h"
#include "gearbase/analysis/waveforms/larger_view.h"

#include <QKeyEvent>

namespace
{

void addChannels(CBarTitledWaveForm &view, const WaveformChannels &channels)
{
    view.SetLegendFont(CKestoReportChildWnd::GetLanguageFont());
    for (const WaveformChannel &channel : channels)
        view.AddChannel(channel.design);
    view.AddSecondUnit(rowOf(channels, WaveSignal::Leak), text(Txt::LS), "%.02f", 1 / 60.0);
    for (int row = 0; row < std::ssize(channels); ++row) {
        if (const std::optional<int> twin = twinRow(channels, row))
            view.SetTwinChannel(row, *twin);
        for (const int crossed : crossedRows(channels, row))
            view.AddPropagationZone(row, crossed);
    }
}

/// A view or a graph.
template <typename Target>
void fill(Target &target, const WaveformChannels &channels, const WaveSeries &series)
{
    std::vector<SharedSamples> samples;
    for (const WaveformChannel &channel : channels)
        samples.push_back(series.samples.at(channel.signal));
    if (target.FillData(series.times, std::move(samples)))
        throw std::invalid_argument("the signals of a series differ in length");
}

} // namespace

LinkedWaveformsPage::LinkedWaveformsPage(PeriodAnalysis &analysis, PageChannels channels, int samplesAMinute,
                                         Heights heights, QWidget *parent)
    : CKestoAutoReportChildWnd(analysis, parent), m_channels(std::move(channels)),
      m_samplesAMinute(samplesAMinute),
      m_condensed(new CTabloidBarTitledWaveForm(heights.first, heights.other, this)),
      m_larger(new CZoomedBarTitledWaveForm(this))
{
    addChannels(*m_condensed, m_channels.condensed);
    addChannels(*m_larger, m_channels.larger);
    for (const auto &[caption, curves] : m_channels.choices) {
        std::vector<int> rows;
        for (const WaveSignal signal : curves)
            rows.push_back(rowOf(m_channels.condensed, signal));
        m_condensed->AddSelectableSignal(caption, std::move(rows));
    }
    m_condensed->SetSlaveZoomedGraph(m_larger);

    connect(m_larger, &CZoomedBarTitledWaveForm::printRequested, this, &LinkedWaveformsPage::printRequested);
    connect(m_condensed, &CTabloidBarTitledWaveForm::resizeClicked, this, [this] {
        m_condensed->switchHeight();
        updateGeometry();
        SizeView(width(), height());
    });
}

void LinkedWaveformsPage::showSeries(WaveSeries series)
{
    m_series = std::move(series);
    fill(*m_larger, m_channels.larger, m_series);
    fill(*m_condensed, m_channels.condensed, m_series);
    m_larger->OnComboPageSizeChange();
}

CWaveFormGraph LinkedWaveformsPage::largerGraphOf(const WaveSeries &series) const
{
    CWaveFormGraph graph = m_larger->getWaveFormGraph();
    fill(graph, m_channels.larger, series);
    return graph;
}

CMyOleDateTime LinkedWaveformsPage::minuteUnderCursor() const
{
    return m_larger->GetTimeAt(m_larger->GetCursorPosInDtArray()).GetTruncate('M');
}

void LinkedWaveformsPage::focusCurves()
{
    if (m_larger->isHidden())
        m_condensed->setFocus();
    else
        m_larger->setFocus();
}

void LinkedWaveformsPage::Display()
{
    focusCurves();
    if (!hasSamples())
        return;
    const CMyOleDateTime pending = std::exchange(analysis().pendingPosition, {});
    if (pending.isSet() && pending != minuteUnderCursor())
        m_larger->SetCenterPos(pending);
}

void LinkedWaveformsPage::UpDateParentViewPosition()
{
    if (hasSamples())
        analysis().pendingPosition = minuteUnderCursor();
}

QString LinkedWaveformsPage::GetCurrentDateAndDuration() const
{
    const SampleRange shown = m_larger->getWaveFormGraph().shownSamples();
    if (shown.count() == 0)
        return CKestoAutoReportChildWnd::GetCurrentDateAndDuration();
    const int minutes = (shown.count() - 1) / m_samplesAMinute;
    return m_larger->GetTimeAt(shown.first).Format(QStringLiteral("%Y%m%d@%HH%M")) +
           formatText(QStringLiteral("_%dh%d%s"), minutes / 60, minutes % 60, text(Txt::Min_2284));
}

bool LinkedWaveformsPage::isChangedByHand() const
{
    const WaveChannelSpec &own = m_channels.larger.front().design, &shown = m_larger->GetChannel(0).design();
    return shown.min != own.min || shown.max != own.max;
}

void LinkedWaveformsPage::ExportScreenViewPDF(CPDFDocument &document, bool)
{
    m_larger->DrawWaveFormPartPDF(document);
}

void LinkedWaveformsPage::memoriseView()
{
    m_larger->memoriseView();
}

void LinkedWaveformsPage::openMemorisedViews()
{
    m_larger->openMemorisedViews();
}

bool LinkedWaveformsPage::hasCurvesFor(const PrintItem &item) const
{
    return item.periodKind == PrintItem::memorisedSelection ? !m_larger->memorisedViews().empty()
                                                            : hasSamples();
}

QSize LinkedWaveformsPage::minimumSizeHint() const
{
    constexpr int lowestLarger = 250; // its curves can still be read
    return {0, m_condensed->currentHeight() + gap + lowestLarger};
}

void LinkedWaveformsPage::SizeView(int width, int height)
{
    const int top = m_condensed->currentHeight() + gap;
    m_condensed->setGeometry(0, 0, width, m_condensed->currentHeight());
    m_larger->setGeometry(0, top, width, std::max(height - top, 0));
}

void LinkedWaveformsPage::keyPressEvent(QKeyEvent *event)
{
    if (!m_larger->OnKeyDown(event->key()))
        CKestoAutoReportChildWnd::keyPressEvent(event);
}
