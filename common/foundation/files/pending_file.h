#pragma once

#include <QSaveFile>

#include <filesystem>

/// The new content of a file, written beside the old one, which stays until commit(). For files that must
/// change together: write all, then commit all. Every step throws FileError.
class PendingFile
{
public:
    explicit PendingFile(const QString &path);
    PendingFile(const QString &path, QByteArrayView bytes);

    /// The new file has the rights of the old one, but not its group. For files that several logins share,
    /// before anything is written; whoever is no member of the group has no say in that.
    void keepGroup();
    void write(QByteArrayView bytes);
    /// The long part of commit(), which needs no more than a moment then.
    void putOnDisk();
    /// A change of name is safe only when the folder is on the disk, too. Whoever writes many files into one
    /// may leave that for the end, to syncFolder().
    enum class Folder { Sync, Leave };
    void commit(Folder folder = Folder::Sync);
    /// commit() for a file that must not be there yet: one that somebody else has made meanwhile stays.
    void commitNew(Folder folder = Folder::Sync);

private:
    void nameAndSync();
    void replace(const std::filesystem::path &written);

    QSaveFile m_file;
    bool m_isOnDisk = true; ///< all that was written
};
