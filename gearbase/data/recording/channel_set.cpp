#include "gearbase/data/recording/channel_set.h"

#include "common/foundation/files/profile_file.h"
#include "common/foundation/files/safe_path.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/patient/oximetry_index.h"
#include "common/foundation/patient/patient_analysis.h"
#include "common/foundation/storage/file_tools.h"
#include "common/foundation/values/device_values.h"
#include "gearbase/data/recording/recorder_channel.h"

#include <QFileInfo>

#include <algorithm>
#include <memory>
#include <tuple>

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

/// One recording in the patient's folder.
struct CChannelSpecManager::Recording {
    QString folder; ///< of its day
    QString time;   ///< its files are named after it
    CMyOleDateTime filed;
    std::unique_ptr<ProfileFile> ini;

    // Of its samples
    CMyOleDateTime start;
    int blocks = 0;
    CMyOleDateTimeSpan gap{};    ///< since the end of the recording before
    CMyOleDateTimeSpan offset{}; ///< from the start of the first one

    CMyOleDateTimeSpan duration() const { return COxyChannel::ComputeDuration(blocks); }

    /// Folders that come from other systems may spell names in other cases.
    QString file(const QString &extension) const
    {
        const QString name = time + '.' + extension, path = folder + '/' + name;
        const QString found = QFileInfo::exists(path) ? path : findFileNoCase(folder, name);
        return found.isEmpty() ? path : found;
    }
};

/// One channel of one recording.
struct CChannelSpecManager::Part {
    Recording *recording;
    COxChanProperties properties;
    COxyChannel channel{};
    int blocks = 0;
};

namespace
{

/// 15 days of the fastest channel. More memory would be granted, and the program ended when it uses it.
constexpr std::int64_t mostSamples = 100'000'000;

/// Most of the time of loading a night goes into thousands of small pages of new memory.
void askForLargePages(const ChannelSpec::Samples &samples)
{
    constexpr std::uintptr_t page = 2 * 1024 * 1024;
    const auto begin = reinterpret_cast<std::uintptr_t>(samples.data());
    const std::uintptr_t first = (begin + page - 1) / page * page;
    const std::uintptr_t end = (begin + samples.capacity() * sizeof(std::int32_t)) / page * page;
    if (first < end)
        ::madvise(reinterpret_cast<void *>(first), end - first, MADV_HUGEPAGE);
}

/// The disk fetches the files to come while the first ones are unpacked.
void announceFile(const QString &path)
{
    if (const int file = ::open(path.toUtf8(), O_RDONLY | O_CLOEXEC | O_NONBLOCK); file >= 0) {
        ::posix_fadvise(file, 0, 0, POSIX_FADV_WILLNEED);
        ::close(file);
    }
}

std::int64_t wholeSeconds(const CMyOleDateTimeSpan &span)
{
    return std::llround(span.days() * 86400);
}

/// The accessories that a recording names, with their Bluetooth addresses.
QString accessories(const ProfileFile &ini)
{
    QString text;
    if (!ini.text("Oximeter", "BDA").isEmpty()) {
        QByteArray bytes;
        QString address;
        if (CToolsFiles::LoadRawIniFile(ini.path(), bytes))
            CDM::GetDeviceMACBLE(bytes, address);
        text += "SPO2 " + address.left(12);
    }
    if (const QString local = ini.text("BLE Device", "Local BDA"); !local.isEmpty())
        text += " \\QORM " + local;
    if (const QString distant = ini.text("BLE Device", "Distant BDA"); !distant.isEmpty())
        text += " \\CDX " + distant;
    return text;
}

/// From and to which second no channel has a sample, because the recorder wrote no blocks there.
std::vector<std::pair<int, int>> lostStretches(const CChannelSpecManager::Channels &channels, int duration)
{
    std::vector<std::pair<int, int>> stretches;
    for (int second = 0; second < duration; ++second) {
        const auto isMissing = [&](const ChannelSpec &channel) {
            return channel.IsAMissingBlocks(static_cast<std::size_t>(second) *
                                            static_cast<std::size_t>(channel.rate()));
        };
        if (!std::ranges::all_of(channels, isMissing))
            continue;
        if (stretches.empty() || stretches.back().second != second)
            stretches.emplace_back(second, second);
        ++stretches.back().second;
    }
    return stretches;
}

} // namespace

bool CChannelSpecManager::fail(Txt message, Txt description, const QString &file)
{
    m_error =
        CError(CError::EErrorType::Error, description, "CChannelSpecManager::CreateChannels()", message);
    if (!file.isEmpty()) {
        m_error.AddMsgArg(file);
        m_error.AddDescArg(file);
    }
    return false;
}

