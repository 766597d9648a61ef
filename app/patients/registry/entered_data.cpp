#include "app/patients/registry/entered_data.h"

#include "app/patients/registry/patient_comparison.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/patient/patient_record.h"

namespace
{

/// Empty parts at the end come and go with the companion file.
QString withoutEmptyParts(QString notes)
{
    while (notes.endsWith(g_NotesSeparator))
        notes.chop(g_NotesSeparator.size());
    return notes;
}

/// Who somebody is must not be forgotten where it is known.
CSLDataPatientInfo infoWith(const CSLDataPatient &entered, const CSLDataPatientInfo &known)
{
    CSLDataPatientInfo info = entered.info;
    if (givenLastName(info.lastName, entered.GetPUID()).isEmpty())
        info.lastName = known.lastName;
    if (givenName(info.firstName).isEmpty())
        info.firstName = known.firstName;
    if (!isBirthDateGiven(info.birthDate))
        info.birthDate = known.birthDate;
    return info;
}

} // namespace

bool haveSameEntries(const CSLDataPatient &patient, const CSLDataPatient &from)
{
    return patient.info == infoWith(from, patient.info) && patient.GetFreeNotes() == from.GetFreeNotes() &&
           patient.GetTechNotes() == from.GetTechNotes() &&
           withoutEmptyParts(patient.GetOxyNotes()) == withoutEmptyParts(from.GetOxyNotes()) &&
           patient.physicians == from.physicians && patient.insurance == from.insurance &&
           patient.GetAP() == from.GetAP() && patient.param == from.param;
}

void setEntries(CSLDataPatient &patient, const CSLDataPatient &from)
{
    patient.info = infoWith(from, patient.info);
    patient.physicians = from.physicians;
    patient.insurance = from.insurance;
    patient.SetAP(from.GetAP());
    patient.param = from.param;
}
