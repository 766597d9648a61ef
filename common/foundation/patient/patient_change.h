#pragma once

#include "common/foundation/files/change_lock.h"
#include "common/foundation/patient/patient_record.h"

#include <QString>

#include <functional>
#include <optional>

/// Why something was not saved. It reads as its sentence.
struct Refusal {
    enum class Cause {
        Failure,
        Busy,    ///< another computer was working on it
        Stopped, ///< by the user, who needs no sentence
        Gone,    ///< the patient, or the folder of all: what was just written there is out of reach
        Taken    ///< somebody else has the identifier
    };
    QString sentence; ///< for the user
    Cause cause = Cause::Failure;

    /// The next attempt may succeed.
    bool isForNow() const { return cause == Cause::Busy || cause == Cause::Stopped; }
    operator const QString &() const { return sentence; }
};

/// Held while something is written that goes by a patient's identifier, or by a path in his folder. He can
/// have been given another identifier since he was loaded, and a newcomer his: it refuses unless the folder
/// of the identifier is still his. Like every ChangeLock, it is for moments.
class PatientLock
{
public:
    explicit PatientLock(const CSLDataPatient &patient, const Progress &progress = {});

    explicit operator bool() const { return !m_refusal; }
    const Refusal &refusal() const { return *m_refusal; }
    /// His record as it is now; it may be damaged.
    CSLDataPatient &stored() { return m_stored; }

private:
    CSLDataPatient m_stored;
    std::optional<ChangeLock> m_lock;
    std::optional<Refusal> m_refusal;
};

/// Whether the folder of his identifier is still his, for a caller who writes nothing and needs no lock.
bool isFolderStillHis(const CSLDataPatient &patient);

/// His record as it is on disk now: what a dialog begins with that stands over an older copy. When it cannot
/// be read, or he has gone, it is that copy.
CSLDataPatient presentRecord(const CSLDataPatient &patient);

/// Sets what its caller owns (a note, the thresholds, the zones) in the record as it is on disk now. It asks
/// the user nothing, and takes its values from elsewhere than that record's older copy:
///     changePatient(*patient, [&](CSLDataPatient &stored) { stored.SetAP(thresholds); });
using PatientChange = std::function<void(CSLDataPatient &stored)>;

/// The one way to change a patient who is on disk, where another computer may have changed him since he was
/// loaded: reads him again, applies `change` and saves. `patient` then is the saved record, so what was set
/// in it alone is gone. False, with `patient` as it was, when his file has gone or cannot be read or written,
/// when somebody else has his identifier by now, or another computer kept it to itself; the user has then
/// been told.
bool changePatient(CSLDataPatient &patient, const PatientChange &change);

/// changePatient() for a caller who tells of a refusal himself, or not at all.
[[nodiscard]] std::optional<Refusal> tryChangePatient(CSLDataPatient &patient, const PatientChange &change,
                                                      const Progress &progress = {});

/// Why nothing was done to a patient whose lock was not got. What the user has stopped needs no sentence.
Refusal patientIsBusy(const QString &puid, const ChangeLock &lock);

/// For a patient whose folder is no longer his, or missing: he has gone, or the folder of all patients has.
Refusal patientHasGone(const CSLDataPatient &patient);
