#pragma once

#include "plugin/reports/pages/device_report_page.h"

/// The facts of the device beside the settings of the selected period. Only the facts are printed.
class CKestoAutoGlobalInfoReport : public CKestoAutoReportChildWnd
{
    Q_OBJECT
public:
    explicit CKestoAutoGlobalInfoReport(PeriodAnalysis &analysis, QWidget *parent = nullptr);

    void UpdateReport() override;
    void UpdateSelection(const Days &days) override;
    void ExportPDF(CPDFDocument &document, double &y, const PrintItem &item) override;

protected:
    void SizeView(int width, int height) override;

private:
    void FillGlobalInformation();
    void FillSettingsHistory();

    CReportWnd *m_settingsWindow;
    ReportWriter m_settingsWriter;
};
