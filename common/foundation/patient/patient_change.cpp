#include "common/foundation/patient/patient_change.h"

#include "common/foundation/files/stored_file.h"
#include "common/foundation/patient/patient_root.h"
#include "common/foundation/texts/file_messages.h"
#include "common/foundation/texts/notifier.h"

#include <QDir>

namespace
{

/// `stored` has the identifier of `known`, and is loaded here.
bool isStillHim(const CSLDataPatient &known, CSLDataPatient &stored)
{
    return !known.isMissing() && (stored.Load(true) == 0 || stored.isUnreadable()) &&
           !isSomebodyElse(known.person(), stored.person());
}

std::optional<Refusal> changeOnDisk(CSLDataPatient &patient, const PatientChange &change,
                                    const Progress &progress)
{
    PatientLock lock(patient, progress);
    if (!lock)
        return lock.refusal();
    CSLDataPatient &stored = lock.stored();
    if (stored.isUnreadable())
        return Refusal{formatText(Txt::UnableToOpenFile, stored.patientFile())};
    change(stored);
    try {
        stored.store();
    } catch (const FileError &error) {
        return ChangeLock::areKept()
                   ? Refusal{notWritten(error)}
                   : Refusal{formatText(Txt::PatientIsBusy, patient.GetPUID()), Refusal::Cause::Busy};
    }
    patient = std::move(stored);
    return std::nullopt;
}

} // namespace

PatientLock::PatientLock(const CSLDataPatient &patient, const Progress &progress)
    : m_stored(patient.GetPUID(), patient.patientRoot())
{
    if (!m_stored.folder().isEmpty())
        m_lock.emplace(m_stored.folder(), progress);
    if (m_lock && !*m_lock)
        m_refusal = patientIsBusy(patient.GetPUID(), *m_lock);
    else if (!m_lock || !isStillHim(patient, m_stored))
        m_refusal = patientHasGone(patient);
}

bool isFolderStillHis(const CSLDataPatient &patient)
{
    CSLDataPatient stored(patient.GetPUID(), patient.patientRoot());
    return isStillHim(patient, stored);
}

CSLDataPatient presentRecord(const CSLDataPatient &patient)
{
    CSLDataPatient stored(patient.GetPUID(), patient.patientRoot());
    return isStillHim(patient, stored) && !stored.isUnreadable() ? stored : patient;
}

std::optional<Refusal> tryChangePatient(CSLDataPatient &patient, const PatientChange &change,
                                        const Progress &progress)
{
    const bool wasDamaged = patient.hadDamagedCompanion();
    if (std::optional<Refusal> refusal = changeOnDisk(patient, change, progress))
        return refusal;
    if (patient.hadDamagedCompanion() && !wasDamaged)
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
    if (lock.isStopped())
        return {{}, Refusal::Cause::Stopped};
    return {formatText(Txt::PatientIsBusy, puid), Refusal::Cause::Busy};
}

Refusal patientHasGone(const CSLDataPatient &patient)
{
    const QString sentence = isPatientRootReached(patient.patientRoot())
                                 ? formatText(Txt::PatientHasGone, patient.GetPUID())
                                 : formatText(Txt::PatientRootIsGone, QDir::cleanPath(patient.patientRoot()));
    return {sentence, Refusal::Cause::Gone};
}
