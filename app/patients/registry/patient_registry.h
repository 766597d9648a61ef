#pragma once

#include "app/patients/registry/column_order.h"
#include "app/patients/registry/patient_identity.h"
#include "common/foundation/files/file_stamp.h"
#include "common/foundation/patient/patient_change.h"
#include "common/foundation/threads/progress.h"

#include <QHash>
#include <QSet>
#include <QString>

#include <functional>
#include <optional>
#include <vector>

/// The index of all patients under a patient root, kept there in one file. It can be rebuilt from the
/// patients' folders at any time. Other computers may share it: it is changed by Change() alone. When it
/// stands by one of its columns, whoever is new or has changed comes to his place there.
class CPUIDFinder
{
public:
    static constexpr std::size_t maxIdentities = 20000;

    explicit CPUIDFinder(QString patientRoot);

    const std::vector<CPUIDIdentity> &identities() const { return m_identities; }
    const QString &patientRoot() const { return m_root; } ///< without a separator at its end
    QString listFile() const;

    /// 0 or -1. A file that is missing or damaged is rebuilt first, which opens every patient file.
    int Load(const Progress &progress = {});
    /// Load() for a list that people look at: patients whose folder has gone leave it, those it lacks join
    /// it. Opens only the files that are new or have changed. 0, or -1 when the list on disk is not up to
    /// date.
    int LoadAndMatchFolders(const Progress &progress = {});
    /// Somebody has written the list since it was read. Who did has also matched it with the folders.
    bool isOutdated() const;
    /// Matches the newest list with the folders, lets `change` work on it and saves, unless that answers
    /// false. Other computers wait while `change` runs, which it does once: it takes a moment, and shows the
    /// user nothing. False when nothing was saved.
    bool Change(const std::function<bool()> &change, const Progress &progress = {});
    /// The list may say something else of him than his record, though it looks newer: it was restored from a
    /// backup, or somebody has saved it since his record was changed. Every look at the patients reads him
    /// again until the list has been saved.
    static void noteOutdated(const CSLDataPatient &patient);
    /// Why the last of these operations could not save or read; nothing when it has, or when `change` did not
    /// want to.
    const std::optional<Refusal> &refusal() const { return m_refusal; }
    /// False when the folder of all patients had gone at the last look; the list then is the one before, as
    /// it is when its file cannot be read.
    bool isReached() const { return m_isReached; }
    /// There are more patients than the list takes.
    bool isOverfull() const { return m_isOverfull; }
    /// Lists every patient whose file can be read, and saves. 0; -1 with the old list when the root cannot be
    /// read or the user stopped; -2 with the new list when it could not be saved.
    int RebuildFromFolders(const Progress &progress = {});
    /// Writes the list as it is in memory; 0 or -1. One that could not be read is never written back.
    int Save();
    /// Makes an empty file when there is none. `showError` tells the user why it is impossible.
    bool CanWriteListFile(bool showError) const;
    std::optional<Refusal> whyNotWritable() const;

    /// 0; -1 when the identifier is listed; -2 when the list is full.
    int AddIdentity(const CPUIDIdentity &identity);
    /// 0 or -1.
    int RemoveIdentity(const QString &puid);
    /// Replaces the entry of that identifier where it stands. 0 or -1.
    int UpdateIdentity(const CPUIDIdentity &identity) { return replaceIdentity(identity.puid, identity); }
    /// Replaces the entry of `puid` by one that may have another identifier. 0, or -1 when there is no such
    /// entry or the new identifier is listed elsewhere.
    int replaceIdentity(const QString &puid, const CPUIDIdentity &identity);
    /// Orders the list by a text, ignoring case. Equal entries change their order.
    void sortBy(const std::function<QString(const CPUIDIdentity &)> &key);

    /// Ignores case.
    std::optional<CPUIDIdentity> FindByPUID(const QString &puid) const;
    /// An empty serial number belongs to nobody.
    std::optional<CPUIDIdentity> FindBySerialNumber(const QString &serialNumber) const;
    /// Whether a patient who has just been loaded is the one whom this list has under his identifier: since
    /// it was read, that can have passed to somebody else. Corrections make nobody a stranger.
    bool isStillListed(const CSLDataPatient &patient) const;

    /// Whether a patient is listed or has a folder under this identifier, ignoring case. A folder without a
    /// readable patient file counts: a new patient must not be put into it. A beginning that was cut off does
    /// not.
    bool isTaken(const QString &puid) const;
    /// Why nobody new can have that identifier, in one or two lines for the user; nothing when he can.
    std::optional<std::pair<Txt, Txt>> whyNotUsable(const QString &puid) const;
    /// The next free identifier of the form PAT00000001; nothing when the list cannot be written, which the
    /// user is told, or when the root cannot be read. One that was `refused` is not proposed again, though
    /// the listing of a network disk may lack it.
    std::optional<QString> GetNewPUID(const QString &refused = {}) const;
    /// Whether a patient's folder and files can be named after it. An empty text passes: ask for that first.
    static bool IsValidFolderName(const QString &puid);

    /// The patients under a root, by the names of their folders. Writes no list there, and opens only the
    /// files of patients whom the root's own list lacks or does not name; of these, damaged ones are left
    /// out. Nothing when the root cannot be read or the user stopped.
    static std::optional<std::vector<CPUIDIdentity>> ListPatientsOfFolder(const QString &root,
                                                                          const Progress &progress = {});
    /// The identifier of the patient in a folder, without the mark of a deleted one; empty when the folder
    /// holds no patient file.
    static QString GetPatientIdFromFolder(const QString &root, const QString &folderName);

private:
    enum class Match { Failed, Same, ToBeSaved };

    bool readListFile(bool showError);
    bool canBeSaved() const { return m_isReached && !m_unreadable; }
    static bool isTooLong(const QString &puid); ///< for a folder's name
    Match matchFolders(const Progress &progress);
    std::optional<PatientColumn> storedOrder() const;
    bool changeInOrder(const std::function<bool()> &change);
    bool saveMatched(const Progress &progress, const std::function<bool()> &change = {});
    bool refuse(const Progress &progress, const Refusal &refusal);

    QString m_root;
    std::vector<CPUIDIdentity> m_identities;
    QByteArray m_stored; ///< the file that the list came from
    FileStamp m_stamp;   ///< its own
    bool m_unreadable = false, m_isReached = true, m_isOverfull = false;
    QSet<QString> m_outdated; ///< entries that the last matching has read again for that reason
    QHash<QString, std::uint64_t> m_folders; ///< the patients' inodes at the last matching, by identifier
    std::optional<PatientColumn> m_order;    ///< kept by a change, unless that sorts the list
    std::optional<Refusal> m_refusal;
};
