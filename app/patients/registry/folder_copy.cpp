#include "app/patients/registry/folder_copy.h"

#include "app/patients/registry/entered_data.h"
#include "app/patients/registry/patient_folder.h"
#include "app/patients/registry/patient_saving.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/patient/oximetry_nights.h"
#include "common/foundation/patient/patient_change.h"
#include "common/foundation/texts/file_messages.h"

#include <QDir>
#include <QFileInfo>

#include <algorithm>
#include <filesystem>
#include <map>

namespace
{

/// "Durand , Marie (PAT00000001)": several patients can bear one name.
QString nameOf(const CPUIDIdentity &patient)
{
    return patient.GetDisplayName() + " (" + patient.puid + ')';
}

/// What has been copied is listed also when the user has stopped there.
Progress withoutStop(const Progress &progress)
{
    return {progress.tell, {}};
}

QString namesOf(const std::vector<CPUIDIdentity> &patients)
{
    QStringList names;
    for (const CPUIDIdentity &patient : patients)
        names += nameOf(patient);
    return names.join('\n');
}

/// Also by another path, through a link or a second mount.
bool isSameFolder(const QString &one, const QString &other)
{
    std::error_code unreachable;
    return std::filesystem::equivalent(QFile::encodeName(one).toStdString(),
                                       QFile::encodeName(other).toStdString(), unreachable);
}

} // namespace

FolderCopy::FolderCopy(const QString &sourceRoot, const QString &targetRoot, CanRestoreDownload canRestore)
    : m_source(sourceRoot), m_canRestore(std::move(canRestore)), m_target(targetRoot)
{
}

// Who goes where

bool FolderCopy::findPatients(const std::vector<CPUIDIdentity> &chosen, const Progress &progress)
{
    if (isSameFolder(m_source, m_target.patientRoot())) {
        fail(Txt::CopyIntoSameFolder, m_source);
        return false;
    }
    for (const CPUIDIdentity &identity : chosen)
        m_patients.push_back({identity.puid, std::nullopt});
    const auto folders = putNamesRight(m_target.patientRoot());
    std::optional<Refusal> refusal = m_target.whyNotWritable();
    if (!refusal && !folders)
        refusal = Refusal{formatText(Txt::AccessToFileIsDenied, m_target.patientRoot())};
    if (!refusal && m_target.LoadAndMatchFolders(progress) != 0)
        refusal = m_target.refusal();
    auto found = refusal ? std::nullopt : CPUIDFinder::ListPatientsOfFolder(m_source, progress);
    if (!found) {
        if (!progress.stop.stop_requested())
            fail(refusal.value_or(Refusal{formatText(Txt::AccessToFileIsDenied, m_source)}));
        return false;
    }
    for (const FolderEntry &entry : *folders)
        m_foldersBefore.insert(entry.name.toCaseFolded());
    QHash<QString, const CPUIDIdentity *> byIdentifier;
    for (const CPUIDIdentity &identity : *found)
        byIdentifier.insert(identity.puid, &identity);
    std::vector<CPUIDIdentity> toBeCopied;
    for (std::size_t i = 0; i < chosen.size(); ++i) {
        const CPUIDIdentity *identity = std::as_const(byIdentifier).value(chosen[i].puid);
        if (identity && isSomebodyElse(chosen[i].person(), identity->person())) {
            fail(Txt::PatientHasGone, chosen[i].puid);
            m_patients[i].target.kind = CopyTarget::Kind::Declined;
            m_patients[i].identity = chosen[i];
        } else if (identity) {
            m_patients[i].identity = *identity;
            toBeCopied.push_back(*identity);
        }
    }
    m_matcher.emplace(std::move(*found), m_target.identities());
    const auto compareDownloads = [this](const QString &patient, const QString &known) {
        CSLDataPatient target(known, m_target.patientRoot());
        const CommonDownloads common = commonDownloads({patient, m_source}, target);
        // Whose a damaged record is that no list explains, only a download can tell.
        const bool isAnybodys = common == CommonDownloads::BothAreEmpty &&
                                m_target.FindByPUID(known)->isUnknown() && target.Load(true) != 0;
        return isAnybodys ? CommonDownloads::OneIsEmpty : common;
    };
    return m_matcher->lookIntoFolders(toBeCopied, compareDownloads, progress);
}

