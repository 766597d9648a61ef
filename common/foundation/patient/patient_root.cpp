#include "common/foundation/patient/patient_root.h"

#include "common/foundation/files/app_folders.h"
#include "common/foundation/files/folder_entries.h"
#include "common/foundation/files/profile_file.h"
#include "common/foundation/files/shared_names.h"

#include <QDir>

#include <algorithm>

namespace
{

const QString section = QStringLiteral("Patient"), chosen = QStringLiteral("file path"),
              known = QStringLiteral("known path");

bool isProfileEntry(const QString &key, const QString &root)
{
    const QString entry = appProfile().text(section, key);
    return !entry.isEmpty() && QDir::cleanPath(entry) == QDir::cleanPath(root);
}

} // namespace

bool hasPatientFolders(const QString &root)
{
    return std::ranges::any_of(
        entriesOf(root).value_or(std::vector<FolderEntry>()), [](const FolderEntry &entry) {
            return entry.isFolder && entry.name.endsWith(g_PatientFolderSuffix, Qt::CaseInsensitive);
        });
}

bool isPatientRootReached(const QString &root)
{
    return QFileInfo(root).isDir() &&
           (!isProfileEntry(known, root) || QDir(root).exists(g_PatientListFile) || hasPatientFolders(root));
}

void rememberPatientRoot(const QString &root)
{
    const bool isOwn = QDir::cleanPath(root) == QDir::cleanPath(AppFolders::inHome("Patient"));
    if (!isOwn && isProfileEntry(chosen, root) && !isProfileEntry(known, root))
        appProfile().setText(section, known, root);
}

bool choosePatientRoot(const QString &root)
{
    ProfileFile::Changes changes(appProfile());
    appProfile().setText(section, chosen, root);
    appProfile().remove(section, known);
    return changes.save();
}
