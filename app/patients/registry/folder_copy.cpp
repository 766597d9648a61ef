#include "app/patients/registry/folder_copy.h"

#include "app/patients/registry/patient_folder.h"
#include "app/patients/registry/patient_renaming.h"
#include "common/foundation/files/safe_path.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/patient/patient_record.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QSaveFile>

#include <algorithm>

namespace
{

constexpr QLatin1StringView recordingsFolderSuffix("_SDCard Data");
constexpr qint64 chunkSize = 1 << 20;

bool isPicture(const QString &name)
{
    return name.endsWith(".jpg") || name.endsWith(".gif") || name.endsWith(".bmp");
}

/// The patient's own record: in the target he keeps the one he has there.
bool isRecord(const QString &path)
{
    return path.endsWith(g_ExtPatientFile) || path.endsWith(g_ExtPatientXml);
}

CError failure(Txt message, const QString &path, const QString &reason = {})
{
    CError error(CError::EErrorType::Error, message);
    error.AddDescArg(path);
    error.SetTechDesc(reason);
    return error;
}

/// One copy run; collects what went wrong.
class Copier
{
public:
    Copier(const QString &sourceRoot, CPUIDFinder &target, const AskSamePatient &ask,
           const Progress &progress)
        : m_source(sourceRoot), m_target(target), m_ask(ask), m_progress(progress)
    {
    }

    CopyReport run(const std::vector<QString> &puids)
    {
        m_total = puids.size();
        for (m_done = 0; m_done < m_total && goesOn(); ++m_done) {
            const std::size_t errorsBefore = m_report.errors.size();
            if (copyPatient(puids[m_done]) && m_report.errors.size() == errorsBefore)
                ++m_report.copied;
        }
        return std::move(m_report);
    }

private:
    bool goesOn()
    {
        m_report.stopped = m_report.stopped || !m_progress(m_done, m_total);
        return !m_report.stopped;
    }

    void fail(Txt message, const QString &path, const QString &reason = {})
    {
        m_report.errors.push_back(failure(message, path, reason));
    }

    /// Where the patient goes; nothing when he is left out.
    std::optional<CopyTarget> chooseTarget(const QString &puid, const std::optional<CPUIDIdentity> &identity)
    {
        CopyTarget target;
        if (identity)
            target = MatchCopyTarget(m_target, *identity, m_ask);
        if (target.kind == CopyTarget::Kind::KnownPatient)
            return target;
        if (target.kind == CopyTarget::Kind::IdentifierConflict) {
            CError error(CError::EErrorType::Error, Txt::PleaseUpdateListOfPatientIdentifiers,
                         Txt::TargetDirectoryContainsAnotherPatientWith);
            error.SetTechDesc(puid);
            m_report.errors.push_back(error);
        }
        if (target.kind != CopyTarget::Kind::NewPatient)
            return std::nullopt;
        if (m_target.identities().size() >= CPUIDFinder::maxIdentities) {
            fail(Txt::PatientsNumberLimitReached, puid, puid);
            return std::nullopt;
        }
        const auto free = EnsureFreeIdentifier(m_target, puid);
        if (!free) {
            fail(Txt::AccessToFileIsDenied, m_target.listFile());
            return std::nullopt;
        }
        target.puid = *free;
        return target;
    }

    bool copyPatient(const QString &puid)
    {
        CSLDataPatient record(puid, m_source);
        std::optional<CPUIDIdentity> identity;
        if (record.Load(true) == 0)
            identity = CPUIDIdentity::of(record);
        const auto target = chooseTarget(puid, identity);
        if (!target)
            return false;

        const auto folder = safeChild(m_target.patientRoot(), target->puid + g_PatientFolderSuffix);
        const bool isNew = target->kind == CopyTarget::Kind::NewPatient;
        if (!folder || (isNew && !QDir().mkdir(*folder))) {
            fail(Txt::AccessToFileIsDenied, folder.value_or(target->puid));
            return false;
        }
        copyPatientFolder(record.folder(), *folder, puid, target->puid);
        if (!isNew)
            return !m_report.stopped;
        if (m_report.stopped || !QFileInfo::exists(*folder + '/' + target->puid + g_ExtPatientFile)) {
            QDir(*folder).removeRecursively(); // made above
            return false;
        }
        if (identity) {
            identity->puid = target->puid;
            m_target.AddIdentity(*identity);
        }
        return true;
    }

