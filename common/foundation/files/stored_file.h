#pragma once

#include <QByteArray>
#include <QString>

#include <stdexcept>

/// A file that could not be opened, read or written. A failed write leaves the old file untouched.
class FileError : public std::runtime_error
{
public:
    enum class Cause { Missing, Denied, Other };

    FileError(QString path, Cause cause, const QString &reason);

    const QString path;
    const Cause cause;
};

/// The whole content of a file; throws FileError.
QByteArray readWholeFile(const QString &path);

/// The same as a text: UTF-8, or Windows-1252 where it is none, as older programs wrote it.
QString readWholeText(const QString &path);

/// False also when one of the two cannot be read to its end.
bool haveSameContent(const QString &one, const QString &other);

/// Writes beside the old file and renames over it when all bytes are on disk; throws FileError.
void writeWholeFile(const QString &path, QByteArrayView bytes);
