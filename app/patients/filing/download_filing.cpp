#include "app/patients/filing/download_filing.h"

#include "app/patients/filing/card_recordings.h"
#include "app/patients/filing/device_data_file.h"
#include "app/patients/filing/patient_document.h"
#include "app/patients/registry/patient_saving.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/texts/file_messages.h"
#include "common/foundation/texts/held_messages.h"
#include "common/foundation/texts/notifier.h"
#include "common/foundation/values/clock.h"
#include "gearbase/data/download/device_data.h"
#include "gearbase/data/download/patient_block.h"
#include "gearbase/data/download/reading_order.h"
#include "plugin/device/settings/settings_record.h"

#include <QFileInfo>

#include <algorithm>
#include <utility>

namespace
{

NewPatient patientOfDevice(const CKestoBaseData &download)
{
    constexpr qsizetype blockSize = 512;
    QByteArray block;
    download.GetInfosPat(block);
    NewPatient patient;
    if (block.size() == blockSize) {
        const auto names = PatientBlockNames::fromBlock(block);
        patient.lastName = names.lastName;
        patient.firstName = names.firstName;
    }
    return patient;
}

/// A new night that cannot be read shows only in how many the device has counted, and a stored one that was
/// damaged since can have the same times, or even the same checksum.
bool hasSameSessions(const CKestoBaseData &stored, const CKestoBaseData &download)
{
    return stored.GetTotalSessionsCount() == download.GetTotalSessionsCount() &&
           std::ranges::equal(stored.recorded(), download.recorded(), [](const auto *a, const auto *b) {
               return *a == *b && a->GetData() == b->GetData();
           });
}

bool hasSameTherapy(CKestoBaseData &stored, CKestoBaseData &download)
{
    auto settings = dynamic_cast<const CKestoAutoSettings &>(*stored.GetCurrentSettings());
    const auto &present = dynamic_cast<const CKestoAutoSettings &>(*download.GetCurrentSettings());
    // A mask leak that was read over the link has no place in the file of an auto-CPAP device.
    if (present.IsCPAP() && download.GetComplianceOrigin() != COMPLIANCE_ORIGIN::SdCard)
        settings.SetTheoreticalMaskLeak(present.GetTheoreticalMaskLeak());
    return settings.isSameTherapy(present);
}

/// Whether `stored` lists every recording that `download` brings, each channel with its size and checksum.
bool listsAllRecordings(const CKestoBaseData &stored, const CKestoBaseData &download)
{
    if (!download.HasOxyData())
        return true;
    for (const auto &[date, recordings] : download.GetOxyIndex()->GetIndex()) {
        for (const auto &[time, channels] : recordings) {
            const auto *listed = stored.HasOxyData() ? stored.GetOxyIndex()->GetChans(date, time) : nullptr;
            const auto isListed = [&](const auto &channel) {
                const auto same = listed->find(channel.first);
                return same != listed->end() && same->second.fileSize == channel.second.fileSize &&
                       same->second.checksum == channel.second.checksum;
            };
            if (!listed || !std::ranges::all_of(channels, isListed))
                return false;
        }
    }
    return true;
}

/// Whether its device was slept with, or read without a night, after that night began.
bool tellsOfLaterUse(const CKestoBaseData &reading, const CMyOleDateTime &night)
{
    const auto &sessions = reading.sessions().elements();
    const CMyOleDateTime date = reading.GetDownloadDateTime();
    if (sessions.empty())
        return date > night;
    return std::ranges::any_of(sessions, [&](const auto &session) {
        return session->GetDateTime() > night && session->GetDateTime() <= date;
    });
}

/// One download on its way to its patient. Each step writes only what the steps before have made sure of.
class Filing
{
public:
    Filing(CKVOMainDoc &document, CKestoBaseData &download, FilingQuestions &questions)
        : m_document(document), m_download(download), m_questions(questions),
          m_registry(document.patientRoot()), m_serialNumber(download.GetSerialNumber()),
          m_holder([&document] { return document.patientRoot(); })
    {
    }

    FilingResult run();

private:
    using Result = std::optional<FilingResult>; ///< set when the filing ends here

