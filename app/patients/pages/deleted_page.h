#pragma once

#include "app/patients/pages/patient_page.h"
#include "common/foundation/texts/texts.h"

class AppShell;
class CSmartList2Ctrl;
class PatientMgrView;

/// The patients who were deleted; their folders are still there.
class DeletedPage : public PatientPage
{
public:
    DeletedPage(AppShell &shell, PatientMgrView &manager, QWidget *parent);

    QString title() const override { return text(Txt::ListOfDeletedPatients); }

private:
    void fill(const QString &root);

    CSmartList2Ctrl *m_list;
};
