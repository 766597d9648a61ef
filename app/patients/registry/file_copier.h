#pragma once

#include "app/patients/registry/patient_folder.h"
#include "common/foundation/files/change_lock.h"
#include "common/foundation/files/file_stamp.h"
#include "common/foundation/texts/error_record.h"
#include "common/foundation/threads/progress.h"

#include <QLatin1StringView>
#include <QString>

#include <functional>
#include <map>
#include <optional>
#include <utility>
#include <vector>

class CSLDataPatient;
class PendingFile;

/// Ends the names of files in whose place a copy was taken over. They stay behind when the folder is copied.
inline constexpr QLatin1StringView g_ExtReplaced(".replaced");

/// Without a text, `path` is the whole message.
CError fileProblem(Txt message, const QString &path, const QString &reason = {});

/// Whether a download is damaged, and its copy is not.
using CanRestoreDownload = std::function<bool(const QString &damaged, const QString &copy)>;

/// Copies the files of one patient after the other, and replaces none but damaged downloads, which are kept
/// beside the copy. A full disk ends it as the user does.
class FileCopier
{
public:
    FileCopier(const CanRestoreDownload &canRestore, const Progress &progress, std::size_t total)
        : m_canRestore(canRestore), m_progress(progress), m_total(total)
    {
    }

    struct Patient {
        const CSLDataPatient &source;
        CSLDataPatient &target;                  ///< who is new there is loaded once he has a record
        std::optional<ChangeLock> &whileHeIsNew; ///< his lock, which is released then
        QString photo;                           ///< in the source, if he has another one in the target
    };
    /// Into a folder that is there: whoever is deleted meanwhile must not come back. Nor does a file reach or
    /// come from a newcomer who has been given the identifier. Names that carry it follow it; those of
    /// pictures stay. False when it has been stopped.
    bool copy(const Patient &patient, std::size_t done);
    /// The last patient has gone, here or there, before he was copied whole; the errors tell it.
    bool hasGone() const { return m_hasGone; }
    bool isStopped() const { return m_isStopped; }
    /// Removes the folder that was made for the last patient, unless somebody has stored something in it
    /// since.
    void takeBack(const QString &folder);

    /// Scored events and reports that the target holds with other content: from where, to where.
    using FilePair = std::pair<QString, QString>;
    std::vector<FilePair> takeDiffering() { return std::exchange(m_differing, {}); }
    std::vector<CError> takeErrors() { return std::exchange(m_errors, {}); }

private:
    bool goesOn();
    void copyEntry(const FolderEntry &entry, const QString &from, const QString &to);
    std::vector<FolderEntry> list(const QString &folder);
    bool holdsOnlyCopies(const QString &folder) const;
    void copyFile(const QString &from, const QString &to);
    void writeFile(const QString &from, const QString &to);
    bool canRestore(const QString &from, const QString &to) const;
    void restoreDownload(const QString &from, const QString &to);
    void place(PendingFile &copy, const QString &from, const QString &to);
    void store(const std::function<void()> &write);
    void attempt(const std::function<void()> &step);

    const CanRestoreDownload &m_canRestore;
    const Progress &m_progress;
    const std::size_t m_total;
    const Patient *m_patient = nullptr;
    std::size_t m_done = 0;
    bool m_isStopped = false, m_hasGone = false;
    std::map<QString, FileStamp> m_written; ///< of the last patient
    std::vector<FilePair> m_differing;
    std::vector<CError> m_errors;
};