void FolderCopy::chooseTargets(const AskSamePatient &ask)
{
    for (Patient &patient : m_patients) {
        if (patient.identity && patient.target.kind != CopyTarget::Kind::Declined)
            patient.target = m_matcher->MatchCopyTarget(*patient.identity, ask);
        if (!patient.target.puid.isEmpty())
            patient.known = m_target.FindByPUID(patient.target.puid);
        if (patient.target.kind == CopyTarget::Kind::IdentifierConflict) {
            CError error(CError::EErrorType::Error, Txt::IdentifierOfAnotherPatient);
            error.SetDescArgs({nameOf(*patient.identity), nameOf(*patient.known)});
            m_errors.push_back(error);
        }
    }
    chooseIdentifiers();
}

/// Whoever can keep his identifier does, before the others get new ones.
void FolderCopy::chooseIdentifiers()
{
    FreeIdentifiers identifiers(m_target);
    const FreeIdentifiers beforeCopy = identifiers; // names of folders in the source can differ in case alone
    std::size_t places =
        CPUIDFinder::maxIdentities - std::min(CPUIDFinder::maxIdentities, m_target.identities().size());
    bool isFull = false, doOthersAdd = false;
    std::vector<Patient *> renamed;
    for (Patient &patient : m_patients) {
        if (patient.target.kind != CopyTarget::Kind::NewPatient)
            continue;
        const bool isFree = identifiers.isFree(patient.puid);
        // Somebody else is copying him: under another identifier he would be there twice.
        const bool isNewThere =
            !beforeCopy.isFree(patient.puid) &&
            !m_foldersBefore.contains((patient.puid + g_PatientFolderSuffix).toCaseFolded());
        if (places == 0 || isNewThere || (!isFree && !patient.identity)) {
            patient.target.kind = CopyTarget::Kind::Declined;
            isFull = isFull || places == 0;
            doOthersAdd = doOthersAdd || isNewThere;
            continue;
        }
        --places;
        if (isFree)
            patient.target.puid = *identifiers.EnsureFreeIdentifier(patient.puid);
        else
            renamed.push_back(&patient);
    }
    if (isFull)
        fail(Txt::PatientsNumberLimitReached, {});
    if (doOthersAdd)
        fail(Txt::OthersAddPatients, m_target.patientRoot());
    for (Patient *patient : renamed) {
        if (const auto puid = identifiers.EnsureFreeIdentifier(patient->puid))
            patient->target.puid = *puid;
        else
            patient->target.kind = CopyTarget::Kind::Declined;
    }
}

// Copying

void FolderCopy::CopyPatients(const Progress &progress)
{
    FileCopier copier(m_canRestore, progress, m_patients.size());
    for (std::size_t i = 0; i < m_patients.size() && !copier.isStopped() && progress(i, m_patients.size());
         ++i) {
        const CopyTarget::Kind kind = m_patients[i].target.kind;
        if (kind == CopyTarget::Kind::NewPatient || kind == CopyTarget::Kind::KnownPatient)
            copyPatient(m_patients[i], copier, i);
    }
    listCopied(withoutStop(progress));
}

/// That of a new patient, with his lock. One that somebody else has made meanwhile is refused.
bool FolderCopy::makeFolder(const CSLDataPatient &target, std::optional<ChangeLock> &lock)
{
    try {
        if (!target.folder().isEmpty() && lock.emplace(target.folder()) && makePatientFolder(target.folder()))
            return true;
        fail(Txt::AccessToFileIsDenied, target.folder());
    } catch (const FileError &error) {
        fail(Refusal{notWritten(error)});
    }
    return false;
}

/// Reads it. Copying many patients takes long: an identifier can have been given to somebody else since. Or
/// the list was wrong: the next copy knows him.
bool FolderCopy::isStill(const std::optional<CPUIDIdentity> &person, CSLDataPatient &record)
{
    if ((record.Load(true) == 0 || record.isUnreadable()) &&
        !(person && isSomebodyElse(person->person(), record.person())))
        return true;
    CPUIDFinder::noteOutdated(record);
    fail(patientHasGone(record));
    return false;
}

