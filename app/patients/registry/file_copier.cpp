#include "app/patients/registry/file_copier.h"

#include "app/patients/registry/patient_renaming.h"
#include "common/foundation/files/pending_file.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/patient/patient_change.h"
#include "common/foundation/storage/file_tools.h"
#include "common/foundation/texts/file_messages.h"
#include "common/foundation/texts/text_comparison.h"

#include <QDir>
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

/// Where they are there already, others are no difference: the parameters that a dialog begins with, and
/// damaged or older files that were set aside.
bool mayDiffer(const QString &name)
{
    static const QRegularExpression setAside("\\.(bad|damaged|old)\\d*$");
    return name.endsWith(g_ExtAlgoParams) || name.contains(setAside);
}

/// What the program writes anew under the same name: scored events, and a report with its texts.
bool isRewritten(const QString &name)
{
    return name.endsWith(g_ExtManualEvents) || name.endsWith(".pdf") || name.endsWith(".txt");
}

/// What other systems leave in a folder that they have shown.
bool isLeftByOthers(const FolderEntry &entry)
{
    static const QRegularExpression name(R"(^(\._.*|\.DS_Store|Thumbs\.db|desktop\.ini)$)",
                                         QRegularExpression::CaseInsensitiveOption);
    return !entry.isFolder && entry.name.contains(name);
}

/// The names in its folder that differ from its own in case at most. A disk that ignores case opens the file
/// by any of them, and lists one.
QStringList namesakes(const QString &path)
{
    const QFileInfo file(path);
    QStringList names;
    for (const FolderEntry &entry : entriesOf(file.path()).value_or(std::vector<FolderEntry>()))
        if (isSameIgnoringCase(entry.name, file.fileName()))
            names += entry.name;
    return names;
}

} // namespace

CError fileProblem(Txt message, const QString &path, const QString &reason)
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
        m_errors.push_back(fileProblem(notWritten(error.cause), error.path, error.what()));
        m_isStopped = m_isStopped || error.cause == FileError::Cause::DiskFull;
    }
}

bool FileCopier::copy(const Patient &patient, std::size_t done)
{
    m_patient = &patient;
    m_done = done;
    m_hasGone = false;
    m_written.clear();
    const QString from = patient.source.folder(), to = patient.target.folder();
    const auto copyOne = [&](const FolderEntry &entry) {
        const QString path = from + '/' + entry.name;
        if (path == patient.photo || (!entry.isFolder && isReplaced(entry.name)))
            return;
        const bool keepsName =
            entry.isFolder ? !entry.name.endsWith(g_RecordingsFolderSuffix) : isPicture(entry.name);
        const QString name =
            keepsName ? entry.name
                      : nameForIdentifier(entry.name, patient.source.GetPUID(), patient.target.GetPUID());
        // Where the source holds both, one that is found in another case is the other.
        const QString own = to + '/' + name, found = pathIgnoringCase(own);
        const bool isOther =
            found != own && (m_written.contains(found) || (!isRecord(found) && namesakes(path).size() > 1));
        copyEntry(entry, path, isOther ? own : found);
    };
    std::vector<FolderEntry> entries = list(from);
    // The record comes first, then his downloads: by them the next copy knows whom to complete when the
    // program ends in this one.
    const auto others =
        std::ranges::stable_partition(entries, [](const FolderEntry &entry) { return isRecord(entry.name); });
    std::ranges::stable_partition(
        others, [](const FolderEntry &entry) { return entry.name.endsWith(g_ExtDeviceDataFile); });
    std::for_each(entries.begin(), others.begin(), copyOne);
    if (patient.whileHeIsNew) {
        const bool hasRecord = patient.target.Load(true) == 0 || patient.target.isUnreadable();
        // A record there may be somebody else's.
        m_hasGone = m_hasGone || m_written.empty() || !ChangeLock::areKept();
        patient.whileHeIsNew.reset();
        if (m_hasGone || !hasRecord)
            return goesOn();
    }
    std::ranges::for_each(others, copyOne);
    attempt([&] { syncFolder(to); });
    return goesOn();
}

void FileCopier::takeBack(const QString &folder)
{
    const ChangeLock lock(folder);
    if (lock && holdsOnlyCopies(folder)) // else somebody is storing something, or has
        QDir(folder).removeRecursively();
}

bool FileCopier::holdsOnlyCopies(const QString &folder) const
{
    const auto entries = entriesOf(folder);
    return entries && std::ranges::all_of(*entries, [&](const FolderEntry &entry) {
               const QString path = folder + '/' + entry.name;
               if (entry.isFolder && !entry.isLink)
                   return holdsOnlyCopies(path);
               const auto written = m_written.find(path);
               return written != m_written.end() && written->second == FileStamp::of(path);
           });
}