bool CChannelSpecManager::failLoading(CHANNEL_RES result, const QString &file)
{
    constexpr Txt incorrect = Txt::FileIsIncorrect, invalid = Txt::InvalidHDDataRealTimeSignalsCannot;
    switch (result) {
    case CHANNEL_RES::Missing:
        return fail(Txt::FileIsMissing, Txt::FileIsMissing, file);
    case CHANNEL_RES::TooLarge:
        return fail(incorrect, Txt::FilesLargerThan4GBytesInSizeCannot, file);
    case CHANNEL_RES::WrongSize:
        return fail(incorrect, Txt::TheSizeOfFileIsIncorrect, file);
    case CHANNEL_RES::FileError:
        return fail(Txt::UnableToOpenFile, Txt::UnableToOpenFile, file);
    case CHANNEL_RES::MarkedInvalid:
        return fail(invalid, Txt::TheChannelFileWasMarkedWithAn, file);
    case CHANNEL_RES::OtherDuration:
        return fail(invalid, Txt::RecordDurationForFileIsDifferentFrom, file);
    case CHANNEL_RES::OtherSize:
        return fail(invalid, Txt::FileSizeForIsDifferentFromSize, file);
    case CHANNEL_RES::OtherChecksum:
        return fail(invalid, Txt::ChecksumForIsDifferentFromThatComputed, file);
    default:
        return fail(incorrect, incorrect, file);
    }
}

void CChannelSpecManager::Reset()
{
    *this = CChannelSpecManager();
}

void CChannelSpecManager::AddChannel(ChannelSpec channel)
{
    m_indexByCode[channel.GetName()] = static_cast<int>(m_channels.size());
    m_channels.push_back(std::move(channel));
}

int CChannelSpecManager::GetChannelIndex(const QString &code) const
{
    const auto found = m_indexByCode.find(code);
    return found == m_indexByCode.end() ? -1 : found->second;
}

const ChannelSpec *CChannelSpecManager::GetChannel(const QString &code) const
{
    const int index = GetChannelIndex(code);
    return index < 0 ? nullptr : &m_channels[static_cast<std::size_t>(index)];
}

ChannelSpec *CChannelSpecManager::GetChannel(const QString &code)
{
    const auto found = std::ranges::find_if(m_channels, [&](const ChannelSpec &channel) {
        return channel.GetName().compare(code, Qt::CaseInsensitive) == 0;
    });
    return found == m_channels.end() ? nullptr : &*found;
}

void CChannelSpecManager::GetBT_BLE_Config(std::map<CMyOleDateTime, std::vector<QString>> &out) const
{
    for (const auto &[start, texts] : m_accessories)
        out[start].insert(out[start].end(), texts.begin(), texts.end());
}

bool CChannelSpecManager::CreateChannels(const QString &serialNumber, const CSLDataOxyIndex &index,
                                         const QString &patientFolder, const QString &patientId,
                                         const std::vector<CSLDataPatientAnalysisPeriod> &periods,
                                         const CMyOleDateTime &from, const CMyOleDateTime &to,
                                         std::stop_token stop)
{
    Reset();
    const auto isChosen = [&](const CSLDataPatientAnalysisPeriod &period, const CMyOleDateTime &start) {
        const bool isUnfiltered = from.isValid() && std::abs(from.value()) < halfSecond;
        return period.selected && (isUnfiltered || (start.GetNCDate() >= from && start.GetNCDate() <= to));
    };
    const std::optional<QString> patientSets = safeChild(patientFolder, patientId + g_RecordingsFolderSuffix);
    const std::optional<QString> deviceSets =
        patientSets ? safeChild(*patientSets, serialNumber) : std::nullopt;

    Recordings recordings;
    PartsByCode partsByCode;
    for (const CSLDataPatientAnalysisPeriod &period : periods) {
        CMyOleDateTime start;
        if (!CDateTimeTools::StringToDateTime(period.date, period.time, start) || !isChosen(period, start))
            continue;
        const auto *channels = index.GetChans(period.date, period.time);
        const std::optional<QString> folder = deviceSets ? safeChild(*deviceSets, period.date) : std::nullopt;
        if (!channels || !folder || !safeChild(*folder, period.time))
            return fail(Txt::NoDataAvailable, Txt::NoDataAvailable);
        if (channels->empty())
            continue;
        recordings.push_back({*folder, period.time, start, nullptr, {}});
        if (!openRecording(recordings.back()))
            return false;
        for (const auto &[code, properties] : *channels)
            partsByCode[code].push_back({&recordings.back(), properties});
    }
    if (partsByCode.empty())
        return fail(Txt::NoDataAvailable, Txt::NoDataAvailable);
    if (!describeParts(partsByCode) || !placeRecordings(recordings))
        return false;

    for (const auto &[code, parts] : partsByCode)
        for (const Part &part : parts)
            announceFile(part.recording->file(code));
    for (auto &[code, parts] : partsByCode) {
        if (stop.stop_requested()) {
            Reset();
            return false;
        }
        if (!BuildChannel(recordings, parts, code))
            return false;
    }
    for (const auto &[first, end] : lostStretches(m_channels, m_duration)) // they must not dilute an index
        AddIZ(CMyOleDateTimeSpan::fromSeconds(first), CMyOleDateTimeSpan::fromSeconds(end - first),
              InvalidZone::InvalidData);
    dropTwinZones();
    addMissingCommands();
    sortChannels();
    findMissingChannels();
    m_built = true;
    m_error.SetType(CError::EErrorType::NoError);
    return true;
}

