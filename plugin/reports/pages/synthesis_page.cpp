#include "plugin/reports/pages/synthesis_page.h"

#include "common/graphs/calendars/night_calendar.h"
#include "common/pdf_report/document/pdf_document.h"
#include "common/pdf_report/reports/report_models.h"
#include "common/pdf_report/reports/report_window.h"

CKestoAutoSynthesisReport::CKestoAutoSynthesisReport(PeriodAnalysis &analysis, QWidget *parent)
    : NightCalendarPage(analysis, parent)
{
    connect(&reportWindow(), &CReportWnd::rightClicked, this, &CKestoReportChildWnd::parametersRequested);
}

void CKestoAutoSynthesisReport::SizeView(int width, int height)
{
    placeBesideReport(calendar(), width, height, Narrow::Report);
}

void CKestoAutoSynthesisReport::ExportPDF(CPDFDocument &document, double &y, const PrintItem &item)
{
    if (item.type == PRINT_ITEM_TYPE::NightCalendar) {
        const CPDFPageSize sheet;
        document.startPage(sheet);
        calendar().ExportPDF(document);
        y = sheet.height;
    } else if (item.type == PRINT_ITEM_TYPE::Statistics) {
        reportWindow().ExportPDF(document, y);
    }
}