/// Records without a name look alike: of those two, only the downloads tell, whatever a person has said.
bool FolderCopy::canStillBeOne(const CSLDataPatient &source, const CSLDataPatient &known, bool isConfirmed)
{
    const auto isNamed = [](const CSLDataPatient &patient) {
        return !givenLastName(patient.info.lastName, patient.GetPUID()).isEmpty();
    };
    if (source.isUnreadable() || known.isUnreadable() || (isConfirmed && isNamed(source) && isNamed(known)))
        return true;
    const PatientComparison comparison(CPUIDIdentity::of(source), CPUIDIdentity::of(known));
    std::optional<PatientMatch> match = comparison.withoutDownloads();
    if (!match)
        match = comparison.with(commonDownloads(source, known));
    if (match != PatientMatch::None)
        return true;
    fail(patientHasGone(known));
    return false;
}

void FolderCopy::copyPatient(Patient &patient, FileCopier &copier, std::size_t done)
{
    const bool isNew = patient.target.kind == CopyTarget::Kind::NewPatient;
    CSLDataPatient source(patient.puid, m_source), target(patient.target.puid, m_target.patientRoot());
    std::optional<ChangeLock> whileHeIsNew;
    if (!isStill(patient.identity, source) ||
        !(isNew
              ? makeFolder(target, whileHeIsNew)
              : isStill(patient.known, target) && canStillBeOne(source, target, patient.target.isConfirmed)))
        return;
    patient.isDamaged = source.isUnreadable();
    const QString formerPhoto = isNew ? QString() : target.GetPatientPhotoFileName();
    const QString photo = formerPhoto.isEmpty() ? QString() : source.GetPatientPhotoFileName();

    const bool isDone = copier.copy({source, target, whileHeIsNew, photo}, done);
    std::vector<CError> errors = copier.takeErrors();
    patient.files = copier.takeDiffering();
    m_errors.insert(m_errors.end(), errors.begin(), errors.end());
    if (isNew && (!isDone || copier.hasGone() || !QFileInfo::exists(target.patientFile()))) {
        copier.takeBack(target.folder());
        return;
    }
    if (!isDone)
        return;
    if (!photo.isEmpty() && !haveSameContent(photo, formerPhoto))
        patient.files.emplace_back(photo, formerPhoto);
    const bool isMerged = !copier.hasGone() && mergeRecord(patient, source, target);
    patient.state = isMerged && errors.empty() ? State::Complete : State::Incomplete;
}

/// The patient's record in the target stays, but for his device. False when a damaged record was in the way.
bool FolderCopy::mergeRecord(Patient &patient, const CSLDataPatient &source, CSLDataPatient &target)
{
    if (!source.isWhole()) {
        const QString file = source.patientFile();
        fail(Txt::UnableToOpenFile, patient.isDamaged ? file : XMLPatientFile::pathFor(file));
        return false;
    }
    if (patient.target.kind == CopyTarget::Kind::NewPatient)
        return true;
    std::optional<Refusal> refusal;
    if (target.isUnreadable())
        refusal = replaceDamagedRecord(source, target);
    if (!refusal) {
        PatientLock lock(target);
        if (lock) {
            AddOximetryNights(XMLPatientFile::pathFor(source.patientFile()),
                              XMLPatientFile::pathFor(target.patientFile()));
            target = std::move(lock.stored());
        } else {
            refusal = lock.refusal();
        }
    }
    if (!refusal && source.device().since > target.device().since)
        refusal =
            tryChangePatient(target, [&](CSLDataPatient &stored) { stored.setDevice(source.device()); });
    CPUIDFinder::noteOutdated(target);
    if (refusal) {
        fail(*refusal);
        return false;
    }
    patient.differs = !patient.files.empty() || !haveSameEntries(target, source);
    // As the user is asked about them.
    patient.identity = CPUIDIdentity::of(source);
    patient.known = CPUIDIdentity::of(target);
    return true;
}

