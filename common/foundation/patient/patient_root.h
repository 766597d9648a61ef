#pragma once

#include <QLatin1StringView>
#include <QString>

/// The list of all patients, in their folder.
inline constexpr QLatin1StringView g_PatientListFile("puidlist.kv0");

/// The folder of all patients may be a share. When that has gone while the program runs, its bare mount point
/// is left, which looks like a root without patients: nothing may be written there.

/// False for a folder that is missing, and for one that has lost list and patients since
/// rememberPatientRoot().
bool isPatientRootReached(const QString &root);

/// Whether a root holds the folder of any patient, deleted ones included.
bool hasPatientFolders(const QString &root);

/// The list of patients has been read or made there, or patients have been seen. Only the folder that the
/// profile names is remembered.
void rememberPatientRoot(const QString &root);

/// The user has chosen this folder: whatever it holds is right. False when the profile cannot be written.
bool choosePatientRoot(const QString &root);
