#include "app/patients/patient_registry.h"

#include "app/patients/issued_number.h"
#include "app/patients/patient_folder.h"
#include "common/foundation/encoded_file.h"
#include "common/foundation/notifier.h"
#include "common/foundation/patient_record.h"
#include "common/foundation/safe_path.h"
#include "common/foundation/shared_names.h"
#include "common/foundation/stored_file.h"

#include <QDateTime>
#include <QFile>
#include <QFileInfo>
#include <QHash>
#include <QSet>

#include <algorithm>
#include <map>
#include <mutex>
#include <utility>

namespace
{

constexpr qsizetype storedSerialNumberLength = 20;

char sumOf(QByteArrayView bytes)
{
    unsigned sum = 0;
    for (const char byte : bytes)
        sum += static_cast<unsigned char>(byte);
    return static_cast<char>(sum);
}

/// Permissions count, not what the present user could do: root could write everything.
bool isWriteProtected(const QFileInfo &file)
{
    constexpr auto anyWriter = QFile::WriteOwner | QFile::WriteGroup | QFile::WriteOther;
    return file.exists() && (!(file.permissions() & anyWriter) || !file.isWritable());
}

/// Reads one patient file. One that cannot be read is not tried again until it changes.
std::optional<CPUIDIdentity> readIdentity(const QString &root, const QString &puid)
{
    using State = std::pair<qint64, QDateTime>;
    static std::mutex mutex;
    static std::map<QString, State> unreadable;

    CSLDataPatient patient(puid, root);
    const QFileInfo file(patient.patientFile());
    const State state(file.size(), file.metadataChangeTime());
    {
        const std::lock_guard lock(mutex);
        const auto known = unreadable.find(file.filePath());
        if (known != unreadable.end() && known->second == state)
            return std::nullopt;
    }
    if (patient.Load(true) == 0)
        return CPUIDIdentity::of(patient);
    const std::lock_guard lock(mutex);
    unreadable[file.filePath()] = state;
    return std::nullopt;
}

/// 0 for identifiers that only people give. Typed ones can have more than 8 digits.
quint64 numberIn(QStringView puid)
{
    return puid.startsWith(u"PAT", Qt::CaseInsensitive) ? issuedDigits(puid, u"PAT").toULongLong() : 0;
}

bool isSame(const QString &one, const QString &other)
{
    return one.compare(other, Qt::CaseInsensitive) == 0;
}

} // namespace

CPUIDIdentity CPUIDIdentity::of(const CSLDataPatient &patient)
{
    CPUIDIdentity identity{patient.GetPUID(),      patient.info.firstName, patient.info.lastName,
                           patient.info.birthDate, patient.info.home.town, {}};
    patient.GetCurrentDevice(identity.deviceType, identity.serialNumber);
    return identity;
}

bool CPUIDIdentity::hasBirthDate() const
{
    return birthDate.isValid() && birthDate.value() > 0 &&
           birthDate.GetTruncate('d') != CMyOleDateTime(1900, 1, 1, 0, 0, 0);
}

QString CPUIDIdentity::GetDisplayName() const
{
    const bool isNamed = !firstName.isEmpty() && firstName != '<' + text(Txt::Undefined) + '>' &&
                         firstName != '<' + text(Txt::Unknown_2083) + '>';
    return isNamed ? lastName + " , " + firstName : lastName;
}

void CPUIDIdentity::Serialize(Archive &archive)
{
    archive.version();
    archive &puid &lastName &firstName &birthDate &town &serialNumber &deviceType;
    if (archive.isLoading())
        serialNumber.truncate(storedSerialNumberLength);
}

CPUIDFinder::CPUIDFinder(QString patientRoot) : m_root(std::move(patientRoot))
{
    while (m_root.endsWith('/'))
        m_root.chop(1);
}

QString CPUIDFinder::listFile() const
{
    return m_root + "/puidlist.kv0";
}

void CPUIDFinder::Serialize(Archive &archive)
{
    archive.version();
    archive &m_identities;
}

/// False when the file is missing, damaged or of another version; the latter is an error that users learn of.
bool CPUIDFinder::readListFile(bool showError)
{
    m_identities.clear();
    m_unreadable = false;
    try {
        const QByteArray bytes = CEncodedFile(listFile()).readAll();
        if (bytes.isEmpty() || sumOf(bytes.chopped(1)) != bytes.back())
            return false;
        Archive archive = Archive::reading(bytes.chopped(1), listFile());
        Serialize(archive);
        return true;
    } catch (const FileError &) {
        return false;
    } catch (const ArchiveError &error) {
        m_unreadable = error.cause == ArchiveError::Cause::BadSchema;
        if (m_unreadable && showError)
            Notifier::current().tell(formatText(Txt::TheVersionOfTheFileIsNot, listFile()));
        return false;
    }
}

int CPUIDFinder::Load(const Progress &progress)
{
    if (readListFile(true))
        return 0;
    return !m_unreadable && RebuildFromFolders(progress) == 0 ? 0 : -1;
}

