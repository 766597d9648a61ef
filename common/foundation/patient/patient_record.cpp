#include "common/foundation/patient/patient_record.h"

#include "common/foundation/files/change_lock.h"
#include "common/foundation/files/file_stamp.h"
#include "common/foundation/files/folder_entries.h"
#include "common/foundation/files/pending_file.h"
#include "common/foundation/files/safe_path.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/storage/encoded_file.h"
#include "common/foundation/storage/file_tools.h"
#include "common/foundation/texts/file_messages.h"
#include "common/foundation/texts/notifier.h"

#include <QDir>
#include <QScopeGuard>

#include <algorithm>

CSLDataPatient::CSLDataPatient(const QString &identifier, const QString &patientRoot)
    : m_puid(identifier), m_root(patientRoot)
{
    while (m_root.endsWith('/'))
        m_root.chop(1);
    if (!patientRoot.isEmpty())
        m_root += '/';
}

QString CSLDataPatient::folder() const
{
    return safeChild(m_root, m_puid + g_PatientFolderSuffix).value_or(QString());
}

QString CSLDataPatient::fileIdentifier() const
{
    return m_puid.startsWith(g_DeletedPatientPrefix) ? m_puid.mid(g_DeletedPatientPrefix.size()) : m_puid;
}

QString CSLDataPatient::patientFile() const
{
    return pathIgnoringCase(safeChild(folder(), fileIdentifier() + g_ExtPatientFile).value_or(QString()));
}

KnownPerson CSLDataPatient::person() const
{
    return {info.lastName, info.firstName, info.birthDate, m_folder, m_wasOnDisk && !m_unreadable};
}

int CSLDataPatient::Load(bool silent)
{
    m_folder = FileStamp::of(folder()).inode;
    const QString path = patientFile();
    const auto tell = [&](const QString &file) {
        if (!silent)
            Notifier::current().tell(formatText(Txt::UnableToOpenFile, file));
    };
    m_unreadable = m_missing = false;
    try {
        Archive archive = CEncodedFile(path).read();
        Serialize(archive);
        m_wasOnDisk = true;
        if (m_companion == XMLPatientFile::Found::Locked || m_companion == XMLPatientFile::Found::Damaged)
            tell(XMLPatientFile::pathFor(path));
        return 0;
    } catch (const FileError &error) {
        m_missing = error.cause == FileError::Cause::Missing;
        if (m_missing)
            return -1;
    } catch (const ArchiveError &) {
    }
    m_unreadable = true;
    // The companion may be sound: saving, once the damaged file is set aside, must not blank it.
    if (XMLPatientFile companion; readCompanion(companion, path)) {
        info.readCompanion(companion);
        m_thresholds.readCompanion(companion);
    }
    tell(path);
    return -1;
}

bool CSLDataPatient::readCompanion(XMLPatientFile &companion, const QString &patientFile)
{
    m_companion = companion.read(XMLPatientFile::pathFor(patientFile));
    return m_companion == XMLPatientFile::Found::Content;
}

int CSLDataPatient::Save(bool showError)
{
    try {
        store();
        return 0;
    } catch (const FileError &error) {
        if (showError)
            Notifier::current().tell(notWritten(error));
        return -1;
    }
}

void CSLDataPatient::store()
{
    const auto denied = [](const QString &path) {
        return FileError(path, FileError::Cause::Denied, "cannot be replaced");
    };
    const QString path = patientFile(), companionPath = XMLPatientFile::pathFor(path);
    if (path.isEmpty())
        throw denied(m_puid);
    if (m_companion == XMLPatientFile::Found::Locked)
        throw denied(companionPath);
    if (m_unreadable || (m_missing && QFileInfo::exists(path)) ||
        !(QFileInfo(folder()).isDir() || (!m_wasOnDisk && QDir().mkdir(folder()))))
        throw denied(path);
    Archive archive = Archive::writing(path);
    XMLPatientFile companion;
    if (!companion.openOrCreate(companionPath)) {
        Serialize(archive); // keeps all the notes
        PendingFile newRecord(path, CEncodedFile::scramble(archive.bytes()));
        if (m_missing)
            newRecord.commitNew();
        else
            newRecord.commit();
        m_missing = false;
        throw denied(companionPath);
    }
    serialize(archive, &companion);
    PendingFile newRecord(path, CEncodedFile::scramble(archive.bytes()));
    PendingFile newCompanion(companionPath, companion.bytes());
    if (m_missing) {
        // The disk can have taken so long that somebody else was made there.
        newRecord.commitNew(PendingFile::Folder::Leave);
        auto takeBack = qScopeGuard([&, placed = FileStamp::of(path)] {
            if (FileStamp::of(path) == placed && ChangeLock::areKept())
                QFile::remove(path); // without it, the identifier is free again
        });
        newCompanion.commit();
        takeBack.dismiss();
    } else {
        newCompanion.commit();
        newRecord.commit();
    }
    m_missing = false;
    m_wasOnDisk = true;
    if (m_folder == 0)
        m_folder = FileStamp::of(folder()).inode;
}

