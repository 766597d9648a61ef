#pragma once

#include "plugin/reports/pages/device_report_page.h"

class CGraphEvolutionTT;

/// The course of the treatment over the selected days beside their statistical report. It prints either.
class CKestoAutoTreatmentReport : public CKestoAutoReportChildWnd
{
    Q_OBJECT
public:
    explicit CKestoAutoTreatmentReport(PeriodAnalysis &analysis, QWidget *parent = nullptr);

    void UpdateReport() override;
    void UpdateSelection(const Days &days) override;
    /// The graph is printed for the item's dates, whatever the page shows.
    void ExportPDF(CPDFDocument &document, double &y, const PrintItem &item) override;
    QSize minimumSizeHint() const override;

protected:
    void SizeView(int width, int height) override;

private:
    CGraphEvolutionTT *m_graph;
};
