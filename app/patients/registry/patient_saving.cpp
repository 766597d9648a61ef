#include "app/patients/registry/patient_saving.h"

#include "app/patients/registry/patient_registry.h"
#include "app/patients/registry/patient_renaming.h"
#include "app/patients/registry/practitioner_files.h"
#include "common/foundation/files/app_folders.h"
#include "common/foundation/patient/patient_record.h"
#include "common/foundation/texts/file_messages.h"
#include "common/foundation/texts/notifier.h"

#include <QDir>
#include <QFileInfo>

namespace
{

QString accessDenied(const QString &path)
{
    return formatText(Txt::AccessToFileIsDenied, path);
}

bool refuse(const QString &sentence)
{
    Notifier::current().tell(sentence);
    return false;
}

bool storePractitioners(CSLDataPatient &patient, const CSLDataPatient &former)
{
    for (std::size_t i = 0; i < patient.physicians.size(); ++i) {
        CSLDataPhysician &practitioner = patient.physicians[i];
        const bool isNew = !practitioner.Name.isEmpty() && !(practitioner == former.physicians[i]);
        if (isNew && !PractitionerFiles::StorePhysician(practitioner))
            return refuse(accessDenied(AppFolders::inHome("PRT")));
    }
    return true;
}

/// Both steps or none; answers the sentence of a refusal.
std::optional<QString> renameAndChange(CSLDataPatient &patient, const QString &puid,
                                       const PatientChange &change)
{
    const QString root = patient.patientRoot(), formerPuid = patient.GetPUID();
    if (puid == formerPuid)
        return tryChangePatient(patient, change);
    if (!QFileInfo::exists(patient.patientFile()))
        return formatText(Txt::PatientHasGone, formerPuid);
    if (!RenamePatientFolder(root, formerPuid, puid))
        return accessDenied(patient.folder());
    patient.SetPUID(puid);
    const std::optional<QString> refusal = tryChangePatient(patient, change);
    if (refusal) {
        RenamePatientFolder(root, puid, formerPuid);
        patient.SetPUID(formerPuid);
    }
    return refusal;
}

} // namespace

std::optional<QString> TryAddPatient(CSLDataPatient &patient)
{
    CPUIDFinder registry(patient.patientRoot());
    QString refusal = accessDenied(registry.listFile());
    bool isBegun = false;
    const auto fail = [&](const QString &sentence) {
        refusal = sentence;
        return false;
    };
    const auto add = [&] {
        if (registry.IsTaken(patient.GetPUID())) // somebody at another computer was faster
            return fail(text(Txt::NumberAlreadyExists));
        if (registry.AddIdentity(CPUIDIdentity::of(patient)) != 0)
            return fail(text(Txt::PatientsNumberLimitReached));
        isBegun = true;
        try {
            patient.store();
            return true;
        } catch (const FileError &error) {
            return fail(notWritten(error));
        }
    };
    if (registry.Change(add))
        return std::nullopt;
    if (isBegun && !patient.folder().isEmpty())
        QDir(patient.folder()).removeRecursively(); // else the identifier would count as taken
    return refusal;
}

bool SaveNewPatient(CSLDataPatient &patient)
{
    if (!CPUIDFinder(patient.patientRoot()).CanWriteListFile(true) ||
        !storePractitioners(patient, CSLDataPatient(patient.GetPUID(), patient.patientRoot())))
        return false;
    const std::optional<QString> refusal = TryAddPatient(patient);
    return !refusal || refuse(*refusal);
}

bool SaveChangedPatient(CSLDataPatient &patient, const PatientChange &edit)
{
    CSLDataPatient edited = patient;
    edit(edited);
    CPUIDFinder registry(patient.patientRoot());
    if (!registry.CanWriteListFile(true) || !storePractitioners(edited, patient))
        return false;
    const auto change = [&](CSLDataPatient &stored) {
        edit(stored);
        for (std::size_t i = 0; i < stored.physicians.size(); ++i)
            if (stored.physicians[i] == edited.physicians[i])
                stored.physicians[i].id = edited.physicians[i].id; // of the file that was just written
    };

    const QString formerPuid = patient.GetPUID();
    std::optional<QString> refusal = accessDenied(registry.listFile());
    const bool isListed = registry.Change([&] {
        refusal = renameAndChange(patient, edited.GetPUID(), change);
        if (!refusal && registry.ReplaceIdentity(formerPuid, CPUIDIdentity::of(patient)) != 0)
            registry.AddIdentity(CPUIDIdentity::of(patient));
        return !refusal;
    });
    if (refusal)
        return refuse(*refusal);
    if (!isListed) // he is saved all the same, and the list takes him from his file
        Notifier::current().tell(accessDenied(registry.listFile()));
    return true;
}
