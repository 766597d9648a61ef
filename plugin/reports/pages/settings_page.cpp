#include "plugin/reports/pages/settings_page.h"

#include "common/graphs/calendars/night_calendar.h"
#include "common/pdf_report/document/pdf_document.h"
#include "common/pdf_report/reports/report_window.h"
#include "plugin/reports/groups/settings_list.h"

CKestoAutoSettingsReport::CKestoAutoSettingsReport(PeriodAnalysis &analysis, QWidget *parent)
    : NightCalendarPage(analysis, parent)
{
}

void CKestoAutoSettingsReport::FillReport()
{
    FillSettingsList(writer(), analysis(), settingsOfSelectedNights(analysis()), SettingsVariant::History);
}

void CKestoAutoSettingsReport::SizeView(int width, int height)
{
    if (isWithdrawn())
        placeBesideReport(calendar(), width, height, Narrow::Report);
    else
        placeInHalves(calendar(), reportWindow(), width, height);
}

void CKestoAutoSettingsReport::ExportPDF(CPDFDocument &document, double &y, const PrintItem &)
{
    constexpr double spaceAfter = 20;
    reportWindow().ExportPDF(document, y);
    y += spaceAfter;
}
