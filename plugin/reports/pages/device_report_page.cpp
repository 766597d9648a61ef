#include "plugin/reports/pages/device_report_page.h"

#include "common/pdf_report/reports/report_window.h"
#include "plugin/reports/groups/statistical_report.h"

CKestoAutoReportChildWnd::CKestoAutoReportChildWnd(PeriodAnalysis &analysis, QWidget *parent)
    : CKestoReportChildWnd(parent), m_analysis(analysis), m_reportWindow(new CReportWnd(this)),
      m_writer(*m_reportWindow)
{
    m_reportWindow->setObjectName("report");
    m_reportWindow->hide();
    connect(m_reportWindow, &CReportWnd::withdrawClicked, this, &CKestoAutoReportChildWnd::OnWithdrawReport);
}

void CKestoAutoReportChildWnd::setWithdrawn(bool withdrawn)
{
    m_withdrawn = withdrawn;
    m_hasChosen = true;
    SizeView(width(), height());
}

void CKestoAutoReportChildWnd::placeBesideReport(QWidget &chart, int width, int height, Narrow opensOn)
{
    constexpr int widthForBoth = 1020, chartPercent = 57;
    if (!m_hasChosen)
        m_withdrawn = opensOn == Narrow::Chart && width < widthForBoth;
    const int chartWidth = m_withdrawn ? width : width >= widthForBoth ? width * chartPercent / 100 : 0;
    chart.setGeometry(0, 0, chartWidth, height);
    chart.setVisible(chartWidth > 0);
    m_reportWindow->setGeometry(chartWidth, 0, width - chartWidth, height);
    m_reportWindow->setVisible(!m_withdrawn);
    m_reportWindow->showWithdrawButton(chartWidth == 0);
    updateGeometry(); // the least height may depend on what is shown
}

void CKestoAutoReportChildWnd::placeInHalves(QWidget &left, QWidget &right, int width, int height)
{
    constexpr int gap = 5;
    const int half = (width - gap) / 2;
    left.setGeometry(0, 0, half, height);
    right.setGeometry(half + gap, 0, half, height);
    left.show();
    right.show();
}

void CKestoAutoReportChildWnd::UpdateStatisticalReport()
{
    if (!m_analysis.selectedDays().empty() || GetSynthesisReportSummary().empty())
        ::UpdateStatisticalReport(m_writer, m_analysis);
}

void CKestoAutoReportChildWnd::resizeEvent(QResizeEvent *)
{
    SizeView(width(), height());
}
