#pragma once

#include "app/patients/filing/download_filing.h"

class AppShell;
class QWidget;

/// Asks the questions of a filing in dialogs, and shows the patient in the identity band.
class FilingDialogs : public FilingQuestions
{
public:
    FilingDialogs(AppShell &shell, QWidget *window) : m_shell(shell), m_window(window) {}

    bool belongsToHolder(const CPUIDIdentity &holder, bool probably) override;
    Answer choosePatient(const std::vector<CPUIDIdentity> &patients) override;
    bool enterNewPatient(NewPatient &patient) override;
    bool addsRecordings(const QString &which) override { return addsData(which, false); }
    void tell(const QString &first, const QString &second, const QString &picture) override;
    void showPatient(const CPUIDIdentity &identity, std::shared_ptr<CSLDataPatient> patient) override;
    Progress progress() override;

private:
    bool addsData(const QString &which, bool probably);

    AppShell &m_shell;
    QWidget *m_window;
};