bool CChannelSpecManager::openRecording(Recording &recording)
{
    const QString path = recording.file("ini");
    if (!QFileInfo::exists(path))
        return fail(Txt::FileIsMissing, Txt::FileIsMissing, path);
    recording.ini = std::make_unique<ProfileFile>(path);
    m_accessories[recording.filed].push_back(accessories(*recording.ini));
    m_hasOximeter = m_hasOximeter || !recording.ini->text("Oximeter", "BDA").isEmpty();
    return true;
}

bool CChannelSpecManager::describeParts(PartsByCode &partsByCode)
{
    for (auto &[code, parts] : partsByCode)
        for (Part &part : parts) {
            const ProfileFile &ini = *part.recording->ini;
            const bool isKnown = part.channel.SetupFromConstant(ini, part.properties.index);
            if (!isKnown || part.channel.GetName() != code || !part.channel.GetIniData().start.isValid())
                return fail(Txt::FileIsIncorrect, Txt::FileIsIncorrect, ini.path());
            part.blocks =
                part.channel.ComputeNbBlocks(part.properties.fileSize) + (part.properties.truncated ? 1 : 0);
            if (!part.recording->start.isSet()) { // the first channel speaks for all
                part.recording->start = part.channel.GetIniData().start;
                part.recording->blocks = part.blocks;
            }
        }
    return true;
}

bool CChannelSpecManager::placeRecordings(Recordings &recordings)
{
    m_start = m_end = recordings.front().start;
    for (Recording &recording : recordings) {
        if (recording.start < m_end)
            return fail(Txt::SomeSelectedPeriodsOverlapRealTimeSignals,
                        Txt::SomeSelectedPeriodsOverlapRealTimeSignals);
        recording.gap = recording.start - m_end;
        recording.offset = recording.start - m_start;
        if (wholeSeconds(recording.gap) > 0)
            AddIZ(m_end - m_start, recording.gap, InvalidZone::Gap);
        m_end = recording.start + recording.duration();
        m_recordings.push_back({recording.filed,
                                static_cast<int>(wholeSeconds(recording.offset)),
                                static_cast<int>(wholeSeconds(recording.duration())),
                                {}});
    }
    m_duration = static_cast<int>(wholeSeconds(m_end - m_start));
    return true;
}

bool CChannelSpecManager::matchParts(const Recordings &recordings, const std::vector<Part> &parts,
                                     const QString &code)
{
    constexpr Txt invalid = Txt::InvalidHDDataRealTimeSignalsCannot;
    const bool mayBeMissing = code != ChannelSpec::GetDETCh_Name(); // no event is counted without it
    if (!mayBeMissing && parts.size() != recordings.size())
        return fail(invalid, Txt::StartDateAndCumulativeDurationMustBe);
    for (const Part &part : parts) {
        if (part.blocks != part.recording->blocks)
            return fail(invalid, Txt::StartDateAndCumulativeDurationMustBe);
        if (!part.channel.IniChannelDataMatch(parts.front().channel.GetIniData()))
            return fail(invalid, Txt::ParametersAreDifferentInIniFilesCorresponding);
        if (wholeSeconds(part.recording->gap) * part.channel.BytesPerSecond() >
            std::numeric_limits<std::uint32_t>::max())
            return fail(invalid, Txt::DurationNbBytesPerSecondCannotExceed);
    }
    return true;
}