int CPUIDFinder::LoadAndMatchFolders(const Progress &progress)
{
    if (!readListFile(true))
        return RebuildFromFolders(progress) == 0 ? 0 : -1;
    auto patients = patientsInFolders(progress);
    if (patients && finishRenaming(*patients))
        patients = patientsInFolders(progress);
    if (!patients)
        return -1;

    QSet<QString> inFolders, listed;
    for (const CPUIDIdentity &patient : *patients)
        inFolders.insert(patient.puid);
    for (const CPUIDIdentity &identity : m_identities)
        listed.insert(identity.puid);
    bool changed = std::erase_if(m_identities, [&](const CPUIDIdentity &identity) {
                       return !inFolders.contains(identity.puid);
                   }) > 0;
    for (const CPUIDIdentity &patient : *patients)
        if (!listed.contains(patient.puid))
            changed = AddIdentity(patient) == 0 || changed;
    return changed ? Save() : 0;
}

/// Looks for listed patients without a folder: when the program ended while one was being renamed, his files
/// lie under the old name in the new folder. True when any has been found.
bool CPUIDFinder::finishRenaming(const std::vector<CPUIDIdentity> &inFolders) const
{
    QSet<QString> gone;
    for (const CPUIDIdentity &identity : m_identities)
        gone.insert(identity.puid);
    for (const CPUIDIdentity &patient : inFolders)
        gone.remove(patient.puid);
    if (gone.isEmpty())
        return false;

    bool found = false;
    for (const auto &[name, isFolder, isLink] : entriesOf(m_root).value_or(std::vector<FolderEntry>())) {
        if (!isFolder || !name.endsWith(g_PatientFolderSuffix) || name.startsWith(g_DeletedPatientPrefix) ||
            !GetPatientIdFromFolder(m_root, name).isEmpty())
            continue;
        for (const FolderEntry &file : entriesOf(m_root + '/' + name).value_or(std::vector<FolderEntry>())) {
            const QString formerPuid = file.name.chopped(std::min(file.name.size(), g_ExtPatientFile.size()));
            if (file.name.endsWith(g_ExtPatientFile) && gone.contains(formerPuid) &&
                !QFileInfo::exists(m_root + '/' + formerPuid + g_PatientFolderSuffix))
                found =
                    FinishRenaming(m_root, formerPuid, name.chopped(g_PatientFolderSuffix.size())) || found;
        }
    }
    return found;
}

int CPUIDFinder::RebuildFromFolders(const Progress &progress)
{
    const std::vector<CPUIDIdentity> before = std::exchange(m_identities, {});
    auto patients = patientsInFolders(progress);
    if (!patients) {
        m_identities = before;
        return -1;
    }
    if (patients->size() > maxIdentities)
        patients->resize(maxIdentities);
    m_identities = std::move(*patients);
    m_unreadable = false;
    return Save() == 0 ? 0 : -2;
}

/// Patients in the list are taken from there; the files of the others are opened.
std::optional<std::vector<CPUIDIdentity>> CPUIDFinder::patientsInFolders(const Progress &progress) const
{
    const auto entries = entriesOf(m_root);
    if (!entries)
        return std::nullopt;
    QHash<QString, const CPUIDIdentity *> listed;
    for (const CPUIDIdentity &identity : m_identities)
        listed.insert(identity.puid, &identity);

    std::vector<CPUIDIdentity> patients;
    for (std::size_t i = 0; i < entries->size(); ++i) {
        const auto &[name, isFolder, isLink] = (*entries)[i];
        if (!isFolder || name.startsWith(g_DeletedPatientPrefix))
            continue;
        const QString puid = GetPatientIdFromFolder(m_root, name);
        if (puid.isEmpty())
            continue;
        if (const CPUIDIdentity *known = listed.value(puid)) {
            patients.push_back(*known);
            continue;
        }
        if (!progress(i, entries->size()))
            return std::nullopt;
        if (auto identity = readIdentity(m_root, puid))
            patients.push_back(std::move(*identity));
    }
    return patients;
}

int CPUIDFinder::Save()
{
    if (m_unreadable || isWriteProtected(QFileInfo(listFile())))
        return -1;
    try {
        Archive archive = Archive::writing(listFile());
        Serialize(archive);
        CEncodedFile(listFile()).writeAll(archive.bytes() + sumOf(archive.bytes()));
        return 0;
    } catch (const FileError &) {
        return -1;
    }
}

bool CPUIDFinder::CanWriteListFile(bool showError) const
{
    QFile file(listFile());
    const bool canWrite = file.exists() ? !isWriteProtected(QFileInfo(file)) && QFileInfo(m_root).isWritable()
                                        : file.open(QIODevice::NewOnly | QIODevice::WriteOnly);
    if (!canWrite && showError)
        Notifier::current().tell(formatText(Txt::AccessToFileIsDenied, listFile()));
    return canWrite;
}

int CPUIDFinder::AddIdentity(const CPUIDIdentity &identity)
{
    if (m_identities.size() >= maxIdentities)
        return -2;
    if (std::ranges::find(m_identities, identity.puid, &CPUIDIdentity::puid) != m_identities.end())
        return -1;
    m_identities.push_back(identity);
    return 0;
}

