#include "app/patients/filing/patient_document.h"

#include "app/patients/filing/device_data_file.h"
#include "common/foundation/patient/patient_change.h"
#include "common/foundation/texts/notifier.h"
#include "gearbase/data/card/settings_card.h"
#include "gearbase/data/download/reading_order.h"
#include "plugin/device/download/download_data.h"

#include <QFileInfo>

#include <algorithm>
#include <ranges>
#include <utility>

namespace
{

/// Equal downloads may differ in a stored field.
bool areStoredAlike(std::vector<CSLDataObservance> &some, std::vector<CSLDataObservance> &others)
{
    const auto stored = [](std::vector<CSLDataObservance> &downloads) {
        Archive archive = Archive::writing({});
        archive &downloads;
        return archive.bytes();
    };
    return stored(some) == stored(others);
}

struct ReadDownload {
    std::shared_ptr<CKestoBaseData> data;
    Txt problem{}; ///< none either where the data are those of a device that this program does not serve
};

/// Only a file that was read to its end is damaged: a server can refuse one, or its beginning, for a moment.
ReadDownload readDownload(const QString &path)
{
    const auto header = ReadDataFileHeader(path, true);
    auto data =
        header ? CKVOMainDoc::CreateDeviceData(header->deviceType) : std::make_shared<CKestoAutoData>();
    if (!data)
        return {};
    const DataFileState state = readDataFile(*data, path);
    if (state == DataFileState::Damaged)
        return {nullptr, Txt::FileIsIncorrect};
    if (state == DataFileState::Denied || !header)
        return {nullptr, Txt::AccessToFileIsDenied};
    return {std::move(data)};
}

} // namespace

bool canRestoreDownload(const QString &damaged, const QString &copy)
{
    return readDownload(damaged).problem == Txt::FileIsIncorrect && readDownload(copy).data;
}

CKVOMainDoc::CKVOMainDoc(std::function<QString()> patientRoot) : m_patientRoot(std::move(patientRoot)) {}

CKVOMainDoc::~CKVOMainDoc() = default;

// Patient

QString CKVOMainDoc::patientId() const
{
    return m_patient ? m_patient->GetPUID() : QString();
}

bool CKVOMainDoc::hasPatientGone() const
{
    return m_patient && !isFolderStillHis(*m_patient);
}

void CKVOMainDoc::LoadPatient(const QString &puid)
{
    auto patient = std::make_shared<CSLDataPatient>(puid, patientRoot());
    patient->Load();
    setPatient(std::move(patient));
}

void CKVOMainDoc::setPatient(std::shared_ptr<CSLDataPatient> patient)
{
    const bool isAnother = !m_patient || !patient || m_patient->folder() != patient->folder() ||
                           isSomebodyElse(m_patient->person(), patient->person());
    m_patient = std::move(patient);
    setCardObjects(nullptr, nullptr);
    if (!isAnother)
        return;
    m_files.clear();
    m_downloads.clear();
    m_dataFileName.clear();
}

void CKVOMainDoc::clearPatient()
{
    setPatient(nullptr);
    m_currentData.reset();
}

// Downloads

const CKVOMainDoc::ReadFile &CKVOMainDoc::readFile(const QString &fileName)
{
    const QFileInfo file(m_patient->folder() + '/' + fileName);
    const qint64 size = file.size();
    const QDateTime changed = file.metadataChangeTime();
    const auto known = m_files.find(fileName);
    if (known != m_files.end() && known->second.size == size && known->second.changed == changed &&
        known->second.data) // a server may give out next time what it did not
        return known->second;

    auto [data, problem] = readDownload(file.filePath());
    return m_files[fileName] = {size, changed, std::move(data), problem};
}

void CKVOMainDoc::tellProblems()
{
    std::vector<CError> errors;
    for (const auto &[name, file] : m_files) {
        const QString path = m_patient->folder() + '/' + name;
        const auto told = m_toldProblems.find(path);
        if (file.problem == Txt{} || (told != m_toldProblems.end() && told->second == file.changed))
            continue;
        m_toldProblems[path] = file.changed;
        errors.emplace_back(CError::EErrorType::Error, file.problem);
        errors.back().AddDescArg(path);
    }
    // Programs that synchronise folders put it there when two computers gave out the same identifier.
    for (const QString &name : m_records) {
        const QString path = m_patient->folder() + '/' + name;
        if (m_patient->patientFile().endsWith('/' + name, Qt::CaseInsensitive) ||
            !m_toldProblems.try_emplace(path).second)
            continue;
        errors.emplace_back(CError::EErrorType::Warning, Txt::SecondPatientRecord);
        errors.back().AddDescArg(path);
    }
    if (!errors.empty())
        Notifier::current().tell(errors);
}

