#include "app/patients/registry/patient_registry.h"

#include "app/patients/registry/folder_matching.h"
#include "app/patients/registry/issued_number.h"
#include "app/patients/registry/patient_folder.h"
#include "app/patients/registry/patient_renaming.h"
#include "app/patients/registry/registry_file.h"
#include "common/foundation/files/change_lock.h"
#include "common/foundation/files/safe_path.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/texts/notifier.h"
#include "common/foundation/texts/text_comparison.h"

#include <QHash>

#include <algorithm>
#include <utility>

namespace
{

/// 0 for identifiers that only people give. Typed ones can have more than 8 digits.
quint64 numberIn(QStringView puid)
{
    return puid.startsWith(u"PAT", Qt::CaseInsensitive) ? issuedDigits(puid, u"PAT").toULongLong() : 0;
}

/// The listed patients who are not among those found.
QSet<QString> missingFrom(const std::vector<CPUIDIdentity> &found, const std::vector<CPUIDIdentity> &listed)
{
    QSet<QString> missing;
    for (const CPUIDIdentity &identity : listed)
        missing.insert(identity.puid);
    for (const CPUIDIdentity &identity : found)
        missing.remove(identity.puid);
    return missing;
}

/// Those who are listed keep their order; the others follow.
void orderLike(const std::vector<CPUIDIdentity> &listed, std::vector<CPUIDIdentity> &found)
{
    QHash<QString, std::size_t> places;
    for (std::size_t i = 0; i < listed.size(); ++i)
        places.insert(listed[i].puid, i);
    std::vector<std::pair<std::size_t, std::size_t>> order; // place in the list, place among those found
    for (std::size_t i = 0; i < found.size(); ++i)
        order.emplace_back(places.value(found[i].puid, listed.size()), i);
    std::ranges::sort(order);
    std::vector<CPUIDIdentity> ordered;
    for (const auto &[place, i] : order)
        ordered.push_back(std::move(found[i]));
    found = std::move(ordered);
}

} // namespace

CPUIDFinder::CPUIDFinder(QString patientRoot) : m_root(std::move(patientRoot))
{
    while (m_root.endsWith('/'))
        m_root.chop(1);
}

QString CPUIDFinder::listFile() const
{
    return m_root + "/puidlist.kv0";
}

/// False when the file is missing, damaged or of another version; the latter is an error that users learn of.
bool CPUIDFinder::readListFile(bool showError)
{
    m_stamp = FileStamp::of(listFile());
    RegistryFile::Content content = RegistryFile::read(listFile());
    m_identities = std::move(content.identities);
    m_unreadable = content.state == RegistryFile::State::OtherVersion;
    if (m_unreadable && showError)
        Notifier::current().tell(formatText(Txt::TheVersionOfTheFileIsNot, listFile()));
    return content.state == RegistryFile::State::Sound;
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
    const Match match = matchFolders(progress);
    return match == Match::Same || (match == Match::ToBeSaved && saveMatched()) ? 0 : -1;
}

int CPUIDFinder::RebuildFromFolders(const Progress &progress)
{
    m_stamp = FileStamp::of(listFile());
    std::vector<CPUIDIdentity> before = std::exchange(m_identities, {});
    if (matchFolders(progress) == Match::Failed) {
        m_identities = std::move(before);
        return -1;
    }
    m_unreadable = false;
    return saveMatched() ? 0 : -2;
}

/// Saving makes the list newer than every folder, so whatever has changed in them must be in it by then.
bool CPUIDFinder::Change(const std::function<bool()> &change)
{
    readListFile(true);
    return !m_unreadable && matchFolders({}) != Match::Failed && saveMatched(change);
}

CPUIDFinder::Match CPUIDFinder::matchFolders(const Progress &progress)
{
    auto found = FindPatientsInFolders(m_root, m_identities, m_stamp, progress);
    if (!found)
        return Match::Failed;
    const QSet<QString> gone = missingFrom(found->patients, m_identities);
    if (!gone.isEmpty() && FinishRenamings(m_root, gone))
        found = FindPatientsInFolders(m_root, m_identities, m_stamp, progress);
    if (!found)
        return Match::Failed;
    if (gone.isEmpty() && !found->hasReadFiles)
        return Match::Same;
    orderLike(m_identities, found->patients);
    found->patients.resize(std::min(found->patients.size(), std::max(maxIdentities, m_identities.size())));
    m_identities = std::move(found->patients);
    return Match::ToBeSaved;
}

/// The matching before it may take long, and locks nobody out: it is done again when somebody was faster.
bool CPUIDFinder::saveMatched(const std::function<bool()> &change)
{
    const ChangeLock lock(listFile());
    if (isOutdated()) {
        readListFile(false);
        if (m_unreadable || matchFolders({}) == Match::Failed)
            return false;
    }
    return (!change || change()) && Save() == 0;
}

int CPUIDFinder::Save()
{
    if (m_unreadable || !RegistryFile::write(listFile(), m_identities))
        return -1;
    m_stamp = FileStamp::of(listFile());
    return 0;
}

bool CPUIDFinder::CanWriteListFile(bool showError) const
{
    const bool canWrite = RegistryFile::canWrite(listFile());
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
        found = std::ranges::find_if(m_identities, [&](const CPUIDIdentity &identity) {
            return isSameIgnoringCase(identity.puid, puid);
        });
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
        return isSameIgnoringCase(entry.name, puid + g_PatientFolderSuffix);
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
    auto found = FindPatientsInFolders(finder.m_root, finder.m_identities, finder.m_stamp, progress);
    return found ? std::optional(std::move(found->patients)) : std::nullopt;
}

QString CPUIDFinder::GetPatientIdFromFolder(const QString &root, const QString &folderName)
{
    return patientIn(root, folderName).value_or(PatientInFolder()).puid;
}
