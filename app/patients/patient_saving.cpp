#include "app/patients/patient_saving.h"

#include "app/patients/patient_folder.h"
#include "app/patients/patient_registry.h"
#include "app/shell/practitioner_files.h"
#include "common/foundation/app_folders.h"
#include "common/foundation/notifier.h"
#include "common/foundation/patient_record.h"

#include <QDir>
#include <QFileInfo>

namespace
{

bool refuse(const QString &path)
{
    Notifier::current().tell(formatText(Txt::AccessToFileIsDenied, path));
    return false;
}

bool storePractitioners(CSLDataPatient &patient, const CSLDataPatient &former)
{
    for (std::size_t i = 0; i < patient.physicians.size(); ++i) {
        CSLDataPhysician &practitioner = patient.physicians[i];
        const bool isNew = !practitioner.Name.isEmpty() && !(practitioner == former.physicians[i]);
        if (isNew && !PractitionerFiles::StorePhysician(practitioner))
            return refuse(AppFolders::inHome("PRT"));
    }
    return true;
}

} // namespace

bool SaveNewPatient(CSLDataPatient &patient)
{
    const QString puid = patient.GetPUID(), folder = patient.folder();
    if (folder.isEmpty() || QFileInfo::exists(folder)) // somebody at another computer may have been faster
        return refuse(folder.isEmpty() ? puid : folder);
    CPUIDFinder registry(patient.patientRoot());
    if (!registry.CanWriteListFile(true) ||
        !storePractitioners(patient, CSLDataPatient(puid, patient.patientRoot())))
        return false;
    if (registry.Load() != 0 || registry.AddIdentity(CPUIDIdentity::of(patient)) != 0 || registry.Save() != 0)
        return refuse(registry.listFile());
    if (patient.Save(true) == 0)
        return true;

    registry.RemoveIdentity(puid);
    registry.Save();
    QDir(folder).removeRecursively(); // else the identifier would count as taken
    return false;
}

bool SaveChangedPatient(const CSLDataPatient &former, CSLDataPatient &patient)
{
    const QString root = patient.patientRoot(), formerPuid = former.GetPUID(), puid = patient.GetPUID();
    CPUIDFinder registry(root);
    if (!registry.CanWriteListFile(true) || !storePractitioners(patient, former))
        return false;
    if (registry.Load() != 0)
        return refuse(registry.listFile());
    if (puid != formerPuid && !RenamePatientFolder(root, formerPuid, puid))
        return refuse(former.folder());

    const auto undo = [&] {
        if (puid != formerPuid)
            RenamePatientFolder(root, puid, formerPuid);
        return false;
    };
    CPUIDFinder before = registry;
    const CPUIDIdentity identity = CPUIDIdentity::of(patient);
    if ((registry.ReplaceIdentity(formerPuid, identity) != 0 && registry.AddIdentity(identity) != 0) ||
        registry.Save() != 0) {
        refuse(registry.listFile());
        return undo();
    }
    if (patient.Save(true) == 0)
        return true;
    before.Save();
    return undo();
}
