#include "gearbase/data/card/card_import.h"

#include "common/foundation/files/app_folders.h"
#include "common/foundation/files/folder_entries.h"
#include "common/foundation/files/profile_file.h"
#include "common/foundation/files/safe_path.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/storage/file_tools.h"
#include "common/foundation/texts/file_messages.h"
#include "gearbase/data/card/card_errors.h"
#include "gearbase/data/card/ram_file.h"
#include "gearbase/data/download/device_data.h"

#include <QDir>

#include <algorithm>
#include <set>
#include <utility>

namespace
{

using Loaded = CRAMFileLoader::RES_LOADER;

constexpr auto dumpExtension = ".RAM"_L1, backupExtension = ".BKP"_L1;

/// "File %s is incorrect." with the reason, which may name the file, too.
CError incorrect(Txt reason, const QString &path, bool reasonNamesFile)
{
    CError error = incorrectFile(reason, "SDFileMgr::LoadRamFile", path);
    if (reasonNamesFile)
        error.AddDescArg(path);
    return error;
}

CError refusal(Loaded result, const QString &path)
{
    switch (result) {
    case Loaded::CannotOpen: // the card may have been pulled out
        return fileProblem(Txt::UnableToOpenFile, "SDFileMgr::LoadRamFile", path);
    case Loaded::WrongChecksum:
        return incorrect(Txt::ChecksumError_2666, path, false);
    case Loaded::Truncated:
        return incorrect(Txt::FileIsTruncated, path, false);
    default: {
        CError error = incorrect(Txt::FileIsIncorrect, path, true);
        if (result == Loaded::UnknownHardware)
            error.SetError(Txt::FileIsIncorrect, Txt::TheValueOfTheFieldDescribingThe, error.GetTechDesc());
        return error;
    }
    }
}

CError cannotDelete(const QString &path, const char *where)
{
    CError warning = fileProblem(Txt::CantDeleteFileOrDirectory, where, path);
    warning.SetType(CError::EErrorType::Warning);
    return warning;
}

bool removeTree(const QString &folder)
{
    return !folder.isEmpty() && (!QFileInfo::exists(folder) || QDir(folder).removeRecursively());
}

/// Only a folder that holds nothing. The system keeps one on which a card is mounted.
void removeIfEmpty(const QString &folder)
{
    QDir().rmdir(folder);
}

} // namespace

SDFileMgr::SDFileMgr() = default;
SDFileMgr::~SDFileMgr() = default;

SDFileMgr &SDFileMgr::GetSDFileMgr()
{
    static SDFileMgr manager;
    return manager;
}

const QString &SDFileMgr::GetDestArchDir()
{
    if (m_archiveRoot.isEmpty())
        m_archiveRoot = AppFolders::inHome("tmp");
    return m_archiveRoot;
}

void SDFileMgr::Clear()
{
    COxyBase::Clear();
    m_loader.reset();
    for (QString *text :
         {&m_dumpPath, &m_dumpFolder, &m_baseFolder, &m_title, &m_archiveRoot, &m_serialNumber, &m_archive})
        text->clear();
    m_dump.clear();
    m_sets.clear();
    m_erasable.clear();
    m_archived = m_filed = false;
    m_device = DEVICE_TYPE_HARDWARE::None;
}

bool SDFileMgr::LoadRamFile(const QString &path)
{
    Clear();
    m_dumpPath = path;
    const qsizetype slash = path.lastIndexOf('/'), dot = path.lastIndexOf('.');
    const qsizetype slashBefore = path.left(std::max<qsizetype>(slash, 0)).lastIndexOf('/');
    if (slashBefore < 0 || dot < slash)
        return fail(incorrect(Txt::IncorrectFileNameFor, path, true));
    m_title = path.mid(slash + 1, dot - slash - 1);
    m_dumpFolder = path.left(slash);
    m_baseFolder = path.left(slashBefore);

    auto loader = std::make_unique<CRAMFileLoader>();
    Loaded result = loader->OpenReadFile(path);
    if (result == Loaded::Ok)
        result = loader->ControlChecksum();
    if (result == Loaded::Ok)
        result = loader->LoadHeader();
    if (result != Loaded::Ok)
        return fail(refusal(result, path));
    m_device = loader->GetDeviceTypeHW();
    m_dump = loader->content();
    m_loader = std::move(loader);
    return true;
}

bool SDFileMgr::LoadData(CKestoBaseData &data, const std::stop_token &stop)
{
    if (!m_loader) {
        m_status = OXYBASE_ERROR;
        return false;
    }
    if (stop.stop_requested())
        return cancelled();
    const std::unique_ptr<CRAMFileLoader> loader = std::move(m_loader);
    if (loader->LoadData(data) != Loaded::Ok) {
        CError error(CError::EErrorType::Error, Txt::FileIsIncorrect, "SDFileMgr::LoadData",
                     Txt::FileIsIncorrect);
        error.AddDescArg(m_dumpPath);
        return fail(std::move(error));
    }
    m_serialNumber = loader->GetSerialNumber();
    return true;
}

