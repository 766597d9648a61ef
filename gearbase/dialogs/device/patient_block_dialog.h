#pragma once

#include "common/controls/dialogs/dialog_base.h"
#include "gearbase/data/download/patient_block.h"

/// Edits the names that a device keeps of its patient. Read them back when the dialog was accepted.
class PatientInformationsDlg : public CQDVDialog
{
    Q_OBJECT
public:
    using Names = PatientBlockNames;

    explicit PatientInformationsDlg(const Names &names, QWidget *parent = nullptr);
    const Names &names() const { return m_names; }

protected:
    bool takeBack() override;

private:
    Names m_names;
    QLineEdit *m_lastName, *m_firstName, *m_specialist, *m_generalPractitioner;
};
