#pragma once

#include <QString>

#include <functional>
#include <optional>
#include <vector>

class CKestoBaseData;
class CSLDataPatient;
class PatientLock;
struct Progress;
struct StoredDownload;

// The recordings that a memory card has brought with a download, on their way to its patient.

/// Where the files of a memory card wait until they are filed; empty for a download that came over the link.
QString cardArchive(const CKestoBaseData &download);

/// What may be somebody else's stays on the card unless `addsRecordings` says yes to its nights.
/// `readings` are the patient's earlier ones, of whatever device.
void askForUnknownRecordings(const CKestoBaseData &download, const std::vector<StoredDownload> &readings,
                             const std::function<bool(const QString &nights)> &addsRecordings);

/// Into the patient's folder. False when some wait for the next reading of the card, nothing when he has
/// gone; `holdPatient` locks him, and answers false when he has.
std::optional<bool> moveRecordings(const CSLDataPatient &patient, CKestoBaseData &download,
                                   const std::function<Progress()> &showProgress,
                                   const std::function<bool(std::optional<PatientLock> &)> &holdPatient);
