#pragma once

#include "app/patients/pages/patient_page.h"
#include "common/foundation/texts/texts.h"

class AppShell;
class PatientMgrView;

/// What can be done with a device's memory card.
class CardUtilitiesPage : public PatientPage
{
public:
    CardUtilitiesPage(AppShell &shell, PatientMgrView &manager, QWidget *parent);

    QString title() const override { return text(Txt::SDCardUtilities); }

private:
    void OnCardImport();
    void OnPatientCard();
    void OnMaintenanceCard();

    AppShell &m_shell;
    PatientMgrView &m_manager;
};

/// What a memory card will change on its device.
class CardProgrammingPage : public PatientPage
{
public:
    CardProgrammingPage(AppShell &shell, PatientMgrView &manager, QWidget *parent);

    QString title() const override { return text(Txt::ProgrammingMemoryCard); }
};
