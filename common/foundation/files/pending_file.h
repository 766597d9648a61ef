#pragma once

#include <QSaveFile>

/// The new content of a file, written beside the old one, which stays until commit(). For files that must
/// change together: write all, then commit all. Both steps throw FileError.
class PendingFile
{
public:
    PendingFile(const QString &path, QByteArrayView bytes);

    void commit();

private:
    QSaveFile m_file;
};
