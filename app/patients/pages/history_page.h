#pragma once

#include "app/patients/pages/patient_page.h"
#include "common/foundation/texts/texts.h"

class AppShell;
class CNewTreatmentHistoryForm;
class CSelectAnalysisPeriode;
class PatientMgrView;

/// What there is of the current patient to analyse: a period of a device's data, or a single download.
class HistoryPage : public PatientPage
{
public:
    HistoryPage(AppShell &shell, PatientMgrView &manager, QWidget *parent);

    QString title() const override { return text(Txt::PatientTreatmentHistory); }

private:
    void readDownloads();
    void OnPeriodChosen();
    void openDownload(const QString &label);

    AppShell &m_shell;
    PatientMgrView &m_manager;
    CSelectAnalysisPeriode *m_period = nullptr;
    CNewTreatmentHistoryForm *m_downloads = nullptr;
};