    /// Names that carry the identifier follow it; those of pictures stay.
    void copyPatientFolder(const QString &from, const QString &to, const QString &oldPuid,
                           const QString &newPuid)
    {
        const auto entries = listAndMake(from, to);
        for (const FolderEntry &entry : entries) {
            const bool keepsName =
                entry.isFolder ? !entry.name.endsWith(recordingsFolderSuffix) : isPicture(entry.name);
            const QString name = keepsName ? entry.name : nameForIdentifier(entry.name, oldPuid, newPuid);
            copyEntry(entry, from + '/' + entry.name, to + '/' + name);
        }
    }

    void copyEntry(const FolderEntry &entry, const QString &from, const QString &to)
    {
        if (!goesOn())
            return;
        if (!entry.isFolder || entry.isLink) {
            copyFile(from, to);
            return;
        }
        for (const FolderEntry &child : listAndMake(from, to))
            copyEntry(child, from + '/' + child.name, to + '/' + child.name);
    }

    /// What is to be copied from one folder into the other, which is made when it is missing.
    std::vector<FolderEntry> listAndMake(const QString &from, const QString &to)
    {
        auto entries = entriesOf(from);
        if (!entries)
            fail(Txt::AccessToFileIsDenied, from);
        else if (!QDir().mkpath(to))
            fail(Txt::AccessToFileIsDenied, to);
        else
            return std::move(*entries);
        return {};
    }

    void copyFile(const QString &from, const QString &to)
    {
        if (QFileInfo::exists(to)) {
            if (!isRecord(to) && !haveSameContent(from, to))
                fail(Txt::FileAlreadyExistsWithOtherContent, to);
            return;
        }
        QFile source(from);
        QSaveFile copy(to);
        if (!QFileInfo(from).isFile() || !source.open(QIODevice::ReadOnly)) {
            fail(Txt::AccessToFileIsDenied, from, source.errorString());
            return;
        }
        bool written = copy.open(QIODevice::WriteOnly);
        while (written && !source.atEnd()) {
            if (!goesOn())
                return;
            const QByteArray chunk = source.read(chunkSize);
            if (chunk.isEmpty()) {
                fail(Txt::AccessToFileIsDenied, from, source.errorString());
                return;
            }
            written = copy.write(chunk) == chunk.size();
        }
        if (!written || !copy.flush() || !copy.commit()) // commit() overlooks a failed flush
            fail(Txt::AccessToFileIsDenied, to, copy.errorString());
    }

    const QString m_source;
    CPUIDFinder &m_target;
    const AskSamePatient &m_ask;
    const Progress &m_progress;
    CopyReport m_report;
    std::size_t m_done = 0, m_total = 0;
};

} // namespace

CopyReport CopyPatients(const QString &sourceRoot, const QString &targetRoot,
                        const std::vector<QString> &puids, const AskSamePatient &ask,
                        const Progress &progress)
{
    CPUIDFinder target(targetRoot);
    if (QFileInfo(sourceRoot) == QFileInfo(targetRoot))
        return {0, {failure(Txt::OperationFailed, {}, targetRoot)}, false};
    const CError cannotWriteList = failure(Txt::AccessToFileIsDenied, target.listFile());
    if (!target.CanWriteListFile(false))
        return {0, {cannotWriteList}, false};
    if (target.RebuildFromFolders(progress) != 0) {
        if (progress.stop.stop_requested())
            return {0, {}, true};
        return {0, {cannotWriteList}, false};
    }

    CopyReport report = Copier(sourceRoot, target, ask, progress).run(puids);
    if (target.LoadAndMatchFolders() != 0) // lists the new patients, beside what others have changed since
        report.errors.push_back(cannotWriteList);
    return report;
}

QString PatientRootOf(const QString &chosenFolder)
{
    const QFileInfo folder(QDir::cleanPath(chosenFolder));
    const bool isPatientFolder =
        !CPUIDFinder::GetPatientIdFromFolder(folder.path(), folder.fileName()).isEmpty();
    const bool isRoot = QFileInfo::exists(CPUIDFinder(folder.filePath()).listFile());
    const bool isBelowRoot = QFileInfo::exists(CPUIDFinder(folder.path()).listFile());
    return !isRoot && isPatientFolder && isBelowRoot ? folder.path() : chosenFolder;
}
