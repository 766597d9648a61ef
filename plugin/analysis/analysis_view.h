#pragma once

#include "gearbase/analysis/pages/base_analysis.h"
#include "gearbase/main_pane.h"
#include "plugin/analysis/card_reader.h"

class CKestoAutoSettings;
class PeriodAnalysis;
class QPushButton;
class RecordingCommands;
class ReportPrinter;

/// The analysis of a download of an auto-CPAP or bilevel device: its pages and the commands of the task bar.
/// It also reads memory cards into new downloads.
class CKestoAutoAnalysis : public CKestoBaseAnalysis, public MainPaneView
{
    Q_OBJECT
public:
    CKestoAutoAnalysis(Shell &shell, QWidget *parent);
    ~CKestoAutoAnalysis() override;

    QWidget *pane() override { return this; }
    void showData(std::shared_ptr<CKestoBaseData> data, std::shared_ptr<CSLDataPatient> patient) override;
    void openDataFile() override;
    void runReport(ReportCommand command) override;
    void notesChanged() override;
    void runExpertKey(ExpertKey key) override;
    void readMemoryCard(CardReading reading) override;
    bool holdBack(Request request) override;
    Back goBack() override;
    bool mayCloseWindow() override { return !isReading(); }
    void aboutToBeReplaced() override { m_reader.reset(); }

    /// Null without data.
    const PeriodAnalysis *analysis() const { return m_analysis.get(); }
    /// Only with data, and until other data come.
    ReportPrinter printer();

protected:
    std::unique_ptr<CKestoReportChildWnd> makePage(ANALYSIS_REPORT report) override;
    const Days &selectedDays() const override;
    CMyOleDateTime lastDayInUse() const override;
    void select(Days days) override;
    void selectChosenDays() override;
    SettingsList FillDlgSettingsBuffer() const override;
    std::vector<CMyOleDateTime> FillDlgDateArray() const override;
    bool useFlowOf(CheckedRun dates) override;
    void applyParameters(const AnalyzeParameters &parameters) override;

private:
    struct PageKind;
    static const std::vector<PageKind> &pageKinds();
    static const PageKind *kindOf(std::optional<ANALYSIS_REPORT> report);

    void dropData();
    void showWhatThereIs();

    bool openReport(ANALYSIS_REPORT report);
    void runTool(ReportCommand command);
    void OnReportRClick();
    void showSession(const CMyOleDateTime &within);
    void showRecordingOf(const CMyOleDateTime &night);
    void OnActionEditionWaveForm();
    std::shared_ptr<CKestoAutoSettings> settingsForCard() const;
    void showPatientCard();

    QWidget *buildNoData();
    QWidget *buildReading();
    bool isReading() const { return m_reader != nullptr; }
    void stopReading();
    void endReading();

    Shell &m_shell;
    std::unique_ptr<PeriodAnalysis> m_analysis;
    std::unique_ptr<RecordingCommands> m_recordings; ///< they lie in the patient's folder: null without one
    std::pair<int, int> m_flowAreas;                 ///< first and last of those in use
    // The patient card and what it will program, until other data come or other settings are read
    std::shared_ptr<CDeviceSDcard> m_card;
    std::shared_ptr<CKestoAutoSettings> m_cardSettings;
    std::shared_ptr<const CKestoAutoSettings> m_formerSettings; ///< what they began with
    std::unique_ptr<CardReader> m_reader;                       ///< while a card is read
    Request m_heldBack = Request::None;

    QPushButton *m_cancel;
    QWidget *m_noDataNotice, *m_readingNotice;
};
