#include "plugin/reports/pages/treatment_page.h"

#include "common/pdf_report/document/pdf_document.h"
#include "common/pdf_report/reports/report_models.h"
#include "common/pdf_report/reports/report_window.h"
#include "plugin/reports/pages/evolution_graph.h"

CKestoAutoTreatmentReport::CKestoAutoTreatmentReport(PeriodAnalysis &analysis, QWidget *parent)
    : CKestoAutoReportChildWnd(analysis, parent), m_graph(new CGraphEvolutionTT(analysis, this))
{
    m_graph->setObjectName("evolution");
    connect(m_graph, &CGraphEvolutionTT::withdrawClicked, this, &CKestoAutoTreatmentReport::OnWithdrawReport);
    connect(&reportWindow(), &CReportWnd::rightClicked, this, &CKestoReportChildWnd::parametersRequested);
}

void CKestoAutoTreatmentReport::UpdateReport()
{
    takeSelectionUpdate();
    if (!analysis().selectedDays().empty())
        m_graph->SelectItems(analysis().selectedDays());
    m_graph->UpdateGraphs();
    UpdateStatisticalReport();
}

void CKestoAutoTreatmentReport::UpdateSelection(const Days &days)
{
    if (!days.empty() && takeSelectionUpdate())
        UpdateReport();
}

/// A report scrolls on its own. Whether the graph has room beside it depends on the width, which a scroll bar
/// changes: it must not decide on the bar.
QSize CKestoAutoTreatmentReport::minimumSizeHint() const
{
    return isWithdrawn() ? m_graph->minimumSizeHint() : QSize();
}

void CKestoAutoTreatmentReport::SizeView(int width, int height)
{
    placeBesideReport(*m_graph, width, height, Narrow::Chart);
}

void CKestoAutoTreatmentReport::ExportPDF(CPDFDocument &document, double &y, const PrintItem &item)
{
    if (item.type == PRINT_ITEM_TYPE::Evolution) {
        const CPDFPageSize sheet;
        document.startPage(sheet);
        m_graph->ExportPDF(document, item.first, item.last);
        y = sheet.height;
    } else if (item.type == PRINT_ITEM_TYPE::Statistics || item.type == PRINT_ITEM_TYPE::Usage) {
        reportWindow().ExportPDF(document, y);
    }
}
