#pragma once

class CSLDataPatient;

// What people enter in a patient's record: contact data, insurance, practitioners, notes, thresholds, periods
// and zones. His device and his downloads come from elsewhere.

bool haveSameEntries(const CSLDataPatient &one, const CSLDataPatient &other);
void setEntries(CSLDataPatient &patient, const CSLDataPatient &from);
