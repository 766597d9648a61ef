#include "gearbase/data/card/file_mover.h"

#include "common/foundation/files/safe_path.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/storage/file_tools.h"
#include "gearbase/data/card/card_errors.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

#include <filesystem>
#include <iterator>
#include <unistd.h>

namespace
{

constexpr qint64 chunkSize = 256 * 1024;
constexpr auto place = "COxyBase::CopyOneFile";

} // namespace

void COxyBase::Clear()
{
    m_errors.clear();
    m_status = OXYBASE_OK;
}

void COxyBase::AcquireResult(COxyBase &other)
{
    m_status = other.m_status;
    std::ranges::move(other.m_errors, std::back_inserter(m_errors));
    other.m_errors.clear();
}

bool COxyBase::fail(CError error)
{
    m_errors.push_back(std::move(error));
    m_status = OXYBASE_ERROR;
    return false;
}

bool COxyBase::cancelled()
{
    m_status = OXYBASE_USERCANCEL;
    return false;
}

bool COxyBase::Exists(const QString &path)
{
    return QFileInfo::exists(path);
}

bool COxyBase::makeFolder(const QString &folder)
{
    return (!folder.isEmpty() && QDir().mkpath(folder)) ||
           fail(fileProblem(Txt::CantCreateFolder, place, folder));
}

/// Not by QDir, to which a folder that fails looks like an empty one.
std::optional<QStringList> COxyBase::listFolder(const QString &folder)
{
    QStringList names;
    std::error_code error;
    for (std::filesystem::directory_iterator entry(folder.toStdString(), error), end; !error && entry != end;
         entry.increment(error))
        names += QString::fromStdString(entry->path().filename());
    if (error) {
        fail(fileProblem(Exists(folder) ? Txt::UnableToOpenFile : Txt::FileIsMissing, place, folder));
        return std::nullopt;
    }
    names.sort();
    return names;
}

/// True when the file is there and stays. A dump gets the next free number instead, at most 10.
bool COxyBase::CheckIfExistAndRename(QString &path)
{
    if (!Exists(path))
        return false;
    const qsizetype dot = path.lastIndexOf('.');
    const QString stem = path.left(dot), extension = path.mid(dot + 1);
    if (dot < 1 || (extension != "RAM" && extension != "BKP"))
        return true;
    for (int n = 1; n <= 10 && Exists(path); ++n)
        path = stem + '_' + QString::number(n) + '_' + extension;
    return false;
}

bool COxyBase::CopyOneFile(const QString &sourceName, const QString &destinationName,
                           const QString &sourceFolder, const QString &destinationFolder,
                           const std::stop_token &stop)
{
    if (!makeFolder(destinationFolder))
        return false;
    const QString source = findFileNoCase(sourceFolder, sourceName);
    std::optional<QString> destination = safeChild(destinationFolder, destinationName);
    if (source.isEmpty() || !destination)
        return fail(
            fileProblem(Txt::CantCopyFileTo, place, sourceFolder + '/' + sourceName, destinationFolder));
    const Copied result =
        CheckIfExistAndRename(*destination) ? Copied::Yes : copyFile(source, *destination, stop);
    if (result == Copied::Stopped)
        return cancelled();
    if (result == Copied::No)
        return fail(fileProblem(Txt::CantCopyFileTo, place, source, destinationFolder));
    m_status = OXYBASE_OK;
    return true;
}

bool COxyBase::MoveOneFile(const QString &name, const QString &sourceFolder, const QString &destinationFolder,
                           const std::stop_token &stop)
{
    if (!makeFolder(destinationFolder))
        return false;
    if (stop.stop_requested())
        return cancelled();
    const std::optional<QString> source = safeChild(sourceFolder, name);
    std::optional<QString> destination = safeChild(destinationFolder, name);
    const bool moved = source && destination &&
                       (CheckIfExistAndRename(*destination)
                            ? haveSameContent(*source, *destination) && QFile::remove(*source)
                            : moveFile(*source, *destination));
    if (!moved)
        return fail(fileProblem(Txt::CantMoveFileTo, place, sourceFolder + '/' + name, destinationFolder));
    m_status = OXYBASE_OK;
    return true;
}

/// The new file gets its name when it is complete.
COxyBase::Copied COxyBase::copyFile(const QString &from, const QString &to, const std::stop_token &stop)
{
    QFile source(from), part(to + ".part");
    if (Exists(to) || !QFileInfo(from).isFile() || !source.open(QIODevice::ReadOnly) ||
        !part.open(QIODevice::WriteOnly | QIODevice::Truncate))
        return Copied::No;
    bool complete = true;
    while (complete && !source.atEnd() && !stop.stop_requested()) {
        const QByteArray chunk = source.read(chunkSize);
        complete = !chunk.isEmpty() && part.write(chunk) == chunk.size();
    }
    const bool stopped = stop.stop_requested();
    // The source may be erased next, and some disks report only now that they are full.
    complete =
        complete && !stopped && part.flush() && part.size() == source.size() && ::fsync(part.handle()) == 0;
    part.close();
    if (complete && part.rename(to))
        return Copied::Yes;
    part.remove();
    return stopped ? Copied::Stopped : Copied::No;
}

/// Refuses an existing target; copies when it lies on another file system.
bool COxyBase::moveFile(const QString &from, const QString &to)
{
    if (Exists(to))
        return false;
    std::error_code error;
    std::filesystem::rename(from.toStdString(), to.toStdString(), error);
    return !error || (copyFile(from, to, {}) == Copied::Yes && QFile::remove(from));
}

bool COxyBase::exchangeFiles(const QString &one, const QString &other)
{
    const QString aside = other + ".old";
    if (!moveFile(other, aside))
        return false;
    if (!moveFile(one, other)) {
        moveFile(aside, other);
        return false;
    }
    return moveFile(aside, one);
}
