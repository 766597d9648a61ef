#pragma once

class CDeviceSDcard;
class CKestoBaseSettings;
class CSLDataPatient;
class QWidget;

/// Shows what the card will program, writes it when the user agrees and tells how that went. What the device
/// did not hold yet, as far as `former` tells, stands out. After a patient card it offers to keep the
/// settings in the technical notes of `patient`. Both may be null. A card that would program nothing is not
/// written, and nothing is asked.
void writeMemoryCard(CDeviceSDcard &card, CKestoBaseSettings &settings, const CKestoBaseSettings *former,
                     CSLDataPatient *patient, QWidget *parent);
