#include "app/patients/registry/folder_matching.h"

#include "app/patients/registry/at_once.h"
#include "app/patients/registry/patient_folder.h"
#include "common/foundation/files/safe_path.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/patient/patient_record.h"

#include <QHash>

#include <algorithm>
#include <map>
#include <mutex>

namespace
{

/// Remembers the files of patients who are not in the list, because their file cannot be read or because the
/// list is full. Else each look at the folders would read all of them again; so only a changed file is read.
class UnlistedPatients
{
public:
    std::optional<CPUIDIdentity> read(const QString &root, const PatientInFolder &found)
    {
        CSLDataPatient patient(found.puid, root);
        {
            const std::lock_guard lock(m_mutex);
            const auto known = m_files.find(patient.folder());
            if (known != m_files.end() && known->second.stamp == found.file)
                return known->second.identity;
        }
        const auto identity =
            patient.Load(true) == 0 ? std::optional(CPUIDIdentity::of(patient)) : std::nullopt;
        if (!identity && !canBeOpened(patient.patientFile()))
            return std::nullopt; // a server that does not answer now may do so next time
        const std::lock_guard lock(m_mutex);
        m_files[patient.folder()] = {found.file, identity};
        return identity;
    }

private:
    struct ReadFile {
        FileStamp stamp;
        std::optional<CPUIDIdentity> identity;
    };
    std::mutex m_mutex;
    std::map<QString, ReadFile> m_files; ///< by the patient's folder
};

std::optional<CPUIDIdentity> readIdentity(const QString &root, const PatientInFolder &found, bool isListed)
{
    static UnlistedPatients unlisted;
    if (!isListed)
        return unlisted.read(root, found);
    CSLDataPatient patient(found.puid, root);
    return patient.Load(true) == 0 ? std::optional(CPUIDIdentity::of(patient)) : std::nullopt;
}

/// The names of the folders, sorted. What a network disk shows of a root can be a minute old: a patient who
/// is in the list has his folder looked at even when the disk does not show it yet.
std::optional<QStringList> foldersOfPatients(const QString &root, const std::vector<CPUIDIdentity> &listed)
{
    const auto entries = putNamesRight(root);
    if (!entries)
        return std::nullopt;
    QSet<QString> names;
    for (const CPUIDIdentity &identity : listed)
        if (const QString name = identity.puid + g_PatientFolderSuffix; safeChild(root, name))
            names.insert(name);
    for (const FolderEntry &entry : *entries)
        if (entry.isFolder && entry.name.endsWith(g_PatientFolderSuffix) &&
            !entry.name.startsWith(g_DeletedPatientPrefix))
            names.insert(entry.name);
    QStringList sorted = names.values();
    sorted.sort();
    return sorted;
}

/// Whether the patient has no file under this identifier any more. A network disk answers "no such file" from
/// memory for a while, also when somebody has just given him the identifier: only opening the file asks the
/// server itself.
bool hasGone(const QString &root, const QString &puid)
{
    const QString path = root + '/' + puid + g_PatientFolderSuffix + '/' + puid + g_ExtPatientFile;
    return !canBeOpened(path) && isMissing(path);
}

struct Folder {
    std::optional<CPUIDIdentity> patient;
    bool isUnknown = false;
    bool isWithoutFile = false;
    bool isNewerThanList = false;
    std::uint64_t inode = 0;
};

} // namespace

std::optional<PatientsInFolders> findPatientsInFolders(const QString &root,
                                                       const std::vector<CPUIDIdentity> &listed,
                                                       const FileStamp &listFile, const Progress &progress,
                                                       const QSet<QString> &changed)
{
    const std::optional<QStringList> names = foldersOfPatients(root, listed);
    if (!names)
        return std::nullopt;
    QHash<QString, const CPUIDIdentity *> byIdentifier;
    for (const CPUIDIdentity &identity : listed)
        byIdentifier.insert(identity.puid, &identity);

    std::vector<Folder> folders(static_cast<std::size_t>(names->size()));
    const auto look = [&](std::size_t i) {
        const QString &name = names->at(static_cast<qsizetype>(i));
        // The folder's own time counts beside that of the patient's file: when it is moved here from
        // elsewhere, the file keeps its old one. An equal time counts as newer, since disks store times
        // coarsely.
        const FileStamp folder = FileStamp::of(root + '/' + name);
        folders[i].inode = folder.inode;
        const auto found = folder == FileStamp() ? std::nullopt : patientIn(root, name);
        const CPUIDIdentity *known =
            std::as_const(byIdentifier).value(name.chopped(g_PatientFolderSuffix.size()));
        if (!found) {
            if (known && !hasGone(root, known->puid))
                folders[i].patient = *known;
            else
                folders[i].isWithoutFile = !(folder == FileStamp());
            return;
        }
        const bool isNewer = std::max(found->file.changed, folder.changed) >= listFile.changed ||
                             (known && changed.contains(known->puid));
        // Who is listed without a name may have been read while his record was being written.
        const bool isNamed = known && !known->isUnknown();
        if (!isNamed || isNewer)
            folders[i].patient = readIdentity(root, *found, known && isNewer);
        folders[i].isNewerThanList =
            known && folders[i].patient && (isNamed || !folders[i].patient->isUnknown());
        if (isNamed && !folders[i].patient)
            folders[i].patient = *known;
        // One that cannot even be opened may be sound.
        folders[i].isUnknown =
            !folders[i].patient && (known || canBeOpened(CSLDataPatient(found->puid, root).patientFile()));
        if (folders[i].isUnknown)
            folders[i].patient = CPUIDIdentity{found->puid, {}, found->puid, {}, {}, {}};
    };
    if (!doAtOnce(folders.size(), progress, look))
        return std::nullopt;

    PatientsInFolders result;
    for (std::size_t i = 0; i < folders.size(); ++i) {
        result.hasNewerFiles = result.hasNewerFiles || folders[i].isNewerThanList;
        if (folders[i].patient) {
            result.inodes.insert(folders[i].patient->puid, folders[i].inode);
            if (folders[i].isUnknown)
                result.unknown.insert(folders[i].patient->puid);
            result.patients.push_back(std::move(*folders[i].patient));
        }
        if (folders[i].isWithoutFile)
            result.foldersWithout.push_back(names->at(static_cast<qsizetype>(i)));
    }
    return result;
}
