#include "plugin/reports/recording/oximetry_page.h"

#include "common/controls/style/look.h"
#include "common/pdf_report/document/pdf_document.h"
#include "common/pdf_report/reports/report_window.h"
#include "gearbase/analysis/recording/recording_analysis.h"
#include "gearbase/data/download/oximetry_calculator.h"
#include "plugin/reports/recording/recording_groups.h"

CKestoAutoOxyReport::CKestoAutoOxyReport(RecordingAnalysis &recording, QWidget *parent)
    : CKestoOxyReport(recording, parent), m_cordixWindow(new CReportWnd(this)),
      m_cordixWriter(*m_cordixWindow)
{
    m_cordixWindow->setObjectName("cordixReport");
    m_cordixWindow->showWithdrawButton();
    m_cordixWindow->hide();
    connect(m_cordixWindow, &CReportWnd::withdrawClicked, this, &CKestoAutoOxyReport::OnWithdrawReport);
    connect(m_cordixWindow, &CReportWnd::rightClicked, this, &CKestoAutoOxyReport::parametersRequested);
}

void CKestoAutoOxyReport::UpdateReportContent()
{
    ::UpdateReportContent(writer(), m_cordixWriter, recording());
    m_hasCordix = recording().figures().HasCORDIX();
}

void CKestoAutoOxyReport::printReport(CPDFDocument &document, double &y) const
{
    if (m_hasCordix) {
        m_cordixWindow->ExportPDF(document, y);
        document.AddPages(1);
        y = 0;
    }
    CKestoOxyReport::printReport(document, y);
}

void CKestoAutoOxyReport::SizeView(int width, int height)
{
    const bool coversSignals = m_hasCordix && !isWithdrawn();
    m_cordixWindow->setVisible(coversSignals);
    if (!coversSignals)
        return CKestoOxyReport::SizeView(width, height);

    constexpr int narrowestCordix = 700, narrowestDevice = 480;
    const int left = std::max(width / 2, narrowestCordix);
    const bool isSideBySide = width - left >= narrowestDevice;
    placeViews(0, height);
    if (isSideBySide) {
        m_cordixWindow->setGeometry(0, 0, left, height);
        reportWindow().setGeometry(left, 0, width - left, height);
    } else { // else the columns of the device's events would break within their numbers
        const int upper = height * 3 / 5, lower = upper + look::gap / 2;
        m_cordixWindow->setGeometry(0, 0, width, upper);
        reportWindow().setGeometry(0, lower, width, height - lower);
    }
    reportWindow().showWithdrawButton(isSideBySide);
    reportWindow().show();
}
