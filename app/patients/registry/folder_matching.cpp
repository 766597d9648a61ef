#include "app/patients/registry/folder_matching.h"

#include "app/patients/registry/patient_folder.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/patient/patient_record.h"

#include <QHash>

#include <algorithm>
#include <map>
#include <mutex>

namespace
{

/// Reads one patient file. One that cannot be read is not tried again until it changes.
std::optional<CPUIDIdentity> readIdentity(const QString &root, const PatientInFolder &found)
{
    static std::mutex mutex;
    static std::map<QString, FileStamp> unreadable;

    CSLDataPatient patient(found.puid, root);
    {
        const std::lock_guard lock(mutex);
        const auto known = unreadable.find(patient.folder());
        if (known != unreadable.end() && known->second == found.file)
            return std::nullopt;
    }
    if (patient.Load(true) == 0)
        return CPUIDIdentity::of(patient);
    const std::lock_guard lock(mutex);
    unreadable[patient.folder()] = found.file;
    return std::nullopt;
}

/// A folder that was moved in keeps the times of its files. The clock of a disk is coarse: the same time may
/// be a later one.
bool isNewer(const QString &folder, const FileStamp &patientFile, const FileStamp &listFile)
{
    return std::max(patientFile.changed, FileStamp::of(folder).changed) >= listFile.changed;
}

} // namespace

std::optional<PatientsInFolders> FindPatientsInFolders(const QString &root,
                                                       const std::vector<CPUIDIdentity> &listed,
                                                       const FileStamp &listFile, const Progress &progress)
{
    const auto entries = entriesOf(root);
    if (!entries)
        return std::nullopt;
    QHash<QString, const CPUIDIdentity *> byIdentifier;
    for (const CPUIDIdentity &identity : listed)
        byIdentifier.insert(identity.puid, &identity);

    PatientsInFolders result;
    for (std::size_t i = 0; i < entries->size(); ++i) {
        const auto &[name, isFolder, isLink] = (*entries)[i];
        const auto found =
            isFolder && !name.startsWith(g_DeletedPatientPrefix) ? patientIn(root, name) : std::nullopt;
        if (!found)
            continue;
        const CPUIDIdentity *known = byIdentifier.value(found->puid);
        std::optional<CPUIDIdentity> read;
        if (!known || isNewer(root + '/' + name, found->file, listFile)) {
            if (!progress(i, entries->size()))
                return std::nullopt;
            read = readIdentity(root, *found);
        }
        result.hasReadFiles = result.hasReadFiles || read;
        if (read || known)
            result.patients.push_back(read ? *read : *known);
    }
    return result;
}
