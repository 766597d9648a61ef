#include "common/foundation/files/stored_file.h"

#include "common/foundation/files/code_page.h"
#include "common/foundation/files/pending_file.h"

#include <QFile>
#include <QFileInfo>
#include <QStringDecoder>

#include <filesystem>

#include <fcntl.h>

namespace
{

FileError notOpened(const QFile &file)
{
    const QString path = file.fileName();
    return {path, isMissing(path) ? FileError::Cause::Missing : FileError::Cause::Denied, file.errorString()};
}

/// The name itself, or with the first number that makes it a new one.
QString freeName(const QString &name)
{
    QString found = name;
    for (int number = 2; QFileInfo::exists(found) || QFileInfo(found).isSymLink(); ++number)
        found = name + QString::number(number);
    return found;
}

} // namespace

FileError::FileError(QString path, Cause cause, const QString &reason)
    : std::runtime_error((path + ": " + reason).toStdString()), path(std::move(path)), cause(cause)
{
}

bool isMissing(const QString &path)
{
    std::error_code error;
    const auto status = std::filesystem::status(QFile::encodeName(path).toStdString(), error);
    return status.type() == std::filesystem::file_type::not_found;
}

void letGoOnClose(int descriptor)
{
    // Where locks were used, the client closes a file at once.
    struct flock none {
    };
    none.l_type = F_UNLCK;
    ::fcntl(descriptor, F_SETLK, &none);
}

bool openPresent(QFile &file)
{
    if (!file.open(QIODevice::ReadOnly))
        return false;
    letGoOnClose(file.handle());
    return true;
}

bool canBeOpened(const QString &path)
{
    QFile file(path);
    return openPresent(file);
}

QByteArray readWholeFile(const QString &path)
{
    QFile file(path);
    return readWholeFile(file);
}

QByteArray readWholeFile(QFile &file)
{
    if (!openPresent(file))
        throw notOpened(file);
    const QByteArray bytes = file.readAll();
    if (file.error() != QFileDevice::NoError || bytes.size() < file.size()) // a failure midway sets no error
        throw FileError(file.fileName(), FileError::Cause::Other, file.errorString());
    return bytes;
}

QString readWholeText(const QString &path)
{
    const QByteArray bytes = readWholeFile(path);
    if (const auto marked = QStringConverter::encodingForData(bytes);
        marked && marked != QStringConverter::Utf8)
        return QStringDecoder(*marked)(bytes);
    for (const char *encoding : {"UTF-8", codePageOfComputer()}) {
        QStringDecoder decoder(encoding, QStringDecoder::Flag::Stateless); // a cut last character counts
        const QString text = decoder(bytes);
        if (!decoder.hasError())
            return text;
    }
    return QStringDecoder("windows-1252")(bytes); // which has a character for each byte: nothing is lost
}

bool haveSameContent(const QString &one, const QString &other)
{
    constexpr qint64 chunkSize = 256 * 1024;
    QFile first(one), second(other);
    if (!openPresent(first) || !openPresent(second) || first.size() != second.size())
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

bool setAside(const QString &path, const QString &suffix)
{
    return QFile::rename(path, freeName(path + suffix));
}

bool copyAside(const QString &path, const QString &suffix)
{
    const QString copy = freeName(path + suffix);
    try {
        writeWholeFile(copy, readWholeFile(path));
        return true;
    } catch (const FileError &error) {
        return error.path == path && QFile::rename(path, copy);
    }
}

bool copyContent(const QString &from, PendingFile &copy, const std::function<bool()> &goesOn)
{
    constexpr qint64 chunkSize = 256 * 1024;
    QFile source(from);
    if (!QFileInfo(from).isFile() || !openPresent(source))
        throw notOpened(source);
    while (!source.atEnd()) {
        if (!goesOn())
            return false;
        const QByteArray chunk = source.read(chunkSize);
        if (chunk.isEmpty())
            throw FileError(from, FileError::Cause::Other, source.errorString());
        copy.write(chunk);
    }
    copy.putOnDisk();
    return true;
}

bool copyWholeFile(const QString &from, const QString &to, const std::stop_token &stop)
{
    PendingFile copy(to);
    if (!copyContent(from, copy, [&] { return !stop.stop_requested(); }))
        return false;
    copy.commit(PendingFile::Folder::Leave);
    return true;
}
