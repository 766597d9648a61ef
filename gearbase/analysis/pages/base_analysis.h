#pragma once

#include "gearbase/analysis/pages/report_page.h"
#include "gearbase/dialogs/fields/checked_run.h"

#include <map>
#include <memory>
#include <optional>

class AnalyzeParameters;
class CCalendarGraph;
class CKestoBaseSettings;
class CSLDataPatient;
class QScrollArea;
class QStackedWidget;

enum class ANALYSIS_REPORT {
    GlobalInformation = 1,
    SettingsHistory = 2,
    Synthesis = 3,
    Treatment = 5,
    Waveforms = 6,
    Flow = 8,
    Oximetry = 9
};

/// The frame of an analysis: the compliance calendar above one of the report pages, and the dialogs that
/// change period and thresholds. Days, figures and the pages themselves come from the device family's view.
class CKestoBaseAnalysis : public QWidget
{
    Q_OBJECT
public:
    explicit CKestoBaseAnalysis(QWidget *parent);

    std::optional<ANALYSIS_REPORT> shownReport() const { return m_shownReport; }

protected:
    using SettingsList = std::vector<std::unique_ptr<CKestoBaseSettings>>;

    // What the family's view knows; asked only while it has data

    /// Null for a report that the family does not have.
    virtual std::unique_ptr<CKestoReportChildWnd> makePage(ANALYSIS_REPORT report) = 0;
    virtual const Days &selectedDays() const = 0;
    /// Where the offered period ends.
    virtual CMyOleDateTime lastDayInUse() const = 0;
    /// The user's choice; days outside the analysis period are dropped. selectionChanged() must follow.
    virtual void select(Days days) = 0;
    /// In place of what a page selected for itself: the days that the user chose last. Like select().
    virtual void selectChosenDays() = 0;
    /// The nights in which settings changed, oldest first: the last record of each, dated with that night.
    virtual SettingsList FillDlgSettingsBuffer() const = 0;
    /// One for each merged download that has flow.
    virtual std::vector<CMyOleDateTime> FillDlgDateArray() const = 0;
    /// Places in FillDlgDateArray(). False, with the flow as before, when they hold no recording.
    virtual bool useFlowOf(CheckedRun dates) = 0;
    virtual void applyParameters(const AnalyzeParameters &parameters) = 0;

    CCalendarGraph &calendar() const { return *m_calendar; }
    /// A message or a progress bar in place of calendar and page; null brings them back. The frame owns it.
    void cover(QWidget *notice);

    // Pages

    /// Made and filled when it is first asked for; null like makePage().
    CKestoReportChildWnd *page(ANALYSIS_REPORT report);
    CKestoReportChildWnd *shownPage() const;
    /// False, with the page before still shown, when there is no such report.
    bool ShowReport(ANALYSIS_REPORT report);
    /// Before the data go that the pages stand on.
    void dropPages();
    /// Shows the selection in the calendar and marks the pages. It fills none: a page may be the caller.
    void selectionChanged();
    void updateShownPage();

    // Dialogs

    /// By the page shown: the downloads whose flow is wanted, or the days by their settings.
    void choosePeriod();
    /// The new ones are stored with the patient, if there is one; when that fails the old ones stay.
    void editParameters(const AnalyzeParameters &present, CSLDataPatient *patient, bool bilevel);

private:
    void chooseDays(Days days);
    void chooseDaysBySettings();
    void chooseFlowDates(const std::vector<CMyOleDateTime> &dates);

    QStackedWidget *m_faces;     ///< the analysis and what covers it
    QScrollArea *m_analysisFace; ///< scrolls where the page has less room than it needs
    CCalendarGraph *m_calendar;
    QStackedWidget *m_stack;
    std::map<ANALYSIS_REPORT, CKestoReportChildWnd *> m_pages; ///< children of m_stack
    std::optional<ANALYSIS_REPORT> m_shownReport;
    CheckedRun m_settingsRows, m_flowRows; ///< as last chosen
};
