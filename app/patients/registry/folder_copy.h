#pragma once

#include "app/patients/registry/copy_matching.h"
#include "app/patients/registry/file_copier.h"
#include "common/foundation/threads/progress.h"

#include <QString>

#include <optional>
#include <vector>

/// Copies patients with everything in their folders into another patient root. A patient whom the target
/// knows receives what he lacks there; anyone else gets a folder of his own, under a new identifier when his
/// is taken. The source is never changed, and nothing in the target is replaced unless it is damaged or the
/// user wishes it.
/// Its steps are called in their order, so that their caller can show a progress box for each of the long
/// ones and ask between them.
class FolderCopy
{
public:
    /// Without `canRestore`, damaged downloads stay as they are.
    FolderCopy(const QString &sourceRoot, const QString &targetRoot, CanRestoreDownload canRestore = {});

    /// The patients as the user has seen them: one whose identifier is somebody else's by now is left out.
    /// Looks into the folders of those who can only be recognised by their downloads. False when nothing can
    /// be copied: the errors tell why, unless the user has stopped.
    bool findPatients(const std::vector<CPUIDIdentity> &chosen, const Progress &progress = {});
    /// Decides for everybody before the first file is copied. The only step that asks.
    void chooseTargets(const AskSamePatient &ask);
    /// Patients new to the target are copied whole or not at all when the user stops.
    void CopyPatients(const Progress &progress = {});
    /// The patients, by their names in the source, of whom people have entered something else in the target.
    std::vector<CPUIDIdentity> differing() const;
    /// Sets that as it is in the source. The target's former files are kept beside the new ones.
    void takeOverEntries(const Progress &progress = {});

    /// What went wrong, and last who was left out.
    std::vector<CError> errors() const;
    /// The target now has everything of everybody who was to be copied.
    bool isComplete() const;

private:
    enum class State { LeftOut, Incomplete, Complete };
    struct Patient {
        QString puid;
        std::optional<CPUIDIdentity> identity; ///< nothing when nobody knows whose folder it is
        CopyTarget target = {};
        /// The patient of the target to whom he is added, or the other person there who has his identifier.
        std::optional<CPUIDIdentity> known = {};
        State state = State::LeftOut;
        bool isDamaged = false; ///< his record in the source
        bool differs = false;   ///< his record in the target, or one of the files
        /// Photo, scored events and reports: from where, to where.
        std::vector<FileCopier::FilePair> files = {};
    };

    void chooseIdentifiers();
    bool makeFolder(const CSLDataPatient &target, std::optional<ChangeLock> &lock);
    bool isStill(const std::optional<CPUIDIdentity> &person, CSLDataPatient &record);
    bool canStillBeOne(const CSLDataPatient &source, const CSLDataPatient &known, bool isConfirmed);
    void copyPatient(Patient &patient, FileCopier &copier, std::size_t done);
    bool mergeRecord(Patient &patient, const CSLDataPatient &source, CSLDataPatient &target);
    std::optional<Refusal> replaceDamagedRecord(const CSLDataPatient &source, CSLDataPatient &damaged);
    void listCopied(const Progress &progress);
    void settleDevices();
    void leaveDeviceToLast(std::vector<CPUIDIdentity> holders);
    void takeOver(Patient &patient);

    void fail(Txt message, const QString &path, const QString &reason = {})
    {
        m_errors.push_back(fileProblem(message, path, reason));
    }
    void fail(const Refusal &refusal)
    {
        if (refusal.cause != Refusal::Cause::Stopped)
            fail(Txt{}, refusal.sentence);
    }

    const QString m_source;
    const CanRestoreDownload m_canRestore;
    CPUIDFinder m_target;
    QSet<QString> m_foldersBefore; ///< in the target, without case, when its list was read
    std::optional<CopyMatcher> m_matcher;
    std::vector<Patient> m_patients;
    std::vector<CError> m_errors;
};

/// The patients of a root whom ListPatientsOfFolder() leaves out: their records are damaged, and no list
/// tells who they are.
std::vector<QString> unlistedPatientsOf(const QString &root, const std::vector<CPUIDIdentity> &listed);

/// The patient root that was meant when somebody chose a folder: the one above when it is a patient's.
QString patientRootOf(const QString &chosenFolder);
