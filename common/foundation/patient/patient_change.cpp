#include "common/foundation/patient/patient_change.h"

#include "common/foundation/files/stored_file.h"
#include "common/foundation/patient/patient_record.h"
#include "common/foundation/patient/patient_root.h"
#include "common/foundation/patient/same_person.h"
#include "common/foundation/texts/file_messages.h"
#include "common/foundation/texts/notifier.h"

#include <QDir>

namespace
{

std::optional<Refusal> changeOnDisk(const CSLDataPatient &known, CSLDataPatient &stored,
                                    const PatientChange &change, const ChangeLock::KeepWaiting &keepWaiting)
{
    const auto gone = [&] { return Refusal{whyPatientIsMissing(stored), false, true}; };
    if (stored.folder().isEmpty())
        return gone();
    const ChangeLock lock(stored.folder(), keepWaiting);
    if (!lock)
        return patientIsBusy(stored.GetPUID(), lock);
    if (stored.Load(true) != 0)
        return stored.isUnreadable() ? Refusal{formatText(Txt::UnableToOpenFile, stored.patientFile())}
                                     : gone();
    if (isSomebodyElse(known.info, stored.info))
        return gone();
    change(stored);
    try {
        stored.store();
        return std::nullopt;
    } catch (const FileError &error) {
        return Refusal{notWritten(error)};
    }
}

} // namespace

std::optional<Refusal> tryChangePatient(CSLDataPatient &patient, const PatientChange &change,
                                        const ChangeLock::KeepWaiting &keepWaiting)
{
    CSLDataPatient stored(patient.GetPUID(), patient.patientRoot());
    if (std::optional<Refusal> refusal = changeOnDisk(patient, stored, change, keepWaiting))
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
    const std::optional<Refusal> refusal = tryChangePatient(patient, change);
    if (refusal)
        Notifier::current().tell(refusal->sentence);
    return !refusal;
}

Refusal patientIsBusy(const QString &puid, const ChangeLock &lock)
{
    return {lock.isStopped() ? QString() : formatText(Txt::PatientIsBusy, puid), true};
}

QString whyPatientIsMissing(const CSLDataPatient &patient)
{
    return isPatientRootReached(patient.patientRoot())
               ? formatText(Txt::PatientHasGone, patient.GetPUID())
               : formatText(Txt::PatientRootIsGone, QDir::cleanPath(patient.patientRoot()));
}
