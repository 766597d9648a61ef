#include "app/patients/registry/file_copier.h"

#include "app/patients/registry/patient_renaming.h"
#include "common/foundation/files/change_lock.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/storage/file_tools.h"
#include "common/foundation/texts/file_messages.h"

#include <QDir>
#include <QDirIterator>
#include <QFileInfo>
#include <QRegularExpression>

#include <algorithm>
#include <filesystem>

namespace
{

bool isPicture(const QString &name)
{
    return name.endsWith(".jpg") || name.endsWith(".gif") || name.endsWith(".bmp");
}

/// The patient's own record: in the target he keeps the one he has there.
bool isRecord(const QString &path)
{
    return path.endsWith(g_ExtPatientFile) || path.endsWith(g_ExtPatientXml);
}

/// What the user has replaced there by a copy belongs to that folder alone.
bool isReplaced(const QString &name)
{
    static const QRegularExpression ending("\\" + g_ExtReplaced + "\\d*$");
    return name.contains(ending);
}

} // namespace

CError FileProblem(Txt message, const QString &path, const QString &reason)
{
    CError error(CError::EErrorType::Error, message);
    error.AddDescArg(path);
    error.SetTechDesc(reason);
    return error;
}

bool FileCopier::goesOn()
{
    m_isStopped = m_isStopped || !m_progress(m_done, m_total);
    return !m_isStopped;
}

/// Of a full disk every other file would say the same.
void FileCopier::attempt(const std::function<void()> &step)
{
    try {
        step();
    } catch (const FileError &error) {
        m_errors.push_back(FileProblem(notWritten(error.cause), error.path, error.what()));
        m_isStopped = m_isStopped || error.cause == FileError::Cause::DiskFull;
    }
}

bool FileCopier::copy(const Patient &patient, std::size_t done)
{
    m_done = done;
    m_written.clear();
    std::vector<FolderEntry> entries = list(patient.from);
    // The record comes first: by it the next copy knows whom to complete when the program ends in this one.
    std::ranges::stable_partition(entries, [](const FolderEntry &entry) { return isRecord(entry.name); });
    for (const FolderEntry &entry : entries) {
        const QString from = patient.from + '/' + entry.name;
        if (from == patient.photo || (!entry.isFolder && isReplaced(entry.name)))
            continue;
        const bool keepsName =
            entry.isFolder ? !entry.name.endsWith(g_RecordingsFolderSuffix) : isPicture(entry.name);
        const QString name =
            keepsName ? entry.name : nameForIdentifier(entry.name, patient.fromPuid, patient.toPuid);
        copyEntry(entry, from, pathIgnoringCase(patient.to + '/' + name));
    }
    attempt([&] { syncFolder(patient.to); });
    return goesOn();
}

void FileCopier::takeBack(const QString &folder)
{
    const ChangeLock lock(folder);
    if (!lock) // somebody is storing something
        return;
    QDirIterator file(folder, QDir::Files | QDir::Hidden | QDir::System, QDirIterator::Subdirectories);
    while (file.hasNext()) {
        const QString path = file.next();
        const auto written = m_written.find(path);
        if (written == m_written.end() || !(written->second == FileStamp::of(path)))
            return;
    }
    QDir(folder).removeRecursively();
}

void FileCopier::copyEntry(const FolderEntry &entry, const QString &from, const QString &to)
{
    if (!goesOn())
        return;
    if (!entry.isFolder || entry.isLink) {
        copyFile(from, to);
        return;
    }
    const std::vector<FolderEntry> children = list(from);
    attempt([&] { makeFolder(to); });
    for (const FolderEntry &child : children)
        copyEntry(child, from + '/' + child.name, to + '/' + child.name);
    attempt([&] { syncFolder(to); });
}

std::vector<FolderEntry> FileCopier::list(const QString &folder)
{
    std::vector<FolderEntry> entries;
    attempt([&] {
        auto found = entriesOf(folder);
        if (!found)
            throw FileError(folder, FileError::Cause::Denied, "cannot be listed");
        entries = std::move(*found);
    });
    return entries;
}

void FileCopier::copyFile(const QString &from, const QString &to)
{
    if (isMissing(to))
        attempt([&] { writeFile(from, to); });
    else if (isRecord(to) || haveSameContent(from, to))
        return;
    else if (to.endsWith(g_ExtManualEvents))
        m_differing.emplace_back(from, to);
    else
        m_errors.push_back(FileProblem(Txt::FileAlreadyExistsWithOtherContent, to));
}

/// The copy keeps the date: that of a damaged record tells until when the patient surely had his device.
void FileCopier::writeFile(const QString &from, const QString &to)
{
    namespace fs = std::filesystem;
    if (!copyWholeFile(from, to, [this] { return goesOn(); }))
        return;
    std::error_code ignored;
    const fs::path source = QFile::encodeName(from).toStdString(), copy = QFile::encodeName(to).toStdString();
    fs::last_write_time(copy, fs::last_write_time(source, ignored), ignored);
    m_written[to] = FileStamp::of(to);
}
