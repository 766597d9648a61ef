#include "gearbase/analysis/pages/base_analysis.h"

#include "common/controls/dialogs/message_boxes.h"
#include "common/controls/style/look.h"
#include "common/foundation/patient/patient_change.h"
#include "common/foundation/patient/patient_record.h"
#include "common/graphs/calendars/calendar_graph.h"
#include "gearbase/data/download/device_settings.h"
#include "gearbase/dialogs/analysis/compliance_sheet.h"
#include "gearbase/dialogs/analysis/period_dialogs.h"

#include <QScrollArea>
#include <QStackedWidget>
#include <QVBoxLayout>

#include <algorithm>

namespace
{

constexpr int calendarHeight = 150;

Days daysBetween(const CMyOleDateTime &first, const CMyOleDateTime &last)
{
    Days days;
    for (double day = first.value(); day <= last.value() + halfSecond; ++day)
        days.emplace_back(day);
    return days;
}

/// Asks for the room of the page on show, and not for that of the largest page.
class PageStack : public QStackedWidget
{
public:
    QSize minimumSizeHint() const override
    {
        return currentWidget() ? currentWidget()->minimumSizeHint() : QSize();
    }
};

} // namespace

CKestoBaseAnalysis::CKestoBaseAnalysis(QWidget *parent)
    : QWidget(parent), m_faces(new QStackedWidget), m_analysisFace(new QScrollArea),
      m_calendar(new CCalendarGraph), m_stack(new PageStack)
{
    m_calendar->setObjectName("complianceCalendar");
    m_calendar->setFixedHeight(calendarHeight);
    connect(m_calendar, &CCalendarGraph::dayClicked, this,
            [this] { chooseDays(m_calendar->GetSelectedItems()); });

    auto *content = new QWidget;
    auto *column = new QVBoxLayout(content);
    column->setContentsMargins(CKestoReportChildWnd::margins);
    column->setSpacing(look::gap / 2);
    column->addWidget(m_calendar);
    column->addWidget(m_stack, 1);
    m_analysisFace->setFrameShape(QFrame::NoFrame);
    m_analysisFace->setFocusPolicy(Qt::NoFocus);
    m_analysisFace->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    m_analysisFace->setWidgetResizable(true);
    m_analysisFace->setWidget(content);
    content->setAutoFillBackground(false);
    m_analysisFace->viewport()->setAutoFillBackground(false);

    m_faces->addWidget(new QWidget); // until there is something to say
    m_faces->addWidget(m_analysisFace);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_faces);
}

void CKestoBaseAnalysis::cover(QWidget *notice)
{
    if (notice && m_faces->indexOf(notice) < 0)
        m_faces->addWidget(notice);
    m_faces->setCurrentWidget(notice ? notice : m_analysisFace);
}

// Pages

CKestoReportChildWnd *CKestoBaseAnalysis::page(ANALYSIS_REPORT report)
{
    if (const auto found = m_pages.find(report); found != m_pages.end())
        return found->second;
    std::unique_ptr<CKestoReportChildWnd> made = makePage(report);
    if (!made)
        return nullptr;
    made->UpdateReport();
    m_stack->addWidget(made.get());
    return m_pages[report] = made.release();
}

CKestoReportChildWnd *CKestoBaseAnalysis::shownPage() const
{
    return m_shownReport ? m_pages.at(*m_shownReport) : nullptr;
}

bool CKestoBaseAnalysis::ShowReport(ANALYSIS_REPORT report)
{
    CKestoReportChildWnd *next = page(report);
    if (!next)
        return false;
    if (CKestoReportChildWnd *former = shownPage(); former && former != next) {
        former->UpDateParentViewPosition();
        m_flowRows = {}; // they hold while the flow page is shown
    }
    m_shownReport = report;
    selectChosenDays();
    m_calendar->setVisible(report != ANALYSIS_REPORT::Oximetry);
    m_stack->setCurrentWidget(next);
    updateShownPage();
    next->Display();
    return true;
}

