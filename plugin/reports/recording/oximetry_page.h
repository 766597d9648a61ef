#pragma once

#include "gearbase/analysis/recording/oximetry_base_page.h"

/// The page of a recording of an auto-CPAP or bilevel device. A polygraphy has a second report, and the two
/// cover the signals while they are shown.
class CKestoAutoOxyReport : public CKestoOxyReport
{
    Q_OBJECT
public:
    explicit CKestoAutoOxyReport(RecordingAnalysis &recording, QWidget *parent = nullptr);

protected:
    void UpdateReportContent() override;
    void printReport(CPDFDocument &document, double &y) const override;
    void SizeView(int width, int height) override;

private:
    CReportWnd *m_cordixWindow;
    ReportWriter m_cordixWriter;
    bool m_hasCordix = false;
};
