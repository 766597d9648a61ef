#include "app/patients/registry/patient_renaming.h"

#include "app/patients/registry/patient_folder.h"
#include "common/foundation/files/safe_path.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/patient/patient_record.h"
#include "common/foundation/texts/text_comparison.h"
#include "common/foundation/texts/texts.h"

#include <QDir>
#include <QFileInfo>

#include <algorithm>
#include <array>
#include <ranges>
#include <utility>

namespace
{

/// Renames done so far; what is still in it at its end is taken back. Once a lock has gone to somebody else,
/// nothing is renamed either way: the next look at the list finishes it.
class Renames
{
public:
    ~Renames()
    {
        for (const auto &[from, to] : m_done | std::views::reverse)
            if (ChangeLock::areKept())
                QDir().rename(to, from);
    }

    /// Never replaces anything.
    bool rename(const QString &from, const QString &to)
    {
        if (!ChangeLock::areKept() || !QDir().rename(from, to))
            return false;
        m_done.emplace_back(from, to);
        return true;
    }
    void keep() { m_done.clear(); }

private:
    std::vector<std::pair<QString, QString>> m_done;
};

bool holds(const std::vector<FolderEntry> &entries, const QString &name)
{
    return std::ranges::any_of(
        entries, [&](const FolderEntry &entry) { return isSameIgnoringCase(entry.name, name); });
}

bool isPatientFile(const QString &name, const QString &puid)
{
    return name.compare(puid + g_ExtPatientFile, Qt::CaseInsensitive) == 0;
}

/// The patient file comes last: as long as it has the old name, finishRenamings() finds what is left to do.
bool renameFiles(Renames &renames, const QString &folder, const QString &oldPuid, const QString &newPuid)
{
    auto entries = putNamesRight(folder);
    if (!entries)
        return false;
    std::ranges::stable_partition(
        *entries, [&](const FolderEntry &entry) { return !isPatientFile(entry.name, oldPuid); });
    return std::ranges::all_of(*entries, [&](const FolderEntry &entry) {
        const QString name = nameForIdentifier(entry.name, oldPuid, newPuid);
        return name == entry.name || renames.rename(folder + '/' + entry.name, folder + '/' + name);
    });
}

/// With the patient's lock.
bool finishRenaming(const QString &root, const QString &oldPuid, const QString &newFolderName)
{
    Renames renames;
    if (QFileInfo::exists(root + '/' + oldPuid + g_PatientFolderSuffix) ||
        !renameFiles(renames, root + '/' + newFolderName, oldPuid,
                     newFolderName.chopped(g_PatientFolderSuffix.size())))
        return false;
    renames.keep();
    return true;
}

} // namespace

QString nameForIdentifier(const QString &name, const QString &oldPuid, const QString &newPuid)
{
    const bool carriesIt = std::ranges::any_of(std::array{".", "_", " - "}, [&](const char *next) {
        return name.startsWith(oldPuid + next, Qt::CaseInsensitive);
    });
    return carriesIt ? newPuid + name.mid(oldPuid.size()) : name;
}

bool RenamePatientFolder(const QString &root, const QString &oldPuid, const QString &newPuid)
{
    return !tryRenamePatientFolder(CSLDataPatient(oldPuid, root), newPuid);
}

std::optional<Refusal> tryRenamePatientFolder(const CSLDataPatient &patient, const QString &newPuid,
                                              const Progress &progress)
{
    const PatientLock lock(patient, progress);
    if (!lock)
        return lock.refusal();
    const QString root = patient.patientRoot(), folder = patient.folder();
    const auto newFolder = safeChild(root, newPuid + g_PatientFolderSuffix);
    const Refusal denied{formatText(Txt::AccessToFileIsDenied, folder)};
    if (!newFolder || isFolderTaken(root, newPuid))
        return denied;
    const ChangeLock newLock(*newFolder, progress); // somebody may be making a patient there
    if (!newLock)
        return patientIsBusy(newPuid, newLock);
    removeCutOffBeginning(*newFolder); // whatever else is there is in the way of the renaming
    Renames renames;
    if (!renames.rename(folder, *newFolder) || !renameFiles(renames, *newFolder, patient.GetPUID(), newPuid))
        return denied;
    renames.keep();
    return std::nullopt;
}

std::optional<Refusal> deletePatientFolder(const CSLDataPatient &patient, const Progress &progress)
{
    const PatientLock lock(patient, progress);
    if (!lock)
        return lock.refusal();
    const QString root = patient.patientRoot(), puid = patient.GetPUID();
    const Refusal failed{text(Txt::OperationFailed)};
    const auto entries = putNamesRight(root);
    if (!entries)
        return failed;
    const auto isTaken = [&](const QString &identifier) {
        const QString folder = identifier + g_PatientFolderSuffix;
        return holds(*entries, g_DeletedPatientPrefix + folder) ||
               (identifier != puid && holds(*entries, folder));
    };
    QString free = puid;
    for (int number = 2; isTaken(free); ++number)
        free = puid + '-' + QString::number(number);
    // One renaming, so that he is never anywhere under an identifier that nobody has given him.
    const QString deleted = root + g_DeletedPatientPrefix + free + g_PatientFolderSuffix;
    Renames renames;
    if (!renames.rename(patient.folder(), deleted) ||
        (free != puid && !renameFiles(renames, deleted, puid, free)))
        return failed;
    renames.keep();
    return std::nullopt;
}

bool finishDeletion(const QString &root, const QString &folderName, const Progress &progress)
{
    const QString puid =
                      folderName.sliced(g_DeletedPatientPrefix.size()).chopped(g_PatientFolderSuffix.size()),
                  formerPuid = puid.section('-', 0, -2), folder = root + '/' + folderName;
    const auto formerFolder = safeChild(root, formerPuid + g_PatientFolderSuffix);
    const auto entries = entriesOf(folder);
    if (formerPuid.isEmpty() || !formerFolder || !entries || !holds(*entries, formerPuid + g_ExtPatientFile))
        return false;
    const ChangeLock lock(*formerFolder, progress); // whoever deletes him has it
    Renames renames;
    if (!lock || !renameFiles(renames, folder, formerPuid, puid))
        return false;
    renames.keep();
    return true;
}

FinishedRenamings finishRenamings(const QString &root, const QSet<QString> &gone,
                                  const QStringList &foldersWithout, const Progress &progress)
{
    FinishedRenamings finished;
    for (const QString &name : foldersWithout) {
        for (const FolderEntry &file : entriesOf(root + '/' + name).value_or(std::vector<FolderEntry>())) {
            const auto puid = std::ranges::find_if(
                gone, [&](const QString &candidate) { return isPatientFile(file.name, candidate); });
            const auto formerFolder =
                puid == gone.end() ? std::nullopt : safeChild(root, *puid + g_PatientFolderSuffix);
            if (!formerFolder)
                continue;
            if (const ChangeLock lock(*formerFolder, progress); lock)
                finished.hasFound = finishRenaming(root, *puid, name) || finished.hasFound;
            else
                finished.underWay = *puid;
        }
    }
    return finished;
}
