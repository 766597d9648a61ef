#include "app/patients/registry/patient_folder.h"

#include "common/foundation/files/safe_path.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/texts/text_comparison.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>

#include <algorithm>
#include <array>
#include <filesystem>

namespace
{

bool isPhotoKind(const QString &extension)
{
    static const std::array<QString, 3> kinds{"jpg", "gif", "bmp"};
    return std::ranges::find(kinds, extension) != kinds.end();
}

/// With which a picture is kept.
QString photoExtension(const QString &picture)
{
    const QString extension = QFileInfo(picture).suffix().toLower();
    return extension == "jpeg" ? QStringLiteral("jpg") : extension;
}

/// What was left in a patient's folder; nothing when it holds more than a beginning that was cut off.
std::optional<std::vector<FolderEntry>> leftOfBeginning(const QString &folder)
{
    const QString puid = QFileInfo(folder).fileName().chopped(g_PatientFolderSuffix.size());
    // Some disks keep what was being written under the name of its file and six characters.
    const QRegularExpression left(
        QRegularExpression::anchoredPattern(QRegularExpression::escape(puid) + R"(\.(kv3|kv[13]\.\w{6}))"),
        QRegularExpression::CaseInsensitiveOption);
    auto entries = putNamesRight(folder);
    const bool isCutOff = entries &&
                          std::ranges::all_of(*entries,
                                              [&](const FolderEntry &entry) {
                                                  return !entry.isFolder && left.match(entry.name).hasMatch();
                                              }) &&
                          !canBeOpened(folder + '/' + puid + g_ExtPatientFile); // the listing can be old
    return isCutOff ? std::move(entries) : std::nullopt;
}

/// For a name that is no UTF-8, so that no text opens the file. False when it stays.
bool putNameRight(const std::filesystem::path &file)
{
    const QString path =
        QFile::decodeName(file.parent_path().c_str()) + '/' + QString::fromLatin1(file.filename().c_str());
    const bool isPatients = (path + '/').contains(g_PatientFolderSuffix + QString('/'));
    const std::filesystem::path readable = QFile::encodeName(path).toStdString();
    std::error_code error;
    if (!isPatients || symlink_status(readable, error).type() != std::filesystem::file_type::not_found)
        return false;
    std::filesystem::rename(file, readable, error);
    return !error;
}

} // namespace

std::optional<std::vector<FolderEntry>> putNamesRight(const QString &folder)
{
    auto entries = entriesOf(folder);
    if (!entries)
        return std::nullopt;
    // The record comes last: as long as it has the old name, patientIn() finds what is left to do.
    std::ranges::partition(*entries, [](const FolderEntry &entry) {
        return entry.misnamed.extension() != g_ExtPatientFile.data();
    });
    for (FolderEntry &entry : *entries)
        if (!entry.misnamed.empty() && putNameRight(entry.misnamed)) {
            entry.name = QString::fromLatin1(entry.misnamed.filename().c_str());
            entry.misnamed.clear();
        }
    std::ranges::sort(*entries, {}, &FolderEntry::name);
    return entries;
}

bool makeFolder(const QString &folder)
{
    std::error_code error;
    const bool isMade = std::filesystem::create_directory(QFile::encodeName(folder).toStdString(), error);
    if (error)
        throw FileError(folder,
                        saysFull(error.value()) ? FileError::Cause::DiskFull : FileError::Cause::Denied,
                        QString::fromStdString(error.message()));
    return isMade;
}

bool isCutOffBeginning(const QString &folder)
{
    return leftOfBeginning(folder).has_value();
}

bool removeCutOffBeginning(const QString &folder)
{
    const auto entries = leftOfBeginning(folder);
    return entries &&
           std::ranges::all_of(
               *entries,
               [&](const FolderEntry &entry) { return QFile::remove(folder + '/' + entry.name); }) &&
           QDir().rmdir(folder);
}

bool isFolderTaken(const QString &root, const QString &puid)
{
    const QString folder = puid + g_PatientFolderSuffix;
    const auto entries = putNamesRight(root);
    return !entries || std::ranges::any_of(*entries, [&](const FolderEntry &entry) {
        return isSameIgnoringCase(entry.name, folder) &&
               !(entry.name == folder && isCutOffBeginning(root + '/' + folder));
    });
}

bool makePatientFolder(const QString &folder)
{
    return makeFolder(folder) || (removeCutOffBeginning(folder) && makeFolder(folder));
}

std::optional<PatientInFolder> patientIn(const QString &root, const QString &folderName)
{
    if (!folderName.endsWith(g_PatientFolderSuffix))
        return std::nullopt;
    QString puid = folderName.chopped(g_PatientFolderSuffix.size());
    if (puid.startsWith(g_DeletedPatientPrefix))
        puid.remove(0, g_DeletedPatientPrefix.size());
    const QString folder = root + '/' + folderName + '/', name = puid + g_ExtPatientFile;
    FileStamp file = FileStamp::of(folder + name);
    if (!file.isFile)
        for (const FolderEntry &entry : putNamesRight(folder).value_or(std::vector<FolderEntry>()))
            if (entry.name.compare(name, Qt::CaseInsensitive) == 0)
                file = FileStamp::of(folder + entry.name);
    return file.isFile && !puid.isEmpty() ? std::optional(PatientInFolder{puid, file}) : std::nullopt;
}

bool canBePatientPhoto(const QString &picture)
{
    return isPhotoKind(photoExtension(picture));
}

bool CopyPatientPhoto(const QString &picture, const QString &root, const QString &puid)
{
    const QString extension = photoExtension(picture);
    const auto folder = safeChild(root, puid + g_PatientFolderSuffix);
    const auto entries = folder ? putNamesRight(*folder) : std::nullopt;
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
