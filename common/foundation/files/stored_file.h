#pragma once

#include <QByteArray>
#include <QString>

#include <functional>
#include <stdexcept>

class PendingFile;
class QFile;

/// A file that could not be opened, read or written. A failed write leaves the old file untouched.
class FileError : public std::runtime_error
{
public:
    enum class Cause { Missing, Denied, DiskFull, Other };

    FileError(QString path, Cause cause, const QString &reason);

    const QString path;
    const Cause cause;
};

/// Only when the system says so: a file that cannot be reached for any other reason still has its content.
bool isMissing(const QString &path);

/// The whole content of a file; throws FileError.
QByteArray readWholeFile(const QString &path);
/// Leaves the file open.
QByteArray readWholeFile(QFile &file);

/// The same as a text: as its byte order mark says, else UTF-8, or where it is none the code page that
/// belongs to this computer's language, as older programs wrote it, or at last Windows-1252.
QString readWholeText(const QString &path);

/// False also when one of the two cannot be read to its end.
bool haveSameContent(const QString &one, const QString &other);

/// Writes beside the old file and renames over it when all bytes are on disk; throws FileError.
void writeWholeFile(const QString &path, QByteArrayView bytes);

/// Fills `copy` with what a file holds, and leaves its commit() to the caller. False when `goesOn` has ended
/// it; throws the FileError of the one that failed.
bool copyContent(const QString &from, PendingFile &copy, const std::function<bool()> &goesOn);
/// Writes a copy as writeWholeFile() does, but leaves syncFolder() to the caller. False when `goesOn` has
/// ended it; throws the FileError of the one that failed.
bool copyWholeFile(const QString &from, const QString &to, const std::function<bool()> &goesOn);

/// Puts on the disk which files a folder holds: without it a power cut can take away what was just written or
/// moved there. Throws FileError.
void syncFolder(const QString &folder);
