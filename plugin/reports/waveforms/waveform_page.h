#pragma once

#include "plugin/reports/waveforms/linked_waveforms.h"
#include "plugin/reports/waveforms/minute_series.h"

/// The selected days minute by minute, and a pane that sums up the window of the larger view.
/// The pane starts withdrawn, and is worked out only while it is shown or printed.
class CKestoAutoWaveFormsReport : public LinkedWaveformsPage
{
    Q_OBJECT
public:
    explicit CKestoAutoWaveFormsReport(PeriodAnalysis &analysis, QWidget *parent = nullptr);

    void UpdateReport() override;
    /// The window stays where it is when the sessions are those shown already.
    void UpdateSelection(const Days &days) override;
    /// The curves; or the pane, for which the larger view goes to its longest scale.
    void ExportPDF(CPDFDocument &document, double &y, const PrintItem &item) override;
    /// The pane follows on a page of its own.
    void ExportScreenViewPDF(CPDFDocument &document, bool curvesOnly) override;

protected:
    void SizeView(int width, int height) override;
    void wheelEvent(QWheelEvent *event) override;

private:
    void showDaysOfMemorisedView();
    void fillPane();
    void printPane(CPDFDocument &document, double &y);
    void printCurves(CPDFDocument &document, double &y);

    SessionList m_sessions;
};
