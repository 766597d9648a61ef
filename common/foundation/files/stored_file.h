#pragma once

#include <QByteArray>
#include <QString>

#include <functional>
#include <stdexcept>
#include <stop_token>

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

/// Whether an error of the system means that the disk is full, or the user's part of it.
bool saysFull(int error);

/// Only when the system says so: a file that cannot be reached for any other reason still has its content.
bool isMissing(const QString &path);

/// For a file that others replace: else the client of SMB servers keeps it for a second after it was closed,
/// and the next reader gets it although a new one has taken its place.
void letGoOnClose(int descriptor);
/// Opens such a file for reading.
bool openPresent(QFile &file);
/// Asks the disk by opening the file.
bool canBeOpened(const QString &path);

/// The whole content of a file; throws FileError.
QByteArray readWholeFile(const QString &path);
/// Leaves the file open.
QByteArray readWholeFile(QFile &file);

/// The whole text of a file: read as its byte order mark says, else as UTF-8, or where it is none in the code
/// page that belongs to this computer's language, as older programs wrote it, or at last in Windows-1252.
QString readWholeText(const QString &path);

/// False also when one of the two cannot be read to its end.
bool haveSameContent(const QString &one, const QString &other);

/// Writes beside the old file and renames over it when all bytes are on disk; throws FileError.
void writeWholeFile(const QString &path, QByteArrayView bytes);

/// Renames a damaged file by appending `suffix`, and a number when that name is taken.
bool setAside(const QString &path, const QString &suffix);
/// Keeps a copy under such a name. The file itself stays in its place until a new one replaces it, unless it
/// cannot be read at all: then it is renamed.
bool copyAside(const QString &path, const QString &suffix);

/// Fills `copy` with what a file holds, and leaves its commit() to the caller. False when `goesOn` has ended
/// it; throws the FileError of the one that failed.
bool copyContent(const QString &from, PendingFile &copy, const std::function<bool()> &goesOn);
/// Writes a copy as writeWholeFile() does, but leaves syncFolder() to the caller. False when it was stopped;
/// throws the FileError of the one that failed.
bool copyWholeFile(const QString &from, const QString &to, const std::stop_token &stop);

/// Puts on the disk which files a folder holds: without it a power cut can take away what was just written or
/// moved there. Throws FileError.
void syncFolder(const QString &folder);
/// For a disk that may be pulled out now: some kinds cannot be mounted again before all of it is written.
/// Waits for what other programs write there, too.
void syncDisk(const QString &folder);
