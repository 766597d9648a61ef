#pragma once

#include "app/patients/pages/patient_page.h"
#include "app/patients/registry/patient_saving.h"
#include "common/foundation/texts/texts.h"

#include <memory>

class AppShell;
class CPatientContactInfoEdit;
class CSLDataPatient;
class PatientMgrView;
struct PatientContact;

/// A page with the contact editor and the button that saves what it holds.
class ContactPage : public PatientPage
{
public:
    QString title() const override { return text(Txt::PatientPersonalInformation); }

protected:
    ContactPage(AppShell &shell, PatientMgrView &manager, QWidget *parent);

    void setEditor(PatientContact contact, const QString &photo);
    virtual void save() = 0;
    /// An identifier that no other patient has and that can name a folder; tells the user otherwise.
    bool checkIdentifier(const QString &puid);
    /// Whether all else was typed as it can be kept; tells the user otherwise.
    bool checkEntries() { return checkBirthDate() && checkMeasures() && checkLengths(); }
    bool confirm(Txt first, Txt second);
    /// Runs it with a progress box and tells of it. Not saved: the page stays, with what was typed.
    PatientSaving runSaving(const std::function<PatientSaving(const Progress &)> &save);
    /// The one that was chosen, if any; tells why it cannot.
    void storePhoto(const CSLDataPatient &patient);
    /// The saved patient becomes the current one, and the list is shown.
    void finish(const CSLDataPatient &patient);

    AppShell &m_shell;
    PatientMgrView &m_manager;
    CPatientContactInfoEdit *m_editor = nullptr;

private:
    bool checkBirthDate();
    bool checkMeasures();
    bool checkLengths();
};

/// The page on which a patient is entered and filed for the first time.
class NewPatientPage : public ContactPage
{
public:
    NewPatientPage(AppShell &shell, PatientMgrView &manager, QWidget *parent);

    bool mayLeave() override;

private:
    void save() override;
    void replaceProposal(const QString &refused);

    QString m_proposal; ///< the identifier that the page has chosen itself
};

/// Changes the current patient.
class EditPage : public ContactPage
{
public:
    EditPage(AppShell &shell, PatientMgrView &manager, QWidget *parent);

    bool mayLeave() override;

private:
    void save() override;
    bool replaceDamagedFile();

    std::shared_ptr<CSLDataPatient>
        m_patient; ///< as he was when the page opened; null: there is no current patient
};