ReadingResult CKVOMainDoc::ReloadDownloads(const Progress &progress)
{
    const ReadingResult result = m_patient ? readFiles(progress) : ReadingResult::Stopped;
    if (result == ReadingResult::Stopped)
        return result;
    if (result != ReadingResult::Read) {
        m_downloads.clear();
        if (result == ReadingResult::FolderUnreadable)
            Notifier::current().tell(formatText(Txt::AccessToFileIsDenied, m_patient->folder()));
        return result;
    }
    std::vector<StoredDownload> downloads = readings();
    std::erase_if(downloads, [](const auto &reading) { return reading.data->recorded().empty(); });
    std::vector<CSLDataObservance> records;
    for (const StoredDownload &download : downloads) {
        records.push_back(FillCompliance(*download.data));
        records.back().label = download.fileName;
    }
    CSLDataPatient onDisk(patientId(), m_patient->patientRoot());
    const bool isRead = onDisk.Load(true) == 0;
    if (isRead && isSomebodyElse(m_patient->person(), onDisk.person())) {
        m_downloads.clear();
        return ReadingResult::PatientGone;
    }
    m_downloads = std::move(downloads);
    tellProblems();
    if (isRead && !onDisk.hadDamagedCompanion() && areStoredAlike(onDisk.downloads(), records)) {
        *m_patient = std::move(onDisk); // nothing to save
        return ReadingResult::Read;
    }
    const auto list = [&](CSLDataPatient &patient) { patient.downloads() = records; };
    if (!tryChangePatient(*m_patient, list, progress))
        return ReadingResult::Read;
    if (hasPatientGone()) {
        m_downloads.clear();
        return ReadingResult::PatientGone;
    }
    list(*m_patient);
    return ReadingResult::NotSaved;
}

ReadingResult CKVOMainDoc::readFiles(const Progress &progress)
{
    const auto names = ListDataFiles(m_patient->folder(), patientId(), m_records);
    if (!names)
        return hasPatientGone() ? ReadingResult::PatientGone : ReadingResult::FolderUnreadable;
    for (std::size_t i = 0; i < names->size(); ++i) {
        if (!progress(i, names->size()))
            return ReadingResult::Stopped;
        readFile(names->at(i));
    }
    progress(names->size(), names->size());
    std::erase_if(m_files, [&](const auto &file) { return !std::ranges::binary_search(*names, file.first); });
    return ReadingResult::Read;
}

std::vector<StoredDownload> CKVOMainDoc::readings() const
{
    std::vector<StoredDownload> readings;
    for (const auto &[name, file] : m_files)
        if (file.data)
            readings.push_back({name, file.data});
    return readings;
}

void CKVOMainDoc::takeFilesFrom(const CKVOMainDoc &other)
{
    if (m_patient && other.m_patient && m_patient->folder() == other.m_patient->folder())
        m_files.insert(other.m_files.begin(), other.m_files.end());
}

std::shared_ptr<CKestoBaseData> CKVOMainDoc::FindDownload(const QString &fileName) const
{
    const auto found = std::ranges::find(m_downloads, fileName, &StoredDownload::fileName);
    return found == m_downloads.end() ? nullptr : found->data;
}

std::vector<std::shared_ptr<CKestoBaseData>> CKVOMainDoc::readingsOf(DeviceType type,
                                                                     const QString &serialNumber) const
{
    std::vector<std::shared_ptr<CKestoBaseData>> ofDevice;
    for (const auto &[name, data] : readings())
        if (data->GetDeviceType() == type && data->GetSerialNumber() == serialNumber)
            ofDevice.push_back(data);
    return ofDevice;
}

std::shared_ptr<CKestoBaseData> CKVOMainDoc::latestReading(DeviceType type, const QString &serialNumber) const
{
    const auto ofDevice = readingsOf(type, serialNumber);
    return ofDevice.empty() ? nullptr : inReadingOrder(ofDevice).back();
}

