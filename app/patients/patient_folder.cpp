#include "app/patients/patient_folder.h"

#include "common/foundation/safe_path.h"
#include "common/foundation/shared_names.h"
#include "common/foundation/stored_file.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

#include <algorithm>
#include <array>
#include <filesystem>
#include <ranges>
#include <utility>

namespace
{

/// Renames done so far; what is still in it at its end is taken back.
class Renames
{
public:
    ~Renames()
    {
        for (const auto &[from, to] : m_done | std::views::reverse)
            QDir().rename(to, from);
    }

    /// Never replaces anything.
    bool rename(const QString &from, const QString &to)
    {
        if (!QDir().rename(from, to))
            return false;
        m_done.emplace_back(from, to);
        return true;
    }
    void keep() { m_done.clear(); }

private:
    std::vector<std::pair<QString, QString>> m_done;
};

bool existsIgnoringCase(const QString &root, const QString &name)
{
    const auto entries = entriesOf(root);
    return !entries || std::ranges::any_of(*entries, [&](const FolderEntry &entry) {
        return entry.name.compare(name, Qt::CaseInsensitive) == 0;
    });
}

/// The patient file comes last: as long as it has the old name, FinishRenaming() finds what is left to do.
bool renameFiles(Renames &renames, const QString &folder, const QString &oldPuid, const QString &newPuid)
{
    auto entries = entriesOf(folder);
    if (!entries)
        return false;
    std::ranges::stable_partition(
        *entries, [&](const FolderEntry &entry) { return entry.name != oldPuid + g_ExtPatientFile; });
    return std::ranges::all_of(*entries, [&](const FolderEntry &entry) {
        const QString name = nameForIdentifier(entry.name, oldPuid, newPuid);
        return name == entry.name || renames.rename(folder + '/' + entry.name, folder + '/' + name);
    });
}

bool isPhotoKind(const QString &extension)
{
    static const std::array<QString, 3> kinds{"jpg", "gif", "bmp"};
    return std::ranges::find(kinds, extension) != kinds.end();
}

} // namespace

std::optional<std::vector<FolderEntry>> entriesOf(const QString &folder)
{
    namespace fs = std::filesystem;
    std::error_code error;
    std::vector<FolderEntry> entries;
    fs::directory_iterator entry(QFile::encodeName(folder).toStdString(), error);
    for (; !error && entry != fs::directory_iterator(); entry.increment(error)) {
        std::error_code ignored; // an entry that has just gone is no folder
        entries.push_back({QFile::decodeName(entry->path().filename().c_str()), entry->is_directory(ignored),
                           entry->is_symlink(ignored)});
    }
    if (error)
        return std::nullopt;
    std::ranges::sort(entries, {}, &FolderEntry::name);
    return entries;
}

QString nameForIdentifier(const QString &name, const QString &oldPuid, const QString &newPuid)
{
    const bool carriesIt = name.startsWith(oldPuid + '.') || name.startsWith(oldPuid + '_');
    return carriesIt ? newPuid + name.mid(oldPuid.size()) : name;
}

bool RenamePatientFolder(const QString &root, const QString &oldPuid, const QString &newPuid)
{
    const auto oldFolder = safeChild(root, oldPuid + g_PatientFolderSuffix);
    const auto newFolder = safeChild(root, newPuid + g_PatientFolderSuffix);
    if (!oldFolder || !newFolder || existsIgnoringCase(root, newPuid + g_PatientFolderSuffix))
        return false;

    Renames renames;
    if (!renames.rename(*oldFolder, *newFolder) || !renameFiles(renames, *newFolder, oldPuid, newPuid))
        return false;
    renames.keep();
    return true;
}

bool FinishRenaming(const QString &root, const QString &oldPuid, const QString &newPuid)
{
    const auto folder = safeChild(root, newPuid + g_PatientFolderSuffix);
    Renames renames;
    if (!folder || !renameFiles(renames, *folder, oldPuid, newPuid))
        return false;
    renames.keep();
    return true;
}

bool CopyPatientPhoto(const QString &picture, const QString &root, const QString &puid)
{
    const QString extension = QFileInfo(picture).suffix().toLower();
    const auto folder = safeChild(root, puid + g_PatientFolderSuffix);
    const auto entries = folder ? entriesOf(*folder) : std::nullopt;
    if (!isPhotoKind(extension) || !entries)
        return false;

    const QString photo = puid + '.' + extension;
    try {
        writeWholeFile(*folder + '/' + photo, readWholeFile(picture));
    } catch (const FileError &) {
        return false;
    }
    return std::ranges::all_of(*entries, [&](const FolderEntry &entry) {
        const QFileInfo other(*folder + '/' + entry.name);
        const bool isFormerPhoto = !entry.isFolder && entry.name != photo &&
                                   other.completeBaseName() == puid && isPhotoKind(other.suffix().toLower());
        return !isFormerPhoto || QFile::remove(other.filePath());
    });
}