void CSLDataPatient::Serialize(Archive &archive)
{
    XMLPatientFile companion;
    const bool isRead = archive.isLoading() && readCompanion(companion, archive.fileName());
    serialize(archive, isRead ? &companion : nullptr);
}

void CSLDataPatient::serialize(Archive &archive, XMLPatientFile *companion)
{
    archive.version();
    QString storedIdentifier = m_puid; // the record keeps the one it was made with
    archive &storedIdentifier;
    info.Serialize(archive, companion);
    archive &m_deviceSet &m_deviceDate &m_deviceType &m_deviceSerialNumber;
    for (CSLDataPhysician &physician : physicians)
        physician.Serialize(archive);
    insurance.Serialize(archive);
    archive &m_downloads;
    m_thresholds.Serialize(archive, companion);
    param.Serialize(archive);
}

bool CSLDataPatient::setAsideDamagedFile()
{
    const QString path = patientFile();
    if (m_unreadable && QFileInfo::exists(path))
        m_unreadable = !copyAside(path, ".damaged");
    else
        m_unreadable = false;
    return !m_unreadable;
}

bool CSLDataPatient::MarkAsDeleted()
{
    if (folder().isEmpty())
        return false;
    const ChangeLock lock(folder()); // whoever is saving him would make his folder again
    const auto target = safeChild(m_root, g_DeletedPatientPrefix + m_puid + g_PatientFolderSuffix);
    // Renaming could replace an empty folder without a word.
    return lock && target && QFileInfo(folder()).isDir() && !QFileInfo::exists(*target) &&
           QDir().rename(folder(), *target);
}

QString CSLDataPatient::GetPatientPhotoFileName() const
{
    if (folder().isEmpty())
        return {};
    std::vector<QFileInfo> photos;
    for (const FolderEntry &entry : entriesOf(folder()).value_or(std::vector<FolderEntry>())) {
        const QFileInfo file(folder() + '/' + entry.name);
        const QString kind = file.suffix().toLower();
        if ((kind == "jpg" || kind == "gif" || kind == "bmp") && file.isFile())
            photos.push_back(file);
    }
    auto photo = std::ranges::find(photos, fileIdentifier(), &QFileInfo::completeBaseName);
    if (photo == photos.end())
        photo = std::ranges::find_if_not(photos, &QFileInfo::isHidden);
    return photo == photos.end() ? QString() : photo->filePath();
}

int CSLDataPatient::SetCurrentDevice(DeviceType type, const QString &serialNumber, bool save)
{
    // The clock of another computer, which wrote the date before, may be ahead of this one.
    const CMyOleDateTimeSpan later(0, 0, 0, serialNumber == m_deviceSerialNumber ? 0 : 1);
    m_deviceDate = std::max(CMyOleDateTime::GetTickCount(), m_deviceDate + later);
    m_deviceSet = type == DeviceType::None ? 0 : 1;
    m_deviceType = type;
    m_deviceSerialNumber = serialNumber;
    return save ? Save(true) : 0;
}

int CSLDataPatient::GetCurrentDevice(DeviceType &type, QString &serialNumber) const
{
    const bool isSet = m_deviceSet == 1;
    type = isSet ? m_deviceType : DeviceType::None;
    serialNumber = isSet ? m_deviceSerialNumber : QString();
    return isSet ? 0 : -1;
}

CurrentDevice CSLDataPatient::device() const
{
    CurrentDevice device;
    GetCurrentDevice(device.type, device.serialNumber);
    device.since = m_deviceDate;
    return device;
}

void CSLDataPatient::setDevice(const CurrentDevice &device)
{
    SetCurrentDevice(device.type, device.serialNumber, false);
    m_deviceDate = device.since;
}

bool CSLDataPatient::CheckIfNewCompliance(const CSLDataObservance &candidate, QString &label) const
{
    label.clear();
    // A download read again with its recordings is new beside a stored one that lacks them.
    const auto stored = std::ranges::find_if(m_downloads, [&](const CSLDataObservance &download) {
        return download == candidate && (download.hasOximetry || !candidate.hasOximetry);
    });
    if (stored == m_downloads.end())
        return true;
    label = stored->label;
    return false;
}

int CSLDataPatient::FindDownload(const CSLDataObservance &candidate) const
{
    return std::ranges::find(m_downloads, candidate) == m_downloads.end() ? -1 : 0;
}

void CSLDataPatient::AddTechNotes(const QString &text)
{
    info.techNotes += info.techNotes.isEmpty() ? text : "\r\n" + text;
}

void CSLDataPatient::Get_Physician_Pratician(QString &physician, QString &practitioner) const
{
    const auto is = [](auto... specialities) {
        return [=](const CSLDataPhysician &candidate) {
            return ((candidate.Speciality == specialities) || ...);
        };
    };
    const auto specialist =
        std::ranges::find_if(physicians, is(Speciality::Pneumologist, Speciality::SleepSpecialist));
    if (specialist != physicians.end())
        physician = specialist->GetPhysicianTitleAndNameStr();
    const auto generalist = std::ranges::find_if(physicians, is(Speciality::GeneralPractitioner));
    if (generalist != physicians.end())
        practitioner = generalist->GetPhysicianTitleAndNameStr();
}
