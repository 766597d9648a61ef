#include "gearbase/analysis/recording/oximetry_base_page.h"

#include "common/pdf_report/document/pdf_document.h"
#include "common/pdf_report/reports/report_window.h"
#include "gearbase/analysis/recording/channel_dialog.h"
#include "gearbase/analysis/recording/recording_analysis.h"
#include "gearbase/analysis/recording/signal_views.h"
#include "gearbase/data/download/device_data.h"

namespace
{

constexpr int wholeNightHeight = 272; // at least

SignalStretch stretchOf(const MemorisedView &view, const CKestoBaseData &recording)
{
    return {(view.start.GetDt() - recording.GetStartRecordTime()).GetTotalSeconds(),
            view.duration.GetTotalSeconds()};
}

} // namespace

CKestoOxyReport::CKestoOxyReport(RecordingAnalysis &recording, QWidget *parent)
    : CKestoReportChildWnd(parent), m_recording(recording), m_page(new PVarnSignalsView(this)),
      m_wholeNight(new WholeNightView(*m_page, this)), m_reportWindow(new CReportWnd(this)),
      m_writer(*m_reportWindow)
{
    m_reportWindow->setObjectName("report");
    m_reportWindow->hide();
    for (const SignalsView *view : std::initializer_list<SignalsView *>{m_wholeNight, m_page}) {
        connect(view, &SignalsView::channelsRequested, this, &CKestoOxyReport::editChannels);
        connect(view, &SignalsView::automaticAnalysisRequested, this,
                &CKestoOxyReport::automaticAnalysisRequested);
    }
    connect(m_wholeNight, &WholeNightView::withdrawClicked, this, &CKestoOxyReport::OnWithdrawReport);
    connect(m_reportWindow, &CReportWnd::withdrawClicked, this, &CKestoOxyReport::OnWithdrawReport);
    connect(m_reportWindow, &CReportWnd::rightClicked, this, &CKestoOxyReport::parametersRequested);
    connect(&recording, &RecordingAnalysis::changed, this, &CKestoOxyReport::UpdateReport);
}

// The recording

void CKestoOxyReport::releaseRecording()
{
    m_hasRecording = false;
    updateViews();
}

void CKestoOxyReport::UpdateReport()
{
    if (!m_recording.isLoaded())
        return;
    if (m_hasRecording)
        updateViews();
    else
        takeRecording();
    UpdateReportContent();
    SizeView(width(), height());
}

/// When loading has failed it is the one before, and stays where it was.
void CKestoOxyReport::takeRecording()
{
    const CKestoBaseData &data = m_recording.data();
    loadPresentation(*SignalsView::m_pPresentation, data);
    m_withdrawn = SignalsView::m_pPresentation->GetWithdrawn();
    m_hasRecording = true;
    updateViews();
    const std::pair time(data.GetStartRecordTime(), data.GetEndRecordTime());
    if (std::exchange(m_shownTime, time) != time) {
        m_memorised.clear();
        m_page->centreOn(0);
    }
}

void CKestoOxyReport::updateViews()
{
    RecordingAnalysis *shown = m_hasRecording ? &m_recording : nullptr;
    m_page->setRecording(shown);
    m_wholeNight->setRecording(shown);
}

void CKestoOxyReport::editChannels()
{
    if (!m_hasRecording)
        return;
    CDisplayPresentation &presentation = *SignalsView::m_pPresentation;
    ChannelDialog dialog(m_recording.data().GetChannelMgr().GetChannelList(), presentation, this);
    if (dialog.exec() != QDialog::Accepted)
        return;
    presentation = dialog.presentation();
    presentation.SavePresentationCFG();
    updateViews();
}

// Layout

void CKestoOxyReport::Display()
{
    m_page->setFocus();
}

void CKestoOxyReport::OnWithdrawReport()
{
    if (!m_hasRecording)
        return;
    m_withdrawn = !m_withdrawn;
    SignalsView::m_pPresentation->SetWithdrawn(m_withdrawn);
    SignalsView::m_pPresentation->SavePresentationCFG();
    SizeView(width(), height());
    Display();
}