// Archive

/// An empty folder of its own for this import.
bool SDFileMgr::makeArchive()
{
    const std::optional<QString> folder = safeChild(GetDestArchDir(), m_serialNumber);
    if (!folder) {
        m_status = OXYBASE_ERROR;
        return false;
    }
    const auto entries = entriesOf(*folder).value_or(std::vector<FolderEntry>());
    if (!std::ranges::all_of(entries, &FolderEntry::isHidden)) {
        QString aside;
        int n = 1;
        do
            aside = *folder + '_' + QString::number(n++);
        while (Exists(aside));
        if (!QDir().rename(*folder, aside)) {
            CError error = cannotDelete(*folder, "SDFileMgr::ArchiveFiles");
            error.SetType(CError::EErrorType::Error);
            return fail(std::move(error));
        }
    }
    m_archive = *folder;
    return makeFolder(m_archive);
}

/// Archives the dump or its backup when the card has it; the one that was read must still be there.
bool SDFileMgr::archiveDump(QLatin1StringView extension, const std::stop_token &stop)
{
    const QString name = m_title + extension, source = findFileNoCase(m_dumpFolder, name);
    const bool wasRead = (extension == backupExtension) == isBackupRead();
    if (source.isEmpty() && (!wasRead || Exists(m_dumpPath)))
        return true;
    if (!CopyOneFile(name, name, m_dumpFolder, m_archive, stop))
        return false;
    // When the backup was read, nobody has read the dump itself.
    if (extension == backupExtension || !isBackupRead())
        m_erasable.push_back(source);
    return true;
}

bool SDFileMgr::ArchiveFiles(const std::stop_token &stop, CardReading reading)
{
    m_archived = m_filed = false;
    m_sets.clear();
    m_erasable.clear();
    if (!makeArchive() || !archiveDump(dumpExtension, stop) || !archiveDump(backupExtension, stop))
        return false;
    if (!FetchAndCopySets(stop, reading))
        return false;
    if (m_sets.empty()) {
        CError warning(CError::EErrorType::Warning, Txt::NoDataFolderWithin, "SDFileMgr::ArchiveFiles()",
                       Txt::NoHDDataFoundOnlyComplianceData_2938);
        warning.AddDescArg(m_dumpFolder);
        m_errors.push_back(std::move(warning));
    }
    m_status = OXYBASE_OK; // also when recordings were passed over
    m_archived = true;
    return true;
}

/// Goes on after a damaged recording: the other nights, and the user hears of all that are.
bool SDFileMgr::FetchAndCopySets(const std::stop_token &stop, CardReading reading)
{
    const std::optional<QStringList> names = listFolder(m_dumpFolder);
    if (!names)
        return false;
    for (const QString &name : *names) {
        const QFileInfo entry(m_dumpFolder + '/' + name);
        if (!name.startsWith("DATA"_L1, Qt::CaseInsensitive) ||
            name.endsWith("DATA_"_L1, Qt::CaseInsensitive) || entry.isSymLink() ||
            (entry.exists() && !entry.isDir()))
            continue;
        if (reading == CardReading::ComplianceOnly) {
            if (!COxySet::mayHoldRecordingOf(m_serialNumber, m_dumpFolder, name))
                continue;
            m_erasable.clear(); // whoever imports the recordings later needs the dump
            return true;
        }
        if (stop.stop_requested())
            return cancelled();
        if (!fetchSet(name, stop))
            return false;
    }
    return true;
}

/// True for a recording that was archived or passed over; false ends the import.
bool SDFileMgr::fetchSet(const QString &folderName, const std::stop_token &stop)
{
    const QString folder = m_dumpFolder + '/' + folderName;
    const QString description = findFileNoCase(folder, folderName + ".ini");
    QString date, time;
    if (COxySet::isIniFile(description))
        CDateTimeTools::SplitDateTime(ProfileFile(description).text("Create Info", "Date").trimmed(), date,
                                      time);
    COxySet set(m_serialNumber, date, time, folderName);
    const std::size_t errorsBefore = m_errors.size();
    const auto passed = [&](bool result) {
        AcquireResult(set);
        return result;
    };
    if (!passed(set.CheckIniFile(m_dumpFolder, stop)) || !passed(set.CheckHDVersion(m_dumpFolder)) ||
        !passed(set.CopySet(m_dumpFolder, m_archive, stop)) || !passed(set.CheckChanFiles(m_archive, stop)))
        return m_status == COxySet::OXYSET_SERIAL_NO_MATCH || m_status == COxySet::OXYSET_BAD_VERSION ||
               m_status == COxySet::OXYSET_LEFT_OUT;

    const bool isWhole =
        std::none_of(m_errors.begin() + static_cast<std::ptrdiff_t>(errorsBefore), m_errors.end(),
                     [](const CError &error) { return error.GetType() == CError::EErrorType::Error; });
    if (isWhole)
        std::ranges::copy(set.sourceFiles(), std::back_inserter(m_erasable));
    m_sets.push_back(std::move(set));
    return true;
}

