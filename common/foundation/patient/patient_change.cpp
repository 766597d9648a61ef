#include "common/foundation/patient/patient_change.h"

#include "common/foundation/files/change_lock.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/patient/patient_record.h"
#include "common/foundation/texts/file_messages.h"
#include "common/foundation/texts/notifier.h"

namespace
{

std::optional<QString> changeOnDisk(CSLDataPatient &stored, const PatientChange &change)
{
    const QString gone = formatText(Txt::PatientHasGone, stored.GetPUID());
    if (stored.folder().isEmpty())
        return gone;
    const ChangeLock lock(stored.folder());
    if (stored.Load(true) != 0)
        return stored.isUnreadable() ? formatText(Txt::UnableToOpenFile, stored.patientFile()) : gone;
    change(stored);
    try {
        stored.store();
        return std::nullopt;
    } catch (const FileError &error) {
        return notWritten(error);
    }
}

} // namespace

std::optional<QString> tryChangePatient(CSLDataPatient &patient, const PatientChange &change)
{
    CSLDataPatient stored(patient.GetPUID(), patient.patientRoot());
    if (std::optional<QString> refusal = changeOnDisk(stored, change))
        return refusal;
    const bool isNews = stored.hadDamagedCompanion() && !patient.hadDamagedCompanion();
    patient = std::move(stored);
    if (isNews)
        Notifier::current().tell(
            formatText(Txt::UnableToOpenFile, XMLPatientFile::pathFor(patient.patientFile())));
    return std::nullopt;
}

bool changePatient(CSLDataPatient &patient, const PatientChange &change)
{
    const std::optional<QString> refusal = tryChangePatient(patient, change);
    if (refusal)
        Notifier::current().tell(*refusal);
    return !refusal;
}
