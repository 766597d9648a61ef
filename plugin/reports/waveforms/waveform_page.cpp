#include "plugin/reports/waveforms/waveform_page.h"

#include "common/pdf_report/document/pdf_document.h"
#include "common/pdf_report/reports/report_models.h"
#include "common/pdf_report/reports/report_window.h"
#include "gearbase/analysis/waveforms/condensed_view.h"
#include "gearbase/analysis/waveforms/larger_view.h"
#include "plugin/reports/waveforms/window_report.h"
#include "plugin/reports/waveforms/window_statistics.h"

#include <QWheelEvent>

#include <limits>

namespace
{

QString condensedTitle(const SessionList &sessions)
{
    if (sessions.empty())
        return text(Txt::CondensedView);
    const CMyOleDateTime first = sessions.front()->GetDateTime() + CMyOleDateTimeSpan(0, 0, 1, 0);
    const CMyOleDateTime last = sessions.back()->GetDateTime() + sessions.back()->GetGlobalDuration();
    const QString pattern = text(Txt::DateHourPattern);
    return text(Txt::CondensedView) + " : " + first.Format(pattern) + " / " + last.Format(pattern);
}

} // namespace

CKestoAutoWaveFormsReport::CKestoAutoWaveFormsReport(PeriodAnalysis &analysis, QWidget *parent)
    : LinkedWaveformsPage(analysis, minuteChannels(analysis.isBilevel()), 1, {150, 100}, parent)
{
    using View = CZoomedBarTitledWaveForm;
    using Page = CKestoAutoWaveFormsReport;
    setObjectName("waveformPage");
    condensed().SetButtonVisibility(false);
    condensed().SetLegendTitle(text(Txt::Flow));

    View &view = larger();
    view.SetTitle(text(Txt::LargerView), Txt::DateHourPattern);
    constexpr int firstScale = 8 * 60;
    for (const int minutes : {15, 30, 60, 2 * 60, 4 * 60, firstScale, 16 * 60})
        view.AddZoomPageSize(formatText(QStringLiteral("%02dh%02d"), minutes / 60, minutes % 60), minutes + 1,
                             minutes == firstScale);
    view.SetWaveFormControlType(View::Controls::InvalidData);
    view.showWithdrawButton();
    reportWindow().raise();
    setWithdrawn(true);

    connect(&view, &View::displayChanged, this, &Page::UpdateReport);
    connect(&view, &View::withdrawClicked, this, &Page::OnWithdrawReport);
    connect(&view, &View::viewMemorised, this,
            [&view, &analysis] { view.AddPDFSelectionSupp(analysis.selectedDays()); });
    connect(&view, &View::memorisedViewChosen, this, &Page::showDaysOfMemorisedView);
    connect(&reportWindow(), &CReportWnd::rightClicked, this, &Page::parametersRequested);
}

void CKestoAutoWaveFormsReport::UpdateReport()
{
    if (!isWithdrawn())
        fillPane();
}

void CKestoAutoWaveFormsReport::fillPane()
{
    UpdateWindowReport(
        writer(), analysis(),
        {series(), larger().getWaveFormGraph().shownSamples(), larger().excludesInvalidData()});
}

void CKestoAutoWaveFormsReport::UpdateSelection(const Days &)
{
    if (!takeSelectionUpdate())
        return;
    if (SessionList sessions = analysis().selectedSessions(); sessions != m_sessions) {
        m_sessions = std::move(sessions);
        condensed().SetTitle(condensedTitle(m_sessions));
        showSeries(analysis().isBilevel() ? BuildBilevelSeries(m_sessions)
                                          : BuildAutoCPAPSeries(analysis().data(), m_sessions));
    }
    larger().excludeInvalidData(analysis().excludesOverLimitLeak());
    UpdateReport();
}

void CKestoAutoWaveFormsReport::showDaysOfMemorisedView()
{
    if (!analysis().select(larger().GetDisplayReportSelection()))
        return;
    NeedSelectionUpdate();
    UpdateSelection(analysis().selectedDays());
}

void CKestoAutoWaveFormsReport::ExportPDF(CPDFDocument &document, double &y, const PrintItem &item)
{
    if (item.type == PRINT_ITEM_TYPE::WaveFormReport) {
        larger().SetCurPageSizeId(std::numeric_limits<int>::max());
        printPane(document, y);
    } else if (item.type == PRINT_ITEM_TYPE::Waveforms) {
        if (item.periodKind == PrintItem::memorisedSelection)
            larger().ExportPDFWithMemoSelection(document, y);
        else
            printCurves(document, y);
    }
}

void CKestoAutoWaveFormsReport::ExportScreenViewPDF(CPDFDocument &document, bool curvesOnly)
{
    LinkedWaveformsPage::ExportScreenViewPDF(document, curvesOnly);
    if (curvesOnly || !hasSamples())
        return;
    document.AddPages(CPDFPageSize(), 1);
    double y = 0;
    printPane(document, y);
}

void CKestoAutoWaveFormsReport::printPane(CPDFDocument &document, double &y)
{
    fillPane();
    reportWindow().ExportPDF(document, y);
}

void CKestoAutoWaveFormsReport::printCurves(CPDFDocument &document, double &y)
{
    const int longestPage = document.options().WF_SCALE * 60;
    std::vector<int> minutes;
    for (const DeviceSession *session : m_sessions)
        minutes.push_back(static_cast<int>(session->Get1mnBlocNumber()));
    larger().SetPDFMaxPageSize(longestPage);
    larger().ExportPDF(document, y, minutePageLengths(minutes, longestPage));
}

/// The pane lies over the right quarter of the larger view, below its title; on a narrow page in its place.
void CKestoAutoWaveFormsReport::SizeView(int width, int height)
{
    constexpr int widthForBoth = 1014;
    LinkedWaveformsPage::SizeView(width, height);
    const bool paneAlone = !isWithdrawn() && width < widthForBoth;
    const int graphWidth = isWithdrawn() ? width : paneAlone ? 0 : 3 * width / 4;
    larger().SetGraphWidth(graphWidth);
    if (larger().isHidden() != paneAlone) {
        larger().setVisible(!paneAlone);
        if (isVisible())
            focusCurves(); // else a hidden button hands the keys to "Back"
    }

    CReportWnd &pane = reportWindow();
    if (pane.isHidden())
        UpdateReport();
    const int left = graphWidth + gap, top = larger().y() + (paneAlone ? 0 : larger().GetBarHeight());
    pane.setGeometry(left, top, std::max(width - left, 0), std::max(height - top, 0));
    pane.showWithdrawButton(paneAlone);
    pane.setVisible(!isWithdrawn());
}

/// Nothing scrolls, not even what lies around the page.
void CKestoAutoWaveFormsReport::wheelEvent(QWheelEvent *event)
{
    event->accept();
}
