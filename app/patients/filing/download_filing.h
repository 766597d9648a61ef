#pragma once

#include "app/patients/registry/patient_registry.h"
#include "common/foundation/threads/progress.h"

#include <QString>

#include <memory>
#include <optional>
#include <vector>

class CKVOMainDoc;
class CKestoBaseData;
class CSLDataPatient;

enum class FilingResult {
    Filed,        ///< the source may be erased
    FiledInPart,  ///< the data are on disk, but something is left for the next reading: erase nothing
    AlreadyFiled, ///< an earlier data file holds the same: the source may be erased
    Cancelled,    ///< by the user: nothing is filed
    Failed        ///< nothing is filed; the user knows why
};

/// What the user enters for a patient whom nobody knows yet.
struct NewPatient {
    QString puid, lastName, maidenName, middleName, firstName;
    bool isRefused = false; ///< with the identifier that he entered last
};

/// Where a download belongs: asked of the user by dialogs, of a test by prepared answers.
class FilingQuestions
{
public:
    enum class Choice { NewPatient, ExistingPatient, Cancel };
    struct Answer {
        Choice choice = Choice::Cancel;
        QString puid; ///< of the existing patient
    };

    virtual ~FilingQuestions() = default;

    /// The device is this patient's: do the data belong to him? Not `probably` when it was prepared for
    /// another one since it was last read for him.
    virtual bool belongsToHolder(const CPUIDIdentity &holder, bool probably) = 0;
    virtual Answer choosePatient(const std::vector<CPUIDIdentity> &patients) = 0;
    /// Comes with a proposal; false: back to the choice.
    virtual bool enterNewPatient(NewPatient &patient) = 0;
    /// The text tells of recordings on the memory card that may be somebody else's. False: they stay there.
    virtual bool addsRecordings(const QString &which) = 0;
    /// A note of up to two lines with a picture, to be read before the filing goes on.
    virtual void tell(const QString &first, const QString &second, const QString &picture) = 0;
    /// The filing has made this patient the current one.
    virtual void showPatient(const CPUIDIdentity &identity, std::shared_ptr<CSLDataPatient> patient) = 0;
    /// For what may take a while: the patient's earlier downloads, a registry that must be rebuilt.
    virtual Progress progress() { return {}; }
};

/// Files a finished reading of a device or memory card with the patient to whom it belongs. He becomes the
/// document's current patient, the download its current data, and the file that holds it the selected one.
/// Erases nothing and leaves the memory card's archive as it is: both are the caller's, after the answer.
FilingResult ImportDownload(CKVOMainDoc &document, std::shared_ptr<CKestoBaseData> download,
                            FilingQuestions &questions);