void SDFileMgr::leaveOnCard(const std::function<bool(const COxySet &)> &isLeft)
{
    for (const COxySet &set : m_sets)
        if (isLeft(set))
            keepOnCard(set);
    std::erase_if(m_sets, isLeft);
    std::erase_if(m_erasable, [](const QString &file) {
        return file.endsWith(dumpExtension, Qt::CaseInsensitive) ||
               file.endsWith(backupExtension, Qt::CaseInsensitive);
    });
}

void SDFileMgr::keepOnCard(const COxySet &set)
{
    for (const QString &file : set.sourceFiles())
        std::erase(m_erasable, file);
}

bool SDFileMgr::RollbackCopiedFiles()
{
    m_archived = m_filed = false;
    m_erasable.clear();
    if (m_archive.isEmpty())
        return true;
    const QString archive = std::exchange(m_archive, QString());
    if (!removeTree(archive)) {
        m_errors.push_back(cannotDelete(archive, "SDFileMgr::RollbackCopiedFiles"));
        return false;
    }
    QDir().rmdir(GetDestArchDir()); // stays while it holds other archives
    return true;
}

// Patient

/// The card may be erased next.
bool SDFileMgr::putOnDisk(const QString &patient, const QString &recordings)
{
    std::set<QString> folders{patient, QFileInfo(recordings).path(), recordings};
    for (const COxySet &set : m_sets)
        folders.insert(recordings + '/' + set.GetDate());
    try {
        std::ranges::for_each(folders, syncFolder);
        return true;
    } catch (const FileError &error) {
        return fail(fileProblem(notWritten(error.cause), "SDFileMgr::SetDataToPatient", error.path));
    }
}

bool SDFileMgr::SetDataToPatient(const QString &patientRoot, const QString &patientId, CKestoBaseData &data,
                                 const Progress &progress)
{
    m_filed = false;
    const std::optional<QString> patient = safeChild(patientRoot, patientId + g_PatientFolderSuffix);
    if (!m_archived || !patient) {
        m_status = OXYBASE_ERROR;
        return false;
    }
    data.SetSourcePath(*patient);
    const QString recordings = *patient + '/' + patientId + OxyDataDirExt + '/' + m_serialNumber;
    CSLDataOxyIndex index;
    bool complete = true;
    for (auto set = m_sets.begin(); complete && set != m_sets.end(); ++set) {
        if (!progress(static_cast<std::size_t>(set - m_sets.begin()), m_sets.size())) {
            complete = cancelled();
            break;
        }
        const bool isMoved = set->Move(m_archive, recordings);
        AcquireResult(*set);
        complete = isMoved || m_status == COxySet::OXYSET_LEFT_OUT;
        if (isMoved)
            set->AddToIndex(index);
        else
            keepOnCard(*set);
    }
    complete = putOnDisk(*patient, recordings) && complete;
    if (index.HasData())
        *data.CreateOxyIndex() = index;
    if (complete)
        m_status = OXYBASE_OK;
    m_filed = complete;
    return complete;
}

// Card

bool SDFileMgr::isBackupRead() const
{
    return m_dumpPath.endsWith(backupExtension, Qt::CaseInsensitive);
}

/// Somebody may have put in another card since its dump was read: its folders have the same names.
bool SDFileMgr::isSameCard() const
{
    try {
        return readWholeFile(m_dumpPath) == m_dump;
    } catch (const FileError &) {
        return false;
    }
}

bool SDFileMgr::EraseSourceFiles()
{
    if (m_serialNumber.isEmpty())
        return true;
    bool erased = m_archived && m_filed && isSameCard();
    if (erased) {
        for (const QString &file : m_erasable)
            erased = QFile::remove(file) && erased;
        for (const QString &file : m_erasable)
            if (const QString folder = QFileInfo(file).path(); folder != m_dumpFolder)
                removeIfEmpty(folder);
        removeIfEmpty(m_dumpFolder);
        removeIfEmpty(m_baseFolder);
        m_erasable.clear();
    }
    if (!erased)
        m_errors.push_back(cannotDelete(m_dumpFolder, "SDFileMgr::EraseSourceFiles"));
    return erased;
}
