#include "app/shell/patient_notes.h"

#include "app/patients/progress_box.h"
#include "common/controls/dialogs/notes_editor.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/patient/patient_change.h"
#include "common/foundation/patient/patient_root.h"
#include "common/foundation/texts/notifier.h"

namespace
{

/// One note: as the user was shown it, as he left it, and as it is stored now.
QString merged(const QString &shown, const QString &edited, const QString &stored)
{
    if (edited == shown || edited == stored)
        return stored;
    const QString theirs = (stored.startsWith(shown) ? stored.mid(shown.size()) : stored).trimmed();
    return theirs.isEmpty() ? edited : edited + "\r\n" + theirs;
}

/// The oximetry notes are three in one text, and each is merged by itself.
QString mergedParts(const QString &shown, const QString &edited, const QString &stored)
{
    const QStringList shownParts = shown.split(g_NotesSeparator),
                      storedParts = stored.split(g_NotesSeparator);
    QStringList parts = edited.split(g_NotesSeparator);
    if (parts.size() != shownParts.size() || parts.size() != storedParts.size())
        return merged(shown, edited, stored);
    for (qsizetype i = 0; i < parts.size(); ++i)
        parts[i] = merged(shownParts[i], parts[i], storedParts[i]);
    return parts.join(g_NotesSeparator);
}

} // namespace

void EditPatientNotes(CSLDataPatient &patient, QWidget *window)
{
    if (!isFolderStillHis(patient) &&
        isPatientRootReached(patient.patientRoot())) // a share may be back when all is typed
        return Notifier::current().tell(patientHasGone(patient));
    const CSLDataPatient latest = presentRecord(patient);
    const CDlgComments::Notes shown{latest.GetFreeNotes(), latest.GetTechNotes(), latest.GetOxyNotes()};
    CDlgComments::Notes edited = shown;
    const auto change = [&](CSLDataPatient &stored) {
        stored.SetFreeNotes(merged(shown.free, edited.free, stored.GetFreeNotes()));
        stored.SetTechNotes(merged(shown.technical, edited.technical, stored.GetTechNotes()));
        stored.SetOxyNotes(mergedParts(shown.oximetry, edited.oximetry, stored.GetOxyNotes()));
    };
    while (true) {
        CDlgComments dialog(edited, true, window, edited == shown);
        if (dialog.exec() != QDialog::Accepted || dialog.GetNotes() == shown)
            return;
        edited = dialog.GetNotes();
        const std::optional<Refusal> refusal = [&] {
            ProgressBox box(window);
            const Progress progress = box.progress();
            return tryChangePatient(patient, change, progress);
        }();
        if (!refusal)
            return;
        if (refusal->cause != Refusal::Cause::Stopped)
            Notifier::current().tell(*refusal);
        // Who has gone takes no notes; a share that has gone may be back in a moment.
        if (refusal->cause == Refusal::Cause::Gone && isPatientRootReached(patient.patientRoot()))
            return;
    }
}
