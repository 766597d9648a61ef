#pragma once

class CSLDataPatient;

// Both answer false, with everything on disk as it was, when something could not be written; the user then
// knows what. Practitioners who are new or changed are also kept for other patients.

/// Files a patient whom nobody knows yet.
bool SaveNewPatient(CSLDataPatient &patient);
/// Replaces what `former` holds, and renames the patient's folder when he has another identifier now.
bool SaveChangedPatient(const CSLDataPatient &former, CSLDataPatient &patient);
