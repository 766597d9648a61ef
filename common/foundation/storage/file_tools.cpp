#include "common/foundation/storage/file_tools.h"

#include "common/foundation/files/folder_entries.h"
#include "common/foundation/files/profile_file.h"
#include "common/foundation/files/safe_path.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/texts/file_messages.h"
#include "common/foundation/texts/notifier.h"
#include "common/foundation/values/clock.h"

#include <QDir>
#include <QStorageInfo>

#include <mutex>

namespace
{

std::vector<Volume> mountedVolumes()
{
    std::vector<Volume> volumes;
    for (const QStorageInfo &volume : QStorageInfo::mountedVolumes())
        if (volume.isReady())
            volumes.push_back({volume.rootPath(), volume.name()});
    return volumes;
}

std::mutex volumesMutex;
std::function<std::vector<Volume>()> listVolumes = mountedVolumes;

} // namespace

QString findFileNoCase(const QString &folder, const QString &name)
{
    QString found;
    for (const FolderEntry &entry : entriesOf(folder).value_or(std::vector<FolderEntry>())) {
        if (entry.name == name)
            return QDir(folder).filePath(name);
        if (found.isEmpty() && entry.name.compare(name, Qt::CaseInsensitive) == 0)
            found = QDir(folder).filePath(entry.name);
    }
    return found;
}

QString pathIgnoringCase(const QString &path)
{
    const qsizetype slash = path.lastIndexOf('/');
    if (slash <= 0 || QFileInfo::exists(path))
        return path;
    const QString found = findFileNoCase(path.left(slash), path.mid(slash + 1));
    return found.isEmpty() ? path : found;
}

bool CToolsFiles::saveByteArray(const QString &path, const QByteArray &bytes)
{
    try {
        writeWholeFile(path, bytes);
    } catch (const FileError &error) {
        Notifier::current().tell(notWritten(error));
        return false;
    }
    return true;
}

bool CToolsFiles::readByteArray(const QString &path, QByteArray &bytes)
{
    bytes.clear();
    if (LoadRawIniFile(path, bytes))
        return true;
    Notifier::current().tell(formatText(Txt::UnableToOpenFile, path));
    return false;
}

bool CToolsFiles::LoadRawIniFile(const QString &path, QByteArray &bytes)
{
    try {
        bytes = readWholeFile(path);
    } catch (const FileError &) {
        return false;
    }
    return true;
}

bool CToolsFiles::SearchingCorvaneMediaPath(QString &path)
{
    const QString cardLabel = appProfile().text("CONNECTION", "CardLabel", "CORVANE");
    std::function<std::vector<Volume>()> list;
    {
        const std::lock_guard lock(volumesMutex);
        list = listVolumes;
    }
    for (const Volume &volume : list()) {
        if (volume.label == cardLabel) {
            path = volume.root;
            return true;
        }
    }
    return false;
}

void CToolsFiles::setVolumes(std::function<std::vector<Volume>()> volumes)
{
    const std::lock_guard lock(volumesMutex);
    listVolumes = volumes ? std::move(volumes) : mountedVolumes;
}

bool CToolsFiles::SaveDebugdata(const QString &folder, const QString &suffix,
                                const std::vector<QString> &lines)
{
    const QString name = QDir(folder).dirName() + Clock::now().Format("_%Y%m%d_debug") + suffix + ".txt";
    QString content(QChar::ByteOrderMark);
    for (const QString &line : lines)
        content += line;
    const auto path = safeChild(folder, name);
    const QByteArray bytes(reinterpret_cast<const char *>(content.utf16()), content.size() * 2);
    return saveByteArray(path.value_or(QString()), bytes);
}

bool CToolsFiles::EmptyDirectory(const QString &folder)
{
    const QFileInfo itself(folder);
    if (folder.isEmpty() || (itself.exists() && !itself.isReadable()))
        return false;
    bool isEmpty = true;
    for (const FolderEntry &entry : entriesOf(folder).value_or(std::vector<FolderEntry>())) {
        const QString path = QDir(folder).filePath(entry.name);
        const bool isFolder = entry.isFolder && !entry.isLink;
        const bool isGone = isFolder ? EmptyDirectory(path) && QDir().rmdir(path) : QFile::remove(path);
        isEmpty = isEmpty && isGone;
    }
    return isEmpty;
}

bool CToolsFiles::DoesThisFileExist(const QString &path)
{
    return QFileInfo::exists(path);
}

QString CToolsFiles::Replace_Extension(const QString &path, const QString &extension)
{
    const qsizetype point = path.lastIndexOf('.');
    const bool hasExtension = point > path.lastIndexOf('/');
    return (hasExtension ? path.left(point) : path) + '.' + extension;
}

void CToolsFiles::Display_PDFFile(const QString &path)
{
    Notifier::current().open(path);
}