int CPUIDFinder::RemoveIdentity(const QString &puid)
{
    const auto found = std::ranges::find(m_identities, puid, &CPUIDIdentity::puid);
    if (found == m_identities.end())
        return -1;
    m_identities.erase(found);
    return 0;
}

int CPUIDFinder::UpdateIdentity(const CPUIDIdentity &identity)
{
    if (RemoveIdentity(identity.puid) != 0)
        return -1;
    m_identities.push_back(identity);
    return 0;
}

int CPUIDFinder::ReplaceIdentity(const QString &puid, const CPUIDIdentity &identity)
{
    const auto found = std::ranges::find(m_identities, puid, &CPUIDIdentity::puid);
    const auto other = std::ranges::find(m_identities, identity.puid, &CPUIDIdentity::puid);
    if (found == m_identities.end() || (other != m_identities.end() && other != found))
        return -1;
    *found = identity;
    return 0;
}

void CPUIDFinder::SortBy(const std::function<QString(const CPUIDIdentity &)> &key)
{
    std::vector<std::pair<QString, CPUIDIdentity>> entries;
    for (auto identity = m_identities.rbegin(); identity != m_identities.rend(); ++identity)
        entries.emplace_back(key(*identity), std::move(*identity));
    std::ranges::stable_sort(entries, [](const auto &one, const auto &other) {
        return one.first.compare(other.first, Qt::CaseInsensitive) < 0;
    });
    std::ranges::transform(entries, m_identities.begin(),
                           [](auto &entry) { return std::move(entry.second); });
}

std::optional<CPUIDIdentity> CPUIDFinder::FindByPUID(const QString &puid) const
{
    auto found = std::ranges::find(m_identities, puid, &CPUIDIdentity::puid);
    if (found == m_identities.end())
        found = std::ranges::find_if(
            m_identities, [&](const CPUIDIdentity &identity) { return isSame(identity.puid, puid); });
    return found == m_identities.end() ? std::nullopt : std::optional(*found);
}

std::optional<CPUIDIdentity> CPUIDFinder::FindBySerialNumber(const QString &serialNumber) const
{
    if (serialNumber.trimmed().isEmpty())
        return std::nullopt;
    const auto found = std::ranges::find(m_identities, serialNumber, &CPUIDIdentity::serialNumber);
    return found == m_identities.end() ? std::nullopt : std::optional(*found);
}

bool CPUIDFinder::IsTaken(const QString &puid) const
{
    if (FindByPUID(puid))
        return true;
    const auto entries = entriesOf(m_root);
    return !entries || std::ranges::any_of(*entries, [&](const FolderEntry &entry) {
        return isSame(entry.name, puid + g_PatientFolderSuffix);
    });
}

std::optional<QString> CPUIDFinder::GetNewPUID() const
{
    if (!CanWriteListFile(true))
        return std::nullopt;
    const auto entries = entriesOf(m_root);
    if (!entries)
        return std::nullopt;

    quint64 highest = 0;
    for (const CPUIDIdentity &identity : m_identities)
        highest = std::max(highest, numberIn(identity.puid));
    for (const FolderEntry &entry : *entries) {
        QStringView name = entry.name;
        if (!entry.isFolder || !name.endsWith(g_PatientFolderSuffix))
            continue;
        if (name.startsWith(g_DeletedPatientPrefix))
            name = name.mid(g_DeletedPatientPrefix.size());
        highest = std::max(highest, numberIn(name));
    }
    return QString("PAT%1").arg(highest + 1, 8, 10, QChar('0'));
}

bool CPUIDFinder::IsValidFolderName(const QString &puid)
{
    // Every name made from it, with the ending of a temporary file, must fit into 255 bytes.
    constexpr qsizetype maxBytes = 220;
    constexpr QLatin1StringView forbidden("\\/:*?\"<>|");
    return safeChild("/", puid + g_PatientFolderSuffix) && puid.toUtf8().size() <= maxBytes &&
           !puid.startsWith(g_DeletedPatientPrefix) &&
           std::ranges::none_of(puid, [&](QChar c) { return forbidden.contains(c); });
}

std::optional<std::vector<CPUIDIdentity>> CPUIDFinder::ListPatientsOfFolder(const QString &root,
                                                                            const Progress &progress)
{
    CPUIDFinder finder(root);
    finder.readListFile(false);
    return finder.patientsInFolders(progress);
}

QString CPUIDFinder::GetPatientIdFromFolder(const QString &root, const QString &folderName)
{
    if (!folderName.endsWith(g_PatientFolderSuffix))
        return {};
    QString puid = folderName.chopped(g_PatientFolderSuffix.size());
    if (puid.startsWith(g_DeletedPatientPrefix))
        puid.remove(0, g_DeletedPatientPrefix.size());
    return QFileInfo(root + '/' + folderName + '/' + puid + g_ExtPatientFile).isFile() ? puid : QString();
}
