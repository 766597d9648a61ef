#include "common/foundation/files/pending_file.h"

#include "common/foundation/files/stored_file.h"

PendingFile::PendingFile(const QString &path, QByteArrayView bytes) : m_file(path)
{
    if (!m_file.open(QIODevice::WriteOnly))
        throw FileError(path, FileError::Cause::Denied, m_file.errorString());
    // A short content is still in the buffer, and committing overlooks what goes wrong when that is written.
    if (m_file.write(bytes.data(), bytes.size()) != bytes.size() || !m_file.flush())
        throw FileError(path, FileError::Cause::Other, m_file.errorString());
}

void PendingFile::commit()
{
    if (!m_file.commit())
        throw FileError(m_file.fileName(), FileError::Cause::Other, m_file.errorString());
}
