#pragma once

#include "common/controls/dialogs/dialog_base.h"
#include "gearbase/data/recording/recording_periods.h"

class COxyPeriodsListTreeNavCtrl;
class QLabel;

/// Chooses which recordings to analyse, among a patient's nights with data. An unchanged choice counts as
/// cancelled.
class CDlgAnalysisPeriodForOxy : public CQDVDialog
{
    Q_OBJECT
public:
    explicit CDlgAnalysisPeriodForOxy(QWidget *parent = nullptr);

    /// The period chosen for the whole analysis; before SetParameters().
    void SetFilterBounds(const CMyOleDateTime &from, const CMyOleDateTime &to);
    /// Once, before the dialog is shown. The index outlives the dialog; `periods` is the present choice.
    void SetParameters(const CSLDataOxyIndex *index, const std::vector<CSLDataPatientAnalysisPeriod> &periods,
                       unsigned maximumDays);
    /// The ticked periods, or all.
    std::vector<CSLDataPatientAnalysisPeriod> GetResults(bool all) const { return m_handler.GetResults(all); }

    void accept() override;

private:
    void fillList();
    void readTicks();

    COxyAnalysisPeriodsDataHandler m_handler;
    QLabel *m_warning;
    COxyPeriodsListTreeNavCtrl *m_list;
};
