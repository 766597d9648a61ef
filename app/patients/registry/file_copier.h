#pragma once

#include "app/patients/registry/patient_folder.h"
#include "app/patients/registry/progress.h"
#include "common/foundation/files/file_stamp.h"
#include "common/foundation/texts/error_record.h"

#include <QLatin1StringView>
#include <QString>

#include <functional>
#include <map>
#include <utility>
#include <vector>

/// Ends the names of files in whose place a copy was taken over. They stay behind when the folder is copied.
inline constexpr QLatin1StringView g_ExtReplaced(".replaced");

/// Without a text, `path` is the whole message.
CError FileProblem(Txt message, const QString &path, const QString &reason = {});

/// Copies the files of one patient after the other, and replaces none. A full disk ends it as the user does.
class FileCopier
{
public:
    explicit FileCopier(const Progress &progress, std::size_t total) : m_progress(progress), m_total(total) {}

    struct Patient {
        QString from, to; ///< his folders
        QString fromPuid, toPuid;
        QString photo; ///< in `from`, if he has another one in `to`; empty otherwise
    };
    /// Into a folder that is there: whoever is deleted meanwhile must not come back. Names that carry the
    /// identifier follow it; those of pictures stay. False when it has been stopped.
    bool copy(const Patient &patient, std::size_t done);
    bool isStopped() const { return m_isStopped; }
    /// Removes the folder that was made for the last patient, unless somebody has stored something in it
    /// since.
    void takeBack(const QString &folder);

    /// Scored events that the target holds with other content: from where, to where.
    using FilePair = std::pair<QString, QString>;
    std::vector<FilePair> takeDiffering() { return std::exchange(m_differing, {}); }
    std::vector<CError> takeErrors() { return std::exchange(m_errors, {}); }

private:
    bool goesOn();
    void copyEntry(const FolderEntry &entry, const QString &from, const QString &to);
    std::vector<FolderEntry> list(const QString &folder);
    void copyFile(const QString &from, const QString &to);
    void writeFile(const QString &from, const QString &to);
    void attempt(const std::function<void()> &step);

    const Progress &m_progress;
    const std::size_t m_total;
    std::size_t m_done = 0;
    bool m_isStopped = false;
    std::map<QString, FileStamp> m_written; ///< of the last patient
    std::vector<FilePair> m_differing;
    std::vector<CError> m_errors;
};
