#include "common/foundation/files/stored_file.h"

#include "common/foundation/files/pending_file.h"

#include <QFile>
#include <QStringDecoder>

#include <filesystem>

namespace
{

/// Only when the system says so: a file that cannot be reached for any other reason still has its content.
bool isMissing(const QString &path)
{
    std::error_code error;
    const auto status = std::filesystem::status(QFile::encodeName(path).toStdString(), error);
    return status.type() == std::filesystem::file_type::not_found;
}

} // namespace

FileError::FileError(QString path, Cause cause, const QString &reason)
    : std::runtime_error((path + ": " + reason).toStdString()), path(std::move(path)), cause(cause)
{
}

QByteArray readWholeFile(const QString &path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) {
        throw FileError(path, isMissing(path) ? FileError::Cause::Missing : FileError::Cause::Denied,
                        file.errorString());
    }
    const QByteArray bytes = file.readAll();
    if (file.error() != QFileDevice::NoError || bytes.size() < file.size()) // a failure midway sets no error
        throw FileError(path, FileError::Cause::Other, file.errorString());
    return bytes;
}

QString readWholeText(const QString &path)
{
    const QByteArray bytes = readWholeFile(path);
    QStringDecoder utf8(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless); // a cut last character counts
    const QString text = utf8(bytes);
    return utf8.hasError() ? QString(QStringDecoder("windows-1252")(bytes)) : text;
}

bool haveSameContent(const QString &one, const QString &other)
{
    constexpr qint64 chunkSize = 256 * 1024;
    QFile first(one), second(other);
    if (!first.open(QIODevice::ReadOnly) || !second.open(QIODevice::ReadOnly) ||
        first.size() != second.size())
        return false;
    while (!first.atEnd()) {
        const QByteArray chunk = first.read(chunkSize);
        if (chunk.isEmpty() || chunk != second.read(chunkSize))
            return false;
    }
    return first.error() == QFileDevice::NoError && second.error() == QFileDevice::NoError;
}

void writeWholeFile(const QString &path, QByteArrayView bytes)
{
    PendingFile(path, bytes).commit();
}
