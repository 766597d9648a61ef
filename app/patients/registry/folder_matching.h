#pragma once

#include "app/patients/registry/patient_identity.h"
#include "common/foundation/files/file_stamp.h"
#include "common/foundation/threads/progress.h"

#include <QHash>
#include <QSet>
#include <QStringList>

#include <cstdint>
#include <optional>
#include <vector>

struct PatientsInFolders {
    std::vector<CPUIDIdentity> patients;  ///< by the names of their folders
    QSet<QString> unknown;                ///< of them: the record is damaged, and the list does not name him
    bool hasNewerFiles = false;           ///< a listed one comes from his file
    QStringList foldersWithout;           ///< named like a patient's, but without his file
    QHash<QString, std::uint64_t> inodes; ///< of the patients' folders, by identifier
};

/// The patients under a root, deleted ones apart. One who is `listed` is taken from there, unless he is among
/// the `changed`, or his file or folder has changed since `listFile` was written, and the file can be read.
/// Nothing when the root cannot be read or the user stopped.
std::optional<PatientsInFolders> findPatientsInFolders(const QString &root,
                                                       const std::vector<CPUIDIdentity> &listed,
                                                       const FileStamp &listFile, const Progress &progress,
                                                       const QSet<QString> &changed = {});
