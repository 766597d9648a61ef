#pragma once

#include "common/foundation/files/file_stamp.h"

#include <QByteArray>
#include <QString>

#include <functional>
#include <mutex>
#include <vector>

/// A text file of sections and keys. Names ignore case, the first match wins, comments and order are kept,
/// an empty value reads as the default, a line break inside a value survives.
/// Every change is on disk when the call returns, unless a Changes object gathers several. Safe from any
/// thread, and beside other programs: a file that has changed is read again, a write changes its own keys
/// only.
class ProfileFile
{
public:
    explicit ProfileFile(QString path);

    const QString &path() const { return m_path; }
    /// Reads the file again, and forgets changes that could not be written.
    void reload();

    QString text(const QString &section, const QString &key, const QString &absent = {}) const;
    /// Sign and digits up to the first other character.
    int number(const QString &section, const QString &key, int absent = 0) const;
    bool contains(const QString &section, const QString &key) const;
    std::vector<QString> sections() const;
    std::vector<QString> keys(const QString &section) const;

    /// False when the file could not be written, or could not be read before; the old file then stays as it
    /// was.
    bool setText(const QString &section, const QString &key, const QString &value);
    bool setNumber(const QString &section, const QString &key, int value);
    bool remove(const QString &section, const QString &key);
    bool removeSection(const QString &section);

    /// Gathers the changes made during its life into one write.
    class Changes
    {
    public:
        explicit Changes(ProfileFile &profile);
        ~Changes();
        Changes(const Changes &) = delete;
        Changes &operator=(const Changes &) = delete;
        /// Writes now and answers whether everything is on disk.
        bool save();

    private:
        ProfileFile &m_profile;
    };

    /// What is read during its life comes from one look at the file. Other threads wait meanwhile.
    class Reading
    {
    public:
        explicit Reading(const ProfileFile &profile);
        ~Reading();

    private:
        const ProfileFile &m_profile;
        const std::lock_guard<std::recursive_mutex> m_lock;
    };

private:
    struct Line {
        QString raw; ///< as it stands in the file
        QString section;
        QString key; ///< empty for comments, blank lines and section heads
        QString value;
    };

    using Lines = std::vector<Line>;
    /// Answers whether it has changed anything.
    using Edit = std::function<bool(Lines &)>;

    static Lines parse(const QString &text);
    static Lines::iterator find(Lines &lines, const QString &section, const QString &key);
    static bool put(Lines &lines, const QString &section, const QString &key, const QString &value);
    /// The file as it is now, with the unsaved edits.
    Lines &lines() const;
    void read() const;
    bool change(Edit edit);
    bool write();

    const QString m_path;
    mutable std::recursive_mutex m_mutex;
    mutable Lines m_lines;
    mutable FileStamp m_stamp; ///< of the file that m_lines came from
    mutable bool m_unreadable = false;
    std::vector<Edit> m_unsaved;
    int m_gathering = 0;
    mutable int m_readings = 0;
};

/// The application's own profile, kvomain.ini in AppFolders::home().
ProfileFile &appProfile();
