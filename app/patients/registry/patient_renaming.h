#pragma once

#include "common/foundation/files/change_lock.h"
#include "common/foundation/patient/patient_change.h"

#include <QSet>
#include <QStringList>

#include <optional>

/// A file's name after its patient's identifier has changed. Only an identifier that begins the name,
/// in any case and followed by ".", "_" or " - ", is replaced: a short one can also stand inside a date.
QString nameForIdentifier(const QString &name, const QString &oldPuid, const QString &newPuid);

/// Renames a patient's folder, and the files in it that carry his identifier. All or nothing: false when
/// a folder of the new identifier exists, ignoring case, or something could not be renamed.
bool RenamePatientFolder(const QString &root, const QString &oldPuid, const QString &newPuid);

/// RenamePatientFolder() for a patient who has been loaded, with the reason when it is refused. `patient`
/// itself keeps the old identifier.
[[nodiscard]] std::optional<Refusal>
tryRenamePatientFolder(const CSLDataPatient &patient, const QString &newPuid, const Progress &progress = {});

/// Marks a patient's folder as deleted; a refusal, and nothing changed, when that is impossible. When a
/// deleted patient has his identifier, he takes the next free one with him, as "1234-2".
[[nodiscard]] std::optional<Refusal> deletePatientFolder(const CSLDataPatient &patient,
                                                         const Progress &progress = {});

/// When the program ended during deletePatientFolder(), the files still carry the former identifier: gives
/// them that of their folder. False when there is nothing of that kind, or no end to it.
bool finishDeletion(const QString &root, const QString &folderName, const Progress &progress = {});

struct FinishedRenamings {
    bool hasFound = false;
    QString underWay; ///< a patient whom another computer kept to itself all the time; empty for none
};

/// Looks for patients whose folder has gone: when the program ended during RenamePatientFolder(), their files
/// lie under the old name in the new folder, one of `foldersWithout` a patient file of their own name, and
/// get the new one now. Waits for another computer that is in the middle of it.
FinishedRenamings finishRenamings(const QString &root, const QSet<QString> &gone,
                                  const QStringList &foldersWithout, const Progress &progress = {});
