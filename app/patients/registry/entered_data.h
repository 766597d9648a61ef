#pragma once

class CSLDataPatient;

// What people enter in a patient's record: contact data, insurance, practitioners, notes, thresholds, periods
// and zones. His device and his downloads come from elsewhere.

/// False when setEntries() would change something.
bool haveSameEntries(const CSLDataPatient &patient, const CSLDataPatient &entered);
/// What is empty in `entered` stays.
void setEntries(CSLDataPatient &patient, const CSLDataPatient &entered);