void CKestoOxyReport::resizeEvent(QResizeEvent *)
{
    SizeView(width(), height());
}

void CKestoOxyReport::SizeView(int width, int height)
{
    constexpr int panelWidth = 635, narrowestViews = 320;
    const int viewWidth = m_withdrawn ? width : width - panelWidth >= narrowestViews ? width - panelWidth : 0;
    placeViews(viewWidth, height);
    m_reportWindow->setGeometry(viewWidth, 0, width - viewWidth, height);
    m_reportWindow->setVisible(!m_withdrawn);
    m_reportWindow->showWithdrawButton(viewWidth == 0);
}

void CKestoOxyReport::placeViews(int width, int height)
{
    const int upper = std::max(wholeNightHeight, height / 4);
    m_wholeNight->setGeometry(0, 0, width, upper);
    m_page->setGeometry(0, upper + 1, width, height - upper - 1);
    m_wholeNight->setVisible(width > 0);
    m_page->setVisible(width > 0);
    m_wholeNight->reportPanelShown(!m_withdrawn);
    updateGeometry();
}

/// Reports scroll on their own. Whether the views have room beside them depends on the width, which a scroll
/// bar changes: it must not decide on the bar.
QSize CKestoOxyReport::minimumSizeHint() const
{
    constexpr int lowestPage = 200; // its curves can still be read
    return {0, m_withdrawn ? wholeNightHeight + 1 + lowestPage : 0};
}

// Screen copies and paper

void CKestoOxyReport::memoriseView()
{
    if (!m_hasRecording)
        return;
    const SignalStretch page = m_page->stretch();
    MemorisedView &view = m_memorised.emplace_back();
    view.start.Dt() = m_recording.data().GetStartRecordTime() + CMyOleDateTimeSpan::fromSeconds(page.start);
    view.duration = CMyOleDateTimeSpan::fromSeconds(page.duration);
    tellMemorised(m_memorised, this);
}

void CKestoOxyReport::openMemorisedViews()
{
    const std::optional<MemorisedView> chosen = chooseMemorisedView(m_memorised, this);
    if (!chosen)
        return;
    m_page->showPage(stretchOf(*chosen, m_recording.data()));
    if (m_page->isHidden())
        OnWithdrawReport();
}

QString CKestoOxyReport::GetCurrentDateAndDuration() const
{
    if (!m_hasRecording)
        return CKestoReportChildWnd::GetCurrentDateAndDuration();
    const int minutes = m_recording.data().GetRecordDuration() / 60;
    return m_recording.data().GetStartRecordTime().Format("%Y%m%d@%HH%M") +
           formatText(QStringLiteral("_%dh%01d%s"), minutes / 60, minutes % 60, text(Txt::Min_2284));
}

void CKestoOxyReport::printReport(CPDFDocument &document, double &y) const
{
    m_reportWindow->ExportPDF(document, y);
}

void CKestoOxyReport::ExportPDF(CPDFDocument &document, double &y, const PrintItem &)
{
    printReport(document, y);
}

bool CKestoOxyReport::ExportReportPDF(CPDFDocument &document, const QString &fileName)
{
    if (!document.isOpen()) {
        document.SetDefaultPageSize({});
        if (!document.NewDocument(fileName))
            return false;
    }
    double y = 0;
    printReport(document, y);
    return true;
}

void CKestoOxyReport::ExportScreenViewPDF(CPDFDocument &document, bool)
{
    if (!m_hasRecording)
        return;
    document.startPage({});
    ExportReportPDF(document, {});

    constexpr double nightShare = 0.36, gap = 6;
    const CPDFPageSize sheet = CPDFPageSize::landscape();
    const CDoubleRect area = sheet.printable();
    const double split = area.top + nightShare * area.Height();
    document.startPage(sheet);
    m_wholeNight->print(document.canvas(), {area.left, area.top, area.right, split}, m_wholeNight->stretch());
    m_page->print(document.canvas(), {area.left, split + gap, area.right, area.bottom}, m_page->stretch());
    for (const MemorisedView &view : m_memorised) {
        document.startPage(sheet);
        m_page->print(document.canvas(), area, stretchOf(view, m_recording.data()));
    }
}
