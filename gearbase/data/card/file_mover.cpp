#include "gearbase/data/card/file_mover.h"

#include "common/foundation/files/change_lock.h"
#include "common/foundation/files/safe_path.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/storage/file_tools.h"
#include "gearbase/data/card/card_errors.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

#include <filesystem>
#include <iterator>

namespace
{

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
    std::error_code error;
    if (!folder.isEmpty())
        std::filesystem::create_directories(folder.toStdString(), error);
    if (saysFull(error.value()))
        return fail(fileProblem(Txt::DiskIsFull, place, folder));
    return QFileInfo(folder).isDir() || fail(fileProblem(Txt::CantCreateFolder, place, folder));
}

bool COxyBase::fail(const FileError &error, const QString &source)
{
    return fail(error.cause == FileError::Cause::DiskFull
                    ? fileProblem(Txt::DiskIsFull, place, error.path)
                    : fileProblem(Txt::CantCopyFileTo, place, source, QFileInfo(error.path).path()));
}

bool COxyBase::fail(Outcome outcome, Txt refusal, const QString &file, const QString &folder)
{
    if (outcome == Outcome::Stopped)
        return cancelled();
    const bool isFull = outcome == Outcome::DiskFull;
    return fail(isFull ? fileProblem(Txt::DiskIsFull, place, folder + '/' + QFileInfo(file).fileName())
                       : fileProblem(refusal, place, file, folder));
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
        return fail(Outcome::Refused, Txt::CantCopyFileTo, sourceFolder + '/' + sourceName,
                    destinationFolder);
    const Outcome outcome =
        CheckIfExistAndRename(*destination) ? Outcome::Done : copyFile(source, *destination, stop);
    if (outcome != Outcome::Done)
        return fail(outcome, Txt::CantCopyFileTo, source, destinationFolder);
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
    Outcome outcome = Outcome::Refused;
    if (source && destination && !CheckIfExistAndRename(*destination))
        outcome = moveFile(*source, *destination);
    else if (source && destination && haveSameContent(*source, *destination) && QFile::remove(*source))
        outcome = Outcome::Done;
    if (outcome != Outcome::Done)
        return fail(outcome, Txt::CantMoveFileTo, sourceFolder + '/' + name, destinationFolder);
    m_status = OXYBASE_OK;
    return true;
}

COxyBase::Outcome COxyBase::copyFile(const QString &from, const QString &to, const std::stop_token &stop)
{
    if (Exists(to))
        return Outcome::Refused;
    try {
        return copyWholeFile(from, to, stop) ? Outcome::Done : Outcome::Stopped;
    } catch (const FileError &error) {
        return error.cause == FileError::Cause::DiskFull ? Outcome::DiskFull : Outcome::Refused;
    }
}

/// Refuses an existing target; copies when it lies on another file system.
COxyBase::Outcome COxyBase::moveFile(const QString &from, const QString &to)
{
    if (Exists(to) || !ChangeLock::areKept())
        return Outcome::Refused;
    std::error_code error;
    std::filesystem::rename(from.toStdString(), to.toStdString(), error);
    const Outcome copied = error ? copyFile(from, to, {}) : Outcome::Done;
    return error && copied == Outcome::Done && !QFile::remove(from) ? Outcome::Refused : copied;
}

COxyBase::Outcome COxyBase::exchangeFiles(const QString &one, const QString &other)
{
    const QString aside = other + ".old";
    if (const Outcome outcome = moveFile(other, aside); outcome != Outcome::Done)
        return outcome;
    if (const Outcome outcome = moveFile(one, other); outcome != Outcome::Done) {
        QFile::rename(aside, other); // with or without the lock, and never over another file
        return outcome;
    }
    return moveFile(aside, one);
}
