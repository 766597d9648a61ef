#pragma once

#include <QString>

#include <optional>
#include <vector>

struct FolderEntry {
    QString name;
    bool isFolder; ///< also for a link to one
    bool isLink;
};

/// Everything in a folder, hidden entries too, sorted by name; nothing when it cannot be read to its end.
std::optional<std::vector<FolderEntry>> entriesOf(const QString &folder);

/// A file's name after its patient's identifier has changed. Only an identifier that begins the name,
/// followed by "." or "_", is replaced: a short one can also stand inside a date.
QString nameForIdentifier(const QString &name, const QString &oldPuid, const QString &newPuid);

/// Renames a patient's folder, and the files in it that carry his identifier. All or nothing: false when
/// a folder of the new identifier exists, ignoring case, or something could not be renamed.
bool RenamePatientFolder(const QString &root, const QString &oldPuid, const QString &newPuid);

/// Gives the files their new names when RenamePatientFolder() was cut short after it had renamed the folder.
bool FinishRenaming(const QString &root, const QString &oldPuid, const QString &newPuid);

/// Copies a picture into a patient's folder, where it takes the place of his photo. False, with the old photo
/// still there, when that fails or the file is no ".jpg", ".gif" or ".bmp".
bool CopyPatientPhoto(const QString &picture, const QString &root, const QString &puid);