    Result loadRegistry();
    std::optional<CPUIDIdentity> findHolder() const;
    Result findPatient();
    ReadingResult readHolder(const CPUIDIdentity &holder);
    std::optional<bool> isPreparedForAnother(const CPUIDIdentity &holder);
    Result choosePatient();
    Result enterNewPatient();
    bool isUsable(const QString &puid);
    std::optional<Refusal> createPatient(const NewPatient &entered);
    Result openPatient();
    bool holdPatient(std::optional<PatientLock> &lock) const;
    Result fileRecordings();
    std::optional<QString> findEqualDownload(const CSLDataObservance &record, const QString &newName) const;
    bool isFromCard() const { return m_download.GetComplianceOrigin() == COMPLIANCE_ORIGIN::SdCard; }
    bool isFormerDevice() const;
    bool isReplacedBy(const QString &present) const;
    bool hasBeenPassedOn(const CMyOleDateTime &lastNight);
    bool isOutdatedCard();
    FilingResult fileData();
    FilingResult moveDevice(FilingResult filed);
    std::vector<CPUIDIdentity> otherHolders() const;
    std::optional<Refusal> savePatient(const Progress &progress);
    std::optional<Refusal> releaseDevice(const CPUIDIdentity &holder, const Progress &progress);
    QString sharedNights(const CPUIDIdentity &formerHolder);

    QString nameOf(const CPUIDIdentity &patient) const;
    void tellCause(const QString &cause) const;
    FilingResult failed(const QString &cause) const
    {
        tellCause(cause);
        return FilingResult::Failed;
    }
    FilingResult patientIsMissing() const { return failed(patientHasGone(*m_patient)); }
    FilingResult accessDenied(const QString &path) const
    {
        return failed(formatText(Txt::AccessToFileIsDenied, path));
    }

