#pragma once

#include "gearbase/analysis/pages/report_page.h"
#include "gearbase/analysis/pages/report_writer.h"
#include "plugin/reports/figures/period_analysis.h"

class CReportWnd;

/// The base of the pages about a device's nights: a report window with its writer, which the user can
/// withdraw to give a chart the whole page. The analysis must outlive the page.
class CKestoAutoReportChildWnd : public CKestoReportChildWnd
{
    Q_OBJECT
public:
    explicit CKestoAutoReportChildWnd(PeriodAnalysis &analysis, QWidget *parent = nullptr);

    /// The report as lines of plain text.
    const std::vector<QString> &GetSynthesisReportSummary() const
    {
        return m_writer.GetSynthesisReportSummary();
    }
    bool isWithdrawn() const { return m_withdrawn; }
    /// Withdraws the report, or brings it back.
    void OnWithdrawReport() { setWithdrawn(!m_withdrawn); }

protected:
    PeriodAnalysis &analysis() const { return m_analysis; }
    /// Hidden until SizeView() shows it.
    CReportWnd &reportWindow() const { return *m_reportWindow; }
    ReportWriter &writer() { return m_writer; }

    void setWithdrawn(bool withdrawn);
    /// Places the page's windows, after each resize and when the report is withdrawn or comes back.
    virtual void SizeView(int /*width*/, int /*height*/) {}
    enum class Narrow { Report, Chart };
    /// A layout for SizeView(): the chart at the left of the report. A narrow page shows one of them.
    void placeBesideReport(QWidget &chart, int width, int height, Narrow opensOn);
    /// Another one: two halves.
    static void placeInHalves(QWidget &left, QWidget &right, int width, int height);
    /// Of the selected days. With none selected the report before stays, which carries its own dates.
    void UpdateStatisticalReport();

    void resizeEvent(QResizeEvent *event) override;

private:
    PeriodAnalysis &m_analysis;
    CReportWnd *m_reportWindow;
    ReportWriter m_writer;
    bool m_withdrawn = false;
    bool m_hasChosen = false; ///< until then the width decides whether the report is withdrawn
};
