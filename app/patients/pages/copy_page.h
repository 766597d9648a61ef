#pragma once

#include "app/patients/pages/patient_page.h"
#include "app/patients/registry/copy_matching.h"

#include <vector>

class AppShell;
class CSmartList2Ctrl;
class PatientMgrView;
class QLineEdit;

/// Copies patients between the program's own folder of patients, on the left, and another one, which the
/// profile remembers.
class CopyPage : public PatientPage
{
public:
    /// Imports or exports, by the page that is being entered.
    CopyPage(AppShell &shell, PatientMgrView &manager, QWidget *parent);

    QString title() const override;

private:
    /// One folder of patients.
    struct Side {
        QString root;                        ///< empty: none
        std::vector<CPUIDIdentity> patients; ///< as the list shows them
        QLineEdit *path = nullptr;
        CSmartList2Ctrl *list = nullptr;
    };

    QWidget *buildHeading();
    QWidget *buildSide(Side &side, const QString &name, const QString &label, QWidget *chooser);
    QWidget *buildCommands();

    Side &source() { return m_imports ? m_right : m_left; }
    Side &target() { return m_imports ? m_left : m_right; }
    void FillFolderPatientList(Side &side);
    void OnChooseRightFolder();
    void OnCopySelection();
    void OnCopyAll();
    void copy(const std::vector<CPUIDIdentity> &patients);
    SamePatient askSamePatient(const CPUIDIdentity &source, const CPUIDIdentity &known);
    bool askToTakeOver(const std::vector<CPUIDIdentity> &differing);

    PatientMgrView &m_manager;
    const bool m_imports;
    Side m_left, m_right;
    QWidget *m_commands;
};