void CKestoBaseAnalysis::dropPages()
{
    m_shownReport.reset();
    m_settingsRows = m_flowRows = {};
    for (const auto &[report, page] : std::exchange(m_pages, {}))
        delete page;
}

void CKestoBaseAnalysis::selectionChanged()
{
    // After its own click the calendar is left alone: it remembers where a range would start.
    if (!std::ranges::equal(m_calendar->GetSelectedItems(), selectedDays(), {}, &CMyOleDateTime::value,
                            &CMyOleDateTime::value))
        m_calendar->SelectItems(selectedDays());
    for (const auto &[report, page] : m_pages)
        page->NeedSelectionUpdate();
}

void CKestoBaseAnalysis::updateShownPage()
{
    if (CKestoReportChildWnd *shown = shownPage())
        shown->UpdateSelection(Days(selectedDays())); // a copy: the page may select others
}

void CKestoBaseAnalysis::chooseDays(Days days)
{
    select(std::move(days));
    updateShownPage();
    if (m_shownReport == ANALYSIS_REPORT::Flow)
        shownPage()->Display(); // it keeps its nights, and moves to the first one chosen
}

// Dialogs

void CKestoBaseAnalysis::choosePeriod()
{
    if (const auto dates = FillDlgDateArray(); m_shownReport == ANALYSIS_REPORT::Flow && dates.size() > 1)
        chooseFlowDates(dates);
    else
        chooseDaysBySettings();
}

void CKestoBaseAnalysis::chooseDaysBySettings()
{
    const SettingsList records = FillDlgSettingsBuffer();
    if (records.empty()) {
        MsgDlg(this).DoModal(Txt::Warning, Txt::NoDataAvailable);
        return;
    }
    std::vector<const CKestoBaseSettings *> rows;
    for (const auto &record : records)
        rows.push_back(record.get());
    DlgAnalysisPeriodOnSettings dialog(rows, m_settingsRows, this);
    auto period = dialog.exec() == QDialog::Accepted ? dialog.period() : std::nullopt;
    if (!period)
        return;
    m_settingsRows = dialog.GetItemsChecked();
    if (period->end == records.back()->GetNCDate().GetTruncate('d'))
        period->end = lastDayInUse(); // the last settings hold to the end
    chooseDays(daysBetween(period->start, period->end));
}

void CKestoBaseAnalysis::chooseFlowDates(const std::vector<CMyOleDateTime> &dates)
{
    SelectFLWDatesDlg dialog(dates, m_flowRows, this);
    if (dialog.exec() != QDialog::Accepted || dialog.GetItemsChecked().isEmpty())
        return;
    const bool found = useFlowOf(dialog.GetItemsChecked());
    if (found)
        m_flowRows = dialog.GetItemsChecked();
    // Either way the recordings have been read anew.
    shownPage()->NeedSelectionUpdate();
    shownPage()->UpdateReport();
    updateShownPage();
    if (!found)
        MsgDlg(this).DoModal(Txt::Warning, Txt::NoDataAvailable);
}

void CKestoBaseAnalysis::editParameters(const AnalyzeParameters &present, CSLDataPatient *patient,
                                        bool bilevel)
{
    // Another computer may have changed them since the analysis was opened, and may do so under the sheet.
    const AnalyzeParameters before = patient ? presentRecord(*patient).GetAP() : present;
    CSetComplianceValuesPSh sheet(
        before, {.spO2Page = m_shownReport == ANALYSIS_REPORT::Oximetry, .cpapOnly = !bilevel}, this);
    if (sheet.exec() != QDialog::Accepted)
        return;
    AnalyzeParameters chosen = sheet.GetAP();
    if (patient && chosen == before) {
        patient->SetAP(chosen); // already on disk
    } else if (patient) {
        const auto takeChanges = [&](CSLDataPatient &stored) { stored.GetAP().takeChanges(before, chosen); };
        if (!changePatient(*patient, takeChanges))
            return;
        chosen = patient->GetAP();
    }
    if (chosen == present)
        return;
    applyParameters(chosen);

    selectChosenDays();
    for (const auto &[report, page] : m_pages)
        page->UpdateReport();
    updateShownPage();
}