/// The copied record takes the place of the damaged one, which is kept beside it. Refuses when the patient
/// still has no readable record.
std::optional<Refusal> FolderCopy::replaceDamagedRecord(const CSLDataPatient &source, CSLDataPatient &damaged)
{
    const auto entry = m_target.FindByPUID(damaged.GetPUID());
    const CurrentDevice device = entry ? entry->deviceOfDamaged(damaged) : CurrentDevice();
    const QString file = damaged.patientFile();
    const Refusal denied{formatText(Txt::AccessToFileIsDenied, file)};
    if (damaged.isUnreadable() && !canBeOpened(file))
        return denied; // it may be sound
    if (auto refusal = ::replaceDamagedRecord(
            damaged, [&] { writeWholeFile(file, readWholeFile(source.patientFile())); }))
        return refusal;
    if (damaged.Load(true) != 0)
        return denied;
    if (device.since > damaged.device().since)
        (void)tryChangePatient(damaged, [&](CSLDataPatient &stored) { stored.setDevice(device); });
    return std::nullopt;
}

void FolderCopy::listCopied(const Progress &progress)
{
    const auto list = [this] {
        for (const Patient &patient : m_patients) {
            if (!patient.isDamaged || !patient.identity || patient.state == State::LeftOut ||
                patient.target.kind != CopyTarget::Kind::NewPatient)
                continue;
            CPUIDIdentity identity = *patient.identity; // his file does not tell who he is
            identity.puid = patient.target.puid;
            if (const auto listed = m_target.FindByPUID(identity.puid); listed && listed->isUnknown())
                m_target.replaceIdentity(identity.puid, identity);
        }
        settleDevices();
        return true;
    };
    if (!m_target.Change(list, progress))
        fail(m_target.refusal().value_or(Refusal()));
}

/// Two patients can hold one device after a copy.
void FolderCopy::settleDevices()
{
    QSet<QString> copied;
    for (const Patient &patient : m_patients)
        if (patient.state != State::LeftOut)
            copied.insert(patient.target.puid);
    const auto isCopied = [&](const CPUIDIdentity &patient) { return copied.contains(patient.puid); };
    std::map<QString, std::vector<CPUIDIdentity>> devices; // by serial number
    for (const CPUIDIdentity &patient : m_target.identities())
        if (!patient.serialNumber.trimmed().isEmpty())
            devices[patient.serialNumber].push_back(patient);
    for (auto &[serialNumber, holders] : devices) {
        if (holders.size() < 2 || std::ranges::none_of(holders, isCopied))
            continue;
        // Who held it in the target keeps it when the dates are equal.
        std::ranges::stable_partition(holders, std::not_fn(isCopied));
        leaveDeviceToLast(std::move(holders));
    }
}

void FolderCopy::leaveDeviceToLast(std::vector<CPUIDIdentity> holders)
{
    std::vector<CMyOleDateTime> dates;
    for (const CPUIDIdentity &holder : holders) {
        CSLDataPatient patient(holder.puid, m_target.patientRoot());
        dates.push_back((patient.Load(true) == 0 ? patient.device() : holder.deviceOfDamaged(patient)).since);
    }
    const auto last = std::ranges::max_element(dates);
    const CPUIDIdentity &keeper = holders[static_cast<std::size_t>(last - dates.begin())];
    for (CPUIDIdentity holder : holders) {
        if (holder.puid == keeper.puid)
            continue;
        CError note(CError::EErrorType::Warning, Txt::DeviceHasMovedOn);
        for (const QString &argument : {holder.serialNumber, nameOf(holder), nameOf(keeper)})
            note.AddDescArg(argument);
        m_errors.push_back(note);
        holder.serialNumber.clear();
        holder.deviceType = DeviceType::None;
        m_target.replaceIdentity(holder.puid, holder); // also when his file refuses
        CSLDataPatient patient(holder.puid, m_target.patientRoot());
        const auto release = [&](CSLDataPatient &stored) {
            if (stored.device().serialNumber == keeper.serialNumber)
                stored.setDevice({DeviceType::None, {}, *last});
        };
        if (const auto refusal = tryChangePatient(patient, release))
            fail(*refusal);
    }
}

// What people have entered

std::vector<CPUIDIdentity> FolderCopy::differing() const
{
    std::vector<CPUIDIdentity> patients;
    for (const Patient &patient : m_patients)
        if (patient.differs)
            patients.push_back(*patient.identity);
    return patients;
}

