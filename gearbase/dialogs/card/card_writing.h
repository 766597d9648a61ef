#pragma once

class CDeviceSDcard;
class CKestoBaseSettings;
class CSLDataPatient;
class QWidget;

/// Shows what the card will program, writes it when the user agrees and tells how that went. After a patient
/// card it offers to keep the settings in the technical notes of `patient`, who may be null.
/// A card that would program nothing is not written, and nothing is asked.
void writeMemoryCard(CDeviceSDcard &card, CKestoBaseSettings &settings, CSLDataPatient *patient,
                     QWidget *parent);
