#include "plugin/reports/waveforms/flow_page.h"

#include "common/foundation/texts/notifier.h"
#include "common/pdf_report/document/pdf_document.h"
#include "common/pdf_report/reports/report_models.h"
#include "gearbase/analysis/waveforms/condensed_view.h"
#include "gearbase/analysis/waveforms/larger_view.h"

#include <QWheelEvent>

#include <algorithm>

namespace
{

void addScales(CZoomedBarTitledWaveForm &view)
{
    for (const int minutes : {3, 5, 10, 15, 30, 60})
        view.AddZoomPageSize(QString::number(minutes) + ' ' + text(Txt::Min_2284),
                             minutes * flowSamplesAMinute + 1, minutes == 3);
    // The curve rises when its range is lowered.
    for (const int offset :
         {50, 40, 35, 30, 25, 20, 15, 10, 5, 0, -5, -10, -15, -20, -25, -30, -35, -40, -50})
        view.AddOffsetValue((offset > 0 ? "+" : "") + QString::number(offset) + ' ' + text(Txt::LS), -offset,
                            offset == 0);
    for (const double factor : {1.0, 1.5, 2.0, 2.5, 3.0, 4.0, 5.0, 6.0})
        view.AddScaleFactor("x " + QString::number(factor), factor, factor == 1);
}

void selectNightsOf(PeriodAnalysis &analysis, const FlowRecordings &recordings)
{
    constexpr auto page = PeriodAnalysis::By::Page;
    if (recordings.empty()) {
        analysis.select(Days(), page);
        return;
    }
    const auto [first, last] =
        std::ranges::minmax(recordings, std::less(), &CKestoFlowSessionInterpreter::GetDateTime);
    analysis.select(first.GetDateTime().GetNCDate(),
                    (last.GetDateTime() + last.GetGlobalDuration()).GetNCDate(), page);
}

} // namespace

CKestoAutoFlowHRReport::CKestoAutoFlowHRReport(PeriodAnalysis &analysis, QWidget *parent)
    : LinkedWaveformsPage(analysis, flowChannels(analysis.isBilevel()), flowSamplesAMinute, {150, 290},
                          parent)
{
    setObjectName("flowPage");
    condensed().SetLegendTitle(text(Txt::Waveforms));
    if (!analysis.isBilevel())
        larger().SetPDFTitle(text(Txt::LargerView));
    larger().SetAbsGradEachMinute();
    addScales(larger());
}

FlowRecordings CKestoAutoFlowHRReport::recordingsToPrint() const
{
    FlowRecordings recordings = flowRecordingsInRange(analysis().data());
    std::erase_if(recordings, [this](const CKestoFlowSessionInterpreter &recording) {
        return std::ranges::count(m_daysToPrint, recording.GetDateTime().GetNCDate()) == 0;
    });
    return recordings;
}

WaveSeries CKestoAutoFlowHRReport::seriesOf(const FlowRecordings &recordings) const
{
    const auto build = analysis().isBilevel() ? BuildBilevelFlow : BuildAutoCPAPFlow;
    return build(analysis().data(), recordings);
}

void CKestoAutoFlowHRReport::UpdateSelection(const Days &days)
{
    m_daysToPrint = days;
    if (!takeSelectionUpdate() && days.empty())
        return;
    CKestoAutoData &data = analysis().data();
    const FlowRecordings recordings =
        data.RunFlowHRInterpreter() ? flowRecordingsInRange(data) : FlowRecordings();
    selectNightsOf(analysis(), recordings);
    takeSelectionUpdate(); // selecting has marked this page, too

    Shown shown;
    for (const CKestoFlowSessionInterpreter &recording : recordings)
        shown.emplace_back(recording.GetDateTime(), recording.GetValueCount());
    if (shown == m_shown)
        return;
    showSeries(seriesOf(recordings));
    m_shown = std::move(shown);
}

void CKestoAutoFlowHRReport::ExportPDF(CPDFDocument &document, double &y, const PrintItem &item)
{
    if (item.periodKind == PrintItem::memorisedSelection) {
        larger().ExportPDFWithMemoSelection(document, y);
        return;
    }
    const FlowRecordings recordings = recordingsToPrint();
    // Many nights take long, and much memory: when all are printed, those on show serve.
    CWaveFormGraph graph = recordings.size() == m_shown.size() ? larger().getWaveFormGraph()
                                                               : largerGraphOf(seriesOf(recordings));
    const SampleRange printed = flowSamplesToPrint(graph.GetTotalValueCount(), item.first, item.last);
    graph.SetPDFPointsToDisplay(printed.first, printed.count());
    graph.ExportPDF(document, y, document.options().FL_SCALE * flowSamplesAMinute);
}

bool CKestoAutoFlowHRReport::hasCurvesFor(const PrintItem &item) const
{
    return item.periodKind == PrintItem::memorisedSelection ? LinkedWaveformsPage::hasCurvesFor(item)
                                                            : !recordingsToPrint().empty();
}

void CKestoAutoFlowHRReport::Display()
{
    LinkedWaveformsPage::Display();
    if (!hasSamples())
        Notifier::current().tell(text(Txt::NoDataAvailable));
}

void CKestoAutoFlowHRReport::wheelEvent(QWheelEvent *event)
{
    event->accept();
    const int angle = event->angleDelta().y();
    const int notches = m_wheel.steps(*event, angle);
    if (notches == 0)
        return;
    // A finger turns more notches in a moment than there are scales: nobody could stop at one of them.
    constexpr quint64 moment = 250; // ms
    const bool isFinger =
        event->phase() != Qt::NoScrollPhase || angle % QWheelEvent::DefaultDeltasPerStep != 0;
    if (isFinger && m_scaleTurned && event->timestamp() - *m_scaleTurned < moment)
        return;
    m_scaleTurned = event->timestamp();
    larger().OnMouseWheel(notches);
}
