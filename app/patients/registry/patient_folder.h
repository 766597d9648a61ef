#pragma once

#include "common/foundation/files/file_stamp.h"
#include "common/foundation/files/folder_entries.h"

#include <QString>

#include <optional>
#include <vector>

/// To be called where a patient's folder or a root is entered: what belongs to a patient and came from
/// another system with a name in Latin-1 gets a readable one on the disk, unless that is taken there. Answers
/// what the folder holds then, as entriesOf() does.
std::optional<std::vector<FolderEntry>> putNamesRight(const QString &folder);

/// False when there is one already: of two computers that make it, only one gets true, however old their
/// listings are. Throws FileError.
bool makeFolder(const QString &folder);

/// Whether a patient's folder holds at most a companion file: his making was cut off, unless somebody has his
/// lock.
bool isCutOffBeginning(const QString &folder);
/// Call it with his lock. False when the folder is still there: it holds more, which the listing of a server
/// can have lacked.
bool removeCutOffBeginning(const QString &folder);
/// Whether anybody has the folder of that identifier, ignoring case.
bool isFolderTaken(const QString &root, const QString &puid);
/// Makes the folder of a new patient, in the place of a beginning that was cut off. Call it with his lock,
/// and keep that until his record is there. False when the folder is another's. Throws FileError.
bool makePatientFolder(const QString &folder);

struct PatientInFolder {
    QString puid; ///< without the mark of a deleted patient
    FileStamp file;
};

/// Nothing when that folder of the root holds no patient file of its own name, ignoring case. Before it says
/// so, it puts names right.
std::optional<PatientInFolder> patientIn(const QString &root, const QString &folderName);

/// By its extension: ".jpg", ".jpeg", ".gif" or ".bmp".
bool canBePatientPhoto(const QString &picture);
/// Copies a picture into a patient's folder, where it takes the place of his photo. False, with the old photo
/// still there, when that fails or the file can be none.
bool CopyPatientPhoto(const QString &picture, const QString &root, const QString &puid);
