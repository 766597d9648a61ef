#include "app/patients/registry/patient_registry.h"

#include "app/patients/registry/folder_matching.h"
#include "app/patients/registry/issued_number.h"
#include "app/patients/registry/patient_folder.h"
#include "app/patients/registry/patient_renaming.h"
#include "app/patients/registry/registry_file.h"
#include "common/foundation/files/safe_path.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/patient/patient_record.h"
#include "common/foundation/patient/patient_root.h"
#include "common/foundation/texts/file_messages.h"
#include "common/foundation/texts/notifier.h"
#include "common/foundation/texts/text_comparison.h"

#include <QHash>

#include <algorithm>
#include <map>
#include <mutex>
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

std::mutex outdatedMutex;
/// Those of whom a list says something outdated, by their root.
std::map<QString, QSet<QString>> outdatedEntries;

QSet<QString> outdatedUnder(const QString &root)
{
    const std::lock_guard lock(outdatedMutex);
    return outdatedEntries[root];
}

} // namespace

CPUIDFinder::CPUIDFinder(QString patientRoot) : m_root(std::move(patientRoot))
{
    while (m_root.endsWith('/'))
        m_root.chop(1);
}

QString CPUIDFinder::listFile() const
{
    return m_root + '/' + g_PatientListFile;
}

/// False when the file is missing, damaged, of another version or not to be read; the last two are errors
/// that users learn of.
bool CPUIDFinder::readListFile(bool showError)
{
    using enum RegistryFile::State;
    RegistryFile::Content content = RegistryFile::read(listFile());
    m_refusal.reset();
    m_stored = content.bytes;
    m_stamp = content.stamp;
    m_unreadable = content.state == OtherVersion || content.state == NotReadable;
    m_isReached = !m_stored.isEmpty() || isPatientRootReached(m_root);
    if (!m_isReached) {
        m_refusal = Refusal{formatText(Txt::PatientRootIsGone, m_root), Refusal::Cause::Gone};
        return false;
    }
    if (m_unreadable) {
        const Txt reason =
            content.state == OtherVersion ? Txt::TheVersionOfTheFileIsNot : Txt::AccessToFileIsDenied;
        m_refusal = Refusal{formatText(reason, listFile())};
        if (showError)
            Notifier::current().tell(*m_refusal);
    }
    if (content.state != NotReadable)
        m_identities = std::move(content.identities);
    if (content.state == Sound)
        rememberPatientRoot(m_root);
    return content.state == Sound;
}

/// Answers false. What the user has stopped needs no sentence.
bool CPUIDFinder::refuse(const Progress &progress, const Refusal &refusal)
{
    m_refusal = progress.stop.stop_requested() ? Refusal{{}, Refusal::Cause::Stopped} : refusal;
    return false;
}

int CPUIDFinder::Load(const Progress &progress)
{
    const bool isRead = readListFile(true) ||
                        (canBeSaved() && matchFolders(progress) != Match::Failed && saveMatched(progress));
    return isRead ? 0 : -1;
}

bool CPUIDFinder::isOutdated() const
{
    return RegistryFile::stampOf(listFile()) != m_stamp;
}

int CPUIDFinder::LoadAndMatchFolders(const Progress &progress)
{
    const bool isSound = readListFile(true);
    const Match match = canBeSaved() ? matchFolders(progress) : Match::Failed;
    return match != Match::Failed && ((isSound && match == Match::Same) || saveMatched(progress)) ? 0 : -1;
}

int CPUIDFinder::RebuildFromFolders(const Progress &progress)
{
    std::vector<CPUIDIdentity> before = std::exchange(m_identities, {});
    readListFile(false);
    m_identities.clear();
    if (!m_isReached || matchFolders(progress) == Match::Failed) {
        m_identities = std::move(before);
        return -1;
    }
    m_unreadable = false;
    return saveMatched(progress) ? 0 : -2;
}

/// Saving makes the list newer than every folder, so whatever has changed in them must be in it by then.
bool CPUIDFinder::Change(const std::function<bool()> &change, const Progress &progress)
{
    readListFile(false);
    return canBeSaved() && matchFolders(progress) != Match::Failed && saveMatched(progress, change);
}