    CKVOMainDoc &m_document;
    CKestoBaseData &m_download;
    FilingQuestions &m_questions;
    CPUIDFinder m_registry;
    const QString m_serialNumber;
    CPUIDIdentity m_identity; ///< of the patient to whom the download belongs
    std::shared_ptr<CSLDataPatient> m_patient;
    CKVOMainDoc m_holder;                     ///< what the holder of the device has, as far as it was read
    bool m_isComplete = true;                 ///< false: the memory card must be read once more
    std::optional<CSLDataObservance> m_filed; ///< the record of a new data file
    bool m_isOutdated = false;                ///< a card that tells nothing of the patient's present device
};

FilingResult Filing::run()
{
    if (const Result end = loadRegistry())
        return *end;
    if (const Result end = findPatient())
        return *end;
    if (const Result end = openPatient())
        return *end;
    const ReadingResult reloaded = m_document.ReloadDownloads(m_questions.progress());
    if (reloaded == ReadingResult::Stopped)
        return FilingResult::Cancelled;
    if (reloaded == ReadingResult::PatientGone) // while the user read a note
        return patientIsMissing();
    if (reloaded == ReadingResult::FolderUnreadable) // nobody knows what is filed already
        return FilingResult::Failed;
    if (const Result end = cardArchive(m_download).isEmpty() ? std::nullopt : fileRecordings())
        return *end;
    FilingResult result = fileData();
    if (result == FilingResult::Failed)
        return result;
    m_isOutdated = isOutdatedCard();
    result = moveDevice(result);
    const QString path = m_document.dataFilePath();
    if (result != FilingResult::Failed && !ReadDataFileHeader(path, true)) // gone while the user read a note
        return failed(formatText(Txt::UnableToOpenFile, path));
    return m_isComplete || result == FilingResult::Failed ? result : FilingResult::FiledInPart;
}

// To whom it belongs

Filing::Result Filing::loadRegistry()
{
    {
        const Progress progress = m_questions.progress();
        if (m_registry.LoadAndMatchFolders(progress) == 0)
            return std::nullopt;
        if (progress.stop.stop_requested())
            return FilingResult::Cancelled;
    }
    return m_registry.identities().empty() || !m_registry.isReached()
               ? Result(failed(m_registry.refusal().value_or(Refusal())))
               : std::nullopt;
}

/// The patient's own file has the last word on his name and his device. A former holder keeps it when his
/// file could not be changed: whoever got it last has it.
std::optional<CPUIDIdentity> Filing::findHolder() const
{
    std::optional<CPUIDIdentity> holder;
    CMyOleDateTime since;
    for (const CPUIDIdentity &listed : otherHolders()) {
        CSLDataPatient patient(listed.puid, m_document.patientRoot());
        const bool isRead = patient.Load(true) == 0;
        const CurrentDevice device = isRead ? patient.device() : listed.deviceOfDamaged(patient);
        if (device.serialNumber != m_serialNumber || (holder && device.since <= since))
            continue;
        holder = isRead ? CPUIDIdentity::of(patient) : listed;
        since = device.since;
    }
    return holder;
}

Filing::Result Filing::findPatient()
{
    const std::optional<CPUIDIdentity> holder = findHolder();
    if (!holder)
        return choosePatient();
    const std::optional<bool> isAnother = isPreparedForAnother(*holder);
    if (!isAnother)
        return FilingResult::Cancelled;
    if (!m_questions.belongsToHolder(*holder, !*isAnother))
        return choosePatient();
    m_identity = *holder;
    return std::nullopt;
}

ReadingResult Filing::readHolder(const CPUIDIdentity &holder)
{
    auto patient = std::make_shared<CSLDataPatient>(holder.puid, m_document.patientRoot());
    patient->Load(true);
    m_holder.setPatient(std::move(patient));
    m_holder.takeFilesFrom(m_document);
    return m_holder.readFiles(m_questions.progress());
}

/// Who prepares a device for its next patient gives it another reference. Nothing when the user stopped.
std::optional<bool> Filing::isPreparedForAnother(const CPUIDIdentity &holder)
{
    const auto referenceIn = [](CKestoBaseData &data) {
        return dynamic_cast<const CKestoBaseSettings &>(*data.GetCurrentSettings())
            .GetPatientReference()
            .trimmed();
    };
    if (readHolder(holder) == ReadingResult::Stopped)
        return std::nullopt;
    const auto latest = m_holder.latestReading(m_download.GetDeviceType(), m_serialNumber);
    return latest && referenceIn(*latest) != referenceIn(m_download);
}

Filing::Result Filing::choosePatient()
{
    while (m_identity.puid.isEmpty()) {
        if (const Result end = m_registry.isOutdated() ? loadRegistry() : std::nullopt)
            return end;
        const auto [choice, puid] = m_questions.choosePatient(m_registry.identities());
        if (choice == FilingQuestions::Choice::Cancel)
            return FilingResult::Cancelled;
        if (choice == FilingQuestions::Choice::ExistingPatient)
            m_identity = m_registry.FindByPUID(puid).value_or(CPUIDIdentity());
        else if (const Result end = enterNewPatient())
            return end;
    }
    return std::nullopt;
}

/// Leaves the identity empty when the user goes back to the choice. A proposal that somebody else was given
/// meanwhile is replaced by the next free identifier; a taken one that the user has typed stays.
Filing::Result Filing::enterNewPatient()
{
    if (!m_registry.CanWriteListFile(false))
        return accessDenied(m_registry.listFile());
    const std::optional<QString> first = m_registry.GetNewPUID();
    if (!first)
        return accessDenied(m_document.patientRoot());
    QString proposal = *first;
    NewPatient patient = patientOfDevice(m_download);
    patient.puid = proposal;
    while (m_questions.enterNewPatient(patient)) {
        patient.puid = patient.puid.trimmed();
        if (isUsable(patient.puid)) {
            const std::optional<Refusal> refusal = createPatient(patient);
            if (!refusal)
                return std::nullopt;
            if (refusal->cause != Refusal::Cause::Taken)
                return refusal->cause == Refusal::Cause::Stopped ? FilingResult::Cancelled : failed(*refusal);
            m_questions.tell(*refusal, {}, "error");
        }
        patient.isRefused = true;
        if (patient.lastName == patient.puid) // which stood in for it
            patient.lastName.clear();
        if (patient.puid == proposal) {
            m_registry.Load();
            proposal = m_registry.GetNewPUID(proposal).value_or(proposal);
            patient.puid = proposal;
        } else if (!m_registry.isTaken(patient.puid)) {
            patient.puid = proposal;
        }
    }
    return std::nullopt;
}

bool Filing::isUsable(const QString &puid)
{
    const auto reason = m_registry.whyNotUsable(puid);
    if (reason)
        m_questions.tell(text(reason->first), text(reason->second), "error");
    return !reason;
}

/// Without a device: he gets it with the download.
std::optional<Refusal> Filing::createPatient(const NewPatient &entered)
{
    CSLDataPatient patient(entered.puid, m_document.patientRoot());
    patient.SetupAPFromIniFile();
    patient.info.lastName = entered.lastName;
    patient.info.maidenName = entered.maidenName;
    patient.info.middleName = entered.middleName;
    patient.info.firstName = entered.firstName;
    std::optional<Refusal> refusal = tryAddPatient(patient, m_questions.progress());
    if (!refusal)
        m_identity = CPUIDIdentity::of(patient);
    return refusal;
}

Filing::Result Filing::openPatient()
{
    m_patient = std::make_shared<CSLDataPatient>(m_identity.puid, m_document.patientRoot());
    if (m_patient->Load(true) != 0)
        return m_patient->isUnreadable() ? failed(formatText(Txt::UnableToOpenFile, m_patient->patientFile()))
                                         : patientIsMissing();
    if (isSomebodyElse(m_identity.person(), m_patient->person())) { // than the one whom the user has chosen
        CPUIDFinder::noteOutdated(*m_patient); // or the list was wrong: the next choice shows him
        m_registry.LoadAndMatchFolders(m_questions.progress());
        return patientIsMissing();
    }
    m_identity = CPUIDIdentity::of(*m_patient);
    const QString current = m_document.patientId();
    if (!current.isEmpty() && current != m_identity.puid)
        m_questions.tell(text(Txt::IncomingDataFromAnotherPatientChangingCurrent), nameOf(m_identity),
                         "change-patient");
    m_document.setPatient(m_patient);
    m_document.takeFilesFrom(m_holder);
    m_questions.showPatient(m_identity, m_patient);
    return std::nullopt;
}

// What is filed

/// False when the patient has gone. Whoever keeps him locked for long does not move him meanwhile: then the
/// data need not wait.
bool Filing::holdPatient(std::optional<PatientLock> &lock) const
{
    constexpr std::size_t patience = 2000; // ms
    std::stop_source stop;
    const auto endInTime = [&](std::size_t waited, std::size_t) {
        if (waited >= patience)
            stop.request_stop();
    };
    lock.emplace(*m_patient, Progress{endInTime, stop.get_token()});
    return *lock || (lock->refusal().isForNow() && isFolderStillHis(*m_patient));
}

Filing::Result Filing::fileRecordings()
{
    askForUnknownRecordings(m_download, m_document.readings(), [this](const QString &nights) {
        return m_questions.addsRecordings(
            formatText(Txt::RecordingsOfUnknownNights, nameOf(m_identity), nights));
    });
    const std::optional<bool> isComplete = moveRecordings(
        *m_patient, m_download, [this] { return m_questions.progress(); },
        [this](std::optional<PatientLock> &lock) { return holdPatient(lock); });
    if (!isComplete)
        return patientIsMissing();
    m_isComplete = *isComplete;
    return std::nullopt;
}

/// The name of a data file that already holds all that the download brings, which then needs no file of its
/// own. A download over the link is compared with the latest file of its device alone, since what that file
/// holds passes for the present prescription. Say the pressure was 8, then 10, and is 8 again: the download
/// equals the first file, but unless it is filed as well, 10 stays the present one. A later file that cannot
/// be read may hold such a 10, too: then the download is always filed. So it is on another day, since it
/// tells that there was no night in between.
std::optional<QString> Filing::findEqualDownload(const CSLDataObservance &record,
                                                 const QString &newName) const
{
    const DeviceType type = m_download.GetDeviceType();
    const QString unreadable = m_document.unreadableBehind(type, m_serialNumber);
    if (!isFromCard() && !unreadable.isEmpty() && unreadable < newName)
        return std::nullopt;
    const auto latest = m_document.latestReading(type, m_serialNumber);
    const auto dayOf = [](const CKestoBaseData &data) { return data.GetDownloadDateTime().GetTruncate('d'); };
    if (!isFromCard() && latest && !(dayOf(*latest) == dayOf(m_download)))
        return std::nullopt;
    for (const auto &[fileName, data] : m_document.readings())
        if ((isFromCard() || data == latest) && data->GetSerialNumber() == m_serialNumber &&
            hasSameSessions(*data, m_download) && CKVOMainDoc::FillCompliance(*data) == record &&
            hasSameTherapy(*data, m_download) && listsAllRecordings(*data, m_download))
            return fileName;
    return std::nullopt;
}

/// Whether the device of this download has been the patient's before. The file of the download itself tells
/// so only when he got the present one after it: somebody may have kept him busy when it was filed.
bool Filing::isFormerDevice() const
{
    const CMyOleDateTime since = m_patient->device().since;
    return std::ranges::any_of(m_document.readings(), [&](const StoredDownload &reading) {
        return reading.data->GetSerialNumber() == m_serialNumber &&
               (reading.fileName != m_document.dataFileName() || reading.data->GetDownloadDateTime() < since);
    });
}

/// Whether the patient had exchanged the device for the present one before either was read for him: both came
/// on one day, and he first slept with the present one in the week behind the last night of the other.
bool Filing::isReplacedBy(const QString &present) const
{
    const std::vector<StoredDownload> readings = m_document.readings();
    const auto firstOf = [&](const QString &serialNumber) -> const CKestoBaseData & {
        const auto serialNumberOf = [](const auto &reading) { return reading.data->GetSerialNumber(); };
        const auto first = std::ranges::find(readings, serialNumber, serialNumberOf);
        return first == readings.end() ? m_download : *first->data;
    };
    const CKestoBaseData &replacing = firstOf(present), &replaced = firstOf(m_serialNumber);
    const auto nights = replacing.recorded();
    const CMyOleDateTime firstNight = nights.empty() ? CMyOleDateTime() : nights.back()->GetDateTime(),
                         lastNight = m_download.recorded().front()->GetDateTime();
    return firstNight > lastNight && firstNight <= lastNight + CMyOleDateTimeSpan(7) &&
           replacing.GetDownloadDateTime().GetTruncate('d') ==
               replaced.GetDownloadDateTime().GetTruncate('d');
}

/// Whether somebody else has had the device since this card was written. Two of three decide, as clocks and
/// hour meters can be set: it was the patient's before, the other one used it later, and read it later.
bool Filing::hasBeenPassedOn(const CMyOleDateTime &lastNight)
{
    m_registry.Load(); // another computer may have read it for its next patient while a question stood open
    const std::optional<CPUIDIdentity> holder = findHolder();
    if (!holder)
        return false;
    const ReadingResult result = readHolder(*holder);
    if (result == ReadingResult::PatientGone)
        return false;
    if (result != ReadingResult::Read) { // nobody knows: it stays where it is
        if (result == ReadingResult::Stopped)
            m_isComplete = false; // the next reading of the card decides
        else
            Notifier::current().tell(formatText(Txt::AccessToFileIsDenied, m_holder.patient()->folder()));
        return true;
    }
    const bool isFormer = isFormerDevice();
    return std::ranges::any_of(m_holder.readings(), [&](const StoredDownload &reading) {
        const int reasons =
            isFormer + tellsOfLaterUse(*reading.data, lastNight) + isEarlier(m_download, *reading.data);
        return reading.data->GetSerialNumber() == m_serialNumber && reasons >= 2;
    });
}

/// A card that lay in a drawer does not bring a former device back: the patient has the present one since, or
/// somebody else has got his. Any other that is new to him becomes the present one, whatever its clock says.
bool Filing::isOutdatedCard()
{
    const auto &nights = m_download.sessions().elements();
    if (!isFromCard() || nights.empty())
        return false;
    const CMyOleDateTime lastNight = nights.back()->GetDateTime();
    if (hasBeenPassedOn(lastNight))
        return true;
    const QString present = m_patient->device().serialNumber;
    return !present.isEmpty() && present != m_serialNumber && (isFormerDevice() || isReplacedBy(present)) &&
           std::ranges::any_of(m_document.readings(), [&](const StoredDownload &reading) {
               return reading.data->GetSerialNumber() == present && tellsOfLaterUse(*reading.data, lastNight);
           });
}

/// Filed, AlreadyFiled or Failed.
FilingResult Filing::fileData()
{
    CSLDataObservance record = CKVOMainDoc::FillCompliance(m_download);
    CMyOleDateTime date = m_download.GetDownloadDateTime();
    if (!date.isSet())
        date = Clock::now();
    const auto name = [&] { return m_identity.puid + date.Format("_%Y%m%d%H%M") + g_ExtDeviceDataFile; };
    if (const std::optional<QString> earlierFile = findEqualDownload(record, name())) {
        m_questions.tell(text(Txt::APreviousComplianceWithSameDataHas), text(Txt::DataWillNotBeSaved),
                         "already-downloaded");
        m_document.SetDataFileName(*earlierFile);
        return FilingResult::AlreadyFiled;
    }

    QString path;
    try {
        const HeldMessages messages; // nobody waits for the patient while the user reads
        std::optional<PatientLock> patientLock;
        if (!holdPatient(patientLock))
            return patientIsMissing();
        for (bool isSaved = false; !isSaved; date += CMyOleDateTimeSpan(0, 0, 1, 0)) {
            path = m_patient->folder() + '/' + name();
            if (QFileInfo::exists(path))
                continue;
            const ChangeLock lock(path); // another computer may be filing for him at this moment
            isSaved = lock && SaveDataFile(m_download, m_identity.puid, path);
        }
    } catch (const FileError &error) {
        return failed(notWritten(error));
    }
    m_download.SetSourcePath(m_patient->folder());
    record.label = QFileInfo(path).fileName();
    m_filed = record;
    m_document.SetDataFileName(record.label);
    return FilingResult::Filed;
}

/// The data are on disk: what fails from here on is told, and the answer stays. But when another computer was
/// busy, or the user did not wait for it, they are filed in part: the next download, which is filed already,
/// then moves the device. When the patient or the folder of all has gone since, they are where nobody finds
/// them.
FilingResult Filing::moveDevice(FilingResult filed)
{
    std::vector<Refusal> refusals;
    std::vector<CPUIDIdentity> formerHolders;
    std::optional<Refusal> patientRefusal;
    const auto move = [&](const Progress &progress) {
        patientRefusal = savePatient(progress);
        if (patientRefusal || m_isOutdated)
            return !patientRefusal;
        for (const CPUIDIdentity &holder : otherHolders()) {
            const std::optional<Refusal> refusal = releaseDevice(holder, progress);
            if (refusal)
                refusals.push_back(*refusal);
            if (!refusal || !refusal->isForNow())
                formerHolders.push_back(holder);
        }
        if (m_registry.UpdateIdentity(CPUIDIdentity::of(*m_patient)) != 0)
            m_registry.AddIdentity(CPUIDIdentity::of(*m_patient));
        return true;
    };
    bool isGone = false;
    {
        const Progress progress = m_questions.progress();
        if (!m_registry.Change([&] { return move(progress); }, progress)) {
            refusals.push_back(patientRefusal ? *patientRefusal : m_registry.refusal().value_or(Refusal()));
            isGone = refusals.back().cause == Refusal::Cause::Gone;
        }
    }
    for (const Refusal &refusal : refusals) {
        if (refusal.cause == Refusal::Cause::Busy)
            tellCause(refusal);
        else if (!refusal.isForNow())
            Notifier::current().tell(refusal.sentence);
    }
    for (const CPUIDIdentity &holder : formerHolders)
        m_questions.tell(formatText(Txt::NoteDeviceWithSerialNumberWillBe, m_serialNumber) + " :",
                         nameOf(holder) + sharedNights(holder), {});
    if (isGone)
        return FilingResult::Failed;
    return std::ranges::none_of(refusals, &Refusal::isForNow) ? filed : FilingResult::FiledInPart;
}

/// Those who are listed with this device beside the patient; all of them before he is known.
std::vector<CPUIDIdentity> Filing::otherHolders() const
{
    std::vector<CPUIDIdentity> holders;
    for (const CPUIDIdentity &other : m_registry.identities())
        if (other.serialNumber == m_serialNumber && other.puid != m_identity.puid &&
            !m_serialNumber.trimmed().isEmpty())
            holders.push_back(other);
    return holders;
}

std::optional<Refusal> Filing::savePatient(const Progress &progress)
{
    const auto save = [&](CSLDataPatient &stored) {
        // Another computer may have listed the new file already.
        if (m_filed && std::ranges::count(stored.downloads(), m_filed->label, &CSLDataObservance::label) == 0)
            stored.AddDownload(*m_filed);
        if (m_filed && m_filed->hasOximetry) // the analysis opens on the latest of its nights
            stored.param.SetPeriods({});
        if (m_isOutdated)
            return;
        stored.SetCurrentDevice(m_download.GetDeviceType(), m_serialNumber, false);
        // Later than that of whoever has had it until now, too, who is released a second before.
        CurrentDevice device = stored.device();
        const auto &holder = m_holder.patient();
        if (holder && holder->GetPUID() != stored.GetPUID())
            device.since = std::max(device.since, holder->device().since + CMyOleDateTimeSpan(0, 0, 0, 2));
        stored.setDevice(device);
    };
    return tryChangePatient(*m_patient, save, progress);
}

/// In the registry also when his file refuses, unless that is for the moment only.
std::optional<Refusal> Filing::releaseDevice(const CPUIDIdentity &holder, const Progress &progress)
{
    CSLDataPatient patient(holder.puid, m_document.patientRoot());
    // Earlier than the patient got it: both can be one person, entered twice. When their records are brought
    // together, the later one counts.
    const CMyOleDateTime since = m_patient->device().since - CMyOleDateTimeSpan(0, 0, 0, 1);
    const auto release = [&](CSLDataPatient &stored) {
        if (stored.device().serialNumber == m_serialNumber) // he may have another one by now
            stored.setDevice({DeviceType::None, {}, since});
    };
    std::optional<Refusal> refusal = tryChangePatient(patient, release, progress);
    CPUIDIdentity released = refusal ? holder : CPUIDIdentity::of(patient);
    if (refusal) {
        released.serialNumber.clear();
        released.deviceType = DeviceType::None;
    }
    if (!refusal || !refusal->isForNow())
        m_registry.UpdateIdentity(released);
    return refusal;
}

// What the user is told

/// A device that was handed on as it was has brought the nights of its former holder along.
QString Filing::sharedNights(const CPUIDIdentity &formerHolder)
{
    if (readHolder(formerHolder) != ReadingResult::Read)
        return {};
    const auto latest = m_holder.latestReading(m_download.GetDeviceType(), m_serialNumber);
    if (!latest || latest->sessions().elements().empty())
        return {};
    const CKestoBaseSession &last = *latest->sessions().elements().back();
    return std::ranges::any_of(m_download.recorded(), [&](const auto *session) { return *session == last; })
               ? '\n' + formatText(Txt::NightsInBothRecords, last.GetNCDate().Format(text(Txt::DatePattern)))
               : QString();
}

/// With the identifier where somebody else bears that name.
QString Filing::nameOf(const CPUIDIdentity &patient) const
{
    const QString name = patient.GetDisplayName();
    const bool isShared = std::ranges::any_of(m_registry.identities(), [&](const CPUIDIdentity &other) {
        return other.puid != patient.puid && other.GetDisplayName() == name;
    });
    return isShared ? name + " (" + patient.puid + ')' : name;
}

/// With the place where the files of a memory card are kept.
void Filing::tellCause(const QString &cause) const
{
    const QString archive = cardArchive(m_download);
    Notifier::current().tell(archive.isEmpty() ? cause
                                               : cause + '\n' + formatText(Txt::CardFilesKept, archive));
}

} // namespace

FilingResult ImportDownload(CKVOMainDoc &document, std::shared_ptr<CKestoBaseData> download,
                            FilingQuestions &questions)
{
    if (!download) {
        Notifier::current().tell(text(Txt::OperationFailed));
        return FilingResult::Failed;
    }
    document.SetCurrentData(download);
    return Filing(document, *download, questions).run();
}
