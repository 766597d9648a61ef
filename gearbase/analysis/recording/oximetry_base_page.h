#pragma once

#include "gearbase/analysis/pages/report_page.h"
#include "gearbase/analysis/pages/report_writer.h"
#include "gearbase/analysis/waveforms/memorised_views.h"

class CReportWnd;
class PVarnSignalsView;
class RecordingAnalysis;
class WholeNightView;

/// The page of a recording: the whole night above one page of its signals, and a report that can be
/// withdrawn. It follows every change of the recording, which must outlive it. The device family's page fills
/// the report.
class CKestoOxyReport : public CKestoReportChildWnd
{
    Q_OBJECT
public:
    explicit CKestoOxyReport(RecordingAnalysis &recording, QWidget *parent = nullptr);

    /// Before a recording is loaded: the page reads no data until the next UpdateReport().
    void releaseRecording();
    void UpdateReport() override;
    /// A recording does not depend on the selected days.
    void UpdateSelection(const Days &) override {}
    void Display() override;
    QString GetCurrentDateAndDuration() const override;
    void memoriseView() override;
    void openMemorisedViews() override;

    void ExportPDF(CPDFDocument &document, double &y, const PrintItem &item) override;
    /// Starts the document unless it is open. False when it cannot be created.
    bool ExportReportPDF(CPDFDocument &document, const QString &fileName);
    /// The report, a page with both views, and one for each memorised view.
    void ExportScreenViewPDF(CPDFDocument &document, bool curvesOnly) override;

    QSize minimumSizeHint() const override;

    bool isWithdrawn() const { return m_withdrawn; }
    /// Withdraws the report, or brings it back.
    void OnWithdrawReport();

signals:
    void automaticAnalysisRequested();

protected:
    RecordingAnalysis &recording() const { return m_recording; }
    CReportWnd &reportWindow() const { return *m_reportWindow; }
    ReportWriter &writer() { return m_writer; }

    /// Fills the report anew, of a loaded recording.
    virtual void UpdateReportContent() = 0;
    virtual void printReport(CPDFDocument &document, double &y) const;
    virtual void SizeView(int width, int height);
    /// At the left; a width of 0 hides them.
    void placeViews(int width, int height);

    void resizeEvent(QResizeEvent *event) override;

private:
    void takeRecording();
    void updateViews();
    void editChannels();

    RecordingAnalysis &m_recording;
    PVarnSignalsView *m_page;
    WholeNightView *m_wholeNight;
    CReportWnd *m_reportWindow;
    ReportWriter m_writer;
    bool m_hasRecording = false, m_withdrawn = true;
    std::pair<CMyOleDateTime, CMyOleDateTime> m_shownTime; ///< start and end, by which a recording is known
    MemorisedViews m_memorised;
};