void CPUIDFinder::noteOutdated(const CSLDataPatient &patient)
{
    const std::lock_guard lock(outdatedMutex);
    outdatedEntries[CPUIDFinder(patient.patientRoot()).patientRoot()].insert(patient.GetPUID());
}

CPUIDFinder::Match CPUIDFinder::matchFolders(const Progress &progress)
{
    m_outdated = outdatedUnder(m_root);
    const auto find = [&] {
        return findPatientsInFolders(m_root, m_identities, m_stamp, progress, m_outdated);
    };
    auto found = find();
    const QSet<QString> gone = found ? missingFrom(found->patients, m_identities) : QSet<QString>();
    if (!gone.isEmpty()) {
        const FinishedRenamings renamings = finishRenamings(m_root, gone, found->foldersWithout, progress);
        if (!renamings.underWay.isEmpty()) { // only the list tells whose the files are
            refuse(progress, {formatText(Txt::PatientIsBusy, renamings.underWay), Refusal::Cause::Busy});
            return Match::Failed;
        }
        if (renamings.hasFound)
            found = find();
    }
    if (!found) {
        refuse(progress, {formatText(Txt::AccessToFileIsDenied, m_root)});
        return Match::Failed;
    }
    if (!found->patients.empty()) // also where no list can be written
        rememberPatientRoot(m_root);
    const std::size_t places = std::max(maxIdentities, m_identities.size());
    m_isOverfull = found->patients.size() > places;
    const bool hasNewOnes = std::min(found->patients.size(), places) > m_identities.size();
    m_folders = std::move(found->inodes);
    if (gone.isEmpty() && !hasNewOnes && !found->hasNewerFiles)
        return Match::Same;
    const std::optional<PatientColumn> order = storedOrder();
    orderLike(m_identities, found->patients);
    found->patients.resize(std::min(found->patients.size(), places));
    m_identities = std::move(found->patients);
    if (order)
        sortPatients(m_identities, *order);
    return Match::ToBeSaved;
}

/// A list that was missing or damaged has none: it is made in that of the folders.
std::optional<PatientColumn> CPUIDFinder::storedOrder() const
{
    const bool isMadeAnew = m_identities.empty() && m_stored != RegistryFile::bytesOf({});
    return isMadeAnew ? std::nullopt : findOrder(m_identities);
}

bool CPUIDFinder::changeInOrder(const std::function<bool()> &change)
{
    m_order = findOrder(m_identities);
    const bool isChanged = change();
    if (isChanged && m_order)
        sortPatients(m_identities, *m_order);
    return isChanged;
}

/// The matching may take long, and locks nobody out: when somebody else has saved the list meanwhile, it
/// begins again with his. So it does when somebody has kept the lock and not saved: he may have died between
/// a patient's record and the list.
bool CPUIDFinder::saveMatched(const Progress &progress, const std::function<bool()> &change)
{
    while (true) {
        {
            const ChangeLock lock(listFile(), progress);
            if (!lock)
                return refuse(progress, {text(Txt::PatientListIsBusy), Refusal::Cause::Busy});
            if (!lock.hadOwner() && RegistryFile::holds(listFile(), m_stored)) {
                if (change && !changeInOrder(change))
                    return false;
                return Save() == 0;
            }
        }
        readListFile(false);
        const Match match = canBeSaved() ? matchFolders(progress) : Match::Failed;
        if (match != Match::ToBeSaved && !(match == Match::Same && change))
            return match == Match::Same;
    }
}

int CPUIDFinder::Save()
{
    if (!canBeSaved())
        return -1;
    const QByteArray bytes = RegistryFile::bytesOf(m_identities);
    try {
        RegistryFile::write(listFile(), bytes);
    } catch (const FileError &error) {
        m_refusal = Refusal{notWritten(error)};
        return -1;
    }
    m_refusal.reset();
    {
        const std::lock_guard lock(outdatedMutex);
        outdatedEntries[m_root] -= m_outdated;
    }
    m_outdated.clear();
    m_stored = bytes;
    m_stamp = RegistryFile::stampOf(listFile());
    rememberPatientRoot(m_root);
    return 0;
}

