#include "app/patients/registry/entered_data.h"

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

} // namespace

bool haveSameEntries(const CSLDataPatient &one, const CSLDataPatient &other)
{
    return one.info == other.info && one.GetFreeNotes() == other.GetFreeNotes() &&
           one.GetTechNotes() == other.GetTechNotes() &&
           withoutEmptyParts(one.GetOxyNotes()) == withoutEmptyParts(other.GetOxyNotes()) &&
           one.physicians == other.physicians && one.insurance == other.insurance &&
           one.GetAP() == other.GetAP() && one.param == other.param;
}

void setEntries(CSLDataPatient &patient, const CSLDataPatient &from)
{
    patient.info = from.info;
    patient.physicians = from.physicians;
    patient.insurance = from.insurance;
    patient.SetAP(from.GetAP());
    patient.param = from.param;
}
