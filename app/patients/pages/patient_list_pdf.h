#pragma once

#include "app/patients/registry/patient_registry.h"

class CPDFDocument;

/// Writes the whole list, in its stored order, as a PDF file. False when there is no file to show; what went
/// wrong is told to the user. After an error in drawing, the file holds what was drawn until then; after a
/// stop nothing is written.
bool PrintPatientList(const CPUIDFinder &registry, const QString &path, quint16 language,
                      const Progress &progress = {});

/// From y on, 0 being the top margin; y ends below the last line. Throws CPDFException.
void DrawPatientList(const CPUIDFinder &registry, CPDFDocument &document, double &y,
                     const Progress &progress = {});

/// Prints the list into a temporary file and opens that.
void showPrintedPatientList(const CPUIDFinder &registry, quint16 language, const Progress &progress);