bool CPUIDFinder::CanWriteListFile(bool showError) const
{
    const std::optional<Refusal> refusal = whyNotWritable();
    if (refusal && showError)
        Notifier::current().tell(refusal->sentence);
    return !refusal;
}

std::optional<Refusal> CPUIDFinder::whyNotWritable() const
{
    if (!isPatientRootReached(m_root))
        return Refusal{formatText(Txt::PatientRootIsGone, m_root)};
    if (!RegistryFile::canWrite(listFile()))
        return Refusal{formatText(Txt::AccessToFileIsDenied, listFile())};
    return std::nullopt;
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

int CPUIDFinder::replaceIdentity(const QString &puid, const CPUIDIdentity &identity)
{
    const auto found = std::ranges::find(m_identities, puid, &CPUIDIdentity::puid);
    const auto other = std::ranges::find(m_identities, identity.puid, &CPUIDIdentity::puid);
    if (found == m_identities.end() || (other != m_identities.end() && other != found))
        return -1;
    *found = identity;
    return 0;
}

void CPUIDFinder::sortBy(const std::function<QString(const CPUIDIdentity &)> &key)
{
    std::ranges::reverse(m_identities);
    sortPatients(m_identities, key);
    m_order.reset();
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

bool CPUIDFinder::isStillListed(const CSLDataPatient &patient) const
{
    const auto listed = FindByPUID(patient.GetPUID());
    if (!listed || patient.isMissing())
        return false;
    KnownPerson before = listed->person();
    const KnownPerson now = patient.person();
    before.folder = m_folders.value(patient.GetPUID());
    if (before.folder == 0) // he was listed since the last matching
        before.folder = now.folder;
    return !isSomebodyElse(before, now);
}

bool CPUIDFinder::isTaken(const QString &puid) const
{
    return FindByPUID(puid) || isFolderTaken(m_root, puid);
}

std::optional<QString> CPUIDFinder::GetNewPUID(const QString &refused) const
{
    if (!CanWriteListFile(true))
        return std::nullopt;
    const auto entries = entriesOf(m_root);
    if (!entries)
        return std::nullopt;

    quint64 highest = numberIn(refused);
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

std::optional<std::pair<Txt, Txt>> CPUIDFinder::whyNotUsable(const QString &puid) const
{
    if (puid.isEmpty())
        return {{Txt::PUIDFieldCannotBeEmpty, Txt{}}};
    if (isTooLong(puid))
        return {{Txt::PUIDIsTooLong, Txt{}}};
    if (!IsValidFolderName(puid))
        return {{Txt::PUIDCannotContainAnyOfTheFollowing, Txt::ForbiddenInFileNames}};
    if (isTaken(puid))
        return {{Txt::NumberAlreadyExists, Txt{}}};
    return std::nullopt;
}

bool CPUIDFinder::isTooLong(const QString &puid)
{
    // Every name made from it, with the ending of a temporary file, must fit into 255 bytes.
    constexpr qsizetype maxBytes = 220;
    return puid.toUtf8().size() > maxBytes;
}

bool CPUIDFinder::IsValidFolderName(const QString &puid)
{
    constexpr QLatin1StringView forbidden("\\/:*?\"<>|");
    return safeChild("/", puid + g_PatientFolderSuffix) && !isTooLong(puid) &&
           !puid.startsWith(g_DeletedPatientPrefix) &&
           std::ranges::none_of(puid, [&](QChar c) { return forbidden.contains(c); });
}

std::optional<std::vector<CPUIDIdentity>> CPUIDFinder::ListPatientsOfFolder(const QString &root,
                                                                            const Progress &progress)
{
    CPUIDFinder finder(root);
    finder.readListFile(false);
    auto found = findPatientsInFolders(finder.m_root, finder.m_identities, finder.m_stamp, progress,
                                       outdatedUnder(finder.m_root));
    if (!found)
        return std::nullopt;
    std::erase_if(found->patients,
                  [&](const CPUIDIdentity &patient) { return found->unknown.contains(patient.puid); });
    return std::move(found->patients);
}

QString CPUIDFinder::GetPatientIdFromFolder(const QString &root, const QString &folderName)
{
    return patientIn(root, folderName).value_or(PatientInFolder()).puid;
}
