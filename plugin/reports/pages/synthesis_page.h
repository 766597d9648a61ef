#pragma once

#include "plugin/reports/pages/night_calendar_page.h"

/// The night calendar beside the statistical report. It prints either of them.
class CKestoAutoSynthesisReport : public NightCalendarPage
{
    Q_OBJECT
public:
    explicit CKestoAutoSynthesisReport(PeriodAnalysis &analysis, QWidget *parent = nullptr);

    void ExportPDF(CPDFDocument &document, double &y, const PrintItem &item) override;

protected:
    void FillReport() override { UpdateStatisticalReport(); }
    void SizeView(int width, int height) override;
};
