#pragma once

#include "common/foundation/storage/archive.h"

/// The scrambled form in which this program stores its own files: every byte combined with one constant.
class CEncodedFile
{
public:
    explicit CEncodedFile(QString path) : m_path(std::move(path)) {}

    const QString &path() const { return m_path; }

    /// The unscrambled content; throws FileError.
    QByteArray readAll() const;
    /// Replaces the file once all bytes are on disk; throws FileError.
    void writeAll(QByteArray bytes) const;

    Archive read() const { return Archive::reading(readAll(), m_path); }
    void write(const Archive &archive) const { writeAll(archive.bytes()); }

    static QByteArray scramble(QByteArray bytes);

private:
    QString m_path;
};