std::shared_ptr<CKestoBaseData>
CKVOMainDoc::join(const std::vector<std::shared_ptr<CKestoBaseData>> &readings, const Progress &progress)
{
    const auto joined = CreateDeviceData(readings.front()->GetDeviceType());
    joined->SetSerialNumber(readings.front()->GetSerialNumber());
    const int count = static_cast<int>(readings.size());
    for (int i = 0; const auto &reading : inReadingOrder(readings)) {
        if (!progress(static_cast<std::size_t>(i), readings.size()))
            return nullptr;
        joined->ConcatenateWith(*reading, i++, count);
    }
    return joined;
}

std::shared_ptr<CKestoBaseData> CKVOMainDoc::joinReadings(const CKestoBaseData &ofDevice,
                                                          const Progress &progress)
{
    const ReadingResult result = m_patient ? readFiles(progress) : ReadingResult::Stopped;
    if (result == ReadingResult::Stopped)
        return nullptr;
    const auto refuse = [](const QString &reason) {
        Notifier::current().tell(reason);
        return nullptr;
    };
    if (hasPatientGone())
        return refuse(patientHasGone(*m_patient));
    if (result != ReadingResult::Read)
        return refuse(formatText(Txt::AccessToFileIsDenied, m_patient->folder()));
    for (const auto &[name, file] : m_files)
        if (file.problem == Txt::AccessToFileIsDenied)
            return refuse(formatText(file.problem, m_patient->folder() + '/' + name));
    tellProblems();
    const auto readings = readingsOf(ofDevice.GetDeviceType(), ofDevice.GetSerialNumber());
    return readings.empty() ? refuse(text(Txt::NoDataAvailable)) : join(readings, progress);
}

QString CKVOMainDoc::unreadableBehind(DeviceType type, const QString &serialNumber) const
{
    const auto last = std::ranges::find_if(m_files | std::views::reverse, [&](const auto &entry) {
        const ReadFile &file = entry.second;
        return file.problem != Txt{} || (file.data && file.data->GetDeviceType() == type &&
                                         file.data->GetSerialNumber() == serialNumber);
    });
    return last != m_files.rend() && last->second.problem != Txt{} ? last->first : QString();
}

bool CKVOMainDoc::GetLastDownloadSettings(CPPCSettings &target, const Progress &progress)
{
    DeviceType type = DeviceType::None;
    QString serialNumber;
    if (!m_patient || m_patient->GetCurrentDevice(type, serialNumber) != 0)
        return false;
    if (readFiles(progress) != ReadingResult::Read)
        return false;
    if (!unreadableBehind(type, serialNumber).isEmpty()) {
        tellProblems();
        return false;
    }
    const std::shared_ptr<CKestoBaseData> latest = latestReading(type, serialNumber);
    if (latest)
        target.Assign(*latest->GetCurrentSettings());
    return latest != nullptr;
}

QString CKVOMainDoc::dataFilePath() const
{
    return m_patient && !m_dataFileName.isEmpty() ? m_patient->folder() + '/' + m_dataFileName : QString();
}

// Data set in hand

void CKVOMainDoc::SetCurrentData(std::shared_ptr<CKestoBaseData> data)
{
    if (data)
        m_currentData = std::move(data);
}

std::shared_ptr<CKestoBaseData> CKVOMainDoc::CreateDeviceData(DeviceType type)
{
    if (!isAutoCpap(type) && !isBilevel(type))
        return nullptr;
    auto data = std::make_shared<CKestoAutoData>();
    data->SetDeviceType(type);
    return data;
}

CSLDataObservance CKVOMainDoc::FillCompliance(CKestoBaseData &data)
{
    CSLDataObservance record;
    record.downloadDate = data.GetDownloadDateTime();
    record.deviceType = data.GetDeviceType();
    record.apparentSettingsCount = data.GetApparentSettingsCount();
    record.sessionCount = data.GetSessionCount();
    record.hasOximetry = data.HasOxyData();
    for (int i = 0; i < record.sessionCount; ++i) {
        const CKestoBaseSession &session = *data.GetSession(i);
        const CMyOleDateTime start = session.GetDateTime();
        if (i == 0)
            record.dataOrigin = session.GetDataOrigin();
        if (i == 0 || start < record.firstSession)
            record.firstSession = start;
        if (i == 0 || start > record.lastSession)
            record.lastSession = start;
        if (const CMyOleDateTimeSpan usage = session.GetUsageDuration(); usage.isValid())
            record.totalUsage += usage;
    }
    return record;
}

// Memory card

void CKVOMainDoc::setCardObjects(std::shared_ptr<CKestoBaseSettings> settings,
                                 std::shared_ptr<CDeviceSDcard> card)
{
    m_settings = std::move(settings);
    m_cardSettings = std::move(card);
}
