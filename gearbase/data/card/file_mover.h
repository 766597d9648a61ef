#pragma once

#include "common/foundation/texts/error_record.h"

#include <QStringList>

#include <optional>
#include <stop_token>
#include <vector>

class FileError;

/// Base of what moves the files of memory cards: the result of the last operation, the problems found so far,
/// and copying and moving one file. No existing file is ever replaced.
class COxyBase
{
public:
    static constexpr unsigned OXYBASE_OK = 0;
    static constexpr unsigned OXYBASE_USERCANCEL = 1;
    static constexpr unsigned OXYBASE_ERROR = 2;
    static constexpr unsigned OXYBASE_WARNING = 3;

    virtual ~COxyBase() = default;
    virtual void Clear();
    /// Takes over the other's result and, out of the other's hands, its problems.
    virtual void AcquireResult(COxyBase &other);

    void ClearErrors() { m_errors.clear(); }
    const std::vector<CError> &GetErrors() const { return m_errors; }
    unsigned GetLastResult() const { return m_status; }

    /// Folders are made as needed. A file that is there already is left alone and counts as copied; only a
    /// device dump (".RAM", ".BKP") then gets a numbered name.
    bool CopyOneFile(const QString &sourceName, const QString &destinationName, const QString &sourceFolder,
                     const QString &destinationFolder, const std::stop_token &stop);
    bool CopyOneFile(const QString &name, const QString &sourceFolder, const QString &destinationFolder,
                     const std::stop_token &stop)
    {
        return CopyOneFile(name, name, sourceFolder, destinationFolder, stop);
    }
    /// Makes folders as needed. A file with the same content at the destination counts as moved. False, with
    /// both files as they were, when another content stands there.
    bool MoveOneFile(const QString &name, const QString &sourceFolder, const QString &destinationFolder,
                     const std::stop_token &stop);

    /// Also true for a file that is there but cannot be opened.
    static bool Exists(const QString &path);

protected:
    COxyBase() = default;
    COxyBase(const COxyBase &) = default;
    COxyBase &operator=(const COxyBase &) = default;

    /// Adds the record, sets the status to "failed" and answers false.
    bool fail(CError error);
    enum class Outcome { Done, Refused, DiskFull, Stopped };
    /// For a file that did not get into a folder; `refusal` names both.
    bool fail(Outcome outcome, Txt refusal, const QString &file, const QString &folder);
    /// For one that could not be made from `source`.
    bool fail(const FileError &error, const QString &source);
    bool cancelled();
    bool makeFolder(const QString &folder);
    /// The sorted names of all that it holds; none, with a record, when it has gone or cannot be read.
    std::optional<QStringList> listFolder(const QString &folder);
    static bool CheckIfExistAndRename(QString &path);

    // Plain file work, without records; all or nothing. The caller ends it with syncFolder().
    static Outcome copyFile(const QString &from, const QString &to, const std::stop_token &stop);
    static Outcome moveFile(const QString &from, const QString &to);
    static Outcome exchangeFiles(const QString &one, const QString &other);

    unsigned m_status = OXYBASE_OK;
    std::vector<CError> m_errors;
};