bool CChannelSpecManager::BuildChannel(const Recordings &recordings, std::vector<Part> &parts,
                                       const QString &code)
{
    if (!matchParts(recordings, parts, code))
        return false;
    const COxyChannel::IniChannelData &data = parts.front().channel.GetIniData();
    const std::int64_t total = wholeSeconds(m_end - m_start) * data.frequency;
    if (total == 0 || total > mostSamples)
        return fail(Txt::SelectionRequiresTooMuchDataPleaseRestrict,
                    Txt::MemoryAllocationFailureForTheChannelSpec);

    constexpr int finePressure = 511, finePressureRange = 300;
    const bool isFinePressure = code == ChannelSpec::GetPressureCH_Name() && data.maximum == finePressure;
    ChannelSpec channel(code, data.minimum, isFinePressure ? finePressureRange : data.maximum, data.frequency,
                        data.bits, data.index, data.type);
    channel.LoadChannelString(code);
    channel.sourceName = COxyChannel::CHANPFX + QString::number(data.index);

    const int fill = code == ChannelSpec::GetSPOCH_Name() ? CHANDEFVALUESPO : CHANDEFVALUE;
    ChannelSpec::Samples &signal = channel.GetDataSignal();
    signal.reserve(static_cast<std::size_t>(total));
    askForLargePages(signal);
    auto part = parts.begin();
    const auto samplesIn = [&](const CMyOleDateTimeSpan &span) {
        return static_cast<std::size_t>(wholeSeconds(span) * data.frequency);
    };
    for (const Recording &recording : recordings) {
        const std::size_t first = samplesIn(recording.offset), end = first + samplesIn(recording.duration());
        signal.resize(first, fill);
        if (part == parts.end() || part->recording != &recording) {
            signal.resize(end, -1);
            channel.absences.emplace_back(first, end);
        } else if (!appendPart(*part++, code, fill, signal)) {
            return false;
        }
    }
    dropTwinZones();
    AddChannel(std::move(channel));
    return true;
}

bool CChannelSpecManager::appendPart(Part &part, const QString &code, int fill, ChannelSpec::Samples &signal)
{
    const QString path = part.recording->file(code);
    if (const CHANNEL_RES result = part.channel.Load(path, part.properties); result != CHANNEL_RES::Ok)
        return failLoading(result, path);
    part.channel.CopyChannelBuffer(signal, fill, part.blocks);
    AddInvalidBlocksToIZ(part.channel, part.recording->offset);
    m_hasCordix = m_hasCordix || part.channel.HasCORDIXData();
    m_hasSpO2 = m_hasSpO2 || part.channel.HasSPO2Data();
    part.channel.Release();
    return true;
}

void CChannelSpecManager::AddIZ(const CMyOleDateTimeSpan &start, const CMyOleDateTimeSpan &duration,
                                InvalidZone kind)
{
    Event zone;
    zone.type = zoneType;
    zone.eventClass = static_cast<EventClass>(kind);
    zone.subClass = EventSubClass::None;
    zone.origin = EventOrigin::Pc;
    zone.start = static_cast<float>(wholeSeconds(start));
    zone.duration = static_cast<float>(wholeSeconds(duration));
    m_zones.push_back(zone);
}

void CChannelSpecManager::AddInvalidBlocksToIZ(const COxyChannel &channel, const CMyOleDateTimeSpan &start)
{
    for (const std::uint32_t block : channel.GetBlocksInError())
        AddIZ(start + COxyChannel::ComputeDuration(block), COxyChannel::ComputeDuration(1),
              InvalidZone::InvalidData);
}

/// The same zone found in several channels is kept once.
void CChannelSpecManager::dropTwinZones()
{
    std::ranges::sort(m_zones, {}, [](const Event &zone) {
        return std::tuple(zone.start, zone.eventClass, zone.duration);
    });
    const auto twins = std::ranges::unique(m_zones);
    m_zones.erase(twins.begin(), twins.end());
}

/// Where the markers are recorded, a recording without the command channel gets one that holds no sample.
void CChannelSpecManager::addMissingCommands()
{
    const ChannelSpec *markers = GetChannel(ChannelSpec::GetDETCh_Name());
    if (!markers || GetChannel(ChannelSpec::GetCommandCH_Name()))
        return;
    ChannelSpec commands(ChannelSpec::GetCommandCH_Name(), markers->minimum, markers->maximum,
                         markers->rate(), markers->bits, 0, markers->type, markers->gain, markers->offset);
    commands.LoadChannelString(ChannelSpec::GetCommandCH_Name());
    commands.GetDataSignal().assign(markers->sampleCount(), -1);
    AddChannel(std::move(commands));
}

void CChannelSpecManager::sortChannels()
{
    Channels loaded = std::exchange(m_channels, {});
    const std::map<QString, int> places = std::exchange(m_indexByCode, {});
    for (const auto &[key, shape] : ChannelSpec::DefaultChannelMap())
        if (const auto found = places.find(shape.GetName()); found != places.end())
            AddChannel(std::move(loaded[static_cast<std::size_t>(found->second)]));
}

void CChannelSpecManager::findMissingChannels()
{
    for (OpenRecording &recording : m_recordings)
        for (std::uint8_t place = 0; const ChannelSpec &channel : m_channels) {
            const auto first =
                static_cast<std::size_t>(recording.start) * static_cast<std::size_t>(channel.rate());
            const auto isHere = [=](const auto &absence) { return absence.first == first; };
            // Without the command channel a recording gets one of its own.
            if (channel.GetName() != ChannelSpec::GetCommandCH_Name() &&
                std::ranges::any_of(channel.absences, isHere))
                recording.missing.push_back(place);
            ++place;
        }
}
