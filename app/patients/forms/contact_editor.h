#pragma once

#include "app/patients/forms/body_measure.h"
#include "common/foundation/patient/insurance.h"
#include "common/foundation/patient/patient_info.h"
#include "common/foundation/patient/physician.h"
#include "common/foundation/texts/texts.h"

#include <QScrollArea>

#include <array>
#include <functional>
#include <optional>
#include <vector>

class CBlueEdit;
class PhotoButton;
class QComboBox;
class QGridLayout;

/// What the contact editor takes and gives back.
struct PatientContact {
    QString puid;
    CSLDataPatientInfo info;
    CSLDataInsuranceInfo insurance;
    std::array<CSLDataPhysician, 3> physicians;
};

/// The form in which a patient's contact data are typed. It neither judges nor writes them. What its user has
/// not touched comes back exactly as it was given, notes included.
class CPatientContactInfoEdit : public QScrollArea
{
    Q_OBJECT
public:
    /// `photo` is the patient's present one, if any; metric units are cm and kg, the others in and lb.
    CPatientContactInfoEdit(PatientContact contact, const QString &photo, bool metricUnits,
                            QWidget *parent = nullptr);

    PatientContact GetData() const;
    /// Puts what the user has changed into a later state of the same patient; a practitioner changes whole.
    PatientContact appliedTo(PatientContact contact) const;
    bool hasChanges() const;
    /// False for a typed birth date that is none.
    bool isBirthDateValid() const;
    /// A height or weight that was changed to one that nobody has.
    std::optional<BodyMeasure> wrongMeasure() const;
    struct LimitedField {
        QString name;
        int limit = 0; ///< characters; 0 is none
    };
    /// One whose text was changed to one that is too long.
    std::optional<LimitedField> overfilledField() const;
    /// The file of a new photo; empty when none was chosen.
    const QString &chosenPicture() const { return m_picture; }
    /// As if it had been typed.
    void setIdentifier(const QString &puid);
    /// Puts the focus on the field of that name, "puid" for one.
    void goToField(const QString &name);

private:
    using TextOf = std::function<QString &(PatientContact &)>;
    /// A control and the value behind it; both speak in texts.
    struct Entry {
        std::function<void(PatientContact &)> show;
        std::function<QString()> read;
        std::function<void(PatientContact &, const QString &)> store;
        int practitioner = -1; ///< whose value it is; -1: the patient's own
        QString shown = {};
        LimitedField field = {};

        bool isChanged() const { return read() != shown; }
    };
    struct Field {
        QString name;
        Txt label;
        int limit; ///< for typing; what is stored may be longer
        TextOf value;
        bool isWide = false;
    };

    QWidget *buildIdentity();
    QWidget *buildAddress(Txt title, const QString &name, PostalAddress CSLDataPatientInfo::*address);
    QWidget *buildPractitioners();
    void buildPractitioner(int slot, QGridLayout &grid);
    QWidget *buildInsurance();

    CBlueEdit *addText(const Field &field, int practitioner = -1);
    QWidget *addMeasure(const BodyMeasure &measure);
    CBlueEdit *addBirthDate();
    template <typename Value>
    QComboBox *addChoice(const QString &name, const std::vector<Txt> &texts, Value value,
                         int practitioner = -1, int first = 0);
    CBlueEdit *addEdit(const QString &name);
    void addEntry(Entry entry);
    void moveFocus(const CBlueEdit *from, int key);

    void choosePractitioner(int slot);
    void showPractitioner(int slot, const CSLDataPhysician &practitioner);
    bool isReplaced(int slot) const { return m_contact.physicians[slot] != m_givenPhysicians[slot]; }
    void choosePicture();

    PatientContact m_contact; ///< as it was given, but for practitioners chosen since
    const std::array<CSLDataPhysician, 3> m_givenPhysicians;
    const bool m_metricUnits;
    std::vector<Entry> m_entries;
    std::vector<CBlueEdit *> m_ring; ///< Return, Down and Up lead from one to the next
    CBlueEdit *m_birthDate;
    PhotoButton *m_photo;
    QString m_picture;
};
