#include "plugin/reports/pages/information_page.h"

#include "common/pdf_report/document/pdf_document.h"
#include "common/pdf_report/reports/report_window.h"
#include "plugin/reports/figures/device_facts.h"
#include "plugin/reports/groups/report_styles.h"
#include "plugin/reports/groups/settings_list.h"

CKestoAutoGlobalInfoReport::CKestoAutoGlobalInfoReport(PeriodAnalysis &analysis, QWidget *parent)
    : CKestoAutoReportChildWnd(analysis, parent), m_settingsWindow(new CReportWnd(this)),
      m_settingsWriter(*m_settingsWindow)
{
    m_settingsWindow->setObjectName("settingsList");
}

void CKestoAutoGlobalInfoReport::UpdateReport()
{
    takeSelectionUpdate();
    FillGlobalInformation();
    FillSettingsHistory();
}

void CKestoAutoGlobalInfoReport::UpdateSelection(const Days &)
{
    if (takeSelectionUpdate())
        UpdateReport();
}

void CKestoAutoGlobalInfoReport::FillGlobalInformation()
{
    writer().restart(text(Txt::GlobalInformation));
    addListGroup(writer(), text(Txt::Device_2088), deviceFacts(analysis().data()));
}

void CKestoAutoGlobalInfoReport::FillSettingsHistory()
{
    FillSettingsList(m_settingsWriter, analysis(), settingsOfSelectedPeriod(analysis()),
                     SettingsVariant::Statistics);
}

void CKestoAutoGlobalInfoReport::SizeView(int width, int height)
{
    placeInHalves(reportWindow(), *m_settingsWindow, width, height);
}

void CKestoAutoGlobalInfoReport::ExportPDF(CPDFDocument &document, double &y, const PrintItem &)
{
    constexpr double spaceAfter = 10;
    reportWindow().ExportPDF(document, y);
    y += spaceAfter;
}
