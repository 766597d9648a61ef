#pragma once

#include "plugin/reports/pages/night_calendar_page.h"

/// The settings that were in force in the selected nights, newest first. The calendar is not printed.
class CKestoAutoSettingsReport : public NightCalendarPage
{
    Q_OBJECT
public:
    explicit CKestoAutoSettingsReport(PeriodAnalysis &analysis, QWidget *parent = nullptr);

    void ExportPDF(CPDFDocument &document, double &y, const PrintItem &item) override;

protected:
    void FillReport() override;
    void SizeView(int width, int height) override;
};
