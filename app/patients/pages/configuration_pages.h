#pragma once

#include "app/patients/pages/patient_page.h"

class AppShell;
class PatientMgrView;
class QVBoxLayout;

/// The buttons behind which the program's settings are edited.
class ConfigurationPage : public PatientPage
{
public:
    ConfigurationPage(AppShell &shell, PatientMgrView &manager, QWidget *parent);

    QString title() const override { return {}; }

private:
    void addButton(QVBoxLayout &column, const char *name, const QString &caption, const QString &picture,
                   void (ConfigurationPage::*command)());

    void chooseLanguage();
    void editConnection();
    void editUnits();
    void editAnalysisParameters();
    void editGeneralValues();
    void editProvider();
    void exchangeTemplates();

    AppShell &m_shell;
    PatientMgrView &m_manager;
};

/// A button for each language of the program.
class LanguagePage : public PatientPage
{
public:
    LanguagePage(AppShell &shell, PatientMgrView &manager, QWidget *parent);

    QString title() const override { return {}; }
};

/// The thresholds of the analysis that new patients start with.
void EditComplianceValues(QWidget *parent = nullptr);
/// Takes the answer of a change to the profile.
void tellUnlessStored(bool isStored);
