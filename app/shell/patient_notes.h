#pragma once

class CSLDataPatient;
class QWidget;

/// Shows a patient's notes as they are on disk, and saves those that the user changes. What somebody else has
/// written into the same note meanwhile is kept behind his text. What could not be saved is shown again.
void EditPatientNotes(CSLDataPatient &patient, QWidget *window);