void FileCopier::copyEntry(const FolderEntry &entry, const QString &from, const QString &to)
{
    if (m_hasGone || !goesOn())
        return;
    if (!entry.isFolder || entry.isLink) {
        copyFile(from, to);
        return;
    }
    const std::vector<FolderEntry> children = list(from);
    attempt([&] { store([&] { makeFolder(to); }); });
    for (const FolderEntry &child : children)
        copyEntry(child, from + '/' + child.name, to + '/' + child.name);
    attempt([&] { syncFolder(to); });
}

std::vector<FolderEntry> FileCopier::list(const QString &folder)
{
    std::vector<FolderEntry> entries;
    attempt([&] {
        auto found = putNamesRight(folder);
        if (!found)
            throw FileError(folder, FileError::Cause::Denied, "cannot be listed");
        entries = std::move(*found);
        if (!m_patient->source.GetPUID().startsWith('.')) // his own files can be called so
            std::erase_if(entries, isLeftByOthers);
    });
    return entries;
}

void FileCopier::copyFile(const QString &from, const QString &to)
{
    if (m_patient->whileHeIsNew || isMissing(to)) // nothing but another's can be there
        attempt([&] { writeFile(from, to); });
    else if (isRecord(to) || mayDiffer(to) || haveSameContent(from, to))
        return;
    else if (isRewritten(to) && QFileInfo(to).path() == m_patient->target.folder() && // no recording is one
             (namesakes(from).size() < 2 || namesakes(to).contains(QFileInfo(from).fileName())))
        m_differing.emplace_back(from, to);
    else if (canRestore(from, to))
        attempt([&] { restoreDownload(from, to); });
    else
        m_errors.push_back(fileProblem(Txt::FileAlreadyExistsWithOtherContent, to));
}

void FileCopier::writeFile(const QString &from, const QString &to)
{
    PendingFile copy(to);
    if (copyContent(from, copy, [this] { return goesOn(); }))
        store([&] { place(copy, from, to); });
}

bool FileCopier::canRestore(const QString &from, const QString &to) const
{
    return m_canRestore && to.endsWith(g_ExtDeviceDataFile) && m_canRestore(to, from);
}

/// The damaged file is kept beside the copy. Another computer can have replaced it while that was written.
void FileCopier::restoreDownload(const QString &from, const QString &to)
{
    PendingFile copy(to);
    if (!copyContent(from, copy, [this] { return goesOn(); }))
        return;
    std::optional<PatientLock> lock(std::in_place, m_patient->target, m_progress);
    if (!*lock) {
        if (lock->refusal().cause != Refusal::Cause::Stopped)
            m_errors.push_back(fileProblem(Txt{}, lock->refusal()));
    } else if (canRestore(from, to)) {
        store([&] {
            if (!copyAside(to, ".damaged"))
                throw FileError(to, FileError::Cause::Denied, "cannot be set aside");
            place(copy, from, to);
        });
    } else {
        lock.reset();
        copyFile(from, to);
    }
}

/// The copy keeps the date: that of a damaged record tells until when the patient surely had his device.
void FileCopier::place(PendingFile &copy, const QString &from, const QString &to)
{
    namespace fs = std::filesystem;
    if (m_patient->whileHeIsNew)
        copy.commitNew(PendingFile::Folder::Leave);
    else
        copy.commit(PendingFile::Folder::Leave);
    std::error_code ignored;
    const fs::path source = QFile::encodeName(from).toStdString(),
                   target = QFile::encodeName(to).toStdString();
    fs::last_write_time(target, fs::last_write_time(source, ignored), ignored);
    m_written[to] = FileStamp::of(to);
}

/// Right before each write, and without the patient's lock, which would cost as much as the file. What has
/// been read from the source by now was his if he is still there. The target comes last: what is found there
/// must hold for the write.
void FileCopier::store(const std::function<void()> &write)
{
    const bool isSourceHis = isFolderStillHis(m_patient->source);
    // The disk can have taken so long that somebody else was made in the place of a new patient.
    const bool isTargetHis = m_patient->whileHeIsNew
                                 ? !m_written.empty() || isMissing(m_patient->target.patientFile())
                                 : isFolderStillHis(m_patient->target);
    if (isTargetHis && isSourceHis)
        return write();
    m_hasGone = true;
    m_errors.push_back(
        fileProblem(Txt{}, patientHasGone(isTargetHis ? m_patient->source : m_patient->target)));
}
