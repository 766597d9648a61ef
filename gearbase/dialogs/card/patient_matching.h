#pragma once

#include "common/controls/dialogs/dialog_base.h"

#include <cstddef>
#include <optional>
#include <vector>

class QComboBox;
class QPushButton;
class QRadioButton;

/// Asks to whom a download belongs: to a new patient or to one of those there are.
class CMgrComplianceDlg : public CQDVDialog
{
    Q_OBJECT
public:
    enum class Mode { None, NewPatient, ExistingPatient, Cancelled };
    struct Patient {
        QString puid, displayName;
    };

    explicit CMgrComplianceDlg(QWidget *parent = nullptr);

    /// Before the dialog is shown.
    void AddPuid(const Patient &patient) { m_patients.push_back(patient); }
    Mode GetMode() const { return m_mode; }
    const QString &GetExistingPuid() const { return m_puid; }

    /// Only the Cancel button cancels: a download is not to be lost by a key pressed too often.
    void reject() override {}

protected:
    void showEvent(QShowEvent *event) override;
    bool takeBack() override;

private:
    void choose(Mode mode);
    void updateOk();
    void showMatches(const QString &typed);

    std::vector<Patient> m_patients;
    Mode m_mode = Mode::None;
    QString m_puid;
    QRadioButton *m_new, *m_existing;
    QComboBox *m_list;
    std::vector<std::size_t> m_shown;        ///< the patient behind each entry of the list
    std::optional<std::size_t> m_lastChosen; ///< stays in the list while the user types another name
};

/// The shortest form for a new patient. Whether his identifier is free is for the caller to check.
class CNewPatientFastDlg : public CQDVDialog
{
    Q_OBJECT
public:
    explicit CNewPatientFastDlg(QWidget *parent = nullptr);

    void SetLastName(const QString &name);
    void SetFirstName(const QString &name);
    void SetMaidenName(const QString &name);
    void SetMiddleName(const QString &name);
    void SetPatientID(const QString &puid);
    QString GetLastName() const;
    QString GetFirstName() const;
    QString GetMaidenName() const;
    QString GetMiddleName() const;
    QString GetPatientID() const;
    /// The identifier that is shown has been refused: the user types another one over it.
    void goToPatientID();

protected:
    /// Offers the identifier in place of a last name that was left out.
    bool takeBack() override;

private:
    QLineEdit *m_lastName, *m_firstName, *m_maidenName, *m_middleName, *m_puid;
};
