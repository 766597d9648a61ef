#include "app/patients/registry/patient_saving.h"

#include "app/patients/registry/patient_folder.h"
#include "app/patients/registry/patient_registry.h"
#include "app/patients/registry/patient_renaming.h"
#include "app/patients/registry/practitioner_files.h"
#include "common/foundation/files/app_folders.h"
#include "common/foundation/texts/file_messages.h"
#include "common/foundation/texts/texts.h"

#include <QDir>

namespace
{

QString accessDenied(const QString &path)
{
    return formatText(Txt::AccessToFileIsDenied, path);
}

bool storePractitioners(CSLDataPatient &patient, const CSLDataPatient &former)
{
    for (std::size_t i = 0; i < patient.physicians.size(); ++i) {
        CSLDataPhysician &practitioner = patient.physicians[i];
        const bool isNew = !practitioner.Name.isEmpty() && !(practitioner == former.physicians[i]);
        if (isNew && !PractitionerFiles::storePhysician(practitioner))
            return false;
    }
    return true;
}

/// Both steps or none.
std::optional<Refusal> renameAndChange(CSLDataPatient &patient, const QString &puid,
                                       const PatientChange &change, const Progress &progress)
{
    const QString formerPuid = patient.GetPUID();
    if (puid == formerPuid)
        return tryChangePatient(patient, change, progress);
    if (std::optional<Refusal> refusal = tryRenamePatientFolder(patient, puid, progress))
        return refusal;
    patient.SetPUID(puid);
    std::optional<Refusal> refusal = tryChangePatient(patient, change, progress);
    if (refusal && !tryRenamePatientFolder(patient, formerPuid))
        patient.SetPUID(formerPuid);
    return refusal;
}

} // namespace

std::optional<Refusal> tryAddPatient(CSLDataPatient &patient, const Progress &progress)
{
    CPUIDFinder registry(patient.patientRoot());
    std::optional<ChangeLock> lock; // without it, others take a folder without a record for one left behind
    std::optional<Refusal> refusal;
    bool isFolderMade = false, isStored = false;
    const auto fail = [&](const Refusal &reason) {
        refusal = reason;
        return false;
    };
    const Refusal taken{text(Txt::NumberAlreadyExists), Refusal::Cause::Taken};
    const auto add = [&] {
        if (registry.isTaken(patient.GetPUID())) // somebody at another computer was faster
            return fail(taken);
        if (registry.AddIdentity(CPUIDIdentity::of(patient)) != 0)
            return fail({text(Txt::PatientsNumberLimitReached)});
        lock.emplace(patient.folder(), progress);
        if (!*lock)
            return fail(patientIsBusy(patient.GetPUID(), *lock));
        try {
            isFolderMade = makePatientFolder(patient.folder());
            if (!isFolderMade) // by a computer that is still filling it: nobody has listed it yet
                return fail(taken);
            patient.expectNobody();
            patient.store();
            isStored = true;
            return true;
        } catch (const FileError &error) {
            return fail({notWritten(error)});
        }
    };
    if (registry.Change(add, progress))
        return std::nullopt;
    if (isStored && isFolderStillHis(patient) && ChangeLock::areKept())
        QDir(patient.folder()).removeRecursively(); // else the identifier would count as taken
    else if (isFolderMade)
        removeCutOffBeginning(patient.folder()); // no more: it can be another's by now
    return refusal ? refusal : registry.refusal();
}

std::optional<Refusal> replaceDamagedRecord(CSLDataPatient &damaged, const std::function<void()> &write,
                                            const Progress &progress)
{
    const QString file = damaged.patientFile();
    PatientLock lock(damaged, progress);
    if (!lock)
        return lock.refusal();
    if (!lock.stored().isUnreadable())
        return std::nullopt;
    try {
        if (!damaged.isUnreadable() || !damaged.setAsideDamagedFile())
            return Refusal{accessDenied(file)};
        write();
        return std::nullopt;
    } catch (const FileError &error) { // the damaged one is still there
        return Refusal{notWritten(error)};
    }
}

PatientSaving saveNewPatient(CSLDataPatient &patient, const Progress &progress)
{
    if (const std::optional<Refusal> refusal = CPUIDFinder(patient.patientRoot()).whyNotWritable())
        return {false, *refusal};
    if (!storePractitioners(patient, CSLDataPatient(patient.GetPUID(), patient.patientRoot())))
        return {false, accessDenied(AppFolders::inHome("PRT"))};
    const std::optional<Refusal> refusal = tryAddPatient(patient, progress);
    if (refusal)
        return {false, *refusal, refusal->cause == Refusal::Cause::Taken};
    return {true, {}};
}

PatientSaving saveChangedPatient(CSLDataPatient &patient, const PatientChange &edit, const Progress &progress)
{
    CSLDataPatient edited = patient;
    edit(edited);
    CPUIDFinder registry(patient.patientRoot());
    if (const std::optional<Refusal> refusal = registry.whyNotWritable())
        return {false, *refusal};
    if (!storePractitioners(edited, patient))
        return {false, accessDenied(AppFolders::inHome("PRT"))};
    const auto change = [&](CSLDataPatient &stored) {
        edit(stored);
        for (std::size_t i = 0; i < stored.physicians.size(); ++i)
            if (stored.physicians[i] == edited.physicians[i])
                stored.physicians[i].id = edited.physicians[i].id; // of the file that was just written
    };

    const QString formerPuid = patient.GetPUID();
    bool isSaved = false;
    std::optional<Refusal> refusal;
    const bool isListed = registry.Change(
        [&] {
            refusal = renameAndChange(patient, edited.GetPUID(), change, progress);
            isSaved = !refusal;
            if (isSaved && registry.replaceIdentity(formerPuid, CPUIDIdentity::of(patient)) != 0)
                registry.AddIdentity(CPUIDIdentity::of(patient));
            return isSaved;
        },
        progress);
    if (!isListed && !refusal)
        refusal = registry.refusal(); // when he is saved all the same, the list takes him from his file
    return {isSaved, refusal ? refusal->sentence : QString()};
}