void FolderCopy::takeOverEntries(const Progress &progress)
{
    for (std::size_t i = 0; i < m_patients.size() && progress(i, m_patients.size()); ++i)
        if (m_patients[i].differs)
            takeOver(m_patients[i]);
    if (const std::vector<CPUIDIdentity> missing = differing(); !missing.empty())
        fail(Txt::EntriesNotTakenOver, namesOf(missing));
    m_target.LoadAndMatchFolders(withoutStop(progress)); // names and birth dates may have changed
}

void FolderCopy::takeOver(Patient &patient)
{
    const std::size_t errorsBefore = m_errors.size();
    CSLDataPatient source(patient.puid, m_source), known(patient.target.puid, m_target.patientRoot());
    if (!isStill(patient.identity, source) || !isStill(patient.known, known))
        return;
    if (!source.isWhole())
        return fail(Txt::UnableToOpenFile, source.patientFile());
    bool isKept = true;
    CPUIDFinder::noteOutdated(known);
    const auto refusal = tryChangePatient(known, [&](CSLDataPatient &stored) {
        if (haveSameEntries(stored, source))
            return;
        const QString record = stored.patientFile(), companion = XMLPatientFile::pathFor(record);
        isKept = copyAside(record, g_ExtReplaced) &&
                 (!QFileInfo::exists(companion) || copyAside(companion, g_ExtReplaced));
        if (isKept)
            setEntries(stored, source);
    });
    if (refusal || !isKept)
        return fail(refusal.value_or(Refusal{formatText(Txt::AccessToFileIsDenied, known.patientFile())}));

    for (const auto &[from, to] : patient.files) {
        try {
            const PatientLock lock(known);
            if (!lock)
                fail(lock.refusal());
            else if (!copyAside(to, g_ExtReplaced))
                fail(Txt::AccessToFileIsDenied, to);
            else if (!canBePatientPhoto(to))
                writeWholeFile(to, readWholeFile(from));
            else if (!CopyPatientPhoto(from, m_target.patientRoot(), patient.target.puid))
                fail(Txt::AccessToFileIsDenied, to);
        } catch (const FileError &error) {
            fail(Refusal{notWritten(error)});
        }
    }
    patient.differs = m_errors.size() > errorsBefore;
}

// What is to be told

std::vector<CError> FolderCopy::errors() const
{
    QStringList leftOut;
    for (const Patient &patient : m_patients)
        if (patient.state == State::LeftOut)
            leftOut += patient.identity ? nameOf(*patient.identity) : patient.puid;
    std::vector<CError> errors = m_errors;
    if (!leftOut.isEmpty())
        errors.push_back(fileProblem(Txt::PatientsNotCopied, leftOut.join('\n')));
    return errors;
}

bool FolderCopy::isComplete() const
{
    const auto isError = [](const CError &error) { return error.GetType() == CError::EErrorType::Error; };
    return std::ranges::none_of(m_errors, isError) &&
           std::ranges::all_of(m_patients, [](const Patient &patient) {
               return patient.state == State::Complete && !patient.differs;
           });
}

std::vector<QString> unlistedPatientsOf(const QString &root, const std::vector<CPUIDIdentity> &listed)
{
    QSet<QString> known; // folders, so that none of theirs is looked into
    for (const CPUIDIdentity &patient : listed)
        known.insert(patient.puid + g_PatientFolderSuffix);
    std::vector<QString> unlisted;
    for (const FolderEntry &entry : entriesOf(root).value_or(std::vector<FolderEntry>())) {
        if (entry.name.startsWith(g_DeletedPatientPrefix) || known.contains(entry.name))
            continue;
        const QString puid = CPUIDFinder::GetPatientIdFromFolder(root, entry.name);
        if (!puid.isEmpty())
            unlisted.push_back(puid);
    }
    return unlisted;
}

QString patientRootOf(const QString &chosenFolder)
{
    const QFileInfo folder(QDir::cleanPath(chosenFolder));
    const bool isPatientFolder =
        !CPUIDFinder::GetPatientIdFromFolder(folder.path(), folder.fileName()).isEmpty();
    const bool isRoot = QFileInfo::exists(CPUIDFinder(folder.filePath()).listFile());
    const bool isBelowRoot = QFileInfo::exists(CPUIDFinder(folder.path()).listFile());
    return !isRoot && isPatientFolder && isBelowRoot ? folder.path() : chosenFolder;
}
